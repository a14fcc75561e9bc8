import { textOfCard } from "@orvane/protocol/cards/spec/contents";
import { cutText } from "@orvane/protocol/cut-text";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { ChatMessage } from "@orvane/protocol/records/messages";
import { useTurnErrorText } from "../../data/errors.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { messageToMarkdown } from "../blocks/message-markdown.ts";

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
  const errorText = useTurnErrorText();
  return (name, message) => {
    const words = messageToMarkdown(message) || wordsBesideText(message);
    const failure = message.blocks
      .flatMap((block) =>
        block.type === "notice" && block.key === "turn_error" ? [errorText("", block)] : [],
      )
      .join(", ");
    // However long the words are, the reason is never cut off with them.
    return words && failure
      ? `${rowLabel(name, words)}… ${failure}`
      : rowLabel(name, words || failure);
  };
}
