/*
 * Edits the name and picture of a workspace in a dialog and sends only what differs. The outer
 * component gives the frame, and the form inside holds the drafts. On each render the form
 * compares them with where they started; the resulting changes decide whether something is
 * unsaved, whether saving is possible, and what the request carries. A successful save shows a
 * toast and closes the dialog, while a failed one leaves the form open with its drafts.
 */
import { nameFrom } from "@orvane/protocol/names";
import { LONGEST_WORKSPACE_NAME, type WorkspaceRecord } from "@orvane/protocol/records/workspace";
import { type FormEvent, useId, useState } from "react";
import { sameAvatar } from "../../data/avatar-image.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { useWritten } from "../../data/written.ts";
import { Button } from "../../design/button.tsx";
import {
  Dialog,
  DialogContent,
  DialogFooter,
  DialogHeader,
  useBusy,
  useUnsaved,
} from "../../design/dialog.tsx";
import { Field } from "../../design/field.tsx";
import { Input } from "../../design/input.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { AvatarEditor } from "../avatar/avatar-editor.tsx";

interface WorkspaceProfileDialogProps {
  readonly workspace: WorkspaceRecord;
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

export function WorkspaceProfileDialog({
  workspace,
  open,
  onOpenChange,
}: WorkspaceProfileDialogProps) {
  const { t } = useI18n();
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="sm:max-w-lg">
        <DialogHeader
          title={t("workspace.edit_profile")}
          description={t("workspace.profile_hint")}
        />
        <WorkspaceProfileForm workspace={workspace} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  );
}

interface WorkspaceProfileFormProps {
  readonly workspace: WorkspaceRecord;
  readonly onClose: () => void;
}

function WorkspaceProfileForm({ workspace, onClose }: WorkspaceProfileFormProps) {
  const { t } = useI18n();
  const toast = useToast();
  const nameId = useId();
  const { execute: change, pending: busy } = useCoreCommand(
    "PATCH /api/app/workspaces/{id}",
    t("workspace.profile_failed"),
  );
  useBusy(busy);
  const [name, setName] = useWritten(workspace.name);
  // Another one that a colleague chooses meanwhile is not taken back.
  const [openedAvatar] = useState(workspace.avatar);
  // The editor reports a picture together with whether it is ready. Until it is, canSave stays
  // false, so a half-prepared picture can't be sent.
  const [avatar, setAvatar] = useState({ value: openedAvatar, ready: true });
  // Comparing, checking for emptiness and sending all use this form of the name, not the raw text
  // in the field.
  const wanted = nameFrom(name);
  // Spreading false adds no key, so an untouched form gives {} and a new name alone gives { name:
  // wanted }. The picture is compared with the one from the opening, so a colleague's newer one
  // isn't overwritten by a mere change of name.
  const changes = {
    ...(wanted !== workspace.name && { name: wanted }),
    ...(!sameAvatar(avatar.value, openedAvatar) && { avatar: avatar.value }),
  };
  // Broader than canSave: an emptied name counts as unsaved, though it can't be saved.
  useUnsaved(Object.keys(changes).length > 0);
  const canSave = wanted !== "" && avatar.ready && Object.keys(changes).length > 0 && !busy;
  const save = async (event: FormEvent) => {
    event.preventDefault();
    // canSave is false while a request runs, so a second submit sends no second PATCH.
    if (!canSave) return;
    const { ok } = await change({ id: workspace.id, body: changes });
    if (!ok) return;
    toast.success(t("workspace.profile_saved"));
    onClose();
  };
  return (
    <form onSubmit={(event) => void save(event)} className="flex flex-col gap-4">
      <div inert={busy}>
        <AvatarEditor
          name={wanted || workspace.name}
          value={workspace.avatar}
          onChange={(value, ready) => setAvatar({ value, ready })}
          upload={{ workspaceId: workspace.id }}
          resetKey={workspace.id}
          fallback="initial"
        />
      </div>
      <Field label={t("workspace.name_label")} htmlFor={nameId}>
        <Input
          id={nameId}
          value={name}
          required
          maxLength={LONGEST_WORKSPACE_NAME}
          disabled={busy}
          onChange={(event) => setName(event.target.value)}
        />
      </Field>
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          {t("workspace.cancel")}
        </Button>
        <Button type="submit" loading={busy} disabled={!canSave && !busy}>
          {t(busy ? "workspace.saving" : "workspace.save")}
        </Button>
      </DialogFooter>
    </form>
  );
}
