/*
 * Sorts the updater's state into one of four modes, and lets the mode pick the button's label, its
 * face and what a click does. The state and the reminder come from the two hooks, and the reminder
 * module judges from them how far the download is and whether a ready update has waited too long.
 * A plain version leads to the about settings; the other modes open the update dialog through the
 * workbench store.
 */
import type { UpdateState } from "@orvane/protocol/records/updates";
import { ArrowDown, CircleAlert, Download } from "lucide-react";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { isUpdateStale, percentDone } from "./reminder.ts";
import { useUpdateReminder, useUpdateState } from "./use-updates.ts";

type Mode = "ready" | "downloading" | "failed" | "version";

/**
 * An error counts as failed only if a version is known or the feed has expired. With neither, the
 * button falls back to the plain version, as it does for a status not named here. An update that
 * is merely available already counts as downloading, so the ring stands at 0% until progress comes
 * in.
 */
function modeOf({ status, available_version: available, feed_expired }: UpdateState): Mode {
  if (status === "downloaded") return "ready";
  if (status === "available" || status === "downloading") return "downloading";
  return status === "error" && (available || feed_expired) ? "failed" : "version";
}

/**
 * The button stands at the foot of the rail. It shows the version, or what becomes of the
 * next one.
 */
export function RailUpdateButton() {
  const { t } = useI18n();
  const { openSettings, setUpdateDialogOpen } = useWorkbenchActions();
  const state = useUpdateState();
  const { now, reminder } = useUpdateReminder(state);
  // This return must stay below the hooks, because React needs the same hooks in the same order at
  // every render.
  if (!state) return null;
  const mode = modeOf(state);
  const isStale = isUpdateStale(state, reminder, now);
  const percent = percentDone(state);
  const version = state.available_version ?? "";
  // All four entries are built at each render before the mode picks one, so each must hold up in
  // modes it isn't meant for. That is why the version has a fallback.
  const label = {
    ready: isStale
      ? t("desktop.update.stale_hint")
      : t("desktop.shell.update_available", { version }),
    downloading: t("desktop.shell.update_downloading", { percent: String(percent) }),
    failed: t(state.feed_expired ? "desktop.update.feed_expired" : "desktop.shell.update_failed"),
    version: t("desktop.menu.about", { name: "Orvane" }),
  }[mode];
  const face = {
    ready: (
      <span
        className={mergeClassNames(
          "relative flex size-7 items-center justify-center rounded-lg border bg-card",
          isStale && "border-warning",
        )}
      >
        <Download className="size-4" />
        <span
          className={mergeClassNames(
            "absolute -top-1 -right-1 size-2 rounded-full bg-warning",
            isStale && "animate-pulse",
          )}
        />
      </span>
    ),
    downloading: <UpdateProgressRing percent={percent} />,
    failed: (
      <span className="flex size-7 items-center justify-center rounded-lg bg-destructive-soft text-destructive">
        <CircleAlert className="size-4" />
      </span>
    ),
    version: `v${state.current_version}`,
  }[mode];
  return (
    <TooltipHint content={label} side="right">
      <button
        type="button"
        aria-label={mode === "version" ? `${label} v${state.current_version}` : label}
        aria-busy={mode === "downloading" || undefined}
        onClick={() => (mode === "version" ? openSettings("about") : setUpdateDialogOpen(true))}
        className={mergeClassNames(
          "flex items-center justify-center rounded-lg hover:bg-accent",
          mode === "version"
            ? "h-7 min-w-9 px-1 text-[0.625rem] tabular-nums text-faint-foreground"
            : "size-9",
        )}
      >
        {face}
      </button>
    </TooltipHint>
  );
}

/**
 * The circumference for radius 10, about 62.8. It must change together with `r` below, or the arc
 * no longer matches the percentage.
 */
const AROUND = 2 * Math.PI * 10;

/**
 * One dash as long as the whole circle is shifted back by the share still missing: at 42% by 62.8
 * × 0.58, about 36.4, which leaves 26.4 drawn. Below 4% the arc stays at 4%, so that something
 * shows from the start. The quarter turn back makes it begin at the top, since a circle's stroke
 * starts at the right.
 */
function UpdateProgressRing({ percent }: { readonly percent: number }) {
  const circle = { cx: 12, cy: 12, r: 10, fill: "none", stroke: "currentColor", strokeWidth: 2.2 };
  return (
    <span className="relative flex size-6 items-center justify-center text-primary">
      <svg viewBox="0 0 24 24" aria-hidden="true" className="absolute inset-0 -rotate-90">
        <circle {...circle} opacity={0.2} />
        <circle
          {...circle}
          strokeLinecap="round"
          strokeDasharray={AROUND}
          strokeDashoffset={AROUND * (1 - Math.max(percent, 4) / 100)}
          className="transition-[stroke-dashoffset]"
        />
      </svg>
      <ArrowDown className="size-3" />
    </span>
  );
}
