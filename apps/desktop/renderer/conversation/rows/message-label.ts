import { cutText } from "@orvane/protocol/cut-text";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import { useI18n } from "../../i18n/provider.tsx";

/** What a screen reader says of a message. */
export function useMessageRowLabel(): (name: string | null, text: string) => string {
  const { t } = useI18n();
  return (name, text) => {
    const plain = cutText(stripPreviewMarkup(text), 300);
    return name ? t("desktop.message.row", { name, text: plain }) : plain;
  };
}
