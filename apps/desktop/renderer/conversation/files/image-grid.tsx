/*
 * Shows a message's pictures as buttons: a single one in its own proportions, several as square
 * tiles in two columns. Both layouts draw through one helper, so loading, failure and retry are
 * alike in each. A click hands the picture and its index in the full list to the caller, which
 * decides what opens.
 */
import { mergeClassNames } from "../../design/class-names.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { RetryingImage } from "./retrying-image.tsx";

const MOST_SHOWN = 4;
const PIXELS = 960;

export interface GridImage {
  /**
   * Preferred as the React key. Without it, index and address together are used, so the same
   * picture sent twice still gets two keys.
   */
  readonly id?: string | undefined;
  readonly url: string;
  readonly name: string;
  readonly sizeBytes?: number | undefined;
}

interface ImageGridProps {
  readonly images: readonly GridImage[];
  readonly onOpenImage?: ((image: GridImage, index: number) => void) | undefined;
  readonly className?: string;
}

export function ImageGrid({ images, onOpenImage, className }: ImageGridProps) {
  const { t } = useI18n();
  const [first] = images;
  // An empty list draws nothing, not even the wrapper.
  if (!first) return null;
  const picture = (image: GridImage, look: string) => (
    <RetryingImage
      src={image.url}
      pixels={PIXELS}
      loading="lazy"
      alt={image.name}
      failedLabel={t("desktop.media.image_failed")}
      retryLabel={t("desktop.media.retry")}
      className={look}
    />
  );
  if (images.length === 1) {
    return (
      <button
        type="button"
        data-anchor-block=""
        title={first.name}
        onClick={() => onOpenImage?.(first, 0)}
        className={mergeClassNames(
          "flex min-h-8 w-fit min-w-8 max-w-full items-center justify-center overflow-hidden rounded-xl ring-1 ring-border",
          className,
        )}
      >
        {picture(first, "max-h-60 min-w-0 max-w-80 object-contain")}
      </button>
    );
  }
  // Zero or negative when all fit. Six pictures give 2, so the fourth tile is covered with "+2";
  // three give -1 and no cover. The covered tile still opens its own picture, at index 3.
  const hidden = images.length - MOST_SHOWN;
  return (
    <div
      data-anchor-block=""
      className={mergeClassNames("grid w-67 max-w-full grid-cols-2 gap-2", className)}
    >
      {images.slice(0, MOST_SHOWN).map((image, index) => (
        <button
          key={image.id ?? `${index} ${image.url}`}
          type="button"
          title={image.name}
          onClick={() => onOpenImage?.(image, index)}
          className="relative aspect-square overflow-hidden rounded-xl ring-1 ring-border *:size-full *:min-w-0"
        >
          {picture(image, "object-cover")}
          {hidden > 0 && index === MOST_SHOWN - 1 && (
            <span className="absolute inset-0 flex items-center justify-center bg-black/50 font-medium text-white text-xl">
              +{hidden}
            </span>
          )}
        </button>
      ))}
    </div>
  );
}
