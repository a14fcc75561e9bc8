/*
 * Lets a computer's name, description and logo be edited in a dialog and saved together with one
 * PATCH. The dialog hands the record to an inner form, which keeps a draft of each value and
 * starts from what the record shows. A picked image uploads first, and its address becomes the
 * draft logo; the form can't be submitted until that has ended well. The drafts are compared with
 * the record to report unsaved edits, and a running save or upload marks the dialog as busy. A
 * successful save closes the dialog, while a refused one leaves the drafts as they are.
 */
import { nameFrom } from "@orvane/protocol/names";
import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { type FormEvent, useId, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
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
import { Field, Problem } from "../../design/field.tsx";
import { Input, Textarea } from "../../design/input.tsx";
import { useToast } from "../../design/toast.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";
import type { ImageUploadItem } from "../avatar/image-tiles.ts";
import { ImageUploadList } from "../avatar/image-upload-list.tsx";
import { useComputerName } from "./computer-identity.tsx";

const LOGO_MOST_MB = 1.4;
const NAME_LIMIT = 120;
/**
 * The counter under the field and maxLength both count UTF-16 units, so one emoji can use up two
 * of the 1000.
 */
const DESCRIPTION_LIMIT = 1000;

interface ComputerProfileDialogProps {
  readonly computer: ComputerRecord;
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

export function ComputerProfileDialog({
  computer,
  open,
  onOpenChange,
}: ComputerProfileDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="sm:max-w-xl">
        <ProfileForm computer={computer} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  );
}

/**
 * Null means that no upload stands in the way of saving: the list is empty, or no item in it is
 * uploading or failed.
 */
type LogoUpload = "uploading" | "failed" | null;

/**
 * An upload that is still running outranks one that failed: with one item of each, the answer is
 * "uploading", and "failed" comes up only once nothing is running.
 */
function logoUploadOf(items: readonly ImageUploadItem[]): LogoUpload {
  if (items.some(({ status }) => status === "uploading")) return "uploading";
  return items.some(({ status }) => status === "error") ? "failed" : null;
}

interface ProfileFormProps {
  readonly computer: ComputerRecord;
  readonly onClose: () => void;
}

function ProfileForm({ computer, onClose }: ProfileFormProps) {
  const text = useNamespacedT("settings.computers");
  const toast = useToast();
  const shownName = useComputerName()(computer);
  const workspaceId = useWorkspaceId();
  const { execute: change, pending: saving } = useCoreCommand(
    "PATCH /api/app/computers/{id}",
    text("profile_save_failed"),
  );
  const [name, setName] = useWritten(shownName);
  // This is what gets sent, not the raw text. While it is falsy, the submit button is disabled and
  // save returns early.
  const wanted = nameFrom(name);
  const [description, setDescription] = useWritten(computer.description);
  const [logo, setLogo] = useWritten(computer.logo_url);
  // The raw drafts are compared, so a space added to the end of the description counts as an
  // unsaved edit although save trims it.
  useUnsaved(
    name !== shownName || description !== computer.description || logo !== computer.logo_url,
  );
  const [upload, setUpload] = useState<LogoUpload>(null);
  // Follows the draft logo, but holds still during an upload or after a failed one. Setting it
  // while rendering can't loop, as both values are equal on the next pass.
  const [preview, setPreview] = useState(logo);
  // Another logo would take the place of the picture that is on its way.
  if (upload === null && preview !== logo) setPreview(logo);
  const id = useId();
  const isUploading = upload === "uploading";
  useBusy(saving || isUploading);
  // Gets the whole list on each change. A finished item sets the logo and an empty list clears it,
  // while a list whose items are still uploading or failed leaves the earlier logo in the draft.
  const takeLogo = (items: readonly ImageUploadItem[]) => {
    setUpload(logoUploadOf(items));
    const uploaded = items.find(({ status, url }) => status === "uploaded" && url)?.url;
    if (uploaded) setLogo(uploaded);
    else if (items.length === 0) setLogo(null);
  };
  const save = async (event: FormEvent) => {
    event.preventDefault();
    // A failed upload blocks the save as well, until the list changes. The check of saving keeps a
    // second submit from sending a second PATCH.
    if (!wanted || upload || saving) return;
    // All three values are sent, changed or not; a logo_url of null stands for a removed logo.
    const profile = { name: wanted, description: description.trim(), logo_url: logo };
    const { ok } = await change({ id: computer.id, workspaceId, body: profile });
    if (!ok) return;
    onClose();
    toast.success(text("profile_saved"));
  };
  return (
    <form className="contents" onSubmit={(event) => void save(event)}>
      <DialogHeader title={text("profile_title")} description={text("profile_description")} />
      <div className="grid gap-5 sm:grid-cols-[9rem_minmax(0,1fr)]">
        <Field label={text("computer_logo")}>
          <ImageUploadList
            computerId={computer.id}
            defaultPreviews={preview ? [preview] : []}
            maxSizeMB={LOGO_MOST_MB}
            emptyHint={text("computer_logo_hint")}
            onChange={takeLogo}
          />
        </Field>
        <div className="flex flex-col gap-4">
          <Field label={text("computer_name")} htmlFor={`${id}-name`}>
            <Input
              id={`${id}-name`}
              autoFocus
              required
              maxLength={NAME_LIMIT}
              value={name}
              onChange={({ target }) => setName(target.value)}
            />
          </Field>
          <Field label={text("computer_description")} htmlFor={`${id}-description`}>
            <Textarea
              id={`${id}-description`}
              rows={4}
              maxLength={DESCRIPTION_LIMIT}
              placeholder={text("computer_description_placeholder")}
              value={description}
              onChange={({ target }) => setDescription(target.value)}
            />
            <span className="text-right text-muted-foreground text-xs tabular-nums">
              {description.length}/{DESCRIPTION_LIMIT}
            </span>
          </Field>
        </div>
      </div>
      <Problem text={upload === "failed" && text("computer_logo_error")} />
      <DialogFooter>
        <Button variant="outline" disabled={saving || isUploading} onClick={onClose}>
          {text("cancel")}
        </Button>
        <Button type="submit" loading={saving || isUploading} disabled={upload !== null || !wanted}>
          {text(isUploading ? "uploading_logo" : "save_changes")}
        </Button>
      </DialogFooter>
    </form>
  );
}
