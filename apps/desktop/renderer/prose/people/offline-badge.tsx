import { Badge } from "../../design/badge.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useAgentComputer } from "./agent-computer.ts";

interface OfflineBadgeProps {
  readonly computerId: string | null | undefined;
}

/** An agent on somebody's computer is away when that computer is. */
export function OfflineBadge({ computerId }: OfflineBadgeProps) {
  const { t } = useI18n();
  const computer = useAgentComputer(computerId);
  if (computer === undefined || computer?.state === "online") return null;
  return <Badge>{t("settings.computers.state_offline")}</Badge>;
}
