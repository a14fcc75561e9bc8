// The settings' tab of the workspace's computers. The machine that the application
// runs on may be one of them: it is found through the program that links it.

import type { HostStatus } from "@orvane/protocol/records/computers";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useComputersList } from "../../data/computers.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { useHostStatus } from "../../data/host-status.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { platformName } from "../../design/keys.ts";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { ComputerDetail } from "./computer-detail.tsx";
import type { ThisComputerEntry } from "./computer-identity.tsx";
import { ComputerList } from "./computer-list.tsx";
import { usePolling } from "./polling.ts";
import { ThisComputerLinkPanel } from "./this-computer-link.tsx";

const REFETCH_MS = 15_000;

/**
 * Joins two sources: the status of the host on this machine and the workspace's list of computers.
 * The first gives the link panel above the list, and both together tell which entry is this
 * machine.
 */
export function ComputersSettings() {
  const workspaceId = useWorkspaceId();
  const { data: host, isError } = useHostStatus(workspaceId, true, false);
  const { refetch } = useComputersList();
  // A computer may be joining on another machine, with this window out of sight.
  usePolling(refetch, REFETCH_MS, { whileHidden: true });
  const thisComputer = useThisComputer(host);
  // Ends with an error too. The header then stays empty, and the list is shown without the link
  // panel.
  const waiting = !host && !isError;
  const header = () => {
    if (waiting) return <Skeleton className="h-18" />;
    if (!host) return null;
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
  // The id from the link wins. If the list has no such computer, the machine id decides, and it
  // must not be empty: otherwise a record without one could match a host without one.
  const found =
    computers.find(({ id }) => id === link?.computer_id) ??
    computers.find(({ machine_id: machine }) => machine && machine === host?.machine_id);
  if (!found) return undefined;
  const entry = {
    id: found.id,
    label: t(platformName === "macos" ? "desktop.computer.badge" : "desktop.computer.title"),
  };
  // Disconnecting is offered if the link names this very computer or is in the state "linked". A
  // computer known by its machine id alone, with a link state of "none", gets just the label.
  if (found.id !== link?.computer_id && link?.state !== "linked") return entry;
  // The result goes back to the caller, which can then keep its question open after a refusal. The
  // list is fetched again only after a success.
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

/**
 * Shows either the list or the details of one chosen computer. The details are keyed by id, so no
 * state passes from one computer to another.
 */
function ComputersPage({ thisComputer, header, waiting = false }: ComputersPageProps) {
  const [chosen, setChosen] = useState<string | null>(null);
  const container = useRef<HTMLDivElement>(null);
  // The choice that the page last scrolled for. It starts equal to chosen, so the first render
  // doesn't scroll; opening a computer and going back each do.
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
