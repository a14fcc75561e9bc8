// What a screen reader says of a message: its beginning where one message is chosen after the
// other, and ten minutes of it when it arrives. Files and cards are named either way.

import { textOfCard } from "@orvane/protocol/cards/spec/contents";
import { cutText, lineBeginning } from "@orvane/protocol/cut-text";
import { inOneLine, stripPreviewMarkup } from "@orvane/protocol/preview-text";
import { wordsOf } from "@orvane/protocol/prose/words";
import { answerAsRead } from "@orvane/protocol/prose-tags";
import type { ChatMessage } from "@orvane/protocol/records/messages";
import { cardAsShown } from "../../cards/card/state-cache.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { messageAsHeard } from "../blocks/message-markdown.ts";
import { useNoticeText } from "../blocks/notice-text.ts";
import type { MessageActions } from "../timeline/message-actions.ts";

export interface MessageContents {
  /** Markdown. */
  readonly words: string;
  readonly files: readonly string[];
  readonly cards: readonly string[];
  /** How the answer ended, or what came of it. They are never cut off with the words. */
  readonly notices?: readonly string[];
}

const LONGEST_LABEL = 300;
/** Nobody listens for longer to what has just come, and each message is read, whoever listens. */
const LONGEST_NEWS = 10_000;
/** A list names a card by its first words. */
const LONGEST_CARD = 100;

const bySentence = new Intl.Segmenter(undefined, { granularity: "sentence" });
const byWord = new Intl.Segmenter(undefined, { granularity: "word" });

/** Ends between two sentences, or else between two words: half a number is another one. */
export function beginningOf(text: string, length = LONGEST_LABEL): string {
  if (text.length <= length) return text;
  const near = text.slice(0, 2 * length);
  const startOf = (parts: Intl.Segmenter) => parts.segment(near).containing(length)?.index ?? 0;
  const sentence = startOf(bySentence);
  if (sentence > length / 2) return `${near.slice(0, sentence).trimEnd()} …`;
  return `${(near.slice(0, startOf(byWord)) || cutText(near, length)).trimEnd()}…`;
}

export function newsOf(markdown: string): string {
  const isCut = markdown.length > LONGEST_NEWS;
  const read = cutText(markdown, LONGEST_NEWS);
  const text = inOneLine(wordsOf(read, { hasItemMarks: true, isCut }).text);
  return isCut ? beginningOf(text, text.length - 1) : text;
}

export function useMessageRowLabel(): (
  name: string | null,
  contents: MessageContents,
) => Required<Pick<MessageActions, "label" | "spoken">> {
  const { t } = useI18n();
  return (name, { words, files, cards, notices = [] }) => {
    const named = files.map((file) => t("desktop.message.file", { name: file }));
    const join = (...parts: readonly string[]) => [...parts, ...notices].filter(Boolean).join("\n");
    const say = (text: string) => (name ? t("desktop.message.row", { name, text }) : text);
    const shortCards = cards.map((card) => lineBeginning(stripPreviewMarkup(card), LONGEST_CARD));
    return {
      label: say(join(beginningOf(stripPreviewMarkup(words)), ...named, ...shortCards)),
      spoken() {
        const wordsOfCards = cards.map((card) => wordsOf(cutText(card, LONGEST_NEWS)).text);
        const text = join(newsOf(words), ...named, ...wordsOfCards);
        // A card on which something is asked speaks for itself.
        return text && say(text);
      },
    };
  };
}

/** What a message of a session holds. It may also say why it broke off or holds nothing. */
export function useSessionContents(): (message: ChatMessage) => MessageContents {
  const noticeText = useNoticeText();
  return (message) => {
    const { author, blocks } = message;
    const markdown = messageAsHeard(message);
    const isCutOff = blocks.some((block) => block.type === "text" && block.isCutOff);
    return {
      words: author === "agent" ? answerAsRead(markdown, isCutOff) : markdown,
      files: blocks.flatMap((block) => (block.type === "attachment" ? [block.name] : [])),
      cards: blocks.flatMap((block) =>
        block.type === "ui" ? [textOfCard(cardAsShown(block.spec))] : [],
      ),
      notices: blocks.map(noticeText),
    };
  };
}
