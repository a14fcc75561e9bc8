// A computer joins the workspace by running a command that holds a code of its own.
// The panel sees it come online in the shared list of computers.

import { ArrowLeft, Check, SquareTerminal } from "lucide-react";
import { useEffect, useState } from "react";
import { useComputersList } from "../../data/computers.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { DialogFooter, DialogHeader } from "../../design/dialog.tsx";
import { Problem } from "../../design/field.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";
import { pairingCommandOf } from "./host-commands.ts";
import { RuntimeInstallPanel } from "./install-panel.tsx";

interface Pairing {
  readonly computerId: string;
  readonly serverUrl: string;
  readonly command: string;
}

function usePairing() {
  const text = useNamespacedT("settings.agents.create");
  const workspaceId = useWorkspaceId();
  const failed = text("runtime_registration_failed");
  const { execute, problem } = useCoreCommand("POST /api/app/computers", {
    failed,
    shownHere: true,
  });
  /** Null when the answer can't be used. */
  const [pairing, setPairing] = useState<Pairing | null>();
  const register = useLatest(async () => {
    setPairing(undefined);
    const result = await execute({ workspaceId });
    if (!result.ok) return;
    const { computer_id: computerId, server_url: serverUrl } = result.data;
    const command = pairingCommandOf(result.data);
    setPairing(command === null ? null : { computerId, serverUrl, command });
  });
  useEffect(() => void register(), [register]);
  return { pairing, problem: pairing === null ? failed : problem, register };
}

interface ComputerPairingPanelProps {
  readonly onBack: () => void;
  readonly onDone: (computerId: string) => void;
  readonly onConnected?: ((computerId: string) => void) | undefined;
}

export function ComputerPairingPanel({ onBack, onDone, onConnected }: ComputerPairingPanelProps) {
  const text = useNamespacedT("settings.agents.create");
  const { pairing, problem: error, register } = usePairing();
  const { data } = useComputersList();
  const computerId = pairing?.computerId;
  const connected = data?.computers.find(
    ({ id, state }) => id === computerId && state === "online",
  );
  const connectedId = connected?.id;
  const tellConnected = useLatest((id: string) => onConnected?.(id));
  useEffect(() => {
    if (connectedId) tellConnected(connectedId);
  }, [connectedId, tellConnected]);
  return (
    <>
      <DialogHeader
        className="pr-0"
        icon={SquareTerminal}
        title={text("runtime_connect_title")}
        description={text("runtime_connect_description")}
      />
      {!error && (
        <section className="flex flex-col gap-2">
          <h3 className="font-medium">{text("runtime_install_step")}</h3>
          <RuntimeInstallPanel
            action="install"
            command={pairing?.command ?? ""}
            origin={pairing?.serverUrl ?? ""}
          />
          <p className="text-muted-foreground text-xs">{text("runtime_pairing_hint")}</p>
        </section>
      )}
      {connected && (
        <p
          role="status"
          className="flex items-center gap-2 rounded-lg bg-success-soft px-3 py-2 text-success"
        >
          <Check className="size-4" /> {text("runtime_connected", { name: connected.name })}
        </p>
      )}
      {!connected && !error && (
        <p role="status" className="flex items-center gap-2.5 rounded-lg bg-muted px-3 py-2">
          <span className="size-2 animate-pulse rounded-full bg-warning" />
          {text("runtime_waiting")}
        </p>
      )}
      <p className="text-muted-foreground text-xs">{text("runtime_security_note")}</p>
      <Problem text={error} />
      <DialogFooter className="justify-between">
        <Button variant="ghost" onClick={onBack}>
          <ArrowLeft /> {text("runtime_back")}
        </Button>
        {error ? (
          <Button onClick={() => void register()}>{text("runtime_retry")}</Button>
        ) : (
          <Button disabled={!connectedId} onClick={() => connectedId && onDone(connectedId)}>
            {text("runtime_done")}
          </Button>
        )}
      </DialogFooter>
    </>
  );
}
