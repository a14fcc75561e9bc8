/*
 * Answers the web requests about scheduled tasks: listing them, switching them on or off,
 * starting, deleting, and reading their runs. Requests for a single task first pass `taskOf` or
 * the stricter `ownTask`, which decide whether the caller may reach it. Lists are read straight
 * from the store, while changes go to `core.tasks` along with the request's `changes`.
 */
import type {
  OrphanedTask,
  ScheduledTask,
  ScheduledTaskRun,
} from "@orvane/protocol/records/scheduled-tasks";
import { fail, notFound } from "../failure.ts";
import { flag, wholeNumber } from "../input.ts";
import { missedAt, OPEN } from "../teammates/scheduled-runs.ts";
import type { ScheduledTasks, TaskRow } from "../teammates/scheduled-tasks.ts";
import { leads, requireRole, roleIn } from "../workspace/access.ts";
import { agentById } from "../workspace/agents.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";

const MOST_TASKS = 100;
const MOST_RUNS = 50;

/** Those who lead the workspace may end what others left behind. */
function taskOf({ call, params }: WebRequest<"id">): TaskRow {
  const task = call.store.get<TaskRow>("SELECT * FROM scheduled_tasks WHERE id = ?", params.id);
  if (!task) return notFound("The task");
  const role = roleIn(call.store, task.workspace_id, call.account.id);
  const isOwn = task.owner_id === call.account.id;
  // Left behind means that the owner has no role in the workspace any more. An administrator thus
  // reaches the task of someone who has gone, but not that of a present member, and gets the same
  // answer as for an unknown id.
  const isLeft = leads(role) && !roleIn(call.store, task.workspace_id, task.owner_id);
  return role && (isOwn || isLeft) ? task : notFound("The task");
}

/**
 * A task runs in a conversation between its agent and whoever gave it. It is theirs alone to start,
 * and to read what came of it.
 */
function ownTask(request: WebRequest<"id">): TaskRow {
  const task = taskOf(request);
  // Stops those who lead the workspace and got through `taskOf` with a task left behind.
  return task.owner_id === request.call.account.id ? task : notFound("The task");
}

/** An archived agent answers nobody, and no clock either. */
function requireAgent({ call }: WebRequest, task: TaskRow): void {
  if (agentById(call.store, task.agent_id).archived_at !== null)
    fail("conflict", "agent_archived", "This agent is archived");
}

export const scheduledTaskRoutes = {
  "GET /api/app/scheduled-tasks?orphaned=true": ({ call, workspaceId }) => {
    const { store, account } = call;
    // The query below follows the same rule as `isLeft` in `taskOf`, so the tasks listed are those
    // that its reader may end. Its left join keeps tasks whose owner has no account any more, with
    // null as the name.
    if (!leads(requireRole(store, workspaceId, account.id)))
      fail("permission", "forbidden", "Only administrators see these tasks");
    return {
      tasks: store.all<OrphanedTask>(
        `SELECT t.id, a.callsign AS agent_callsign, nullif(o.name, '') AS owner_name, t.schedule, t.run_at, t.time_zone, t.prompt
         FROM scheduled_tasks t JOIN agents a ON a.id = t.agent_id
         LEFT JOIN accounts o ON o.id = t.owner_id
         WHERE t.workspace_id = ? AND NOT EXISTS (
           SELECT 1 FROM members m WHERE m.workspace_id = t.workspace_id AND m.account_id = t.owner_id
         ) ORDER BY t.created_at`,
        workspaceId,
      ),
    };
  },
  "GET /api/app/scheduled-tasks": ({ call, workspaceId, query }) => {
    const { store, account } = call;
    requireRole(store, workspaceId, account.id);
    // A request may lower the limit but not raise it: 20 gives 20 tasks, 500 gives 100.
    const tasks = store.all<TaskRow & { readonly is_archived: number }>(
      `SELECT t.*, a.archived_at IS NOT NULL AS is_archived
       FROM scheduled_tasks t JOIN agents a ON a.id = t.agent_id
       WHERE t.workspace_id = ? AND t.owner_id = ? ORDER BY t.created_at DESC LIMIT ?`,
      workspaceId,
      account.id,
      Math.min(wholeNumber(query, "limit") ?? MOST_TASKS, MOST_TASKS),
    );
    return {
      tasks: tasks.map(
        (task): ScheduledTask => ({
          id: task.id,
          agent_id: task.agent_id,
          title: task.title,
          prompt: task.prompt,
          schedule: task.schedule,
          enabled: task.enabled === 1 && task.is_archived === 0,
          paused_by_admin: false,
          agent_archived: task.is_archived === 1,
          next_run_at: task.is_archived === 1 ? null : task.next_run_at,
          last_run_at: task.last_run_at,
          last_status: task.last_status,
          last_error: task.last_error,
          run_at: task.run_at,
          time_zone: task.time_zone,
          missed_at: missedAt(store, task.id),
          repeat: task.repeat,
          run_count: task.run_count,
        }),
      ),
    };
  },
  "PATCH /api/app/scheduled-tasks/{id}": (request) => {
    const task = taskOf(request);
    // A request without the flag keeps the present state, so for a task that is on it goes through
    // the checks for switching on.
    const isEnabled = flag(request.body, "enabled") ?? task.enabled === 1;
    // Switching on takes the owner and an agent that isn't archived. Switching off needs neither,
    // so an administrator can stop a task left behind.
    if (isEnabled) requireAgent(request, ownTask(request));
    request.call.core.tasks.enable(task, isEnabled, request.changes);
  },
  "POST /api/app/scheduled-tasks/{id}/run": (request) => {
    const task = ownTask(request);
    requireAgent(request, task);
    request.call.core.tasks.runNow(task.id, request.changes);
  },
  "DELETE /api/app/scheduled-tasks/{id}": (request) => {
    request.call.core.tasks.delete(taskOf(request).id, request.changes);
  },
  "GET /api/app/scheduled-tasks/{id}/runs": (request) => {
    // Asks for one row more than it gives out: if 51 come back, 50 are returned and `has_more` is
    // true, without a second query to count. The id settles the order of runs created at the same
    // moment.
    const runs = request.call.store.all<ScheduledTaskRun>(
      `SELECT session_id, preview, error, created_at, ${OPEN} AS running FROM task_runs
       WHERE task_id = ? AND state <> 'missed' ORDER BY created_at DESC, id DESC LIMIT ?`,
      ownTask(request).id,
      MOST_RUNS + 1,
    );
    return {
      runs: runs.slice(0, MOST_RUNS).map((run) => ({ ...run, running: Boolean(run.running) })),
      has_more: runs.length > MOST_RUNS,
    };
  },
} satisfies Partial<WebHandlers<{ tasks: ScheduledTasks }>>;
