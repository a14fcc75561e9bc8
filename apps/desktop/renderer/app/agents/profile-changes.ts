// What a save sends: the texts always, everything else only where it changed.

import { nameFrom } from "@orvane/protocol/names";
import type { AgentChanges, AgentRecord } from "@orvane/protocol/records/agents";
import type { AvatarValue } from "@orvane/protocol/records/avatar";
import { sameAvatar } from "../../data/avatar-image.ts";
import { areWholeCredits } from "../../data/billing.ts";
import type { PlainRestOf } from "../../i18n/provider.tsx";
import type { LocalBinding } from "./local-binding.ts";

/**
 * What the form holds while somebody edits. The limit is the text as typed, so a half-written
 * number can exist here, and profileChanges turns it into a number. A local agent takes its
 * thinking level from local, a cloud agent from thinkingLevel.
 */
export interface ProfileDraft {
  readonly name: string;
  readonly tagline: string;
  readonly description: string;
  readonly avatar: AvatarValue | null;
  readonly avatarReady: boolean;
  /** Null while a cloud agent follows the workspace's default. */
  readonly model: string | null;
  readonly local: LocalBinding;
  readonly thinkingLevel: string | null;
  readonly hasLimit: boolean;
  readonly limit: string;
}

type ProfileOutcome =
  | { readonly kind: "changes"; readonly changes: AgentChanges }
  | { readonly kind: "invalid"; readonly problem: PlainRestOf<"settings.agents."> };

/**
 * Only a null limit means no limit: 0 becomes "0" with the switch on. The avatar counts as ready,
 * as it comes from the record.
 */
export function draftOf(agent: AgentRecord): ProfileDraft {
  const limit = agent.monthly_budget_credits;
  return {
    name: agent.callsign,
    tagline: agent.tagline,
    description: agent.description,
    avatar: agent.avatar,
    avatarReady: true,
    model: agent.model || null,
    local: {
      computerId: agent.local_runtime_id ?? "",
      programId: agent.local_agent_driver ?? "",
      modelId: agent.model ?? "",
      thinkingLevel: agent.thinking_level,
    },
    thinkingLevel: agent.thinking_level,
    hasLimit: limit !== null,
    limit: limit === null ? "" : String(limit),
  };
}

/** The fields in which somebody wants something else than there is. */
export function ownFields(held: ProfileDraft, draft: Partial<ProfileDraft>): Partial<ProfileDraft> {
  // Compared as JSON, since avatar and local are objects and a new object with the same content is
  // no change. Text typed back to what is held drops out.
  const isOwn = ([field, value]: readonly [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(held[field as keyof ProfileDraft]);
  return Object.fromEntries(Object.entries(draft).filter(isOwn));
}

function invalidChange(problem: PlainRestOf<"settings.agents.">): ProfileOutcome {
  return { kind: "invalid", problem };
}

/**
 * The three travel together: another model alone still sends computer and program with it. The
 * thinking level is left to profileChanges.
 */
function localChanges(agent: AgentRecord, local: LocalBinding): AgentChanges {
  const isSame =
    local.computerId === (agent.local_runtime_id ?? "") &&
    local.programId === (agent.local_agent_driver ?? "") &&
    local.modelId === (agent.model ?? "");
  if (isSame) return {};
  return {
    local_runtime_id: local.computerId,
    local_agent_driver: local.programId,
    model: local.modelId,
  };
}

/**
 * Checks name, local binding, avatar and limit in that order, and returns the first problem
 * without any changes.
 */
export function profileChanges(
  agent: AgentRecord,
  draft: ProfileDraft,
  canManageSpending: boolean,
): ProfileOutcome {
  const { local, model } = draft;
  const isLocal = agent.runtime_kind === "local";
  const callsign = nameFrom(draft.name);
  if (!callsign) return invalidChange("settings_name_required");
  if (isLocal && !(local.computerId && local.programId && local.modelId))
    return invalidChange("create.local_agent_required");
  if (!draft.avatarReady) return invalidChange("settings_avatar_incomplete");

  const level = isLocal ? local.thinkingLevel : draft.thinkingLevel;
  const limitText = draft.hasLimit ? draft.limit.trim() : "";
  // Blank has to become null first, because Number("") is 0 and would save a limit of nothing.
  // "500" becomes 500.
  const limit = limitText === "" ? null : Number(limitText);
  // Somebody who may not manage spending is not held up by a limit they cannot change.
  if (canManageSpending && limit !== null && !areWholeCredits(limitText))
    return invalidChange("field_monthly_budget_invalid");
  const limitChanges = canManageSpending && limit !== agent.monthly_budget_credits;
  // Spreading false adds no key, so an unchanged field is absent. Null is a value of its own: a
  // removed limit is sent as null.
  return {
    kind: "changes",
    changes: {
      callsign,
      tagline: draft.tagline.trim(),
      description: draft.description.trim(),
      ...(!sameAvatar(draft.avatar, agent.avatar) && { avatar: draft.avatar }),
      ...(isLocal && localChanges(agent, local)),
      ...(!isLocal && model !== null && model !== agent.model && { model }),
      ...(level !== agent.thinking_level && { thinking_level: level }),
      ...(limitChanges && { monthly_budget_credits: limit }),
    },
  };
}
