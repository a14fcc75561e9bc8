import { useI18n } from "../../i18n/provider.tsx";

/** Others, and the reader a week later, would take half an answer for a whole one. */
export function StoppedNote() {
  const { t } = useI18n();
  return (
    <p className="select-none text-muted-foreground text-xs">
      {t("desktop.conversation.step_stopped")}
    </p>
  );
}
