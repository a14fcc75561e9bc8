/*
 * Puts a person's emoji on a message, or takes it back if they had already put it there. The
 * delete runs first and its row count decides which: an insert follows only when nothing was
 * removed. Both outcomes end in the same news about the message.
 */
import type { Command } from "../call.ts";
import { fail, notFound } from "../failure.ts";
import { text } from "../input.ts";
import { findPlace, holdsMessage } from "./access.ts";
import { tellChangedMessage } from "./message-news.ts";
import { PICTURE_SIGN, plainEmoji } from "./plain-emoji.ts";

/** The longest emoji are families joined by invisible characters. */
const EMOJI_LENGTH = 32;
/** Anything else would be words of somebody else below a person's message. */
const EMOJI =
  /^(?:\p{RI}{2}|[\d#*]\uFE0F?\u20E3|\p{ExtPict}[\uFE0F\p{EMod}]*(?:\u200D\p{ExtPict}[\uFE0F\p{EMod}]*)*[\u{E0020}-\u{E007F}]*)$/u;
const MOST_KINDS = 20;

export const toggleReaction: Command<"conv.toggleReaction"> = (
  { store, account },
  args,
  changes,
) => {
  const streamId = text(args, "convStreamId");
  const { conversation } = findPlace(store, text(args, "workspaceId"), streamId, account.id);
  const messageId = text(args, "messageId");
  const emoji = text(args, "emoji");
  if (!holdsMessage(store, conversation, messageId)) notFound("The message");
  // The length is in UTF-16 units, so a family of four with its three joiners counts 11.
  if (emoji.length > EMOJI_LENGTH || !EMOJI.test(emoji))
    fail("validation", "invalid_argument", "A reaction is one emoji");
  // Both sides are compared in plain form, so an emoji stored with the sign is also taken back by
  // one sent without it.
  const removed = store.run(
    "DELETE FROM reactions WHERE message_id = ? AND account_id = ? AND replace(emoji, ?, '') = ?",
    messageId,
    account.id,
    PICTURE_SIGN,
    plainEmoji(emoji),
  );
  if (removed === 0) {
    const kinds = store.all<{ emoji: string }>(
      "SELECT DISTINCT replace(emoji, ?, '') AS emoji FROM reactions WHERE message_id = ?",
      PICTURE_SIGN,
      messageId,
    );
    // With 20 kinds present a 21st is refused, but joining one of those 20 still works.
    if (kinds.length >= MOST_KINDS && kinds.every((kind) => kind.emoji !== plainEmoji(emoji)))
      fail("validation", "invalid_argument", "The message has enough different reactions");
    // The emoji is stored as it was sent, which is why the queries above strip the sign.
    store.insert("reactions", {
      message_id: messageId,
      account_id: account.id,
      emoji,
      created_at: Date.now(),
    });
  }
  tellChangedMessage(store, conversation, messageId, changes);
};
