// Those who are connected read a message at once, when it is before their eyes, or are
// told of it.

import type { Changes } from "../changes.ts";
import type { CoreBase } from "../core-base.ts";
import type { ConversationRow, MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { clearName } from "../workspace/clear-name.ts";
import { threadOf } from "./access.ts";
import { sharedRow } from "./inbox.ts";
import { latestWords } from "./listed.ts";
import { failureIn } from "./plain-text.ts";
import { hasReadAll, markReadBy } from "./read-marks.ts";

/** Tells the readers of the conversation, and all of them what their inbox shows of it. */
export function tellReaders(
  { store, callers, here }: CoreBase,
  /** As it was before the message. */
  conversation: ConversationRow,
  message: MessageRow,
  changes: Changes,
  /** It goes on only once its reader has decided something. */
  isQuestion = false,
): void {
  const { id, workspace_id: workspaceId } = conversation;
  const people = peopleAround(store, conversation, message);
  const present = new Map<string, boolean>();
  for (const { accountId, open } of callers)
    if (accountId !== undefined && people.has(accountId))
      present.set(accountId, present.get(accountId) || open.isBeingRead(id));

  const have = {
    read: new Set<string>(),
    message: new Set<string>(),
    mention: new Set<string>(),
  };
  const notified = { message: new Set<string>(), mention: new Set<string>() };
  for (const [personId, { isMuted, isMentioned }] of people) {
    const kind = isMentioned ? "mention" : "message";
    const isOwn = personId === message.author_id;
    // What was written without a connection comes behind messages that its author hasn't seen.
    const isReading = present.get(personId) || (isOwn && hasReadAll(store, personId, conversation));
    have[isReading ? "read" : kind].add(personId);
    const isToHear = !isOwn && !isMuted && message.author_kind !== "system";
    if (!isReading && isToHear && present.has(personId)) notified[kind].add(personId);
  }
  markReadBy(store, have.read, id);
  const name =
    [...notified.message, ...notified.mention].length > 0 &&
    clearName(store, { id: message.author_id, name: message.author_name }, workspaceId);
  const groupNames = store.values<string>(
    "SELECT name FROM groups WHERE id = ?",
    conversation.group_id,
  );
  const failure = message.plain_text === "" ? failureIn(JSON.parse(message.body)) : null;
  const failed = failure && (failure.code === "unanswered" ? failure.code : "failure");
  for (const kind of ["message", "mention"] as const)
    changes.tellAlso(notified[kind], "notices", "notification_due", {
      kind: isQuestion ? "question" : (failed ?? kind),
      count: 1,
      name: [name || message.author_name, ...groupNames].join(" · "),
      preview: latestWords(message.plain_text).preview,
      // At a service nobody is, and each application knows whom it hears for.
      ...(here.accountId !== undefined && { accountKey: here.accountId }),
      workspaceId,
      convStreamId: id,
      message: {
        convStreamId:
          message.thread_root_id === null ? id : threadOf(conversation, message.thread_root_id),
        messageId: message.id,
      },
    });

  if (conversation.kind === "session") {
    changes.inboxWith(conversation);
    return;
  }
  const row = sharedRow(store, id);
  const inRows = (hearers: ReadonlySet<string>, news: object, own: object) =>
    changes.tellAlso(hearers, `inbox:${workspaceId}`, "inbox_changed", {
      convStreamId: id,
      ...news,
      row: { ...row, ...own },
    });
  inRows(
    have.read,
    {},
    { unread: false, ...(conversation.kind === "group" && { mentioned: false }) },
  );
  inRows(have.message, {}, { unread: true });
  inRows(have.mention, { mentioned: true }, { unread: true });
  changes.tellAlso(id, "list:/api/app/activity", "list_changed");
}

/** Those who take part, and what the message is to them. */
function peopleAround(
  store: Store,
  { id, workspace_id: workspaceId, kind, agent_id }: ConversationRow,
  { seq }: MessageRow,
) {
  const people = store.all<{ id: string; isMuted: number; isMentioned: number }>(
    `SELECT p.account_id AS id, coalesce(r.muted, 0) AS isMuted, n.seq IS NOT NULL AS isMentioned
     FROM participants p
     LEFT JOIN row_preferences r ON r.account_id = p.account_id AND r.workspace_id = @workspaceId
       AND r.row_key = @rowKey
     LEFT JOIN mentions n ON n.seq = @seq AND n.account_id = p.account_id
     WHERE p.conversation_id = @id`,
    { id, workspaceId, seq, rowKey: kind === "session" ? `agent:${agent_id}` : id },
  );
  return new Map(people.map((person) => [person.id, person]));
}

/** Tells of a question to one person in a group, which no message tells. */
export function tellAsked(
  { callers }: Pick<CoreBase, "callers">,
  { id, workspace_id: workspaceId }: ConversationRow,
  personId: string,
  name: string,
  changes: Changes,
): void {
  const isReading = [...callers].some(
    ({ accountId, open }) => accountId === personId && open.isBeingRead(id),
  );
  if (isReading) return;
  const notice = { kind: "question", name, accountKey: personId, workspaceId, convStreamId: id };
  changes.tellPerson(personId, "notices", "notification_due", notice);
}
