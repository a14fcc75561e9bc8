/*
 * Shows an avatar editor in a dialog and saves its draft through the caller's `onSave`. The outer
 * component holds the dialog and its title, the inner form the state: the editor reports each
 * choice into the draft, and Save hands the draft over. The dialog closes after a save only if the
 * answer is true. While a save runs, the editor is inert, Cancel is disabled and the dialog is
 * told that it is busy.
 */
import type { AvatarValue } from "@orvane/protocol/records/avatar";
import { useState } from "react";
import { sameAvatar } from "../../data/avatar-image.ts";
import type { AvatarFallback } from "../../design/avatar/avatar.tsx";
import { Button } from "../../design/button.tsx";
import {
  Dialog,
  DialogContent,
  DialogFooter,
  DialogTitle,
  useBusy,
  useUnsaved,
} from "../../design/dialog.tsx";
import { AvatarEditor } from "./avatar-editor.tsx";
import type { PictureOwner } from "./upload-file.ts";

interface AvatarDialogProps extends AvatarFormProps {
  readonly open: boolean;
  readonly title: string;
}

/** Chooses an avatar, and stays open until it is saved. */
export function AvatarDialog({ open, title, ...form }: AvatarDialogProps) {
  return (
    <Dialog open={open} onOpenChange={form.onOpenChange}>
      <DialogContent className="sm:max-w-lg">
        <DialogTitle>{title}</DialogTitle>
        <AvatarForm {...form} />
      </DialogContent>
    </Dialog>
  );
}

interface AvatarFormProps {
  readonly onOpenChange: (open: boolean) => void;
  readonly name: string;
  readonly value: AvatarValue | null;
  readonly upload: PictureOwner;
  readonly fallback: AvatarFallback;
  /** Answers whether it is saved. */
  readonly onSave: (value: AvatarValue | null) => Promise<boolean>;
  readonly labels: { readonly cancel: string; readonly save: string };
}

/** It lives while the dialog is open, so each opening starts from the stored value. */
function AvatarForm({
  onOpenChange,
  name,
  value,
  upload,
  fallback,
  onSave,
  labels,
}: AvatarFormProps) {
  // `ready` starts as true because a stored value is complete; Save is still disabled at first, as
  // the draft equals `value`.
  const [draft, setDraft] = useState({ value, ready: true });
  const [saving, setSaving] = useState(false);
  useBusy(saving);
  // The editor reports once on mounting, so a report alone is no change. Only a draft that differs
  // from `value` counts as unsaved and enables Save.
  const isNew = !sameAvatar(draft.value, value);
  useUnsaved(isNew);
  // On false the form stays with its draft, so the user can try again. `onSave` has to tell of a
  // failure by resolving to false: a rejection would skip the line that ends `saving`.
  const save = async () => {
    setSaving(true);
    const isSaved = await onSave(draft.value);
    setSaving(false);
    if (isSaved) onOpenChange(false);
  };
  return (
    <>
      <div inert={saving}>
        <AvatarEditor
          name={name}
          value={value}
          upload={upload}
          fallback={fallback}
          resetKey=""
          onChange={(next, ready) => setDraft({ value: next, ready })}
        />
      </div>
      <DialogFooter>
        <Button variant="outline" disabled={saving} onClick={() => onOpenChange(false)}>
          {labels.cancel}
        </Button>
        <Button loading={saving} disabled={!draft.ready || !isNew} onClick={() => void save()}>
          {labels.save}
        </Button>
      </DialogFooter>
    </>
  );
}
