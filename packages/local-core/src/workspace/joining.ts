// Who comes into a group, whichever way, and who leaves. The others read there of everybody who
// comes.

import type { GroupSystemEvent } from "@orvane/protocol/records/messages";
import { conversationById, placeIn } from "../conversation/access.ts";
import { addMessage } from "../conversation/messages.ts";
import type { GroupRow, MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { addGroupMember, isLastPersonOf } from "./groups.ts";

export interface Newcomer extends Omit<GroupSystemEvent["member"], "kind"> {
  readonly kind: "agent" | "user";
}

export interface Joined {
  /** What names the membership. */
  readonly memberId: string;
  /** Says in the group that they came. */
  readonly message: MessageRow;
}

/** Undefined when they belonged to it already. Whoever came by a link was added by nobody. */
export function joinGroup(
  store: Store,
  groupId: string,
  member: Newcomer,
  addedBy?: GroupSystemEvent["added_by"],
): Joined | undefined {
  const memberId = addGroupMember(store, groupId, member.kind, member.id);
  if (memberId === undefined) return undefined;
  const message = addMessage(store, placeIn(conversationById(store, `group:${groupId}`)), {
    author: { kind: "system", id: null, name: "" },
    now: Date.now(),
    body: {
      content: "",
      system_event: { type: "member_joined", member, ...(addedBy && { added_by: addedBy }) },
    },
  });
  return { memberId, message };
}

/** Takes a person out of the workspace's groups. What nobody could enter then goes to its owner. */
export function leaveGroups(store: Store, workspaceId: string, accountId: string): void {
  const owner = store.get<Omit<Newcomer, "kind">>(
    `SELECT a.id, a.name FROM members m JOIN accounts a ON a.id = m.account_id
     WHERE m.workspace_id = ? AND m.role = 'owner'`,
    workspaceId,
  );
  const groups = store.all<GroupRow>("SELECT * FROM groups WHERE workspace_id = ?", workspaceId);
  for (const group of groups)
    if (owner && isLastPersonOf(store, group, accountId))
      joinGroup(store, group.id, { kind: "user", ...owner });
  store.run(
    `DELETE FROM group_members WHERE kind = 'user' AND person_id = @accountId
       AND group_id IN (SELECT id FROM groups WHERE workspace_id = @workspaceId)`,
    { workspaceId, accountId },
  );
}
