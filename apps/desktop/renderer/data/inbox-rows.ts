// What a row of the inbox says about itself.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { conversationIdOfRow, inboxRowKey } from "@orvane/protocol/list-news";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { AvatarValue } from "@orvane/protocol/records/avatar";
import type { InboxRow, InboxSnapshot } from "@orvane/protocol/records/inbox";
import { avatarImageSrc, imageAvatar } from "./avatar-image.ts";
import type { Spot } from "./store/place.ts";

/**
 * Each kind of row keeps its name elsewhere: a session under its agent, a direct conversation
 * under its peer, a group on the row itself.
 */
export function rowTitle(row: InboxRow): string {
  switch (row.kind) {
    case "session":
      return row.agent.name;
    case "direct":
      return row.peer.name;
    case "group":
      return row.name;
  }
}

/** What its reader missed in a thread opens beside the group. */
export function spotOfRow(row: InboxRow): Spot {
  // Only a group row has a missed thread to read, so the other kinds always give a spot whose
  // thread is null.
  const thread = row.kind === "group" ? row.missed_thread : null;
  return { convStreamId: conversationIdOfRow(row), thread };
}

export interface RowStatus {
  readonly kind: "unsent" | "draft";
  readonly text: string;
}

/**
 * An unsent text wins over a draft, and null means the row has neither to show. The active row and
 * an inbox without a snapshot yet also give null.
 */
export function inboxRowStatus(
  row: InboxRow,
  snapshot: InboxSnapshot | undefined,
  isActive: boolean,
): RowStatus | null {
  if (!snapshot || isActive) return null;
  const unsent = snapshot.unsent_previews[inboxRowKey(row)];
  // Unsent previews are looked up by row key and drafts by conversation id. The comparison with
  // undefined lets an unsent text with an empty preview still count as unsent.
  if (unsent !== undefined) return { kind: "unsent", text: stripPreviewMarkup(unsent, "person") };
  const draft = stripPreviewMarkup(
    snapshot.draft_previews[conversationIdOfRow(row)] ?? "",
    "person",
  );
  // Marks alone are those of words that are yet to come.
  return /[^*_~`]/.test(draft) ? { kind: "draft", text: draft } : null;
}

/** The first conversation, once anything has happened in the inbox. */
export function defaultConversationOfInbox(rows: readonly InboxRow[]): ConvStreamId | null {
  // A group counts as active only through its preview, while sessions and direct conversations
  // also count once their sequence number is above zero.
  const isActive = (row: InboxRow) =>
    row.preview !== "" ||
    (row.kind === "session" && row.last_delivery_seq > 0) ||
    (row.kind === "direct" && row.notify_seq > 0);
  // The active row need not be the first: with a quiet row A before a busy row B, the result is A.
  // An empty list gives null.
  const [first] = rows;
  return first && rows.some(isActive) ? conversationIdOfRow(first) : null;
}

export function rowAvatar(row: InboxRow): AvatarValue | null {
  if (row.kind === "direct") return imageAvatar(row.peer.image);
  return row.kind === "session" ? row.agent.avatar : row.avatar;
}

export function inboxAvatarSources(rows: readonly InboxRow[]): string[] {
  // A row without an image source yields an empty list, which flatMap drops, so the result can be
  // shorter than the rows.
  return rows.flatMap(
    (row) =>
      avatarImageSrc(rowAvatar(row), row.kind === "session" ? row.agent.name : undefined) ?? [],
  );
}
