import { useState } from "react";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";

interface ConfirmActionProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly title: string;
  readonly text: string;
  readonly confirmLabel: string;
  readonly cancelLabel: string;
  /** The question stays when this answers false. */
  readonly onConfirm: () => Promise<unknown>;
}

/** Asks before something that gives or takes away a lot, and waits until it is done. */
export function ConfirmAction({ onOpenChange, onConfirm, ...question }: ConfirmActionProps) {
  const [busy, setBusy] = useState(false);
  const confirm = async () => {
    setBusy(true);
    try {
      if ((await onConfirm()) !== false) onOpenChange(false);
    } finally {
      setBusy(false);
    }
  };
  return (
    <ConfirmDialog
      {...question}
      destructive
      pending={busy}
      onOpenChange={onOpenChange}
      onConfirm={() => void confirm()}
    />
  );
}
