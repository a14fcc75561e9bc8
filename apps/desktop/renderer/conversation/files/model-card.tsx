/*
 * Shows a 3-D model as a card that can be opened, downloaded and dragged out, with a small picture
 * of the model once one is made. The hook hands out a ref for the picture button and starts the
 * drawing when that button comes near the visible area. Until then, and whenever no picture can be
 * made, a box icon fills the space.
 */
import { Box } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { toMediaUrl } from "../../data/media-url.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { fileTypeInfo } from "../../design/files/kinds.ts";
import { modelViewUrl } from "../../design/files/names.ts";
import { whenInSight } from "../../design/in-sight.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { dragOut } from "./drag-out.ts";
import { DownloadAction, FileLabel, useFileSummary } from "./file-label.tsx";
import { MODEL3D_THUMBNAIL_MAX_BYTES, modelThumbnail } from "./model-thumbnail.ts";

/**
 * The drawing begins this far before the card is in sight, so the picture has a head start.
 */
const AHEAD = "200px";

interface ModelFileCardProps {
  readonly name: string;
  readonly url: string;
  readonly sizeBytes?: number | undefined;
  readonly sizeLabel?: string | undefined;
  readonly variant?: "agent" | "human";
  readonly onOpen?: (() => void) | undefined;
  readonly onDownload?: (() => void) | undefined;
  readonly className?: string;
}

/** Made when its place comes near, from a file that isn't known to be too large. */
function useThumbnail(url: string, sizeBytes = 0) {
  const place = useRef<HTMLButtonElement>(null);
  const [thumbnail, setThumbnail] = useState<string>();
  useEffect(() => {
    // The old picture goes first, so a card that changes its file never shows the previous model.
    setThumbnail(undefined);
    // An unknown size counts as 0 and passes this check; modelThumbnail then holds the download to
    // the same limit.
    if (!place.current || !url || sizeBytes > MODEL3D_THUMBNAIL_MAX_BYTES) return undefined;
    // A picture can arrive after the file has changed or the card is gone. The cleanup clears this
    // flag, so the late result is dropped.
    let current = true;
    const draw = () =>
      void modelThumbnail(modelViewUrl(url)).then((made) => current && setThumbnail(made));
    const stop = whenInSight(place.current, draw, { rootMargin: AHEAD, scrollMargin: AHEAD });
    // The cleanup also stops the watching, so a card that never came near doesn't start drawing
    // afterwards.
    return () => {
      current = false;
      stop();
    };
  }, [url, sizeBytes]);
  return { place, thumbnail };
}

export function ModelFileCard({
  name,
  url,
  sizeBytes,
  sizeLabel,
  variant = "agent",
  onOpen,
  onDownload,
  className,
}: ModelFileCardProps) {
  const { t } = useI18n();
  const summaryOf = useFileSummary();
  const open = t("settings.threads.attachment_open_3d");
  // The ref has to sit on an element that is there from the first render, since the effect reads
  // it once for each address and size.
  const { place, thumbnail } = useThumbnail(toMediaUrl(url), sizeBytes);
  return (
    <div
      {...dragOut(name, url)}
      data-anchor-block=""
      className={mergeClassNames(
        "w-60 max-w-full overflow-hidden rounded-xl border",
        variant === "human" ? "bg-background/50" : "bg-card",
        className,
      )}
    >
      <button
        ref={place}
        type="button"
        title={open}
        aria-label={open}
        onClick={onOpen}
        className="relative flex aspect-4/3 w-full items-center justify-center bg-muted text-faint-foreground hover:text-muted-foreground"
      >
        {thumbnail ? (
          <img src={thumbnail} alt="" draggable={false} className="size-full object-contain" />
        ) : (
          <Box className="size-16" strokeWidth={1} />
        )}
        <span className="absolute top-2 right-2 flex items-center gap-1 rounded-full bg-popover px-2 py-0.5 font-medium text-foreground text-xs">
          <Box className="size-3" /> 3D
        </span>
      </button>
      <div title={name} className="flex items-center gap-2 p-2.5">
        <FileLabel
          name={name}
          max={22}
          summary={summaryOf(fileTypeInfo(name, url).extLabel, sizeBytes, sizeLabel)}
        />
        <DownloadAction onClick={onDownload} />
      </div>
    </div>
  );
}
