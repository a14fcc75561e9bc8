// Pictures that are picked, dropped or pasted, each on its tile.

import { ImagePlus, Images, RefreshCw, X } from "lucide-react";
import { type DragEvent, useRef, useState } from "react";
import { RetryingImage } from "../../conversation/files/retrying-image.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { formatFileSize } from "../../design/files/sizes.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { type ImageUploadItem, useImageTiles } from "./image-tiles.ts";
import type { PictureOwner } from "./upload-file.ts";

/** Of a tile, on a screen with two dots to a pixel. */
const SIDE = 256;

interface ImageUploadListProps extends PictureOwner {
  readonly allowMultiple?: boolean;
  /**
   * Counts only together with `allowMultiple`.
   */
  readonly maxImages?: number;
  readonly maxSizeMB?: number;
  readonly title?: string;
  readonly emptyHint?: string;
  readonly className?: string;
  readonly defaultPreviews?: readonly string[];
  readonly onChange: (items: readonly ImageUploadItem[]) => void;
}

/**
 * Gathers files from the picker, a drop or a paste and passes them through `take` to
 * `useImageTiles`, which checks and uploads them. The props left over in `owner` say whom the
 * pictures belong to and go to the hook unchanged.
 */
export function ImageUploadList({
  allowMultiple = false,
  maxImages = 1,
  maxSizeMB = 10,
  title,
  emptyHint,
  className,
  defaultPreviews = [],
  onChange,
  ...owner
}: ImageUploadListProps) {
  const { t } = useI18n();
  // With a limit of one, a second picture swaps the first, because `add` replaces tiles once the
  // list is full.
  const limit = allowMultiple ? maxImages : 1;
  const { tiles, add, replaceWith, remove } = useImageTiles({
    limit,
    maxSizeMB,
    defaultPreviews,
    owner,
    onChange,
  });
  const picker = useRef<HTMLInputElement>(null);
  // The tile that the picker was opened for, or undefined when it was opened to add.
  const [replaced, setReplaced] = useState<string>();
  // Enter and leave events also come from the children and bubble up. Moving from the box onto a
  // tile goes from 1 to 2 and back to 1, so the overlay stays; a plain flag would be cleared by
  // that leave event.
  const [dragDepth, setDragDepth] = useState(0);
  // The target is noted before the picker opens, because the files come only with a later change
  // event. Opening it to add passes no id and so forgets an earlier target.
  const pick = (tileId?: string) => {
    setReplaced(tileId);
    picker.current?.click();
  };
  const take = (files: readonly File[]) => {
    // No files, as after a drop without pictures, changes nothing. A replacement uses just the
    // first file, even when several were chosen.
    const [first] = files;
    if (!first) return;
    // Only later renders see the cleared target; the test below still reads the value of this
    // render.
    setReplaced(undefined);
    // A tile can be removed after its picker was closed.
    if (replaced && tiles.some(({ id }) => id === replaced)) replaceWith(replaced, first);
    else add(files);
  };
  const drop = (event: DragEvent) => {
    // Without this the browser would handle the dropped file itself, for example by opening it.
    event.preventDefault();
    // A drop isn't followed by a leave event, so the count has to be reset here or the overlay
    // would stay.
    setDragDepth(0);
    // Files that aren't pictures are left out silently on a drop or paste, while those from the
    // picker go on to the hook and are refused with a message.
    take([...event.dataTransfer.files].filter(({ type }) => type.startsWith("image/")));
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't take the focus that a paste needs
    <div
      role="group"
      aria-label={title ?? t("common.components.image_upload")}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a paste goes to what has the focus
      tabIndex={0}
      className={mergeClassNames("relative rounded-xl outline-ring", className)}
      onPaste={(event) => {
        const files = [...event.clipboardData.files].filter(({ type }) =>
          type.startsWith("image/"),
        );
        // A paste without pictures is left to the browser.
        if (files.length === 0) return;
        event.preventDefault();
        take(files);
      }}
      onDragEnter={(event) => {
        event.preventDefault();
        setDragDepth((depth) => depth + 1);
      }}
      onDragLeave={() => setDragDepth((depth) => Math.max(0, depth - 1))}
      onDragOver={(event) => {
        // An element accepts a drop only if its dragover event is cancelled.
        event.preventDefault();
        event.dataTransfer.dropEffect = "copy";
      }}
      onDrop={drop}
    >
      {title && (
        <h3 className="mb-2 flex items-center gap-2 font-medium">
          <Images className="size-4 text-muted-foreground" /> {title} ({tiles.length}/{limit})
        </h3>
      )}
      <input
        ref={picker}
        type="file"
        accept="image/*"
        multiple={allowMultiple}
        className="hidden"
        onChange={({ target }) => {
          // The files are copied into an array before the input is cleared. Clearing it lets the
          // same file be picked again, which would otherwise fire no change event.
          take([...(target.files ?? [])]);
          target.value = "";
        }}
      />
      <div className="flex flex-wrap gap-3">
        {tiles.map((tile) => (
          <ImageTile
            key={tile.id}
            tile={tile}
            onReplace={() => pick(tile.id)}
            onRemove={() => remove(tile.id)}
          />
        ))}
        {tiles.length < limit && (
          <button
            type="button"
            onClick={() => pick()}
            className="flex size-32 flex-col items-center justify-center gap-1 rounded-xl border border-dashed text-muted-foreground hover:bg-accent/50"
          >
            <ImagePlus className="size-5" />
            <span className="font-medium text-xs">{t("common.components.image_upload")}</span>
            <span className="text-[0.6875rem]">
              {t("common.components.image_max_size", { mb: maxSizeMB })}
            </span>
          </button>
        )}
      </div>
      {!title && emptyHint && <p className="mt-2 text-muted-foreground text-xs">{emptyHint}</p>}
      {dragDepth > 0 && (
        <div className="pointer-events-none absolute inset-0 grid place-items-center rounded-xl border border-primary border-dashed bg-primary-soft/90 font-medium text-link">
          {t("common.components.image_drop")}
        </div>
      )}
    </div>
  );
}

interface ImageTileProps {
  readonly tile: ImageUploadItem;
  readonly onReplace: () => void;
  readonly onRemove: () => void;
}

/**
 * Lays the state of the upload over the picture. Replacing is offered only when no upload is
 * running, and its button shows on hover or keyboard focus. Removing is possible at any time, so
 * it also serves to give up a running upload.
 */
function ImageTile({ tile, onReplace, onRemove }: ImageTileProps) {
  const { t, formatNumber } = useI18n();
  // The label is drawn only if this gives a text; preset tiles carry no size.
  const size = formatFileSize(tile.size, formatNumber);
  const cover = "absolute inset-0 grid place-items-center font-medium text-white text-xs";
  return (
    <div className="group relative size-32 overflow-hidden rounded-xl border">
      <RetryingImage
        src={tile.preview}
        pixels={SIDE}
        alt={t("common.components.image_preview")}
        className="size-full bg-none! object-cover"
      />
      {tile.status === "uploading" && (
        <div className={mergeClassNames(cover, "bg-black/50")}>
          {t("common.components.image_uploading")}
        </div>
      )}
      {tile.status === "error" && (
        <div className={mergeClassNames(cover, "bg-red-700/60")}>
          {t("common.components.image_failed")}
        </div>
      )}
      {size && (
        <span className="absolute bottom-1 left-1 rounded bg-black/60 px-1 text-[0.625rem] text-white">
          {size}
        </span>
      )}
      {tile.status !== "uploading" && (
        <button
          type="button"
          aria-label={t("common.components.image_replace")}
          onClick={onReplace}
          className="absolute top-1/2 left-1/2 grid size-9 -translate-1/2 place-items-center rounded-full bg-black/60 text-white opacity-0 focus-visible:opacity-100 group-hover:opacity-100"
        >
          <RefreshCw className="size-4" />
        </button>
      )}
      <button
        type="button"
        aria-label={t("common.components.image_remove")}
        onClick={onRemove}
        className="absolute top-1 right-1 grid size-6 place-items-center rounded-full bg-black/60 text-white"
      >
        <X className="size-3.5" />
      </button>
    </div>
  );
}
