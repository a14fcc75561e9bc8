/*
 * Draws a fixed, translated note in the place of a card that can't be shown.
 */
import { useI18n } from "../i18n/provider.tsx";

export function UnsupportedCard() {
  const { t } = useI18n();
  return (
    <div role="note" className="max-w-[500px] rounded-xl border bg-card px-4 py-3">
      <div className="font-medium">{t("desktop.card.unsupported_title")}</div>
      <p className="mt-1 text-muted-foreground">{t("desktop.card.unsupported_body")}</p>
    </div>
  );
}
