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
import { tellNewMessage } from "./message-news.ts";
import { failureIn } from "./plain-text.ts";
import { hasReadAll, markReadBy, markThreadReadBy, missThread } from "./read-marks.ts";

/** So many may be on their way to an application. */
const MOST_ARRIVING = 5;

/** Tells the readers of the conversation what is new there, and what their inbox shows of it. */
export function tellReaders(
  { store, callers, here, config, events }: CoreBase,
  conversation: ConversationRow,
  message: MessageRow,
  changes: Changes,
  /** It goes on only once its reader has decided something. */
  isQuestion = false,
  /** To all others it is no news. */
  hearerId?: string,
): void {
  tellNewMessage(store, conversation, message, changes);
  const { id, workspace_id: workspaceId } = conversation;
  const { thread_root_id: rootId } = message;
  const streamId = rootId === null ? id : threadOf(conversation, rootId);
  const people = peopleAround(store, conversation, message, streamId);
  const inSight = new Map<string, ReadonlySet<string>>();
  for (const { accountId, open } of callers)
    if (accountId !== undefined && people.has(accountId))
      inSight.set(accountId, new Set([...(inSight.get(accountId) ?? []), ...open.beingRead()]));

  // Whoever sits here hears of it once: under the account in use, if that takes part.
  const isNewsHere = !config.isShared && !people.has(here.accountId ?? "");

  const readers = new Set<string>();
  const missing = new Set<string>();
  const inThread = new Set<string>();
  const notified = { message: new Set<string>(), mention: new Set<string>() };
  const looking = { message: new Set<string>(), mention: new Set<string>() };
  /** By what their rows show of it, which is the same for most. */
  const hearers = new Map<string, Set<string>>();
  for (const [personId, { isMuted, isMentioned, isConcerned, missedThread }] of people) {
    const seen = inSight.get(personId);
    const isForThem = personId !== message.author_id && personId === (hearerId ?? personId);
    const isSeen = !isForThem || seen?.has(streamId) === true;
    // What was written without a connection comes behind messages that its author hasn't seen.
    const isReading = seen?.has(id) || (isSeen && hasReadAll(store, personId, id, message.seq));
    if (isReading) readers.add(personId);
    else if (rootId !== null && seen?.has(streamId)) inThread.add(personId);
    const isMissed = rootId !== null && !isSeen && (isMentioned || isConcerned) === 1;
    if (isMissed) missing.add(personId);
    const isNews = !isSeen && (!isReading || isMissed);
    const mayHear = isForThem && !isMuted && message.author_kind !== "system";
    const kind = isMentioned ? "mention" : "message";
    if (isNews && mayHear && (seen || isNewsHere)) notified[kind].add(personId);
    if (isSeen && mayHear) looking[kind].add(personId);

    const missed_thread = isMissed ? streamId : missedThread;
    const unread = !isReading || missed_thread !== null;
    const shown = JSON.stringify({
      ...(isNews && isMentioned && { mentioned: true }),
      row: {
        unread,
        ...(conversation.kind === "group" && {
          missed_thread,
          ...(!unread && { mentioned: false }),
        }),
      },
    });
    hearers.set(shown, (hearers.get(shown) ?? new Set()).add(personId));
  }
  markReadBy(store, readers, id);
  markThreadReadBy(store, inThread, streamId);
  missThread(store, missing, streamId, message.seq);
  const author = { id: message.author_id, name: message.author_name };
  const failure = message.plain_text === "" ? failureIn(JSON.parse(message.body)) : null;
  const failed = failure && (failure.code === "unanswered" ? failure.code : "failure");
  for (const kind of ["message", "mention"] as const) {
    const notice = {
      kind: isQuestion ? "question" : (failed ?? kind),
      count: 1,
      // All names of the workspace are compared for it: only once somebody hears of it.
      get name() {
        const name = clearName(store, author, workspaceId);
        return [name, ...groupNames(store, conversation.group_id)].join(" · ");
      },
      preview: latestWords(message.plain_text).preview,
      workspaceId,
      convStreamId: id,
      message: { convStreamId: streamId, messageId: message.id },
    };
    // Of a service, each application knows whom it hears for.
    if (config.isShared) changes.tellAlso(notified[kind], "notices", "notification_due", notice);
    else
      for (const accountKey of notified[kind])
        changes.tellAlso(new Set([accountKey]), "notices", "notification_due", {
          ...notice,
          accountKey,
        });
    // Whoever looks may have left by the time it arrives.
    const arrival = { seq: message.seq, streamId, rev: events.rev, notice };
    for (const { accountId = "", open } of callers)
      if (looking[kind].has(accountId) && open.isBeingRead(streamId))
        open.arrivals = [...open.arrivals, arrival].slice(-MOST_ARRIVING);
  }

  if (conversation.kind === "session") {
    changes.inboxWith(conversation);
    return;
  }
  const row = sharedRow(store, id);
  for (const [shown, those] of hearers) {
    const { row: own, ...news } = JSON.parse(shown);
    const told = { convStreamId: id, ...news, row: { ...row, ...own } };
    changes.tellAlso(those, `inbox:${workspaceId}`, "inbox_changed", told);
  }
  changes.tellAlso(id, "list:/api/app/activity", "list_changed");
}

const groupNames = (store: Store, id: string | null) =>
  store.values<string>("SELECT name FROM groups WHERE id = ?", id);

/** Those who take part, and what the message is to them. */
function peopleAround(
  store: Store,
  { id, workspace_id: workspaceId, kind, agent_id }: ConversationRow,
  { seq, thread_root_id: rootId }: MessageRow,
  streamId: string,
) {
  const people = store.all<{
    readonly id: string;
    readonly isMuted: number;
    readonly isMentioned: number;
    /** They began the thread, or have replied in it, or have yet to see what was said to them there. */
    readonly isConcerned: number;
    /** In which they have missed something already. */
    readonly missedThread: string | null;
  }>(
    `SELECT p.account_id AS id, coalesce(r.muted, 0) AS isMuted, n.seq IS NOT NULL AS isMentioned,
       p.account_id IN (SELECT author_id FROM messages WHERE id = @rootId
         UNION ALL SELECT author_id FROM messages WHERE thread_root_id = @rootId)
         OR EXISTS (SELECT 1 FROM missed_threads x WHERE x.account_id = p.account_id
           AND x.conversation_id = @id AND x.stream_id = @streamId) AS isConcerned,
       (SELECT stream_id FROM missed_threads x WHERE x.account_id = p.account_id
          AND x.conversation_id = @id ORDER BY x.last_seq DESC LIMIT 1) AS missedThread
     FROM participants p
     LEFT JOIN row_preferences r ON r.account_id = p.account_id AND r.workspace_id = @workspaceId
       AND r.row_key = @rowKey
     LEFT JOIN mentions n ON n.seq = @seq AND n.account_id = p.account_id
     WHERE p.conversation_id = @id`,
    {
      id,
      workspaceId,
      seq,
      rootId,
      streamId,
      rowKey: kind === "session" ? `agent:${agent_id}` : id,
    },
  );
  return new Map(people.map((person) => [person.id, person]));
}

/** Tells of a question to one person in a group, which no message tells. */
export function tellAsked(
  { callers, store }: Pick<CoreBase, "callers" | "store">,
  { id, workspace_id: workspaceId, kind, group_id }: ConversationRow,
  personId: string,
  agent: string,
  changes: Changes,
): void {
  changes.ownInbox(personId, workspaceId, kind);
  const isReading = [...callers].some(
    ({ accountId, open }) => accountId === personId && open.isBeingRead(id),
  );
  if (isReading) return;
  const name = [agent, ...groupNames(store, group_id)].join(" · ");
  const notice = { kind: "question", name, accountKey: personId, workspaceId, convStreamId: id };
  changes.tellPerson(personId, "notices", "notification_due", notice);
}
