import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { RefreshCw } from "lucide-react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/** Looks for programs on those computers that can be asked; what it finds comes with their list. */
export function ScanAgain({ computers }: { readonly computers: readonly ComputerRecord[] }) {
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  const { execute, pending } = useCoreCommand("POST /api/app/computers/{id}/refresh");
  const reachable = computers.filter(({ state, can }) => state === "online" && can.edit);
  if (reachable.length === 0) return null;
  return (
    <Button
      size="sm"
      variant="outline"
      disabled={pending}
      onClick={() => {
        for (const { id } of reachable) void execute({ id, workspaceId });
      }}
    >
      <RefreshCw className={pending ? "animate-spin" : ""} />
      {t("settings.computers.add_agents.rescan")}
    </Button>
  );
}
