// Takes the composer's place while the user speaks.

import { Check, X } from "lucide-react";
import { useLayoutEffect, useRef, useState, useSyncExternalStore } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { formatMediaDuration } from "../../design/files/sizes.ts";
import { HintedButton } from "../../design/icon-button.tsx";
import { formatChord } from "../../design/keys.ts";
import { Spinner } from "../../design/message-status.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import type { VoiceInput } from "./voice-input.ts";

/**
 * The classes w-[3px] and gap-[3px] below repeat these two sizes. They have to change together, or
 * the number of bars no longer fits the width.
 */
const BAR_PX = 3;
const GAP_PX = 3;
/**
 * Up to this level a bar is drawn as a dot.
 */
const QUIET_LEVEL = 0.04;
const FEWEST_BARS = 16;
const WARNED_BEFORE_SEC = 10;

interface WaveformProps {
  readonly levels: readonly number[];
  readonly isFinishing: boolean;
}

/**
 * Draws as many bars as fit the strip, the newest at the right. The strip measures itself, so the
 * count follows the width of the window.
 */
function Waveform({ levels, isFinishing }: WaveformProps) {
  const strip = useRef<HTMLDivElement>(null);
  // Stands until the observer has measured the strip for the first time.
  const [barCount, setBarCount] = useState(levels.length);
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => {
      const width = entry?.contentRect.width;
      // A width of 0 or none keeps the last count. The last bar has no gap after it, so one gap is
      // added to the width: 297 px give (297 + 3) / 6 = 50 bars.
      if (width)
        setBarCount(Math.max(FEWEST_BARS, Math.floor((width + GAP_PX) / (BAR_PX + GAP_PX))));
    });
    if (strip.current) observer.observe(strip.current);
    return () => observer.disconnect();
  }, []);
  // With 50 places and 20 levels, 30 zeros fill the left side. With more levels than places, the
  // oldest fall away.
  const missing = Math.max(0, barCount - levels.length);
  const shown = [...new Array<number>(missing).fill(0), ...levels.slice(-barCount)];
  return (
    <div
      ref={strip}
      aria-hidden="true"
      className={mergeClassNames(
        "flex h-6 min-w-0 grow items-center gap-[3px] overflow-hidden",
        isFinishing && "animate-pulse",
      )}
    >
      {shown.map((level, place) => {
        const isQuiet = level <= QUIET_LEVEL;
        // A level of 0.5 gives 4 + 9 = 13 px. Levels above 1 count as 1, so no bar is higher than
        // 22 px and it stays within the strip.
        const height = isQuiet ? BAR_PX : Math.round(4 + 18 * Math.min(1, level));
        return (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place; levels pass through it
            key={place}
            data-solid=""
            style={{ height }}
            className={mergeClassNames(
              "w-[3px] shrink-0 rounded-full bg-foreground",
              isQuiet && !isFinishing && "opacity-25",
            )}
          />
        );
      })}
    </div>
  );
}

interface RecordingBarProps extends WaveformProps {
  readonly elapsedSec: number;
  readonly maxDurationSec?: number;
  readonly onStop: () => void;
  readonly onCancel: () => void;
}

const roundButton =
  "flex size-8 shrink-0 items-center justify-center rounded-full [&_svg]:size-4.5";

/**
 * Cancel stays usable while the recording is finishing; stop is disabled then, since it has
 * already been pressed or the time has run out.
 */
function RecordingBar({
  elapsedSec,
  maxDurationSec = 60,
  levels,
  isFinishing,
  onStop,
  onCancel,
}: RecordingBarProps) {
  const { t } = useI18n();
  // With 60 seconds the warning starts at 50. With 15 it starts at 10 and not at 5, because the
  // first ten seconds are never marked.
  const isNearEnd =
    !isFinishing && elapsedSec >= Math.max(WARNED_BEFORE_SEC, maxDurationSec - WARNED_BEFORE_SEC);
  return (
    <fieldset
      aria-label={t("settings.threads.speech_start")}
      className="flex h-[50px] w-full min-w-0 items-center gap-3 px-2"
    >
      <HintedButton
        label={t("settings.threads.speech_cancel")}
        shortcut={formatChord("Escape")}
        aria-keyshortcuts="Escape"
        onClick={onCancel}
        className={mergeClassNames(
          roundButton,
          "text-muted-foreground hover:bg-accent hover:text-foreground",
        )}
      >
        <X />
      </HintedButton>
      <Waveform levels={levels} isFinishing={isFinishing} />
      <span
        className={mergeClassNames(
          "shrink-0 text-muted-foreground text-ui tabular-nums",
          isNearEnd && "text-warning",
        )}
      >
        {formatMediaDuration(elapsedSec)}
      </span>
      <HintedButton
        label={t("settings.threads.speech_stop")}
        shortcut={formatChord("Enter")}
        aria-keyshortcuts="Enter"
        aria-busy={isFinishing || undefined}
        disabled={isFinishing}
        onClick={onStop}
        className={mergeClassNames(roundButton, "bg-primary text-primary-foreground")}
      >
        {isFinishing ? <Spinner size={16} /> : <Check />}
      </HintedButton>
    </fieldset>
  );
}

/** The layer lies over the composer's content, which is inert below it. */
export function RecordingLayer({ voice }: { readonly voice: VoiceInput }) {
  // The phase comes from the composer's hook, which changes seldom. Time and levels are read from
  // the recorder here, so that only this layer is drawn again for them.
  const { recorder, phase, maxDurationSec } = voice;
  // The snapshot must be the same object until something changes. It is, because the recorder
  // replaces its state only when it fires.
  const { elapsedSec, levels } = useSyncExternalStore(recorder.subscribe, () => recorder.state);
  return (
    <div className="absolute inset-x-0 top-0 transition-opacity duration-150 starting:opacity-0">
      <RecordingBar
        elapsedSec={elapsedSec}
        maxDurationSec={maxDurationSec}
        levels={levels}
        isFinishing={phase === "finishing"}
        onStop={() => recorder.stop()}
        onCancel={() => recorder.cancel("user")}
      />
    </div>
  );
}
