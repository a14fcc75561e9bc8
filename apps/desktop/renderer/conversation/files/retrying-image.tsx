import { PLACE_FIRST, PLACE_WIDTH, WHOLE_PICTURE } from "@orvane/protocol/bridge";
import { APP_ORIGIN } from "@orvane/protocol/origins";
import { type ComponentProps, useEffect, useState } from "react";
import { toMediaUrl } from "../../data/media-url.ts";
import { usePictureAddress } from "../../data/outside-pictures.ts";
import { useOnReconnect } from "../../data/workspace.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { behindClearParts } from "../../design/files/clear-parts.ts";
import { resolveImageSrc, withMediaMode, withRetry } from "../../design/files/names.ts";
import { OutsidePicture } from "../../design/files/outside-picture.tsx";
import { fittingPicture, isKnownToFit, smallerCopy } from "./smaller-copy.ts";

const QUICK_MS = 150;
/** Stands where a copy is on its way: a picture that was refused would look broken. */
const NOTHING = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>';

/** True once something lasts longer than a moment: what comes at once never flashes. */
export function useLateMark(active: boolean, subject: string): boolean {
  const [marked, setMarked] = useState<string>();
  useEffect(() => {
    setMarked(undefined);
    if (!active) return undefined;
    const timer = setTimeout(() => setMarked(subject), QUICK_MS);
    return () => clearTimeout(timer);
  }, [active, subject]);
  return active && marked === subject;
}

interface RetryingImageProps extends ComponentProps<"img"> {
  /** Empty for a picture that is still to come. */
  readonly src: string;
  /** The width that it will fill; the whole picture when absent. */
  readonly pixels?: number | undefined;
  /** This stands in place of a picture that fails, as a button that tries again. */
  readonly failedLabel?: string;
  readonly retryLabel?: string;
}

export function RetryingImage(props: RetryingImageProps) {
  const address = usePictureAddress(toMediaUrl(props.src));
  return address === undefined ? (
    <OutsidePicture url={props.src} alt={props.alt} />
  ) : (
    <LoadedImage {...props} src={address} />
  );
}

function LoadedImage({
  src,
  pixels,
  alt = "",
  failedLabel,
  retryLabel,
  onLoad,
  onError,
  className,
  ...image
}: RetryingImageProps) {
  const [retries, setRetries] = useState(0);
  const sized = resolveImageSrc(src, pixels);
  const isWhole = pixels === undefined && sized.startsWith(APP_ORIGIN);
  const url = withRetry(isWhole ? withMediaMode(sized, "original") : sized, retries);
  const attempt = `${retries} ${url}`;
  const [outcome, setOutcome] = useState<{ readonly attempt: string; readonly loaded: boolean }>();
  const settled = outcome?.attempt === attempt ? outcome : undefined;
  const shimmers = useLateMark(!settled, attempt);
  /** Without an address until it is made. */
  const [copy, setCopy] = useState<{ readonly attempt: string; readonly address?: string }>();
  const current = copy?.attempt === attempt ? copy : undefined;
  const isSized = /[?&]w=/.test(url);
  /** The try whose place is kept by an empty picture, while a copy is made. */
  const [place, setPlace] = useState<string>();
  const first = isSized && place !== attempt ? `${url}&${PLACE_FIRST}` : url;
  const shown = current ? current.address : isKnownToFit(url) ? first : undefined;
  useEffect(() => {
    if (isKnownToFit(url)) return;
    void fittingPicture(url).then((address) =>
      address ? setCopy({ attempt, address }) : setOutcome({ attempt, loaded: false }),
    );
  }, [url, attempt]);
  if (settled?.loaded === false && failedLabel)
    return <FailedImage {...{ failedLabel, retryLabel }} onRetry={() => setRetries(retries + 1)} />;
  return (
    <img
      {...image}
      {...(isSized && { [WHOLE_PICTURE]: withMediaMode(src, "original") })}
      src={shown || NOTHING}
      alt={alt}
      draggable={false}
      onLoad={(event) => {
        if (!shown) return;
        if (first !== url && event.currentTarget.naturalWidth === PLACE_WIDTH)
          return setPlace(attempt);
        setOutcome({ attempt, loaded: true });
        onLoad?.(event);
      }}
      onError={async (event) => {
        if (!current) {
          setCopy({ attempt });
          const address = await smallerCopy(url);
          if (address) return setCopy({ attempt, address });
        }
        setOutcome({ attempt, loaded: false });
        onError?.(event);
      }}
      className={mergeClassNames(
        className,
        settled?.loaded && behindClearParts,
        shimmers && "animate-pulse bg-muted",
        shimmers && place !== attempt && "min-h-24 min-w-36",
      )}
    />
  );
}

interface FailedImageProps extends Pick<RetryingImageProps, "failedLabel" | "retryLabel"> {
  readonly onRetry: () => void;
}

function FailedImage({ failedLabel, retryLabel, onRetry }: FailedImageProps) {
  useOnReconnect(onRetry);
  const retry = (event: { preventDefault(): void; stopPropagation(): void }) => {
    event.preventDefault();
    event.stopPropagation();
    onRetry();
  };
  return (
    // A button may not hold another, and pictures stand in buttons.
    // biome-ignore lint/a11y/useSemanticElements: see above
    <span
      role="button"
      tabIndex={0}
      onClick={retry}
      onKeyDown={(event) => (event.key === "Enter" || event.key === " ") && retry(event)}
      className="flex min-h-24 min-w-36 flex-col items-center justify-center gap-0.5 rounded-xl bg-muted p-3 text-center text-muted-foreground text-ui"
    >
      {failedLabel}
      {retryLabel && <span className="text-xs">{retryLabel}</span>}
    </span>
  );
}
