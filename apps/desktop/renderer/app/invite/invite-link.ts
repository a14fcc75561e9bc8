/*
 * Turns the form's choices into an invite request, and an invite's code into a link that can be
 * copied. The choices are text, as typed or picked, and are checked before any request exists:
 * null stands for choices that can't be sent. Building and copying share one link builder, so the
 * link shown is the link copied.
 */
import { invitationLink } from "@orvane/protocol/invitation";
import type { InviteRequest, WorkspaceInvite } from "@orvane/protocol/records/members";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { webOrigin } from "../../data/web-origin.ts";
import { useWorkspaceShell } from "../../data/workspace.ts";
import { useCopied } from "../../design/copied.ts";
import { useToast } from "../../design/toast.tsx";

type InviteCode = Pick<WorkspaceInvite, "code">;

export interface InviteChoices {
  readonly uses: "1" | "10" | "unlimited" | "custom";
  readonly customUses: string;
  readonly expiry: "24h" | "7d" | "never" | "custom";
  readonly customAmount: string;
  readonly customUnit: "hours" | "days";
  readonly groupId?: string;
}

export const MOST_PEOPLE = 1000;
const LONGEST_HOURS = 365 * 24;

/**
 * Digits alone pass, with blanks around them allowed: " 12 " gives 12, while "", "2.5" and "-3"
 * count as 0 and so give null, as does a number above most.
 */
function wholeNumber(text: string, most: number): number | null {
  const value = /^\s*\d+\s*$/.test(text) ? Number(text) : 0;
  return value >= 1 && value <= most ? value : null;
}

export function inviteRequestBody(choices: InviteChoices): InviteRequest | null {
  const { uses, customUses, expiry, customAmount, customUnit, groupId } = choices;
  // For "unlimited" this is NaN, which passes the null check below and is replaced by null in the
  // request.
  const maxUses = uses === "custom" ? wholeNumber(customUses, MOST_PEOPLE) : Number(uses);
  const perUnit = customUnit === "days" ? 24 : 1;
  // The limit is 8760 hours in either unit, so days may go up to 365. Two days become 48 hours.
  const amount = wholeNumber(customAmount, LONGEST_HOURS / perUnit);
  const hours = { "24h": 24, "7d": 168, never: null, custom: amount && amount * perUnit }[expiry];
  // A null in hours is an error only for "custom"; for "never" it means no expiry.
  if (maxUses === null || (expiry === "custom" && hours === null)) return null;
  return {
    max_uses: uses === "unlimited" ? null : maxUses,
    expires_in_hours: hours,
    ...(groupId && { group_id: groupId }),
  };
}

export function useInviteLinkBuilder(): (invite: InviteCode) => string {
  const activeWorkspaceId = useWorkspaceId();
  const identity = useWorkspaceShell(activeWorkspaceId)?.identity;
  // An empty origin counts as missing, and the next one is tried.
  const origin = identity?.join_origin || identity?.origin || webOrigin();
  return ({ code }) => invitationLink(origin, code);
}

export function useCopyInviteLink(): (invite: InviteCode, successText: string) => Promise<boolean> {
  const linkOf = useInviteLinkBuilder();
  const { copy } = useCopied();
  const { success } = useToast();
  return async (invite, successText) => {
    const link = linkOf(invite);
    // Refused, the link itself is shown, so that it can still be read off.
    const copied = await copy(link, link);
    if (copied) success(successText);
    return copied;
  };
}
