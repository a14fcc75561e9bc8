/*
 * Shows a button and a dialog in which a computer is paired and, for people who may create agents,
 * agents are then added to it. The caller owns the open state, so the button, the dialog and its
 * steps all close through the same callback. Within the steps a computer id drives the flow: null
 * shows the pairing panel, an id replaces it with the agent step.
 */
import { Plus } from "lucide-react";
import { useState } from "react";
import { useWorkspaceRecord } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { Dialog, DialogContent, DialogTrigger } from "../../design/dialog.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { AddComputerAgents } from "./add-agents.tsx";
import { ComputerPairingPanel } from "./pairing-panel.tsx";

interface ConnectComputerDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

export function ConnectComputerDialog({ open, onOpenChange }: ConnectComputerDialogProps) {
  const { t } = useI18n();
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogTrigger render={<Button />}>
        <Plus /> {t("settings.computers.connect")}
      </DialogTrigger>
      <DialogContent showCloseButton={false} className="sm:max-w-xl">
        <ConnectSteps onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  );
}

/** Made anew at every opening: a code that was used or has expired is never shown again. */
function ConnectSteps({ onClose }: { readonly onClose: () => void }) {
  // False as well while the workspace record is absent: pairing then ends by closing the dialog.
  const canCreate = useWorkspaceRecord()?.can.create_agent === true;
  const [computerId, setComputerId] = useState<string | null>(null);
  if (computerId) return <AddComputerAgents computerId={computerId} onClose={onClose} />;
  return (
    <ComputerPairingPanel
      onBack={onClose}
      onDone={canCreate ? setComputerId : onClose}
      onConnected={canCreate ? setComputerId : undefined}
    />
  );
}
