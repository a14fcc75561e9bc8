/*
 * Draws the files staged for a message as a strip of cards that scrolls sideways. The tray gets
 * the files and callbacks from its parent and hands them to one card per file, which turns presses
 * into opening, retrying or removing. Each card picks one of three faces: a picture, a pasted text
 * or a general file label. The tray follows newly added files to the right end as long as the user
 * hasn't scrolled away. It keeps that scroll state in refs, so scrolling causes no render.
 */
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { RotateCw, X } from "lucide-react";
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { toMediaUrl } from "../../data/media-url.ts";
import { useOnReconnect } from "../../data/workspace.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { FileKindIcon } from "../../design/files/kind-icon.tsx";
import { canBeDrawn, fileTypeInfo } from "../../design/files/kinds.ts";
import { withRetry } from "../../design/files/names.ts";
import { formatFileSize } from "../../design/files/sizes.ts";
import { leavesWhenPressed } from "../../design/focus.ts";
import { Spinner } from "../../design/message-status.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { FileLabel } from "../files/file-label.tsx";
import { RetryingImage } from "../files/retrying-image.tsx";
import type { DraftFile } from "./chosen-files.ts";
import { isPastedTextName } from "./pasted-files.ts";

interface StagedAttachmentTrayProps {
  readonly files: readonly DraftFile[];
  readonly onRetry: (file: DraftFile) => void;
  readonly onRemove: (file: DraftFile) => void;
  readonly onOpen: (file: AttachmentOpenRequest) => void;
}

/**
 * Distance from the right end, in pixels, that still counts as being at the end.
 */
const PINNED_WITHIN = 24;
/** While the strip scrolls by itself, its place says nothing about the user. */
const OWN_SCROLL_MS = 360;

export function StagedAttachmentTray({
  files,
  onRetry,
  onRemove,
  onOpen,
}: StagedAttachmentTrayProps) {
  const strip = useRef<HTMLUListElement>(null);
  // True at the start, so the first files added are followed without the user having scrolled.
  const isPinned = useRef(true);
  const ownScrollUntil = useRef(0);
  const last = files.at(-1)?.local_id;
  // Starts with the last file of the first render. Files that are already there when the tray
  // appears therefore don't count as added and set off no scrolling.
  const before = useRef({ count: 0, last });
  useLayoutEffect(() => {
    // Both conditions are needed. Removing the last file changes which one is last without growing
    // the list, and a file put in further ahead grows it without a new end.
    const grew = files.length > before.current.count && last !== before.current.last;
    // Noted before the early return, so a file added while the user is elsewhere isn't taken for a
    // new one later.
    before.current = { count: files.length, last };
    if (!grew || !isPinned.current) return;
    // Set before the scrolling starts, since its first events must already fall within this time.
    ownScrollUntil.current = performance.now() + OWN_SCROLL_MS;
    strip.current?.scrollTo({ left: strip.current.scrollWidth, behavior: "smooth" });
  }, [files.length, last]);
  // Comes after the hooks, which must run at every render. The refs outlive an empty strip,
  // because the component itself stays.
  if (files.length === 0) return null;
  return (
    <ul
      ref={strip}
      onScroll={({ currentTarget: { scrollWidth, scrollLeft, clientWidth } }) => {
        // Smooth scrolling passes through places far from the end. Taking those for the user's
        // choice would stop the strip from following the next file.
        if (performance.now() < ownScrollUntil.current) return;
        // With a width of 900, of which 400 show, a scroll position of 480 leaves 20 and stays
        // pinned, while 470 leaves 30 and doesn't.
        isPinned.current = scrollWidth - scrollLeft - clientWidth <= PINNED_WITHIN;
      }}
      onPointerDown={() => {
        // From a press on, scrolling is the user's, even if the strip was still moving by itself.
        // The wheel does the same below.
        ownScrollUntil.current = 0;
      }}
      onWheel={(event) => {
        ownScrollUntil.current = 0;
        // Lets a plain mouse wheel move the strip sideways. Where the wheel already reports a
        // sideways part, the browser's own scrolling is left to do it.
        if (event.deltaX === 0) event.currentTarget.scrollLeft += event.deltaY;
      }}
      className="flex gap-2 overflow-x-auto px-3 pt-3 [scrollbar-width:none]"
    >
      {files.map((file) => (
        <StagedCard key={file.local_id} file={file} {...{ onRetry, onRemove, onOpen }} />
      ))}
    </ul>
  );
}

/** Of a small picture, on a screen with two dots to a pixel. */
const SIDE = 112;

/** After a start without a connection, the picture is to be had only later. */
function StagedPicture({ url, name }: { readonly url: string; readonly name: string }) {
  // Goes up with each reconnection and is passed to withRetry along with the address, so that the
  // picture is asked for again.
  const [retries, setRetries] = useState(0);
  useOnReconnect(() => setRetries(retries + 1));
  return (
    <RetryingImage
      src={withRetry(url, retries)}
      pixels={SIDE}
      alt={name}
      style={{ minWidth: 0, minHeight: 0 }}
      className="size-14 rounded-lg object-cover"
    />
  );
}

interface StagedCardProps
  extends Pick<StagedAttachmentTrayProps, "onRetry" | "onRemove" | "onOpen"> {
  readonly file: DraftFile;
}

function StagedCard({ file, onRetry, onRemove, onOpen }: StagedCardProps) {
  const { t, formatNumber } = useI18n();
  const { name, mime_type: mimeType, size_bytes: sizeBytes, status, preview } = file;
  const isUploading = status === "uploading";
  const url = file.preview_url ? toMediaUrl(file.preview_url) : undefined;
  // An image type alone isn't enough: formats that can't be drawn get the general face with an
  // icon.
  const isDrawn = mimeType.startsWith("image/") && canBeDrawn({ name, url: "" });
  // The local copy comes first, so the picture doesn't have to load anew when preview_url arrives
  // after the upload.
  const picture = isDrawn ? (preview?.blobUrl ?? url) : undefined;
  // Also passed on to onOpen, where it is left out if undefined. A picture wins over the name of a
  // pasted text.
  const kind = picture ? "image" : isPastedTextName(name) ? "text" : undefined;
  // Here the stored address comes first, the other way round from the picture. A file that isn't
  // drawn and has no address yet can't be opened, which disables the button.
  const opened = url ?? (picture && preview?.blobUrl);
  const size = formatFileSize(sizeBytes, formatNumber);
  const { iconKind, tileClass, extLabel } = fileTypeInfo(name, url, mimeType);
  let face: ReactNode;
  if (picture) {
    face = (
      <>
        <StagedPicture url={picture} name={name} />
        {isUploading && (
          <span className="absolute inset-0 flex items-center justify-center rounded-lg bg-background/60">
            <Spinner size={18} />
          </span>
        )}
      </>
    );
  } else if (kind === "text") {
    // Shows the snippet stored when the text was pasted, or the file name if there is none. The
    // size gives way to the spinner during the upload.
    face = (
      <span className="flex w-52 flex-col justify-center gap-1 px-3 text-left">
        <span className="flex items-center justify-between gap-2 text-muted-foreground text-xs">
          <b className="rounded bg-muted px-1 font-medium">{t("desktop.composer.pasted_badge")}</b>
          {isUploading ? <Spinner size={12} /> : size}
        </span>
        <span className="truncate font-mono text-xs">{preview?.snippet ?? name}</span>
      </span>
    );
  } else {
    // The only face that puts a failed upload into words. On the other two, the red border and the
    // retry button tell of it.
    face = (
      <span className="flex w-54 items-center gap-2.5 px-2.5 text-left">
        <span
          className={mergeClassNames(
            "flex size-9 shrink-0 items-center justify-center rounded-lg",
            tileClass,
          )}
        >
          {isUploading ? <Spinner size={16} /> : <FileKindIcon kind={iconKind} />}
        </span>
        <FileLabel
          name={name}
          max={22}
          summary={
            status === "failed" ? t("settings.threads.upload_failed") : `${extLabel} · ${size}`
          }
        />
      </span>
    );
  }
  // Shared by the retry and remove buttons. They stand beside the card's own button and not inside
  // it, so pressing them doesn't open the file.
  const corner =
    "flex size-5 items-center justify-center rounded-full bg-popover shadow-float ring-1 ring-border hover:bg-accent [&_svg]:size-3";
  return (
    <li className="group/card relative shrink-0">
      <button
        type="button"
        disabled={!opened}
        title={opened ? t("desktop.composer.preview_file", { name }) : name}
        onClick={() =>
          opened && onOpen({ url: opened, name, mimeType, sizeBytes, ...(kind && { kind }) })
        }
        className={mergeClassNames(
          "relative flex h-14 overflow-hidden rounded-lg border bg-background",
          status === "failed" && "border-destructive",
        )}
      >
        {face}
      </button>
      <span className="absolute -top-1.5 -right-1.5 flex gap-1">
        {status === "failed" && (
          <button
            {...leavesWhenPressed}
            type="button"
            aria-label={t("settings.threads.attachment_retry")}
            aria-description={name}
            onClick={() => onRetry(file)}
            className={corner}
          >
            <RotateCw />
          </button>
        )}
        <button
          {...leavesWhenPressed}
          type="button"
          aria-label={t("settings.threads.attachment_remove")}
          aria-description={name}
          onClick={() => onRemove(file)}
          className={corner}
        >
          <X />
        </button>
      </span>
    </li>
  );
}
