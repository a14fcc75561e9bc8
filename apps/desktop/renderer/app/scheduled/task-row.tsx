/*
 * Shows a scheduled task as a single list line, with the same actions hook, error text and delete
 * dialog as the larger card. The switch acts at once, while running and deleting sit in a menu.
 * Choosing delete there merely opens the dialog, which calls the hook's function when confirmed.
 * What doesn't fit the line moves into tooltips: the full prompt, the next run and the error.
 */
import type { ScheduledTask } from "@orvane/protocol/records/scheduled-tasks";
import { Ellipsis, Play, Trash2 } from "lucide-react";
import { useState } from "react";
import { Badge } from "../../design/badge.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from "../../design/menu.tsx";
import { ToggleSwitch } from "../../design/switch.tsx";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { useScheduleText } from "./schedule-text.ts";
import { useScheduledTaskActions } from "./scheduled-tasks.ts";
import {
  DeleteTaskDialog,
  formatTimestampOrDash,
  RunStatusPill,
  titleOf,
  useRunError,
} from "./task-parts.tsx";

/** A scheduled task in one line, for lists where it isn't the main thing. */
export function TaskRow({ job }: { readonly job: ScheduledTask }) {
  const { locale } = useI18n();
  const text = useNamespacedT("settings.scheduled");
  const scheduleText = useScheduleText();
  // `busy` disables the switch and the menu's trigger, which is why the items inside don't test it
  // again. The run item adds `canRun`, and the switch adds `isFixed`.
  const { busy, isFixed, canRun, enabled, setEnabled, runNow, remove } =
    useScheduledTaskActions(job);
  // Kept outside the menu, as is the dialog it opens, so the dialog doesn't depend on the menu
  // content staying mounted after a click.
  const [asked, setAsked] = useState(false);
  // Serves as the tooltip of the status pill, so it takes a `last_status` for the text to be
  // reachable in this row.
  const error = useRunError(job.last_error);
  return (
    <li
      className={mergeClassNames(
        "@container flex min-h-11 items-center gap-2.5 px-3",
        !job.enabled && "opacity-60",
      )}
    >
      <span className="min-w-0 grow truncate font-medium" title={job.prompt}>
        {titleOf(job)}
      </span>
      <span
        className="hidden shrink-0 text-muted-foreground text-xs @md:inline"
        title={text("next_run", { when: formatTimestampOrDash(job.next_run_at, locale) })}
      >
        {scheduleText(job)}
      </span>
      {job.last_status && <RunStatusPill status={job.last_status} title={error} />}
      {job.paused_by_admin && <Badge tone="warning">{text("paused_by_admin")}</Badge>}
      <ToggleSwitch
        size="sm"
        aria-label={text("toggle_label")}
        checked={enabled}
        disabled={busy || isFixed}
        onCheckedChange={(next) => void setEnabled(next)}
      />
      <DropdownMenu>
        <DropdownMenuTrigger
          disabled={busy}
          aria-label={text("row_menu")}
          render={<Button variant="ghost" size="icon-sm" />}
        >
          <Ellipsis />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem disabled={!canRun} onClick={() => void runNow()}>
            <Play /> {text("run_now")}
          </DropdownMenuItem>
          <DropdownMenuItem variant="destructive" onClick={() => setAsked(true)}>
            <Trash2 /> {text("delete")}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <DeleteTaskDialog task={job} open={asked} onOpenChange={setAsked} onDelete={remove} />
    </li>
  );
}
