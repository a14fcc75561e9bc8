/*
 * Reduces a message to its words, file names and card texts, and from those to the single line
 * used in quotes and reply excerpts. The line is built on the same contents that row labels use,
 * so both agree on what a message says. A separate key tells whether two messages have the same
 * sender.
 */
import { textOfCard } from "@orvane/protocol/cards/spec/contents";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import { answerAsRead } from "@orvane/protocol/prose-tags";
import type { GroupMessage } from "@orvane/protocol/records/messages";
import { useTurnErrorText } from "../../data/errors.ts";
import type { MessageContents } from "./message-label.ts";

export function groupSenderKey({ kind, id, name }: GroupMessage["sender"]): string {
  // The kind keeps an agent and a person with equal ids apart. Without an id the name decides: a
  // user Ann gives user:Ann.
  return `${kind}:${id || name}`;
}

/** One plain line without the marks of items. */
export const replyPreviewText = (text: string): string =>
  stripPreviewMarkup(text, "agent", "without item marks");

type LineSource = Pick<GroupMessage, "content" | "is_cut_off" | "error" | "attachments" | "ui"> & {
  readonly sender: { readonly name: string; readonly kind?: string };
};

export function useGroupContents(): (message: LineSource) => MessageContents {
  const errorText = useTurnErrorText();
  return ({ sender, content: written, is_cut_off, error, attachments, ui }) => {
    // Only answers of agents are cleaned for reading; what people wrote stays as it is.
    const content = sender.kind === "agent" ? answerAsRead(written, is_cut_off) : written;
    const { images = [], files = [] } = attachments ?? {};
    return {
      words: errorText(content, error),
      files: [...images.map(({ alt = "" }) => alt), ...files.map(({ name }) => name)].filter(
        Boolean,
      ),
      cards: [textOfCard(ui)].filter(Boolean),
    };
  };
}

/** What a line says of a message. Some hold nothing but files or a card. */
export function useMessageLine(): (message: LineSource) => string {
  const contentsOf = useGroupContents();
  return (message) => {
    // Files and cards count only when there are no words.
    const { words, files, cards } = contentsOf(message);
    return words || [...files, ...cards].join(", ");
  };
}
