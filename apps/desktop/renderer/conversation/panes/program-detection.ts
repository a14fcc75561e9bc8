// Looking again for the agent programs on a computer. What it finds arrives with the
// list of computers; here people only hear how it went.

import { useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";

export function useProgramDetection() {
  const { t } = useI18n();
  const toast = useToast();
  const workspaceId = useWorkspaceId();
  const { execute, pending } = useCoreCommand(
    "POST /api/app/computers/{id}/refresh",
    t("settings.computers.refresh_agents_failed"),
  );
  const detect = async (id: string): Promise<void> => {
    const result = await execute({ id, workspaceId });
    if (!result.ok) return;
    const count = result.data.computer.capabilities.agents.filter(({ error }) => error).length;
    if (count > 0) toast.warning(t("settings.computers.agents_refreshed_with_warnings", { count }));
    else toast.success(t("settings.computers.agents_refreshed"));
  };
  return { detect, isDetecting: pending };
}
