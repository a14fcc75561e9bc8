import { MessagesSquare } from "lucide-react";
import { useI18n } from "../../i18n/provider.tsx";

interface CenteredProps {
  readonly title: string;
  readonly description?: string;
}

function Centered({ title, description }: CenteredProps) {
  return (
    <div className="flex min-h-0 grow flex-col items-center justify-center gap-2 p-8 text-center">
      <MessagesSquare className="mb-2 size-10 text-faint-foreground" strokeWidth={1.25} />
      <h2 className="font-medium text-sm">{title}</h2>
      {description && <p className="text-muted-foreground">{description}</p>}
    </div>
  );
}

export function NoConversation() {
  const { t } = useI18n();
  return <Centered title={t("desktop.conversation.select")} />;
}

export function StartConversation({ name }: { readonly name: string }) {
  const { t } = useI18n();
  return (
    <Centered
      title={t("desktop.conversation.empty_title", { name })}
      description={t("desktop.conversation.empty_hint")}
    />
  );
}
