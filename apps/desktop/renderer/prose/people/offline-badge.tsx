import { useApiQuery } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { Badge } from "../../design/badge.tsx";
import { useI18n } from "../../i18n/provider.tsx";

interface OfflineBadgeProps {
  /** Where the agent works; null for one that needs nobody's computer. */
  readonly computerId: string | null | undefined;
}

/** An agent on somebody's computer is away when that computer is. */
export function OfflineBadge({ computerId }: OfflineBadgeProps) {
  const { t } = useI18n();
  const { data } = useApiQuery(
    "GET /api/app/computers",
    { workspaceId: useWorkspaceId() },
    { enabled: Boolean(computerId) },
  );
  if (!computerId || !data) return null;
  const isThere = data.computers.some(({ id, state }) => id === computerId && state === "online");
  return isThere ? null : <Badge>{t("settings.computers.state_offline")}</Badge>;
}
