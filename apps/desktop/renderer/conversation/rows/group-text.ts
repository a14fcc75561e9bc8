import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { AnsweredMessage, GroupMessage } from "@orvane/protocol/records/messages";
import { useTurnErrorText } from "../../data/errors.ts";

export function groupSenderKey({ kind, id, name }: GroupMessage["sender"]): string {
  return `${kind}:${id || name}`;
}

/** One plain line; marks are dropped wherever a line begins with them. */
export function replyPreviewText(text: string): string {
  return stripPreviewMarkup(text.replace(/^[ \t]*(?:[#>*-]+[ \t]+)+/gm, ""));
}

/** What a line says of a message. Some hold nothing but files. */
export function useMessageLine(): (message: Omit<AnsweredMessage, "id" | "sender">) => string {
  const errorText = useTurnErrorText();
  return ({ content, error, attachments }) => {
    const { images = [], files = [] } = attachments ?? {};
    const names = [...images.map(({ alt = "" }) => alt), ...files.map(({ name }) => name)];
    return errorText(content, error) || names.filter(Boolean).join(", ");
  };
}
