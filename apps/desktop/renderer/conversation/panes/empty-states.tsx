import { EmptyState } from "../../design/states.tsx";
import { useI18n } from "../../i18n/provider.tsx";

export function NoConversation() {
  const { t } = useI18n();
  return (
    <EmptyState kind="empty" title={t("desktop.conversation.select")} className="min-h-0 grow" />
  );
}

export function StartConversation({ name }: { readonly name: string }) {
  const { t } = useI18n();
  return (
    <EmptyState
      kind="empty"
      title={t("desktop.conversation.empty_title", { name })}
      description={t("desktop.conversation.empty_hint")}
      className="min-h-0 grow"
    />
  );
}
