// Looking again for the agent programs on a computer. What it finds arrives with the
// list of computers; here people only hear how it went.

import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { coreErrorText } from "../../data/errors.ts";
import { useApiRequest } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";

export function useProgramDetection() {
  const { t } = useI18n();
  const toast = useToast();
  const workspaceId = useWorkspaceId();
  const { execute, pending } = useApiRequest();
  const detect = async (computerId: string): Promise<void> => {
    const path = `/api/app/computers/${encodeURIComponent(computerId)}/refresh`;
    const result = await execute({ method: "POST", path, workspaceId });
    if (!result.ok) {
      toast.error(coreErrorText(t, result.error, t("settings.computers.refresh_agents_failed")));
      return;
    }
    const { computer } = result.data as { readonly computer?: ComputerRecord };
    const count = (computer?.capabilities.agents ?? []).filter(({ error }) => error).length;
    if (count > 0) toast.warning(t("settings.computers.agents_refreshed_with_warnings", { count }));
    else toast.success(t("settings.computers.agents_refreshed"));
  };
  return { detect, isDetecting: pending };
}
