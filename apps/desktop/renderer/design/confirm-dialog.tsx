import { type ReactNode, useId, useRef, useState } from "react";
import { Button } from "./button.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "./dialog.tsx";

type Outcome = boolean | { readonly ok: boolean };

interface ConfirmDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly title: string;
  readonly body: string;
  /** What it is about, by the name that people know, where the words around it don't say that. */
  readonly subject?: string | undefined;
  readonly cancelLabel: string;
  readonly confirmLabel: string;
  readonly destructive?: boolean;
  /** The question stays until this is done, and when it failed. */
  readonly onConfirm: () => Outcome | Promise<Outcome>;
  readonly children?: ReactNode;
}

/** Asks once more before something that can't be taken back easily. */
export function ConfirmDialog({
  open,
  onOpenChange,
  title,
  body,
  subject,
  cancelLabel,
  confirmLabel,
  destructive = true,
  onConfirm,
  children,
}: ConfirmDialogProps) {
  const [busy, setBusy] = useState(false);
  const bodyId = useId();
  const subjectId = useId();
  const question = useRef<HTMLDivElement>(null);
  const confirm = async () => {
    setBusy(true);
    try {
      const outcome = await onConfirm();
      if (typeof outcome === "boolean" ? outcome : outcome.ok) onOpenChange(false);
    } finally {
      setBusy(false);
    }
  };
  return (
    <Dialog open={open} onOpenChange={(next) => !busy && onOpenChange(next)}>
      {/* On a button inside, some screen readers would tell that button, and no question. */}
      <DialogContent ref={question} initialFocus={question} className="sm:max-w-md">
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription id={bodyId}>{body}</DialogDescription>
        </DialogHeader>
        {subject && (
          <div
            id={subjectId}
            className="max-h-40 overflow-y-auto rounded-lg border bg-muted/60 px-3 py-2 font-medium [overflow-wrap:anywhere]"
          >
            {subject}
          </div>
        )}
        {children}
        <DialogFooter>
          <Button variant="outline" disabled={busy} onClick={() => onOpenChange(false)}>
            {cancelLabel}
          </Button>
          <Button
            variant={destructive ? "destructive" : "default"}
            // Not every screen reader tells what a dialog says besides its title.
            aria-describedby={`${bodyId} ${subjectId}`}
            loading={busy}
            onClick={() => void confirm()}
          >
            {confirmLabel}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
