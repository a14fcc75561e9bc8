// A message enters its conversation, and the teammates hear it.

import type { MessageBlock } from "@orvane/protocol/records/messages";
import { firstNameOf } from "../account/accounts.ts";
import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import { fileUrl, sizeText } from "../files/file-store.ts";
import { type Arguments, optionalText } from "../input.ts";
import type { FileRow } from "../store/rows.ts";
import type { Place } from "./access.ts";
import { addMessage, type ChatBody, type GroupBody } from "./messages.ts";
import { tellReaders } from "./notices.ts";
import { markRead } from "./read-marks.ts";

export interface Outgoing {
  /** Given by the sender. */
  readonly id?: string;
  readonly content: string;
  readonly entities: readonly unknown[];
  readonly replyTo: Arguments | null;
  readonly fileKeys: readonly string[];
}

export function deliver(
  { core, store, account }: Call,
  place: Place,
  message: Outgoing,
  files: readonly FileRow[],
  changes: Changes,
): void {
  const { conversation, streamId } = place;
  const author = { kind: "user", id: account.id, name: account.name } as const;
  const body = conversation.kind === "group" ? groupBody(message, files) : chatBody(message, files);
  const sent = addMessage(store, place, {
    ...(message.id !== undefined && { id: message.id }),
    author,
    body,
    now: Date.now(),
  });
  if (conversation.kind === "session" && conversation.title === null) {
    const title = titleFrom(message.content) || files[0]?.name;
    if (title) store.run("UPDATE conversations SET title = ? WHERE id = ?", title, conversation.id);
  }
  markRead(store, account.id, conversation.id, changes);
  tellReaders(core, conversation, sent, changes);
  changes.conversation(streamId);
  changes.inboxWith(conversation);
  const firstName = firstNameOf(account);
  const heard = { ...message, messageId: sent.id, files, firstName, personId: account.id };
  core.teammates.hear(place, heard, changes);
}

function isImage(file: FileRow): boolean {
  return file.mime_type.startsWith("image/");
}

export function groupBody(
  { content, entities, replyTo }: Pick<Outgoing, "content" | "entities" | "replyTo">,
  files: readonly FileRow[],
): GroupBody {
  const images = files
    .filter(isImage)
    .map((file) => ({ id: file.key, url: fileUrl(file), alt: file.name, size: file.size }));
  const others = files
    .filter((file) => !isImage(file))
    .map((file) => ({ name: file.name, url: fileUrl(file), size: file.size }));
  return {
    content,
    entities,
    ...(replyTo && { reply_to_id: optionalText(replyTo, "message_id") }),
    ...(files.length > 0 && { attachments: { images, files: others } }),
  };
}

function chatBody({ content }: Outgoing, files: readonly FileRow[]): ChatBody {
  const words: readonly MessageBlock[] = content === "" ? [] : [{ type: "text", text: content }];
  return { blocks: [...words, ...files.map(attachmentBlock)] };
}

export function attachmentBlock(file: FileRow): MessageBlock {
  return {
    type: "attachment",
    name: file.name,
    url: fileUrl(file),
    size: sizeText(file.size),
    sizeBytes: file.size,
    ...(isImage(file) && { kind: "image" }),
  };
}

const TITLE_LENGTH = 60;

/** The beginning of the first message, without the mark of an answered card. */
export function titleFrom(content: string): string {
  const line = content
    .replace(/^\[ui-submit[^\]]*\]/, "")
    .replace(/\s+/g, " ")
    .trim();
  const characters = [...line];
  return characters.length > TITLE_LENGTH
    ? `${characters
        .slice(0, TITLE_LENGTH - 1)
        .join("")
        .trimEnd()}…`
    : line;
}
