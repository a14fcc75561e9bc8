// The settings' tab of the workspace's computers. The machine that the application
// runs on may be one of them: it is found through the program that links it.

import type { HostStatus } from "@orvane/protocol/records/computers";
import { Monitor, TriangleAlert } from "lucide-react";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useHostStatus } from "../../data/host-status.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { platformName } from "../../design/keys.ts";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { ComputerDetail } from "./computer-detail.tsx";
import type { ThisComputerEntry } from "./computer-identity.tsx";
import { ComputerList } from "./computer-list.tsx";
import { useComputersList, usePolling } from "./computers-api.ts";

const REFETCH_MS = 15_000;

export function ComputersSettings() {
  const workspaceId = useWorkspaceId();
  const { data: host, isError } = useHostStatus(workspaceId, workspaceId !== "", false);
  const { refetch } = useComputersList();
  // A computer may be joining on another machine, with this window out of sight.
  usePolling(refetch, REFETCH_MS, { whileHidden: true });
  const thisComputer = useThisComputer(host);
  const waiting = !host && !isError;
  const link = host?.workspace_link;
  const header = () => {
    if (waiting) return <Skeleton className="h-18" />;
    if (!host || (link?.state === "linked" && !link.active_computer_use)) return null;
    return (
      <ThisComputerLinkPanel
        host={host}
        workspaceId={workspaceId}
        onLinkChanged={() => void refetch()}
      />
    );
  };
  return <ComputersPage thisComputer={thisComputer} header={header()} waiting={waiting} />;
}

function useThisComputer(host: HostStatus | undefined): ThisComputerEntry | undefined {
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  const { data, refetch } = useComputersList();
  const { execute: disconnectSpace } = useCoreCommand("host.disconnectSpace");
  const computers = data?.computers ?? [];
  const link = host?.workspace_link;
  const found =
    computers.find(({ id }) => id === link?.computer_id) ??
    computers.find(({ machine_id: machine }) => machine && machine === host?.machine_id);
  if (!found) return undefined;
  const entry = {
    id: found.id,
    label: t(platformName === "macos" ? "desktop.computer.badge" : "desktop.computer.title"),
  };
  if (found.id !== link?.computer_id && link?.state !== "linked") return entry;
  const disconnect = async () => {
    const result = await disconnectSpace({ workspaceId });
    if (result.ok) void refetch();
    return result;
  };
  return { ...entry, disconnect };
}

interface ComputersPageProps {
  readonly thisComputer: ThisComputerEntry | undefined;
  readonly header: ReactNode;
  readonly waiting?: boolean;
}

function ComputersPage({ thisComputer, header, waiting = false }: ComputersPageProps) {
  const [chosen, setChosen] = useState<string | null>(null);
  const container = useRef<HTMLDivElement>(null);
  const shown = useRef(chosen);
  useEffect(() => {
    if (shown.current === chosen) return;
    shown.current = chosen;
    container.current?.scrollIntoView({ block: "start" });
  }, [chosen]);
  return (
    <div ref={container} className="scroll-mt-12">
      {chosen ? (
        <ComputerDetail
          key={chosen}
          id={chosen}
          thisComputer={chosen === thisComputer?.id ? thisComputer : undefined}
          onBack={() => setChosen(null)}
        />
      ) : (
        <ComputerList
          thisComputer={thisComputer}
          header={header}
          waiting={waiting}
          onOpen={setChosen}
        />
      )}
    </div>
  );
}

interface ThisComputerLinkPanelProps {
  readonly host: HostStatus;
  readonly workspaceId: string;
  readonly onLinkChanged: () => void;
}

function ThisComputerLinkPanel({ host, workspaceId, onLinkChanged }: ThisComputerLinkPanelProps) {
  const { t } = useI18n();
  const { execute, pending } = useCoreCommand("host.connectSpace");
  const { active_computer_use: use, state } = host.workspace_link ?? {};
  const connect = async () => {
    const result = await execute({ workspaceId, computerUse: false });
    if (result.ok) onLinkChanged();
  };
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
