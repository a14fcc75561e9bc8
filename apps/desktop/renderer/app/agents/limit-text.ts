import { useWorkspaceIdentity } from "../../data/workspace.ts";
import type { PlainTextKey } from "../../i18n/catalogs/en.ts";
import { useI18n } from "../../i18n/provider.tsx";

/** Why there is no room for another agent. Services that people run themselves sell no upgrade. */
export function useAgentLimitText(sold: PlainTextKey = "agent-marketplace.limit_reached"): string {
  const { t } = useI18n();
  return t(useWorkspaceIdentity()?.at_service ? "desktop.agents.most_made" : sold);
}
