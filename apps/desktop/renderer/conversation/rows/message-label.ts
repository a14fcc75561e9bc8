import { textOfCard } from "@orvane/protocol/cards/spec/contents";
import { cutText } from "@orvane/protocol/cut-text";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import { answerAsRead } from "@orvane/protocol/prose-tags";
import type { ChatMessage } from "@orvane/protocol/records/messages";
import { useI18n } from "../../i18n/provider.tsx";
import { messageToMarkdown } from "../blocks/message-markdown.ts";
import { useNoticeText } from "../blocks/notice-text.ts";

/** What a screen reader says of a message. */
export function useMessageRowLabel(): (name: string | null, text: string) => string {
  const { t } = useI18n();
  return (name, text) => {
    const plain = cutText(stripPreviewMarkup(text), 300);
    return name ? t("desktop.message.row", { name, text: plain }) : plain;
  };
}

/** Some messages only hold files or a card. */
const wordsBesideText = ({ blocks }: ChatMessage) =>
  blocks
    .flatMap((block) => {
      if (block.type === "attachment") return [block.name];
      return block.type === "ui" ? [textOfCard(block.spec)] : [];
    })
    .join(", ");

/** The same for a message of a session, which may also say why it broke off or holds nothing. */
export function useSessionRowLabel(): (name: string | null, message: ChatMessage) => string {
  const rowLabel = useMessageRowLabel();
  const noticeText = useNoticeText();
  return (name, message) => {
    const markdown = messageToMarkdown(message);
    const isCutOff = message.blocks.some((block) => block.type === "text" && block.isCutOff);
    const said = message.author === "agent" ? answerAsRead(markdown, isCutOff) : markdown;
    const words = said || wordsBesideText(message);
    const notices = message.blocks.map(noticeText).filter(Boolean).join(", ");
    // However long the words are, the notices are never cut off with them.
    return words && notices
      ? `${rowLabel(name, words)}… ${notices}`
      : rowLabel(name, words || notices);
  };
}
