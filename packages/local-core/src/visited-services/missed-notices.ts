// Services tell of a message only those who are connected. What was said while the line was down
// shows where the inbox is newer than the one that was known.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { NotificationDue } from "@orvane/protocol/core-events";
import { conversationIdOfRow, inboxRowKey } from "@orvane/protocol/list-news";
import type { InboxRow } from "@orvane/protocol/records/inbox";

/** An inbox before and after, and its workspace. */
export interface Meanwhile {
  readonly workspaceId: string;
  readonly known: readonly InboxRow[];
  readonly now: readonly InboxRow[];
}

/** One notice for all of it; undefined where nothing is new. */
export function missedNotice(
  inboxes: readonly Meanwhile[],
  isInSight: (id: ConvStreamId) => boolean,
): NotificationDue | undefined {
  const missed = inboxes.flatMap(({ workspaceId, ...inbox }) =>
    newRows(inbox)
      .map((row) => ({ row, place: { workspaceId, convStreamId: conversationIdOfRow(row) } }))
      .filter(({ place }) => !isInSight(place.convStreamId)),
  );
  const [first] = missed;
  if (!first) return undefined;
  const { place, row } = first;
  if (missed.length === 1) return { ...kindAndName(row), preview: row.preview, ...place };
  const conversations = missed.map((one) => one.place);
  return { kind: "many", count: missed.length, workspaceId: place.workspaceId, conversations };
}

/** Conversations that were read elsewhere: their notices are over. */
export function readMeanwhile({ known, now }: Meanwhile): readonly ConvStreamId[] {
  const read = new Set(now.filter(({ unread }) => !unread).map(inboxRowKey));
  return known.filter((row) => row.unread && read.has(inboxRowKey(row))).map(conversationIdOfRow);
}

function newRows({ known, now }: Omit<Meanwhile, "workspaceId">): readonly InboxRow[] {
  const before = new Map(known.map((row) => [inboxRowKey(row), row.last_activity_at]));
  // A conversation that stood too far down to be listed comes up with its news.
  const latest = Math.max(0, ...before.values());
  return now.filter(
    (row) =>
      row.unread &&
      !row.muted &&
      row.last_activity_at > (before.get(inboxRowKey(row)) ?? latest) &&
      // That somebody joined is told to nobody.
      (row.kind !== "group" || row.mentioned || row.preview_sender !== null),
  );
}

function kindAndName(row: InboxRow): Pick<NotificationDue, "kind" | "name"> {
  switch (row.kind) {
    case "session":
      return {
        kind: row.asking ? "question" : row.preview_error ? "failure" : "message",
        name: row.agent.name,
      };
    case "direct":
      return { kind: "message", name: row.peer.name };
    case "group": {
      const kind = row.mentioned ? "mention" : row.preview_error ? "failure" : "message";
      const names = [...(row.preview_sender ? [row.preview_sender.name] : []), row.name];
      return { kind, name: names.join(" · ") };
    }
  }
}
