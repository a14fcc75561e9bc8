// What agents do by the clock, as the service keeps it. No action changes the lists:
// the core tells when they have changed.

import type { ScheduledTask } from "@orvane/protocol/records/scheduled-tasks";
import { type QueryResult, useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useWish } from "../../data/wish.ts";
import { useToast } from "../../design/toast.tsx";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";

/**
 * The limit sent with the one request for the list; no further page is asked for.
 */
const MOST = 100;

export function useScheduledTasks(): QueryResult<{ readonly tasks: readonly ScheduledTask[] }> {
  const workspaceId = useWorkspaceId();
  return useApiQuery("GET /api/app/scheduled-tasks", { workspaceId, query: { limit: MOST } });
}

export interface ScheduledTaskActions {
  readonly busy: boolean;
  /** It has run as often as it was to. */
  readonly isOver: boolean;
  /** No switch helps what is over, nor an archived agent. */
  readonly isFixed: boolean;
  readonly canRun: boolean;
  readonly enabled: boolean;
  readonly setEnabled: (enabled: boolean) => Promise<boolean>;
  readonly runNow: () => Promise<void>;
  /** Answers whether the job is gone. */
  readonly remove: () => Promise<boolean>;
}

/**
 * Serves one task. Each action reports its own failure text, and none touches the list: the new
 * state arrives with the next fetch.
 */
export function useScheduledTaskActions(task: ScheduledTask): ScheduledTaskActions {
  const text = useNamespacedT("settings.scheduled");
  const toast = useToast();
  const workspaceId = useWorkspaceId();
  const { t } = useI18n();
  // Changing and running can both be refused because the agent is archived, so they share this
  // reason. Deleting goes without it.
  const reasons = { agent_archived: t("settings.threads.send_error.agent_archived") };
  const change = useCoreCommand("PATCH /api/app/scheduled-tasks/{id}", {
    failed: text("update_failed"),
    reasons,
  });
  const run = useCoreCommand("POST /api/app/scheduled-tasks/{id}/run", {
    failed: text("run_failed"),
    reasons,
  });
  const removal = useCoreCommand("DELETE /api/app/scheduled-tasks/{id}", text("delete_failed"));
  const which = { id: task.id, workspaceId };
  // The switch shows the wish while the command is on its way. When the callback answers false, it
  // goes back to task.enabled.
  const [enabled, setEnabled] = useWish(
    task.enabled,
    async (next) => (await change.execute({ ...which, body: { enabled: next } })).ok,
  );
  const isArchived = task.agent_archived === true;
  // Disabled with repeat 2 and run_count 2 is over. Still enabled with repeat 5 and run_count 7 is
  // not, and a repeat of null has no end to reach.
  const isOver = !task.enabled && task.repeat !== null && task.run_count >= task.repeat;
  // A pending change isn't part of busy, since the wish already shows it. A task that is over can
  // still be run by hand; an archived agent rules that out.
  return {
    busy: run.pending || removal.pending,
    isOver,
    isFixed: isOver || isArchived,
    canRun: !isArchived,
    enabled,
    setEnabled,
    // Success means that the run is queued, not that it has finished, and the toast says no more
    // than that.
    async runNow() {
      if ((await run.execute(which)).ok) toast.success(text("run_queued"));
    },
    async remove() {
      const { ok } = await removal.execute(which);
      if (ok) toast.success(text("deleted"));
      return ok;
    },
  };
}
