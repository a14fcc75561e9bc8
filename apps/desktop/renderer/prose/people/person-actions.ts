// What the rows know about people, and what one can do from their cards.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { MemberRecord } from "@orvane/protocol/records/workspace";
import { useCoreCalls, useCoreCommand } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";
import { useSame } from "../../data/merge.ts";
import {
  type Peer,
  resolveDirectConversation,
  useOpenDetached,
  useOpenDirect,
} from "../../data/open-conversation.ts";
import { useGoTo } from "../../data/store/workbench-store.tsx";
import { useWorkspaceIdentity, useWorkspaceMembers } from "../../data/workspace.ts";
import { useI18n } from "../../i18n/provider.tsx";

/**
 * Only the id and the name are set in each profile. One made from the member list alone has no
 * agents or computers, and one of somebody who is gone has an empty name and the mark below.
 */
export interface PersonProfile {
  readonly userId: string;
  readonly name: string;
  readonly email?: string;
  readonly image?: string | null;
  readonly role?: string;
  readonly createdAt?: number;
  readonly agents?: readonly string[];
  readonly computers?: readonly string[];
  /** The service knows nobody by this id any more. */
  readonly unavailable?: boolean;
}

export interface PersonActions {
  readonly viewerUserId: string | undefined;
  readonly lookupPerson: (userId: string) => PersonProfile | null;
  /**
   * Gives null when neither the service nor the member list has an answer.
   */
  readonly loadPersonProfile: (userId: string) => Promise<PersonProfile | null>;
  readonly onMessagePerson: (peer: Peer) => void;
  readonly onOpenPersonProfile?: ((userId: string) => void) | undefined;
  readonly hideDirectMessageAction: boolean;
}

function profileOf(member: MemberRecord): PersonProfile {
  const { user_id: userId, name, email, image, role, created_at: createdAt } = member;
  // An empty name gives way to the email, which ?? would not do.
  return { userId, name: name || email, email, image, role, createdAt };
}

interface PersonActionOptions {
  readonly standaloneWindow: boolean;
  readonly hideDirectMessageAction: boolean;
}

/**
 * Gathers what the cards of people can ask and do. A lookup answers at once from the members at
 * hand; loading asks the service for more and falls back on that lookup.
 */
export function usePersonActions(
  workspaceId: string,
  { standaloneWindow, hideDirectMessageAction }: PersonActionOptions,
): PersonActions {
  const { t } = useI18n();
  const core = useCoreCalls();
  // The card itself shows what is known without it.
  const { execute: loadMember } = useCoreCommand("GET /api/app/views/member/{userId}", {
    shownHere: true,
  });
  const goTo = useGoTo();
  const members = useWorkspaceMembers();
  const viewerUserId = useWorkspaceIdentity()?.user_id;
  const openDirect = useOpenDirect();

  const lookupPerson = useLatest((userId: string) => {
    const member = members.find(({ user_id }) => user_id === userId);
    return member ? profileOf(member) : null;
  });
  const loadPersonProfile = useLatest(async (userId: string): Promise<PersonProfile | null> => {
    // The request names a workspace. Without one it isn't sent, and the member list has to do.
    if (!workspaceId) return lookupPerson(userId);
    const result = await loadMember({ userId, workspaceId });
    if (!result.ok) {
      // Only not_found says that the person is gone, and it outweighs a member list that still has
      // them. After another failure the list's answer stands, which may be null.
      const isGone = result.error.category === "not_found";
      return isGone ? { userId, name: "", unavailable: true } : lookupPerson(userId);
    }
    const { member, agents, computers } = result.data;
    return {
      ...profileOf(member),
      agents: agents.map(({ callsign }) => callsign),
      computers: computers.map(
        ({ name, hostname }) => name || hostname || t("settings.computers.unnamed"),
      ),
    };
  });
  const openDetached = useOpenDetached();
  // A detached window shows one conversation: another one gets a window of its own.
  const onMessagePerson = useLatest(async (peer: Peer) => {
    if (!standaloneWindow) return openDirect(peer);
    // The id made here names the person: u2 gives direct:u2. It is resolved first, and the window
    // opens with the conversation found and the person's name as its title. If resolving fails, no
    // window opens.
    const direct: ConvStreamId = `direct:${peer.user_id}`;
    const found = await resolveDirectConversation(core, workspaceId, direct);
    openDetached(workspaceId, found, peer.name);
  });
  const onOpenPersonProfile = useLatest((userId: string) =>
    goTo({ page: { kind: "person-detail", userId } }),
  );
  // In a detached window the way to the profile page is left undefined, and the cards then show
  // neither the link nor a header that can be clicked.
  return useSame({
    viewerUserId,
    lookupPerson,
    loadPersonProfile,
    onMessagePerson,
    onOpenPersonProfile: standaloneWindow ? undefined : onOpenPersonProfile,
    hideDirectMessageAction,
  });
}
