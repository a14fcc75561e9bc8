// What agents do by the clock, as the service keeps it. No action changes the lists:
// the core tells when they have changed.

import type { ScheduledTask } from "@orvane/protocol/records/scheduled-tasks";
import { useState } from "react";
import { CoreCallError, useErrorText } from "../../data/errors.ts";
import { type ApiRequest, type QueryResult, useApiQuery, useApiRequest } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useToast } from "../../design/toast.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";

const TASKS = "/api/app/scheduled-tasks";
const MOST = 100;

export function scheduledTaskPath(id: string): string {
  return `${TASKS}/${encodeURIComponent(id)}`;
}

export function useScheduledTasks(): QueryResult<{ readonly tasks: readonly ScheduledTask[] }> {
  const workspaceId = useWorkspaceId();
  return useApiQuery(
    { path: TASKS, workspaceId, query: { limit: MOST } },
    { enabled: workspaceId !== "" },
  );
}

export interface ScheduledTaskActions {
  readonly busy: boolean;
  /** What the switch shows: the user's wish, until the list has it or it was refused. */
  readonly enabled: boolean;
  readonly setEnabled: (enabled: boolean) => Promise<void>;
  readonly runNow: () => Promise<void>;
  /** Answers whether the job is gone. */
  readonly remove: () => Promise<boolean>;
}

export function useScheduledTaskActions(task: ScheduledTask): ScheduledTaskActions {
  const text = useNamespacedT("settings.scheduled");
  const errorText = useErrorText();
  const toast = useToast();
  const workspaceId = useWorkspaceId();
  const { execute } = useApiRequest();
  const [busy, setBusy] = useState(false);
  const [wanted, setWanted] = useState<boolean>();
  // Fulfilled: from here on the switch follows the list, whoever changes it.
  if (wanted === task.enabled) setWanted(undefined);

  const send = async (request: Pick<ApiRequest, "method" | "body">, suffix = "") => {
    const path = scheduledTaskPath(task.id) + suffix;
    const result = await execute({ ...request, path, workspaceId });
    if (!result.ok) throw new CoreCallError(result.error);
  };
  const attempt = async (action: Promise<void>, failure: string) => {
    try {
      await action;
      return true;
    } catch (error) {
      toast.error(text(failure), { description: errorText(error) });
      return false;
    }
  };
  const guard = async (action: Promise<void>, success: string, failure: string) => {
    setBusy(true);
    const done = await attempt(action, failure);
    setBusy(false);
    if (done) toast.success(text(success));
    return done;
  };
  return {
    busy,
    enabled: wanted ?? task.enabled,
    async setEnabled(enabled) {
      setWanted(enabled);
      const done = await attempt(send({ method: "PATCH", body: { enabled } }), "update_failed");
      if (!done) setWanted(undefined);
    },
    async runNow() {
      await guard(send({ method: "POST" }, "/run"), "run_queued", "run_failed");
    },
    remove: () => guard(send({ method: "DELETE" }), "deleted", "delete_failed"),
  };
}
