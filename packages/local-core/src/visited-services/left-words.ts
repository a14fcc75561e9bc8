// Words for a conversation that has closed to their writer, who was removed from it or came too
// late. They go nowhere any more. Pages offer them to be copied until they are thrown away.

import { createHash } from "node:crypto";
import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { LEFT_WORDS, type LeftWords } from "@orvane/protocol/records/left-words";
import type { TypedText } from "@orvane/protocol/records/typed-texts";
import { keepTypedText } from "../account/typed-texts.ts";
import type { Store } from "../store/store.ts";

export interface Unsent {
  readonly streamId: ConvStreamId;
  readonly words: string;
  /** Of a message. A conversation has one draft, which the latest words replace. */
  readonly id?: string;
}

const DRAFT = "draft";

let lastOrder = 0;

/** Gives what pages are to hear of. */
export function keepLeftWords(
  store: Store,
  accountKey: string,
  { streamId, words, id = DRAFT }: Unsent,
  where: string,
): TypedText | undefined {
  if (words.trim() === "") return undefined;
  lastOrder = Math.max(Date.now(), lastOrder + 1);
  const typed: TypedText = {
    account_key: accountKey,
    place: placeOf(streamId, id),
    texts: JSON.stringify({ words, where, order: lastOrder } satisfies LeftWords),
  };
  keepTypedText(store, typed);
  return typed;
}

/** What was begun in a conversation when it closed. */
export const leftDraft = (store: Store, accountKey: string, streamId: ConvStreamId) =>
  store.value<string>(
    "SELECT texts ->> '$.words' FROM typed_texts WHERE account_key = ? AND place = ?",
    accountKey,
    placeOf(streamId, DRAFT),
  );

/** Gives what pages are to hear of. */
export function dropLeftDraft(store: Store, accountKey: string, streamId: ConvStreamId): TypedText {
  const dropped = { account_key: accountKey, place: placeOf(streamId, DRAFT), texts: "" };
  keepTypedText(store, dropped);
  return dropped;
}

/** What is about a conversation goes with it, and is found by its name. */
const placeOf = (streamId: ConvStreamId, id: string) =>
  LEFT_WORDS + createHash("sha256").update(`${streamId} ${id}`).digest("hex").slice(0, 32);
