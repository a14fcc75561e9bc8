/*
 * Loads the past runs of one task and lists them, each as a button that opens the session it ran
 * in. The query's result picks one of three views: a failure notice, a line of text for loading or
 * empty, or the list. A long list starts folded, and the fold's state lives in useFold. Each row
 * then works out from the run's preview, error and running flag what single line to show.
 */
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { ScheduledTaskRun } from "@orvane/protocol/records/scheduled-tasks";
import { ChevronDown } from "lucide-react";
import { useApiQuery } from "../../data/hooks.ts";
import { useOpenAgentSession } from "../../data/open-conversation.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { useFold } from "../../design/fold.tsx";
import { LoadFailure } from "../../design/load-failure.tsx";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { formatTimestampOrDash, RunStatusPill, useRunError } from "./task-parts.tsx";

/**
 * With exactly 3 runs there is no fold button. With 7, the first 3 are shown and the button's text
 * is given the count 7.
 */
const SHOWN_AT_FIRST = 3;

interface TaskRunsProps {
  readonly taskId: string;
  readonly agentId: string;
}

/** What came of a task so far; each run leads to its conversation. */
export function TaskRuns({ taskId, agentId }: TaskRunsProps) {
  const text = useNamespacedT("settings.scheduled");
  const workspaceId = useWorkspaceId();
  const openSession = useOpenAgentSession();
  // `id` goes on the list and `button` on the toggle. Both come from the same fold and belong
  // together.
  const { open: expanded, id, button } = useFold();
  const query = useApiQuery("GET /api/app/scheduled-tasks/{id}/runs", {
    id: taskId,
    workspaceId,
  });
  // Undefined data becomes an empty list, so loading and "no runs" look alike from here on;
  // `query.data` tells them apart below.
  const runs = query.data?.runs ?? [];
  // When the service holds more runs than it sent, unfolding can't show all of them, so the label
  // speaks of the latest instead.
  const showMore = query.data?.has_more ? "runs_show_latest" : "runs_show_all";
  // The failure replaces the view only while there is no data. If a later fetch fails, the runs
  // already loaded stay visible. This test must precede the empty one, which would otherwise
  // report loading.
  if (!query.data && query.isError)
    return <LoadFailure query={query} className="px-4 py-2.5 text-xs" />;
  if (runs.length === 0) {
    return (
      <p className="px-4 py-2.5 text-faint-foreground text-xs">
        {text(query.data ? "runs_empty" : "runs_loading")}
      </p>
    );
  }
  return (
    <div className="p-1.5">
      <ul id={id}>
        {runs.slice(0, expanded ? runs.length : SHOWN_AT_FIRST).map((run) => (
          <RunRow
            key={`${run.session_id} ${run.created_at}`}
            run={run}
            onOpen={() => openSession(agentId, run.session_id)}
          />
        ))}
      </ul>
      {runs.length > SHOWN_AT_FIRST && (
        <button
          {...button}
          className="flex items-center gap-1 rounded-md px-2.5 py-1 text-muted-foreground text-xs hover:text-foreground"
        >
          {expanded ? text("runs_show_less") : text(showMore, { count: runs.length })}
          <ChevronDown
            className={mergeClassNames(
              "size-3.5 transition-transform duration-fast",
              expanded && "rotate-180",
            )}
          />
        </button>
      )}
    </div>
  );
}

interface RunRowProps {
  readonly run: ScheduledTaskRun;
  readonly onOpen: () => void;
}

/**
 * The line shows the preview, else the error, else a text for running or silent. A run with both
 * shows the preview and adds an error pill with the reason as its tooltip; with an error alone,
 * the error is the line and the pill is left out.
 */
function RunRow({ run, onOpen }: RunRowProps) {
  const { t, locale } = useI18n();
  const text = useNamespacedT("settings.scheduled");
  const error = useRunError(run.error);
  // Tested after stripping, so a preview that comes out as an empty string gives way to the error.
  const said = stripPreviewMarkup(run.preview);
  const preview = said || error;
  return (
    <li>
      <button
        type="button"
        onClick={onOpen}
        className="flex w-full items-baseline gap-3 rounded-md px-2.5 py-1 text-left hover:bg-accent"
      >
        <span
          className={mergeClassNames(
            "min-w-0 grow truncate",
            !preview && "text-muted-foreground italic",
          )}
        >
          {preview || (run.running ? t("settings.chat.activity_running") : text("run_silent"))}
        </span>
        {said && error && <RunStatusPill status="error" title={error} />}
        <time className="shrink-0 text-faint-foreground text-xs tabular-nums">
          {formatTimestampOrDash(run.created_at, locale)}
        </time>
      </button>
    </li>
  );
}
