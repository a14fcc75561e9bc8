// Brings the program of a computer up to date, from here or by a command there.

import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { RefreshCw } from "lucide-react";
import { useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { useToast } from "../../design/toast.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";
import { CommandStep, FoldingPanel } from "./folding-panel.tsx";
import { hostInstallCommand, safeCommandOrigin } from "./host-commands.ts";
import { describeHostClient } from "./host-version.ts";
import { RuntimeInstallPanel } from "./install-panel.tsx";

function useHostUpdate(id: string) {
  const text = useNamespacedT("settings.computers");
  const toast = useToast();
  const workspaceId = useWorkspaceId();
  const { execute, pending: running } = useCoreCommand("POST /api/app/computers/{id}/update", {
    failed: text("vyn_update_failed"),
    reasons: { computer_busy: null, computer_busy_elsewhere: text("vyn_update_busy_elsewhere") },
  });
  /** Tasks run there, which an update would stop. */
  const [isBusy, setIsBusy] = useState(false);
  const update = async (force: boolean) => {
    setIsBusy(false);
    const result = await execute({ id, workspaceId, body: { force } });
    if (!result.ok) {
      setIsBusy(result.error.code === "computer_busy");
      return;
    }
    const { started, updated, latest = "", current = "" } = result.data;
    if (started) toast.success(text("host_update_started", { version: latest }));
    else if (updated) toast.success(text("vyn_updated", { version: latest }));
    else toast.success(text("vyn_up_to_date", { version: current }));
  };
  return { update, running, isBusy, postpone: () => setIsBusy(false) };
}

interface UpdatePanelProps {
  readonly computer: ComputerRecord;
  readonly isWanted: boolean;
}

export function UpdatePanel({ computer, isWanted }: UpdatePanelProps) {
  const text = useNamespacedT("settings.computers");
  const origin = useWorkspaceIdentity()?.origin ?? "";
  const { update, running, isBusy, postpone } = useHostUpdate(computer.id);
  const announced = computer.host_update || computer.vyn_update;
  const canUpdate = announced && computer.can.edit && computer.state === "online";
  const command = safeCommandOrigin(origin) && hostInstallCommand(origin);
  return (
    <FoldingPanel
      icon={RefreshCw}
      title={text("program_update_title")}
      hint={
        <>
          {text("program_update_hint")}
          <br />
          {text("program_version", { version: describeHostClient(computer) })}
        </>
      }
      initiallyOpen={isWanted}
    >
      {canUpdate && (
        <div className="flex items-center justify-between gap-3 rounded-lg bg-muted px-3 py-2">
          {text("vyn_update_available", { version: announced })}
          <Button size="sm" disabled={running} onClick={() => void update(false)}>
            {text(running ? "vyn_updating" : "vyn_update_now")}
          </Button>
        </div>
      )}
      {isBusy && (
        <div
          role="alert"
          className="flex flex-wrap items-center justify-end gap-2 rounded-lg border border-warning/50 px-3 py-2"
        >
          <span className="mr-auto">{text("vyn_update_busy")}</span>
          <Button size="sm" variant="outline" onClick={postpone}>
            {text("vyn_update_later")}
          </Button>
          <Button
            size="sm"
            variant="destructive"
            disabled={running}
            onClick={() => void update(true)}
          >
            {text("vyn_update_anyway")}
          </Button>
        </div>
      )}
      {(command || !origin) && (
        <CommandStep
          title={text("program_update_command")}
          description={text("program_update_detail")}
        >
          <RuntimeInstallPanel action="upgrade" command={command} origin={origin} />
        </CommandStep>
      )}
    </FoldingPanel>
  );
}
