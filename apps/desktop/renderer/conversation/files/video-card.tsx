/*
 * Draws a film as a button with its still picture, name and length. The poster isn't held in
 * state: each render looks it up in the shared store of video-poster.ts by the media address. An
 * effect asks for a capture when that store has none, and the end of the capture is noted in
 * state. A new connection drops a poster that failed and runs the effect again. Until a capture
 * ends, the card pulses, but only once the wait has lasted longer than a moment.
 */
import { Play } from "lucide-react";
import { useEffect, useState } from "react";
import { toMediaUrl } from "../../data/media-url.ts";
import { useOnReconnect } from "../../data/workspace.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { middleEllipsis } from "../../design/files/names.ts";
import { formatMediaDuration } from "../../design/files/sizes.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { dragOut } from "./drag-out.ts";
import { useLateMark } from "./retrying-image.tsx";
import { captureVideoPoster, forgetMissingPoster, knownVideoPoster } from "./video-poster.ts";

interface VideoCardProps {
  readonly name: string;
  readonly url: string;
  readonly onOpen?: (() => void) | undefined;
  readonly className?: string;
}

export function VideoCard({ name, url, onOpen, className }: VideoCardProps) {
  const { t } = useI18n();
  const source = toMediaUrl(url);
  // The source whose capture has ended, rather than a plain flag: a card that is given another
  // film doesn't take the old one's end for its own.
  const [captured, setCaptured] = useState<string>();
  const [connections, setConnections] = useState(0);
  // Only an entry without a picture is forgotten. A poster that has one stays, and the effect then
  // finds it and reads nothing.
  useOnReconnect(() => {
    forgetMissingPoster(source);
    setConnections(connections + 1);
  });
  const poster = knownVideoPoster(source);
  // A failed capture leaves an entry too, with null for its picture, so the pulse ends for films
  // that can't be read.
  const isWaiting = useLateMark(!poster && captured !== source, source);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each connection is another chance
  useEffect(() => {
    if (!knownVideoPoster(source)) void captureVideoPoster(source).then(() => setCaptured(source));
  }, [source, connections]);
  return (
    <button
      {...dragOut(name, url)}
      type="button"
      data-anchor-block=""
      title={name}
      aria-label={t("desktop.composer.preview_file", { name })}
      onClick={onOpen}
      className={mergeClassNames(
        "relative flex aspect-video w-65 max-w-full items-center justify-center overflow-hidden rounded-xl bg-neutral-900 text-white",
        isWaiting && "animate-pulse",
        className,
      )}
    >
      {poster?.posterUrl && (
        <img
          src={poster.posterUrl}
          alt=""
          draggable={false}
          className="absolute inset-0 size-full object-contain"
        />
      )}
      <span className="relative flex size-11 items-center justify-center rounded-full bg-black/55 ring-1 ring-white/25">
        <Play className="size-5 translate-x-px fill-current" />
      </span>
      <span className="absolute inset-x-0 bottom-0 flex justify-between gap-2 bg-linear-to-t from-black/70 px-2.5 pt-5 pb-2 text-xs">
        <span className="truncate">{middleEllipsis(name, 22)}</span>
        {poster?.durationSec && (
          <span className="tabular-nums">{formatMediaDuration(poster.durationSec)}</span>
        )}
      </span>
    </button>
  );
}
