// Connects this computer to the space on screen, and tells who is using it.

import type { HostStatus } from "@orvane/protocol/records/computers";
import { Monitor, TriangleAlert } from "lucide-react";
import { useCoreCommand, useCoreQuery } from "../../data/hooks.ts";
import { Button } from "../../design/button.tsx";
import { say } from "../../design/spoken.ts";
import { useI18n } from "../../i18n/provider.tsx";

interface ThisComputerLinkPanelProps {
  readonly host: HostStatus;
  readonly workspaceId: string;
  readonly onLinkChanged?: () => void;
}

export function ThisComputerLinkPanel({
  host,
  workspaceId,
  onLinkChanged,
}: ThisComputerLinkPanelProps) {
  const { t } = useI18n();
  const { execute, pending } = useCoreCommand("host.connectSpace");
  const { data: own } = useCoreQuery(["computer"], "computer.getStatus", {});
  const { execute: setPaused } = useCoreCommand("computer.setPaused");
  const { active_computer_use: use, state } = host.workspace_link;
  const connect = async () => {
    const result = await execute({ workspaceId, computerUse: false });
    if (!result.ok) return;
    // Connected, it is promised to work.
    if (own?.paused) await setPaused({ paused: false });
    say(t("desktop.computer.linked"));
    onLinkChanged?.();
  };
  if (state === "linked" && !use) return null;
  return (
    <div className="flex flex-col gap-3">
      {use && (
        <div className="flex gap-3 rounded-xl bg-warning-soft px-4 py-3 text-warning">
          <TriangleAlert className="mt-0.5 size-4 shrink-0" />
          <div>
            <div className="font-medium">
              {t("desktop.computer.controlling", {
                operator: use.operator_name,
                app: use.target_app,
              })}
            </div>
            <p className="text-xs">{t("desktop.computer.stop_hint")}</p>
          </div>
        </div>
      )}
      {state !== "linked" && (
        <div className="flex flex-wrap items-center gap-3 rounded-xl border bg-card px-4 py-3">
          <Monitor className="size-5 shrink-0 text-muted-foreground" />
          <div className="min-w-0 grow basis-48">
            <div className="font-medium">{t("desktop.computer.connect_title")}</div>
            <p className="text-muted-foreground text-xs">
              {t("desktop.computer.space_connect_hint")}
            </p>
          </div>
          <Button loading={pending} onClick={() => void connect()}>
            {t("desktop.computer.connect")}
          </Button>
        </div>
      )}
    </div>
  );
}
