/*
 * Lets people change their name and picture in one form, with the email shown but not editable.
 * What is typed lies over the saved identity until it is sent or discarded, and the difference
 * between the two decides whether there is anything to save. A chosen picture is uploaded at once,
 * but only its address joins the typed values; the profile itself changes when the form is
 * submitted.
 */
import { nameFrom } from "@orvane/protocol/names";
import type { WorkspaceShell } from "@orvane/protocol/records/workspace";
import { Camera, UserRound } from "lucide-react";
import { type FormEvent, useId, useRef } from "react";
import { avatarImageSrc, imageAvatar } from "../../data/avatar-image.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { useTyped } from "../../data/typed-texts.ts";
import { personInitial } from "../../design/avatar/initials.ts";
import { Button } from "../../design/button.tsx";
import { useUnsaved } from "../../design/dialog.tsx";
import { Field } from "../../design/field.tsx";
import { Input } from "../../design/input.tsx";
import { SettingsSection } from "../../design/settings.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n, useNamespacedT, useTextsFrom } from "../../i18n/provider.tsx";
import { useUploadFile } from "../avatar/upload-file.ts";

/**
 * Counted in units of 1024 * 1024 bytes, and also put into the texts, so the limit that is told
 * and the one that is enforced stay the same.
 */
const MOST_MB = 2;
const pictureTypes = "image/jpeg,image/png,image/gif,image/webp";

type Identity = WorkspaceShell["identity"];

interface AccountProfileFormProps {
  readonly me: Identity | null;
  readonly workspaceId: string;
}

/**
 * Without an identity only the heading shows. The form is a component of its own so that its hooks
 * can count on one being there.
 */
export function AccountProfileForm({ me, workspaceId }: AccountProfileFormProps) {
  const { t } = useI18n();
  return (
    <SettingsSection
      icon={UserRound}
      title={t("settings.account.profile.title")}
      description={t("settings.account.profile.description")}
    >
      {me && <ProfileForm me={me} workspaceId={workspaceId} />}
    </SettingsSection>
  );
}

function ProfileForm({ me, workspaceId }: { readonly me: Identity; readonly workspaceId: string }) {
  const { t } = useI18n();
  const toast = useToast();
  const id = useId();
  // A missing avatar becomes the same text that removing a picture types, so adding one and
  // removing it again leaves nothing to save.
  const saved = { name: me.name, image: me.avatar_url ?? "" };
  const { typed, latest, type, forget } = useTyped<"name" | "image">("profile");
  // Typed fields win and untouched ones show what is saved. With only a name typed, the image
  // still comes from the identity.
  const { name, image } = { ...saved, ...typed };
  const { upload, isUploading } = usePictureUpload(workspaceId);
  const { execute: change, pending } = useCoreCommand(
    "PATCH /api/app/me",
    t("settings.account.profile.save_failed"),
  );
  // The name is compared and sent in the form nameFrom gives it, while the input keeps showing the
  // text exactly as typed.
  const wanted = nameFrom(name);
  const isDirty = wanted !== saved.name || image !== saved.image;
  useUnsaved(isDirty, forget);
  const isBusy = isUploading || pending;
  const text = useNamespacedT("settings.account.profile");
  const save = async (event: FormEvent) => {
    event.preventDefault();
    // Checked here as well as on the button, since a submit need not come from a click on it. An
    // empty name or a running upload would otherwise send an incomplete profile.
    if (!isDirty || !wanted || isBusy) return;
    const body = { name: wanted, image };
    // When the change fails, the typed values stay in the form and can be sent again.
    if (!(await change({ workspaceId, body })).ok) return;
    // Whoever has typed on meanwhile goes on from there.
    if (latest() === typed) forget();
    // Told even if more was typed during the request, for what was sent is stored; the later text
    // stays and counts as unsaved.
    toast.success(text("saved"));
  };
  return (
    <form onSubmit={(event) => void save(event)} className="flex max-w-xl flex-col gap-5">
      <PictureField
        name={name}
        image={image}
        busy={isBusy}
        uploading={isUploading}
        onPick={async (file) => {
          // Without an address, as after a picture that is too large, nothing is typed and the
          // former picture stays.
          const url = await upload(file);
          if (url) type({ image: url });
        }}
        onRemove={() => type({ image: "" })}
      />
      <Field label={text("name")} htmlFor={`${id}-name`}>
        <Input
          id={`${id}-name`}
          value={name}
          required
          maxLength={100}
          autoComplete="name"
          placeholder={text("name_placeholder")}
          onChange={(event) => type({ name: event.target.value })}
        />
      </Field>
      <Field label={text("email")} htmlFor={`${id}-email`} hint={text("email_hint")}>
        <Input id={`${id}-email`} value={me.email} readOnly />
      </Field>
      <div className="flex gap-2">
        <Button type="submit" loading={pending} disabled={!isDirty || !wanted || isUploading}>
          {text(pending ? "saving" : "save")}
        </Button>
        {isDirty && (
          <Button variant="ghost" disabled={isBusy} onClick={forget}>
            {text("discard")}
          </Button>
        )}
      </div>
    </form>
  );
}

/**
 * Puts the size limit in front of the shared upload and keeps its shape, so the form needs one
 * function and one busy flag.
 */
function usePictureUpload(workspaceId: string) {
  const { t } = useI18n();
  const toast = useToast();
  const { upload, isUploading } = useUploadFile(t("settings.account.profile.avatar_upload_failed"));
  const take = async (file: File): Promise<string | undefined> => {
    // The limit itself still passes: 2 * 1024 * 1024 is 2,097,152 bytes, and a file of 2,097,153
    // is refused with a toast before anything is sent.
    if (file.size <= MOST_MB * 1024 * 1024) return upload(file, null, workspaceId);
    toast.error(t("settings.account.profile.avatar_too_large", { mb: MOST_MB }));
    return undefined;
  };
  return { upload: take, isUploading };
}

interface PictureFieldProps {
  readonly name: string;
  readonly image: string;
  readonly busy: boolean;
  readonly uploading: boolean;
  readonly onPick: (file: File) => Promise<void>;
  readonly onRemove: () => void;
}

/**
 * The file input is hidden, and both the round picture and the button beside it open it through
 * pick. Without an image the initial of the name stands in, taken from the name as typed.
 */
function PictureField({ name, image, busy, uploading, onPick, onRemove }: PictureFieldProps) {
  const picker = useRef<HTMLInputElement>(null);
  const text = useTextsFrom("settings.account.profile.avatar_");
  const pick = () => {
    // The button beside the picture is not disabled while a save runs, so the check has to be here
    // too.
    if (!busy) picker.current?.click();
  };
  return (
    <div className="flex items-center gap-4">
      <input
        ref={picker}
        type="file"
        accept={pictureTypes}
        className="hidden"
        onChange={({ target }) => {
          const file = target.files?.[0];
          // Cleared so that choosing the same file again still counts as a change. The file has to
          // be taken out first, because clearing the input empties its list.
          target.value = "";
          if (file) void onPick(file);
        }}
      />
      <button
        type="button"
        aria-label={text("change")}
        disabled={busy}
        onClick={pick}
        className="relative size-20 shrink-0 rounded-full"
      >
        {image ? (
          <img
            src={avatarImageSrc(imageAvatar(image)) ?? ""}
            alt=""
            className="size-full rounded-full object-cover"
          />
        ) : (
          <span className="grid size-full place-items-center rounded-full bg-primary-soft font-semibold text-2xl text-link">
            {personInitial(name)}
          </span>
        )}
        <span className="absolute right-0 bottom-0 grid size-6 place-items-center rounded-full border bg-background">
          <Camera className="size-3.5" />
        </span>
      </button>
      <div className="flex flex-col items-start gap-2">
        <div className="flex gap-2">
          <Button size="sm" variant="outline" loading={uploading} onClick={pick}>
            {text(uploading ? "uploading" : "change")}
          </Button>
          {image && (
            <Button size="sm" variant="ghost" onClick={onRemove}>
              {text("remove")}
            </Button>
          )}
        </div>
        <p className="text-muted-foreground text-xs">{text("hint", { mb: MOST_MB })}</p>
      </div>
    </div>
  );
}
