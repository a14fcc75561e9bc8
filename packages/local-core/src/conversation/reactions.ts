import type { Command } from "../call.ts";
import { notFound } from "../failure.ts";
import { text } from "../input.ts";
import { findPlace, holdsMessage } from "./access.ts";
import { tellChangedMessage } from "./message-news.ts";
import { PICTURE_SIGN, plainEmoji } from "./plain-emoji.ts";

/** The longest emoji are families joined by invisible characters. */
const EMOJI_LENGTH = 32;

export const toggleReaction: Command<"conv.toggleReaction"> = (
  { store, account },
  args,
  changes,
) => {
  const streamId = text(args, "convStreamId");
  const { conversation } = findPlace(store, text(args, "workspaceId"), streamId, account.id);
  const messageId = text(args, "messageId");
  const emoji = text(args, "emoji");
  if (!holdsMessage(store, conversation, messageId) || emoji === "" || emoji.length > EMOJI_LENGTH)
    notFound("The message");
  const removed = store.run(
    "DELETE FROM reactions WHERE message_id = ? AND account_id = ? AND replace(emoji, ?, '') = ?",
    messageId,
    account.id,
    PICTURE_SIGN,
    plainEmoji(emoji),
  );
  if (removed === 0) {
    store.run(
      "INSERT INTO reactions (message_id, account_id, emoji, created_at) VALUES (?, ?, ?, ?)",
      messageId,
      account.id,
      emoji,
      Date.now(),
    );
  }
  tellChangedMessage(store, conversation, messageId, changes);
};
