// The pictures and films of a conversation, in the order of its messages, for the
// viewer to step through.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { readProse, treeOf } from "@orvane/protocol/prose/prose-text";
import type {
  ChatMessage,
  GroupMessage,
  OutboxAttachment,
  OutboxItem,
} from "@orvane/protocol/records/messages";
import type { Nodes } from "mdast";
import { useEffect } from "react";
import { toMediaUrl } from "../../data/media-url.ts";
import type { MediaItem } from "../../data/store/media.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { artifactKindOf, isPicture } from "../../design/files/kinds.ts";
import { fileNameWithExtension, isSvgFile } from "../../design/files/names.ts";

type Report = (item: MediaItem) => void;

function collectMarkdownImages(text: string, report: Report): void {
  // Spares the parser for text that can't hold an inline image.
  if (!text.includes("![")) return;
  // A stack with the first passage on top. Passages and children are both pushed in reverse, so
  // `pop` yields them in reading order: for children A and B, B is pushed first, and A with all it
  // contains comes out before B.
  const nodes: Nodes[] = readProse(text, false)
    .passages.map((passage) => treeOf(passage))
    .reverse();
  for (let node = nodes.pop(); node; node = nodes.pop()) {
    if ("children" in node) nodes.push(...[...node.children].reverse());
    // Fenced code is a node of another type, so image marks inside it are never reported.
    if (node.type !== "image") continue;
    const url = toMediaUrl(node.url);
    // An empty alt text falls back to a name made from the address, which may be no more than
    // ".jpg".
    const name = node.alt || fileNameWithExtension({ name: "", url });
    if (!isSvgFile({ url, name })) report({ url, name, kind: "image" });
  }
}

type AttachmentPreview = Pick<OutboxAttachment, "url" | "name"> &
  Partial<Pick<OutboxAttachment, "mime_type" | "size_bytes">> & { readonly kind?: "image" };

export interface MediaSource {
  readonly content: string;
  readonly attachments_preview: readonly AttachmentPreview[];
}

export function collectConversationMedia(messages: readonly MediaSource[], report: Report): void {
  for (const { content, attachments_preview: attachments } of messages) {
    collectMarkdownImages(content, report);
    for (const attachment of attachments) {
      const { mime_type: mimeType, size_bytes: sizeBytes } = attachment;
      const url = toMediaUrl(attachment.url);
      const file = { url, name: attachment.name, kind: attachment.kind, mimeType };
      // Either sign is enough: the kind worked out from the file, or a MIME type that begins with
      // `video/`.
      const isVideo = artifactKindOf(file) === "video" || Boolean(mimeType?.startsWith("video/"));
      // Drops attachments without an address, and those that are neither film nor picture, such as
      // a PDF.
      if (!url || (!isVideo && !isPicture(file))) continue;
      const name = attachment.name || fileNameWithExtension(file);
      report({ url, name, kind: isVideo ? "video" : "image", sizeBytes, mimeType });
    }
  }
}

/** Any of the message records, as the collector reads them. */
function mediaSource(message: MessageRecord): MediaSource {
  // The shape of the record decides, tested in this order: a ready preview list is used as it is,
  // then blocks, then separate lists of images and files.
  if ("attachments_preview" in message) return message;
  if ("blocks" in message) {
    const { blocks } = message;
    // The blank line between blocks keeps the Markdown of one from running into the next. All text
    // is gathered ahead of the attachments, so its pictures come first even if an attachment block
    // stood before them.
    return {
      content: blocks.map((block) => (block.type === "text" ? block.text : "")).join("\n\n"),
      attachments_preview: blocks.flatMap((block) =>
        block.type === "attachment" && block.url
          ? [
              {
                url: block.url,
                name: block.name,
                ...(block.kind === "image" && { kind: block.kind }),
                ...(block.sizeBytes !== undefined && { size_bytes: block.sizeBytes }),
              },
            ]
          : [],
      ),
    };
  }
  // Either list, or the whole record of attachments, may be missing. Images are marked as such
  // because they carry no MIME type here, and their alt text need not have an ending.
  const { images = [], files = [] } = message.attachments ?? {};
  return {
    content: message.content,
    attachments_preview: [
      ...images.map(({ url, alt = "", size }) => ({
        url,
        name: alt,
        kind: "image" as const,
        ...(size !== undefined && { size_bytes: size }),
      })),
      ...files.map(({ url, name, size }) => ({ url, name, size_bytes: size })),
    ],
  };
}

type MessageRecord = ChatMessage | GroupMessage | OutboxItem;

/** All that is attached to a message, in whichever form its record has it. */
export const attachedTo = (message: ChatMessage | GroupMessage) =>
  mediaSource(message).attachments_preview;

/**
 * One shared array, since a fresh `[]` as the default would be a new dependency at each render and
 * register the media again each time.
 */
const noOutbox: readonly never[] = [];

/** Lets the viewer step through all that the conversation shows. */
export function useConversationMedia(
  convStreamId: ConvStreamId,
  messages: readonly (ChatMessage | GroupMessage)[],
  outbox: readonly OutboxItem[] = noOutbox,
): void {
  const { registerConversationMedia } = useWorkbenchActions();
  // What the registration returns becomes the effect's cleanup. The messages are read only when
  // the registered function is called, not at each change.
  useEffect(
    () =>
      registerConversationMedia(convStreamId, () => {
        // The first item with an address wins, and a Map keeps the order of insertion, so a
        // picture repeated later keeps its first place and name.
        const items = new Map<string, MediaItem>();
        collectConversationMedia([...messages, ...outbox].map(mediaSource), (item) => {
          if (!items.has(item.url)) items.set(item.url, item);
        });
        return [...items.values()];
      }),
    [convStreamId, messages, outbox, registerConversationMedia],
  );
}
