import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import type { StagedAttachment } from "@orvane/protocol/records/drafts";
import { RotateCw, X } from "lucide-react";
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { toMediaUrl } from "../../data/media-url.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { FileKindIcon } from "../../design/files/kind-icon.tsx";
import { fileTypeInfo } from "../../design/files/kinds.ts";
import { formatFileSize } from "../../design/files/sizes.ts";
import { Spinner } from "../../design/message-status.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { FileLabel } from "../files/file-label.tsx";
import { isPastedTextName } from "./pasted-files.ts";
import type { LocalPreview } from "./staging.ts";

interface StagedAttachmentTrayProps {
  readonly staged: readonly StagedAttachment[];
  readonly localPreviews: ReadonlyMap<string, LocalPreview>;
  readonly onRetry: (localId: string) => void;
  readonly onRemove: (localId: string) => void;
  readonly onOpen: (file: AttachmentOpenRequest) => void;
}

const PINNED_WITHIN = 24;
/** While the strip scrolls by itself, its place says nothing about the user. */
const OWN_SCROLL_MS = 360;

export function StagedAttachmentTray({
  staged,
  localPreviews,
  onRetry,
  onRemove,
  onOpen,
}: StagedAttachmentTrayProps) {
  const strip = useRef<HTMLUListElement>(null);
  const isPinned = useRef(true);
  const ownScrollUntil = useRef(0);
  const last = staged.at(-1)?.local_id;
  const before = useRef({ count: 0, last });
  useLayoutEffect(() => {
    const grew = staged.length > before.current.count && last !== before.current.last;
    before.current = { count: staged.length, last };
    if (!grew || !isPinned.current) return;
    ownScrollUntil.current = performance.now() + OWN_SCROLL_MS;
    strip.current?.scrollTo({ left: strip.current.scrollWidth, behavior: "smooth" });
  }, [staged.length, last]);
  if (staged.length === 0) return null;
  return (
    <ul
      ref={strip}
      onScroll={({ currentTarget: { scrollWidth, scrollLeft, clientWidth } }) => {
        if (performance.now() < ownScrollUntil.current) return;
        isPinned.current = scrollWidth - scrollLeft - clientWidth <= PINNED_WITHIN;
      }}
      onPointerDown={() => {
        ownScrollUntil.current = 0;
      }}
      onWheel={(event) => {
        ownScrollUntil.current = 0;
        if (event.deltaX === 0) event.currentTarget.scrollLeft += event.deltaY;
      }}
      className="flex gap-2 overflow-x-auto px-3 pt-3 [scrollbar-width:none]"
    >
      {staged.map((item) => (
        <StagedCard
          key={item.local_id}
          item={item}
          preview={localPreviews.get(item.local_id)}
          {...{ onRetry, onRemove, onOpen }}
        />
      ))}
    </ul>
  );
}

interface StagedCardProps
  extends Pick<StagedAttachmentTrayProps, "onRetry" | "onRemove" | "onOpen"> {
  readonly item: StagedAttachment;
  readonly preview: LocalPreview | undefined;
}

function StagedCard({ item, preview, onRetry, onRemove, onOpen }: StagedCardProps) {
  const { t, formatNumber } = useI18n();
  const { local_id: localId, name, mime_type: mimeType, size_bytes: sizeBytes, status } = item;
  const isUploading = status === "uploading";
  const url = item.preview_url ? toMediaUrl(item.preview_url) : undefined;
  const picture = mimeType.startsWith("image/") ? (preview?.blobUrl ?? url) : undefined;
  const kind = picture ? "image" : isPastedTextName(name) ? "text" : undefined;
  const opened = url ?? (picture && preview?.blobUrl);
  const size = formatFileSize(sizeBytes, formatNumber);
  const { iconKind, tileClass, extLabel } = fileTypeInfo(name, url, mimeType);
  let face: ReactNode;
  if (picture) {
    face = (
      <>
        <img src={picture} alt={name} className="size-14 rounded-lg object-cover" />
        {isUploading && (
          <span className="absolute inset-0 flex items-center justify-center rounded-lg bg-background/60">
            <Spinner size={18} />
          </span>
        )}
      </>
    );
  } else if (kind === "text") {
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
        <FileLabel name={name} max={22} summary={`${extLabel} · ${size}`} />
      </span>
    );
  }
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
            type="button"
            aria-label={t("settings.threads.attachment_retry")}
            onClick={() => onRetry(localId)}
            className={corner}
          >
            <RotateCw />
          </button>
        )}
        <button
          type="button"
          aria-label={t("settings.threads.attachment_remove")}
          onClick={() => onRemove(localId)}
          className={corner}
        >
          <X />
        </button>
      </span>
    </li>
  );
}
