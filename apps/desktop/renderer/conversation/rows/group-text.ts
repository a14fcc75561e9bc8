import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { GroupMessage } from "@orvane/protocol/records/messages";

export function groupSenderKey({ kind, id, name }: GroupMessage["sender"]): string {
  return `${kind}:${id || name}`;
}

/** One plain line; marks are dropped wherever a line begins with them. */
export function replyPreviewText(text: string): string {
  return stripPreviewMarkup(text.replace(/^[ \t]*(?:[#>*-]+[ \t]+)+/gm, ""));
}
