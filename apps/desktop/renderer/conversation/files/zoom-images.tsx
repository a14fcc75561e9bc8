// Pictures to look into: one fills the viewer, the other a panel, with buttons.

import { Minus, Plus } from "lucide-react";
import { useRef } from "react";
import type { MediaItem } from "../../data/store/media.ts";
import type { PlainTextKey } from "../../i18n/catalogs/en.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { useFilePreviewTracker } from "./preview-telemetry.ts";
import { RetryingImage } from "./retrying-image.tsx";
import { MOST_ZOOM, useImageZoom, ZOOM_STEP } from "./zoom.ts";

/**
 * With touch-none the browser doesn't scroll or pinch by itself, so a finger's moves arrive as
 * pointer events for dragging. What an enlarged picture has beyond the stage is cut off.
 */
const stage = "flex touch-none items-center justify-center overflow-hidden";
/**
 * The width asked for unless the original is wanted.
 */
const PIXELS = 2048;

interface ZoomableImageProps {
  readonly item: MediaItem;
  /** The picture is loaded at full size, where a smaller copy would do. */
  readonly original: boolean;
  /**
   * Called only for a click on the stage itself, not on the picture, and only at scale 1. Above
   * that, a drag that moves the picture ends in a click too, and would count as one on the
   * background.
   */
  readonly onBackgroundClick: () => void;
  readonly onLoad: () => void;
  /**
   * A first failed load need not arrive here, as RetryingImage can try a smaller copy before it
   * gives up.
   */
  readonly onError: () => void;
}

export function ZoomableImage({
  item,
  original,
  onBackgroundClick,
  onLoad,
  onError,
}: ZoomableImageProps) {
  const { t } = useI18n();
  const container = useRef<HTMLDivElement>(null);
  // The hook measures the stage and the img inside it through this ref, so the ref and
  // containerProps must go to the same element, and imageStyle to the picture.
  const { scale, containerProps, imageStyle } = useImageZoom(container);
  return (
    // biome-ignore lint/a11y: Escape and the close button do what a click beside the picture does
    <div
      ref={container}
      {...containerProps}
      onClick={(event) => event.target === event.currentTarget && scale <= 1 && onBackgroundClick()}
      className={`${stage} h-full min-w-0 grow`}
    >
      <RetryingImage
        src={item.url}
        pixels={original ? undefined : PIXELS}
        alt={item.name}
        failedLabel={t("desktop.media.image_failed")}
        retryLabel={t("desktop.media.retry")}
        onLoad={onLoad}
        onError={onError}
        style={imageStyle}
        className="max-h-full max-w-full select-none object-contain"
      />
    </div>
  );
}

interface ImageZoomViewerProps {
  readonly src: string;
  readonly alt: string;
  readonly onError: () => void;
}

/**
 * No width is passed, so the whole picture is loaded. Without a failedLabel no retry button takes
 * the place of a picture that fails: the caller learns of it through onError and has to show
 * something itself.
 */
export function ImageZoomViewer({ src, alt, onError }: ImageZoomViewerProps) {
  const { t } = useI18n();
  // May be undefined, hence the optional calls below; the viewer works the same without it.
  const tracker = useFilePreviewTracker();
  const container = useRef<HTMLDivElement>(null);
  const { scale, zoomTo, containerProps, imageStyle } = useImageZoom(container);
  // The factor multiplies the present scale and also picks the icon: plus above 1, minus below.
  // The hook keeps the result in range, so from 1 the steps are 1.5, 2.25, 3.38, 5.06, 7.59 and
  // then 8 instead of 11.39. At either end the button that would lead further is disabled. No
  // point is given, so the zoom is about the middle.
  const button = (label: PlainTextKey, factor: number, disabled: boolean) => (
    <button
      type="button"
      title={t(label)}
      aria-label={t(label)}
      disabled={disabled}
      onClick={() => zoomTo(scale * factor)}
      className="flex size-7 items-center justify-center rounded-full hover:bg-accent disabled:opacity-40 [&_svg]:size-4"
    >
      {factor > 1 ? <Plus /> : <Minus />}
    </button>
  );
  return (
    <div className="relative flex min-h-0 grow">
      <div ref={container} {...containerProps} className={`${stage} min-w-0 grow p-6`}>
        <RetryingImage
          src={src}
          alt={alt}
          onLoad={() => tracker?.loaded()}
          onError={() => {
            tracker?.failed("render", "render_error");
            onError();
          }}
          style={imageStyle}
          className="max-h-full max-w-full select-none object-contain"
        />
      </div>
      <div className="absolute bottom-4 left-1/2 flex -translate-x-1/2 items-center rounded-full bg-popover p-1 text-ui shadow-float ring-1 ring-border">
        {button("settings.threads.zoom_out", 1 / ZOOM_STEP, scale <= 1)}
        <button
          type="button"
          title={t("settings.threads.zoom_reset")}
          onClick={() => zoomTo(1)}
          className="h-7 min-w-13 rounded-full px-2 tabular-nums hover:bg-accent"
        >
          {Math.round(scale * 100)}%
        </button>
        {button("settings.threads.zoom_in", ZOOM_STEP, scale >= MOST_ZOOM)}
      </div>
    </div>
  );
}
