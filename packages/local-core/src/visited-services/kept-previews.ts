// What was written on this computer shows in the inbox while the service doesn't have it.

import { type ConvStreamId, containingConversation } from "@orvane/protocol/conv-stream-id";
import { cutText } from "@orvane/protocol/cut-text";
import { conversationIdOfRow, inboxRowKey } from "@orvane/protocol/list-news";
import { PREVIEW_LENGTH } from "@orvane/protocol/preview-text";
import type { InboxSnapshot } from "@orvane/protocol/records/inbox";
import { latestWords } from "../conversation/listed.ts";

/** Texts by the stream that they were written in; "" for a draft that was cleared. */
export type Written = ReadonlyMap<ConvStreamId, string>;

export function withKeptPreviews(
  inbox: InboxSnapshot,
  refused: Written,
  drafts: Written,
): InboxSnapshot {
  const unsent = [...refused].flatMap(([streamId, words]) => {
    const id = containingConversation(streamId);
    const row = inbox.rows.find((one) => conversationIdOfRow(one) === id);
    return row ? [[inboxRowKey(row), latestWords(words).preview] as const] : [];
  });
  const begun = { ...inbox.draft_previews, ...Object.fromEntries(drafts) };
  return {
    ...inbox,
    unsent_previews: { ...inbox.unsent_previews, ...Object.fromEntries(unsent) },
    draft_previews: Object.fromEntries(
      Object.entries(begun).flatMap(([streamId, words]) =>
        words === "" ? [] : [[streamId, cutText(words, PREVIEW_LENGTH)]],
      ),
    ),
  };
}
