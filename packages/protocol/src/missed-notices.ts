// What was said shows where an inbox is newer than the one that was known. Services tell of a
// message only those who are connected; and the marks of a list can't be heard.

import type { ConvStreamId } from "./conv-stream-id.ts";
import type { NotificationDue } from "./core-events.ts";
import { conversationIdOfRow, inboxRowKey } from "./list-news.ts";
import type { DirectInboxRow, GroupInboxRow, InboxRow, SessionInboxRow } from "./records/inbox.ts";

/** An inbox before and after, and its workspace. */
export interface Meanwhile {
  readonly workspaceId: string;
  readonly known: readonly InboxRow[];
  readonly now: readonly InboxRow[];
}

type Words = Pick<NotificationDue, "kind" | "name" | "preview">;

/** One notice for all of it; undefined where nothing is new. The reader's own words never are. */
export function missedNotice(
  inboxes: readonly Meanwhile[],
  isInSight: (id: ConvStreamId) => boolean,
  me: string | undefined,
): NotificationDue | undefined {
  const missed = inboxes.flatMap(({ workspaceId, ...inbox }) =>
    newWords(inbox, isInSight, me).map(([row, words]) => ({
      ...words,
      workspaceId,
      convStreamId: conversationIdOfRow(row),
    })),
  );
  const [first] = missed;
  if (!first || missed.length === 1) return first;
  const conversations = missed.map(({ workspaceId, convStreamId }) => ({
    workspaceId,
    convStreamId,
  }));
  return { kind: "many", count: missed.length, workspaceId: first.workspaceId, conversations };
}

/** Conversations that were read elsewhere: their notices are over. */
export function readMeanwhile({ known, now }: Meanwhile): readonly ConvStreamId[] {
  const read = new Set(now.filter(({ unread }) => !unread).map(inboxRowKey));
  return known.filter((row) => row.unread && read.has(inboxRowKey(row))).map(conversationIdOfRow);
}

function newWords(
  { known, now }: Omit<Meanwhile, "workspaceId">,
  isInSight: (id: ConvStreamId) => boolean,
  me: string | undefined,
) {
  const before = new Map(known.map((row) => [inboxRowKey(row), row]));
  // A conversation that stood too far down to be listed comes up with its news.
  const latest = Math.max(0, ...known.map((row) => row.last_activity_at));
  return now.flatMap((row): readonly (readonly [InboxRow, Words])[] => {
    const last = before.get(inboxRowKey(row));
    const since = last?.last_activity_at ?? latest;
    if (!row.unread || row.muted || row.last_activity_at <= since) return [];
    const words = row.kind === "group" ? saidInGroup(row, since, me) : saidAlone(row, me);
    if (words && !isInSight(placeOfNews(row))) return [[row, words]];
    // The group went on since, and its row no longer has the words that were said in a thread.
    if (row.kind !== "group" || !row.missed_thread || isInSight(row.missed_thread)) return [];
    const isTold = last?.kind === "group" && last.missed_thread === row.missed_thread;
    const kind = row.mentioned ? "mention" : "message";
    return isTold ? [] : [[row, { kind, name: row.name, preview: "" }]];
  });
}

/** An open group doesn't show what is said in its threads. */
const placeOfNews = (row: InboxRow): ConvStreamId =>
  (row.kind === "group" && row.latest_reply && row.missed_thread) || conversationIdOfRow(row);

function saidAlone(row: SessionInboxRow | DirectInboxRow, me: string | undefined): Words {
  const { preview } = row;
  if (row.kind === "direct")
    return {
      kind: "message",
      name: row.peer.name,
      preview: row.preview_author === me ? "" : preview,
    };
  const kind = row.asking ? "question" : row.preview_error ? "failure" : "message";
  return { kind, name: row.agent.name, preview };
}

/** That somebody joined is told to nobody. */
function saidInGroup(row: GroupInboxRow, since: number, me: string | undefined): Words | undefined {
  const { latest_reply: reply, preview_sender, preview_at = row.last_activity_at } = row;
  const sender = reply ? { id: reply.author_id, name: reply.name } : preview_sender;
  if (!sender || (!reply && preview_at <= since)) return undefined;
  const kind = row.mentioned ? "mention" : "message";
  // An answer that failed is news to whoever asked alone. Others said something before it.
  if (sender.id === me || (!reply && row.preview_error))
    return { kind, name: row.name, preview: "" };
  const { preview } = reply ?? row;
  return { kind, name: `${sender.name} · ${row.name}`, preview };
}
