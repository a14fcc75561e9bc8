// What a teammate says in a group, on behalf of somebody who talks with it elsewhere.

import type { ConnectorApproval } from "@orvane/protocol/records/approvals";
import type { NoticeBlock } from "@orvane/protocol/records/messages";
import { conversationById, placeIn, takesPart } from "../conversation/access.ts";
import { withPeopleMentioned } from "../conversation/mentions.ts";
import { groupBody } from "../conversation/message-bodies.ts";
import { addMessage } from "../conversation/messages.ts";
import { tellReaders } from "../conversation/notices.ts";
import type { CoreBase } from "../core-base.ts";
import type { Store } from "../store/store.ts";
import { groupById } from "../workspace/groups.ts";
import type { Asking } from "./grants.ts";
import { personLocale, say } from "./spoken/spoken.ts";
import type { PostWish } from "./wish.ts";

/** Who reads what is said there. */
export function readersOf(
  store: Store,
  groupId: string,
): NonNullable<ConnectorApproval["readers"]> {
  const { visibility } = groupById(store, groupId);
  // Participants are keyed by conversation, and a group's conversation id is its group id behind
  // "group:", so group "7" is counted under "group:7".
  const people = store.value<number>(
    "SELECT count(*) FROM participants WHERE conversation_id = ?",
    `group:${groupId}`,
  );
  // An aggregate without GROUP BY yields a row even when nothing matches, so a group without
  // participants already counts as 0.
  return { visibility, people: people ?? 0 };
}

/**
 * Membership is checked for the owner, not the agent, and before anything is written: a refusal
 * throws and leaves no message behind. The returned notice points to the new message by its `seq`.
 */
export function postInGroup(
  core: CoreBase,
  { agent, ownerId }: Pick<Asking, "agent" | "ownerId">,
  { groupId, groupName, message }: PostWish,
): NoticeBlock {
  const id = `group:${groupId}`;
  // The person may have left it while the question was open.
  if (!takesPart(core.store, id, ownerId))
    throw new Error(say(personLocale(core, ownerId), "used.left_group", { group: groupName }));
  return core.change((changes) => {
    const conversation = conversationById(core.store, id);
    // The wish carries bare text, so the body starts without entities or a reply, and
    // `withPeopleMentioned` works on it before it is stored.
    const body = groupBody({ content: message, entities: [], replyTo: null }, []);
    const posted = addMessage(core.store, placeIn(conversation), {
      author: { kind: "agent", id: agent.id, name: agent.callsign },
      body: withPeopleMentioned(core, conversation, body),
      now: Date.now(),
    });
    tellReaders(core, conversation, posted, changes);
    // The name is read afresh, as the group may have been renamed since the wish was made.
    const post = { groupId, groupName: groupById(core.store, groupId).name, seq: posted.seq };
    return { type: "notice", key: "sent_to_group", post };
  });
}
