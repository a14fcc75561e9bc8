import { textOfCard } from "@orvane/protocol/cards/spec/contents";
import { cutText } from "@orvane/protocol/cut-text";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { ChatMessage } from "@orvane/protocol/records/messages";
import { useTurnErrorText } from "../../data/errors.ts";
import { useI18n } from "../../i18n/provider.tsx";

/** What a screen reader says of a message. */
export function useMessageRowLabel(): (name: string | null, text: string) => string {
  const { t } = useI18n();
  return (name, text) => {
    const plain = cutText(stripPreviewMarkup(text), 300);
    return name ? t("desktop.message.row", { name, text: plain }) : plain;
  };
}

/** Some messages only hold files or a card, or say why there is no answer. */
export function useWordsBesideText(): (message: ChatMessage) => string {
  const errorText = useTurnErrorText();
  return ({ blocks }) =>
    blocks
      .flatMap((block) => {
        if (block.type === "attachment") return [block.name];
        if (block.type === "ui") return [textOfCard(block.spec)];
        const isError = block.type === "notice" && block.key === "turn_error";
        return isError ? [errorText("", block)] : [];
      })
      .join(", ");
}
