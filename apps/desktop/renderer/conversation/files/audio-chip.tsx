/*
 * Plays a sound from a chip with a button, a line to seek on and the time. The audio element holds
 * the real state: clicks and keys act on it, and its events write playing, time and duration back
 * into what is drawn. A sound passes through hearOnly before it starts, and through silence when
 * the chip goes away. After a failure a plain FileChip stands here until the connection is back.
 */
import { Pause, Play } from "lucide-react";
import { type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from "react";
import { toMediaUrl } from "../../data/media-url.ts";
import { useOnReconnect } from "../../data/workspace.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { middleEllipsis } from "../../design/files/names.ts";
import { formatMediaDuration } from "../../design/files/sizes.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { dragOut } from "./drag-out.ts";
import { FileChip } from "./file-chip.tsx";
import { DownloadAction } from "./file-label.tsx";
import { hearOnly, silence } from "./one-sound.ts";

/**
 * How far one press of an arrow key moves the sound.
 */
const STEP_SECONDS = 5;

interface AudioChipProps {
  readonly name: string;
  readonly url: string;
  readonly sizeBytes?: number | undefined;
  readonly sizeLabel?: string | undefined;
  readonly onDownload?: (() => void) | undefined;
  readonly className?: string;
}

export function AudioChip(props: AudioChipProps) {
  const { name, url, onDownload, className } = props;
  const { t } = useI18n();
  const player = useRef<HTMLAudioElement>(null);
  const [playing, setPlaying] = useState(false);
  const [time, setTime] = useState(0);
  const [duration, setDuration] = useState(0);
  const [failed, setFailed] = useState(false);
  // Taking the failure back mounts the audio element again, and that loads the address anew.
  useOnReconnect(() => setFailed(false));
  useEffect(() => {
    // The element is kept in a variable because React has already emptied the ref when the cleanup
    // runs on unmount.
    const audio = player.current;
    return () => {
      if (audio) silence(audio);
    };
  }, []);
  // Stands below the hooks, since React needs the same hooks in the same order on every draw.
  if (failed) return <FileChip {...props} mimeType="audio/*" />;

  const toggle = () => {
    const audio = player.current;
    if (!audio) return;
    if (playing) {
      audio.pause();
      return;
    }
    hearOnly(audio);
    audio.play().catch((error: unknown) => {
      // A pause that comes before the sound does is no failure.
      if (!(error instanceof DOMException && error.name === "AbortError")) setFailed(true);
    });
  };
  const seek = (seconds: number) => {
    // A duration of 0 means that the length isn't known, so there is nowhere to seek to. Otherwise
    // the target is kept in range: in a sound of 60 seconds, 63 becomes 60 and -2 becomes 0.
    if (player.current && duration > 0)
      player.current.currentTime = Math.min(duration, Math.max(0, seconds));
  };
  const onClick = ({ clientX, currentTarget }: MouseEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    // The share of the width left of the pointer is the share of the sound. A click 50 pixels into
    // a line of 200 seeks to 15 of 60 seconds.
    seek((duration * (clientX - left)) / width);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Other keys give undefined and keep their usual effect. At 12 seconds ArrowRight seeks to 17
    // and ArrowLeft to 7, and the page doesn't scroll.
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!direction) return;
    event.preventDefault();
    seek(time + direction * STEP_SECONDS);
  };
  // In percent: 15 of 60 seconds give 25. The check for 0 avoids a division by it before the
  // length is known.
  const heard = duration > 0 ? Math.min(100, (time / duration) * 100) : 0;
  return (
    <div
      {...dragOut(name, url)}
      data-anchor-block=""
      className={mergeClassNames(
        "flex h-14 w-65 max-w-full items-center gap-2 rounded-xl border bg-muted/70 px-2",
        className,
      )}
    >
      {/* biome-ignore lint/a11y/useMediaCaption: what people send has no captions */}
      <audio
        ref={player}
        src={toMediaUrl(url)}
        preload="metadata"
        onLoadedMetadata={({ currentTarget }) =>
          setDuration(Number.isFinite(currentTarget.duration) ? currentTarget.duration : 0)
        }
        onTimeUpdate={({ currentTarget }) => setTime(currentTarget.currentTime)}
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
        onEnded={() => {
          setPlaying(false);
          // Back at 0 and not playing, the chip shows the whole length again instead of the time.
          setTime(0);
        }}
        onError={() => setFailed(true)}
      />
      <button
        type="button"
        aria-label={t(playing ? "desktop.media.pause" : "desktop.media.play")}
        onClick={toggle}
        className="flex size-9 shrink-0 items-center justify-center rounded-full bg-primary text-primary-foreground hover:brightness-110 [&_svg]:size-4 [&_svg]:fill-current"
      >
        {playing ? <Pause /> : <Play />}
      </button>
      <div className="min-w-0 grow">
        <div title={name} className="truncate font-medium text-ui">
          {middleEllipsis(name, 22)}
        </div>
        <div className="flex items-center gap-2">
          <div
            role="slider"
            tabIndex={0}
            aria-label={t("desktop.media.seek")}
            aria-valuemin={0}
            aria-valuemax={Math.round(duration)}
            aria-valuenow={Math.round(time)}
            onClick={onClick}
            onKeyDown={onKeyDown}
            className="flex h-4 grow cursor-pointer items-center rounded"
          >
            <div className="h-1 grow overflow-hidden rounded-full bg-input">
              <div data-solid="" className="h-full bg-primary" style={{ width: `${heard}%` }} />
            </div>
          </div>
          <span className="shrink-0 text-muted-foreground text-xs tabular-nums">
            {formatMediaDuration(playing || time > 0 ? time : duration)}
          </span>
        </div>
      </div>
      <DownloadAction onClick={onDownload} />
    </div>
  );
}
