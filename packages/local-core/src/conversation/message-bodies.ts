// What is written and attached, as the body of a message: blocks between two people, one text
// with its files in a group.

import { lineBeginning } from "@orvane/protocol/cut-text";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { ReplyTarget } from "@orvane/protocol/records/drafts";
import type { GroupMessage, MessageBlock } from "@orvane/protocol/records/messages";
import { fileUrl, sizeText } from "../files/file-store.ts";
import type { FileRow } from "../store/rows.ts";

export interface ChatBody {
  readonly blocks: readonly MessageBlock[];
  /** The conversation in which a colleague was asked for this, and handed it on. */
  readonly handed_on_in?: string;
  /** What that goes back to: whoever works on it shares what was done. */
  readonly question?: string;
}

export type GroupBody = Pick<
  GroupMessage,
  | "content"
  | "is_cut_off"
  | "has_failed"
  | "entities"
  | "attachments"
  | "reply_to_id"
  | "system_event"
  | "ui"
  | "error"
  | "agent_sends"
>;

/** Pages show drawings as files. */
function isImage({ mime_type: type }: FileRow): boolean {
  return type.startsWith("image/") && type !== "image/svg+xml";
}

interface GroupWords {
  readonly content: string;
  readonly entities: readonly unknown[];
  readonly replyTo: ReplyTarget | null;
}

export function groupBody(
  { content, entities, replyTo }: GroupWords,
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
    ...(replyTo && { reply_to_id: replyTo.message_id }),
    ...(files.length > 0 && { attachments: { images, files: others } }),
  };
}

export function chatBody(
  { content }: { readonly content: string },
  files: readonly FileRow[],
): ChatBody {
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

/** The beginning of the first message, as it reads. */
export function titleFrom(content: string): string {
  return lineBeginning(stripPreviewMarkup(content) || content.trim(), TITLE_LENGTH);
}
