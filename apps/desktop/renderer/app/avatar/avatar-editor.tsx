// An avatar is the default one, a picture, or an emoji on a colour.

import type { AvatarValue } from "@orvane/protocol/records/avatar";
import { Check } from "lucide-react";
import { useEffect, useState } from "react";
import { EmojiPicker } from "../../conversation/reactions/emoji-picker.tsx";
import { useLatest } from "../../data/latest.ts";
import { Avatar, type AvatarFallback, readableTextColor } from "../../design/avatar/avatar.tsx";
import { SegmentedControl } from "../../design/segmented-control.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { ImageUploadList } from "./image-upload-list.tsx";
import type { PictureOwner } from "./upload-file.ts";

/**
 * Also the ground of an avatar stored without a colour, so this swatch is the one marked at first.
 */
const FIRST_COLOR = "#e8e5f7";
/**
 * A stored colour outside this list is kept until a swatch is pressed; until then none is marked.
 */
const palette = [
  FIRST_COLOR,
  "#f8dfe0",
  "#fbe6cf",
  "#f5edc6",
  "#d9efd6",
  "#d4ecef",
  "#d8e4f8",
  "#efdcf3",
  "#e6e6e6",
];

/**
 * Shapes have no tab. A stored shape therefore matches none of these options, and the tabs offer
 * no way back to it once another kind is chosen.
 */
const kinds = [
  { value: "default", label: "workspace.avatar_kind_default" },
  { value: "image", label: "workspace.avatar_tab_image" },
  { value: "emoji", label: "workspace.avatar_tab_emoji" },
] as const;

/** Each kind keeps its own choice while the tabs change. */
interface Choice {
  readonly kind: "default" | AvatarValue["kind"];
  readonly image: string;
  readonly emoji: string;
  readonly shape: string;
  readonly color: string;
}

/**
 * Spreads a stored value over one field for each kind. An emoji "😀" on "#d9efd6" gives kind
 * "emoji", an empty image, the emoji, the shape "circle" and that colour; null gives kind
 * "default", no image or emoji, and the first colour.
 */
function choiceOf(value: AvatarValue | null): Choice {
  const textOf = (kind: AvatarValue["kind"]) => (value?.kind === kind ? value.value : "");
  return {
    kind: value?.kind ?? "default",
    image: textOf("image"),
    emoji: textOf("emoji"),
    shape: textOf("shape") || "circle",
    color: value?.color ?? FIRST_COLOR,
  };
}

/**
 * The way back from `choiceOf`, reading only the fields that the current kind needs. Null means
 * either the default avatar or a picture or emoji that is still to be picked, so callers have to
 * look at the kind to tell these apart.
 */
function avatarOf({ kind, image, emoji, shape, color }: Choice): AvatarValue | null {
  switch (kind) {
    case "default":
      return null;
    case "image":
      // The colour stays in the choice for a return to the emoji tab, but isn't part of a
      // picture's value.
      return image ? { kind, value: image, color: null } : null;
    case "emoji":
      return emoji ? { kind, value: emoji, color } : null;
    case "shape":
      // Needs no test for emptiness, because `choiceOf` falls back to "circle".
      return { kind, value: shape, color };
  }
}

interface AvatarEditorProps {
  readonly name: string;
  readonly value: AvatarValue | null;
  /** `ready` is false while a kind is chosen that has no value yet. */
  readonly onChange: (value: AvatarValue | null, ready: boolean) => void;
  readonly upload: PictureOwner;
  /** Another key takes `value` again. */
  readonly resetKey: string | number;
  readonly fallback: AvatarFallback;
  readonly defaultLabel?: string;
}

/**
 * The key remounts `Editor`, which reads `value` only once, in its first state. A changed `value`
 * under the same key leaves the user's choice alone.
 */
export function AvatarEditor({ resetKey, ...props }: AvatarEditorProps) {
  return <Editor key={resetKey} {...props} />;
}

function Editor({
  name,
  value,
  onChange,
  upload,
  fallback,
  defaultLabel,
}: Omit<AvatarEditorProps, "resetKey">) {
  const { t } = useI18n();
  const [choice, setChoice] = useState(() => choiceOf(value));
  // On the image tab with no picture yet this is null, and the effect below reports null with
  // `ready` false. For the default kind it is null too, but `ready` is true. The effect also runs
  // on mount, so the owner hears of the starting value.
  const current = avatarOf(choice);
  // Lets that effect depend on the choice alone, though callers may pass a new function with each
  // render.
  const report = useLatest(onChange);
  const { kind, color } = choice;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the value is made of the choice, anew each time
  useEffect(() => report(current, kind === "default" || current !== null), [choice]);
  // The upload list updates the choice from its latest state, because an upload can end after the
  // user has changed the tab or colour, and a copy from an older render would undo that. While a
  // picture uploads, no item is "uploaded", so `image` is empty and the choice isn't ready.
  // Removing the last picture goes back to the default kind.
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-center gap-4">
        <Avatar name={name} avatar={current} size="lg" fallback={fallback} />
        <SegmentedControl
          role="radiogroup"
          aria-label={t("workspace.avatar_label")}
          value={kind}
          onValueChange={(next) => setChoice({ ...choice, kind: next })}
          options={kinds.map(({ value, label }) => ({
            value,
            label: value === "default" && defaultLabel ? defaultLabel : t(label),
          }))}
        />
      </div>
      {kind === "image" && (
        <ImageUploadList
          {...upload}
          maxSizeMB={1.4}
          emptyHint={t("workspace.avatar_image_hint")}
          defaultPreviews={choice.image ? [choice.image] : []}
          onChange={(items) =>
            setChoice((known) => ({
              ...known,
              image: items.find(({ status }) => status === "uploaded")?.url ?? "",
              kind: items.length === 0 ? "default" : known.kind,
            }))
          }
        />
      )}
      {kind === "emoji" && (
        <>
          <div className="w-fit rounded-xl border p-2">
            <EmojiPicker value={choice.emoji} onPick={(emoji) => setChoice({ ...choice, emoji })} />
          </div>
          <fieldset className="flex items-center gap-2">
            <legend className="float-left mr-1 text-muted-foreground text-xs">
              {t("workspace.avatar_background")}
            </legend>
            {palette.map((option) => (
              <button
                key={option}
                type="button"
                aria-label={option}
                aria-pressed={option === color}
                onClick={() => setChoice({ ...choice, color: option })}
                className="grid size-6 place-items-center rounded-full border border-black/10"
                style={{ background: option, color: readableTextColor(option) }}
              >
                {option === color && <Check className="size-3.5" />}
              </button>
            ))}
          </fieldset>
        </>
      )}
    </div>
  );
}
