/*
 * Shows one scheduled task as a full card: title, schedule, state badges, controls, and past runs
 * in the lower half. The task record is a prop that the card reads and doesn't change; switching,
 * running and deleting go through functions from useScheduledTaskActions, whose flags also lock
 * the controls. Deleting takes two steps: the bin button opens a dialog, and the dialog calls the
 * hook's function on confirmation. The dialog's open state is the sole state kept here.
 */
import type { ScheduledTask } from "@orvane/protocol/records/scheduled-tasks";
import { Clock, Play, Trash2 } from "lucide-react";
import { useState } from "react";
import { Badge } from "../../design/badge.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { IconButton } from "../../design/icon-button.tsx";
import { ToggleSwitch } from "../../design/switch.tsx";
import { TooltipHint } from "../../design/tooltip.tsx";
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
import { TaskRuns } from "./task-runs.tsx";

export function TaskCard({ job }: { readonly job: ScheduledTask }) {
  // Both translators are needed: `text` is bound to "settings.scheduled", while the archived and
  // missed badges use full keys from elsewhere. For a disabled task, an archived agent outranks a
  // pause by an admin, which outranks a plain pause.
  const { t, locale } = useI18n();
  const text = useNamespacedT("settings.scheduled");
  const scheduleText = useScheduleText();
  // `busy` locks all three controls, `isFixed` just the switch and `canRun` just the run button.
  // `isOver` suppresses the paused badge, so a finished task that is disabled is dimmed but not
  // called paused. The switch follows the hook's `enabled`, whereas dimming and badge follow
  // `job.enabled`.
  const { busy, isOver, isFixed, canRun, enabled, setEnabled, runNow, remove } =
    useScheduledTaskActions(job);
  const [asked, setAsked] = useState(false);
  // A null `repeat` means that no remaining count is shown. Otherwise it is the total, from which
  // `run_count` is taken: 5 and 2 leave 3, and 5 and 6 show 0, since the result is floored.
  const { last_status: status, repeat } = job;
  // Undefined when there is no error, which drops the paragraph. The text is red only if the last
  // status is "error"; with another status it stays muted.
  const error = useRunError(job.last_error);
  return (
    <li className={mergeClassNames("rounded-xl border bg-card", !job.enabled && "opacity-60")}>
      <div className="flex items-start gap-3 px-4 pt-3 pb-2.5">
        <div className="min-w-0 grow">
          <h3 className="truncate font-medium text-sm" title={job.prompt}>
            {titleOf(job)}
          </h3>
          <div className="mt-1.5 flex flex-wrap items-center gap-1.5">
            <Badge>
              <Clock className="size-3" aria-hidden="true" /> {scheduleText(job)}
            </Badge>
            {status && <RunStatusPill status={status} />}
            {!job.enabled && !isOver && (
              <Badge tone="warning">
                {job.agent_archived
                  ? t("settings.agents.badge_archived")
                  : text(job.paused_by_admin ? "paused_by_admin" : "paused")}
              </Badge>
            )}
            {job.missed_at && (
              <Badge tone="warning">
                {t("desktop.schedule.missed", {
                  when: formatTimestampOrDash(job.missed_at, locale),
                })}
              </Badge>
            )}
            <span className="text-muted-foreground text-xs tabular-nums">
              {text("next_run", { when: formatTimestampOrDash(job.next_run_at, locale) })}
              {repeat !== null &&
                ` · ${text("runs_left", { count: Math.max(0, repeat - job.run_count) })}`}
            </span>
          </div>
          {error && (
            <p
              className={mergeClassNames(
                "mt-1.5 text-xs",
                status === "error" ? "text-destructive" : "text-muted-foreground",
              )}
            >
              {error}
            </p>
          )}
        </div>
        <div className="flex shrink-0 items-center gap-1">
          <ToggleSwitch
            size="sm"
            className="mr-1.5"
            aria-label={text("toggle_label")}
            checked={enabled}
            disabled={busy || isFixed}
            onCheckedChange={(next) => void setEnabled(next)}
          />
          <TooltipHint content={text("run_now")}>
            <IconButton
              label={text("run_now")}
              disabled={busy || !canRun}
              onClick={() => void runNow()}
            >
              <Play />
            </IconButton>
          </TooltipHint>
          <TooltipHint content={text("delete")}>
            <IconButton label={text("delete")} disabled={busy} onClick={() => setAsked(true)}>
              <Trash2 />
            </IconButton>
          </TooltipHint>
        </div>
      </div>
      <div className="border-t">
        <TaskRuns taskId={job.id} agentId={job.agent_id} />
      </div>
      <DeleteTaskDialog task={job} open={asked} onOpenChange={setAsked} onDelete={remove} />
    </li>
  );
}
