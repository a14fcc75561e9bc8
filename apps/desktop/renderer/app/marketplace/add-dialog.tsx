// Asks for the name under which somebody joins the workspace.

import { nameFrom } from "@orvane/protocol/names";
import { type FormEvent, type ReactNode, useId, useState } from "react";
import { Button } from "../../design/button.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
  useBusy,
  useUnsaved,
} from "../../design/dialog.tsx";
import { Field } from "../../design/field.tsx";
import { Input } from "../../design/input.tsx";
import { Facts } from "../../design/settings.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";

/**
 * These props join what the dialog shows itself with what its form needs, so a caller hands over
 * one flat set.
 */
interface AddDialogProps extends AddFormProps {
  readonly open: boolean;
  readonly face: ReactNode;
  readonly title: string;
  /** The note stands beside the title. */
  readonly note?: string | undefined;
  readonly description: string;
  /** What is to know before, in rows of `Fact`. */
  readonly children?: ReactNode;
}

interface AddFormProps {
  readonly nameLabel: string;
  /**
   * This reaches the input as `maxLength`, which holds back typing but does not shorten a
   * suggested name that is longer already.
   */
  readonly nameLimit: number;
  readonly suggestedName: string;
  readonly busy: boolean;
  /** Why adding is impossible at the moment. */
  readonly blockedBecause?: string;
  /**
   * Gets the name as `nameFrom` returns it, not the raw text, and is not called while that name is
   * empty.
   */
  readonly onAdd: (name: string) => void;
  readonly onClose: () => void;
}

/**
 * Whatever is not named here is gathered in `form` and handed to `AddForm` whole, so a new prop of
 * the form needs no change in this function. `busy` and `onClose` are read from it too: while busy
 * the close button is gone, and a change to closed is passed on as `onClose`.
 */
export function AddDialog({
  open,
  face,
  title,
  note,
  description,
  children,
  ...form
}: AddDialogProps) {
  return (
    <Dialog open={open} onOpenChange={(next) => !next && form.onClose()}>
      <DialogContent showCloseButton={!form.busy} className="sm:max-w-md">
        <div className="flex items-start gap-3 pr-8">
          {face}
          <div className="min-w-0">
            <div className="flex items-baseline gap-2">
              <DialogTitle className="truncate leading-5">{title}</DialogTitle>
              {note && <span className="shrink-0 text-faint-foreground text-xs">{note}</span>}
            </div>
            <DialogDescription className="mt-0.5">{description}</DialogDescription>
          </div>
        </div>
        <Facts>{children}</Facts>
        <AddForm {...form} />
      </DialogContent>
    </Dialog>
  );
}

function AddForm({
  nameLabel,
  nameLimit,
  suggestedName,
  busy,
  blockedBecause,
  onAdd,
  onClose,
}: AddFormProps) {
  const text = useNamespacedT("agent-marketplace");
  const fieldId = useId();
  // The suggestion counts for the first render alone. To offer another one, the caller has to
  // mount the dialog afresh, for instance with a new key.
  const [typed, setTyped] = useState(suggestedName);
  // An untouched suggestion is no loss, so text counts as unsaved once it differs from it.
  useUnsaved(typed !== suggestedName);
  useBusy(busy);
  // Readiness is judged by the resulting name, not by what was typed: two blanks give an empty
  // name and keep the button disabled.
  const name = nameFrom(typed);
  const isReady = name !== "" && !busy && !blockedBecause;
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    if (isReady) onAdd(name);
  };
  return (
    <form noValidate onSubmit={submit} className="flex flex-col gap-4">
      <Field label={nameLabel} htmlFor={fieldId}>
        <Input
          id={fieldId}
          required
          maxLength={nameLimit}
          value={typed}
          disabled={busy}
          onFocus={({ target }) => target.select()}
          onChange={({ target }) => setTyped(target.value)}
        />
      </Field>
      {blockedBecause && (
        <p role="status" className="text-muted-foreground">
          {blockedBecause}
        </p>
      )}
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          {text("cancel")}
        </Button>
        <Button type="submit" loading={busy} disabled={!isReady}>
          {text("add_open")}
        </Button>
      </DialogFooter>
    </form>
  );
}
