// What a model has planned for somebody, and can move or end when they ask for it.

import type { ApprovalStatus } from "@orvane/protocol/records/approvals";
import { clockText, timeZoneOf } from "../../account/time-zone.ts";
import type { CoreWith } from "../../core-base.ts";
import type { Store } from "../../store/store.ts";
import type { ApprovalRow, Kept } from "../approvals.ts";
import { askerOf } from "../asker.ts";
import { missedAt, type RunRow } from "../scheduled-runs.ts";
import type { ScheduledTasks, TaskRow } from "../scheduled-tasks.ts";
import { personLocale } from "../spoken/spoken.ts";
import { isDone, type When } from "../task-times.ts";
import type { AskedWish } from "../wish.ts";
import { plannedFor, requireEnd, scheduleGuide, timeFrom } from "./handing-on.ts";
import type { Task } from "./mind.ts";
import { type Beyond, done, type OwnTool, record, text } from "./tool-schema.ts";
import { inFewWords, standing } from "./tool-uses.ts";

interface PlannedJobNeeds {
  readonly tasks: ScheduledTasks;
}

/**
 * Offers the two tools only in a turn that a known person asked for. Both read the jobs through
 * the same lookup by agent and owner, so an id that belongs to somebody else's job is answered
 * like one that doesn't exist.
 */
export function plannedJobs(
  core: CoreWith<PlannedJobNeeds>,
  task: Task,
  beyond: Beyond,
): OwnTool[] {
  const { store } = core;
  const { agent, note } = task;
  const ownerId = askerOf(store, task);
  // What is due doesn't plan itself again, and nobody's jobs are the matter of a passing remark.
  if (ownerId === undefined || note?.runId !== undefined || note?.listening) return [];
  const timeZone = timeZoneOf(store, ownerId);
  // A function, not a list: each call of a tool reads the jobs anew, so a change made earlier in
  // the same turn is seen.
  const planned = () => core.tasks.plannedBy(agent.id, ownerId);
  return [
    {
      name: "list_tasks",
      description:
        "Lists what you have planned for this person, with the id of each and what came of its last run. The last one planned comes first. Look here before you say whether something planned was done.",
      parameters: record({}),
      run: async () => {
        const told = planned().map((job) => ({
          ...toldOf(job, timeZone),
          ...lastRunOf(store, job.id, timeZone),
        }));
        return told.length > 0 ? JSON.stringify(told) : "You have planned nothing for this person.";
      },
    },
    {
      name: "change_task",
      description: `Moves something that you planned for this person to another time, or ends it: "forget it", "make that at four". Give either a schedule or "end". ${scheduleGuide}`,
      parameters: record(
        { id: text("As list_tasks gives it"), schedule: text(), end: { type: "boolean" } },
        "id",
      ),
      // Ending is looked at first, so a schedule given beside "end" is ignored. Neither branch
      // changes the job here: each hands a wish with movedId to beyond, along with the words for
      // when it is done.
      run: async ({ id, schedule, end }) => {
        const job = planned().find((one) => one.id === id);
        if (!job)
          throw new Error("You have planned nothing with this id. Look it up in list_tasks");
        const reader = { locale: personLocale(core, ownerId), timeZone };
        const { title, prompt, repeat, run_count: count, run_at: moment } = job;
        const known = { title, prompt, locale: reader.locale };
        if (end === true) {
          // A job without a moment of its own repeats and is described by its schedule; one with a
          // moment happens once.
          const was: When =
            moment === null
              ? { kind: "often", schedule: job.schedule }
              : { kind: "once", at: moment };
          return beyond(
            { kind: "job", job: { ...known, ...was }, movedId: job.id, ends: true },
            done(
              `“${title}” is off. They can turn it on again, or delete it, under [Your scheduled jobs](/app/scheduled).`,
              title,
            ),
          );
        }
        if (schedule === undefined) throw new Error('Say when, or "end"');
        const { when, next } = timeFrom(schedule, timeZone);
        // Runs still to come of a repeating job with a limit: with repeat 10 and a run_count of 3,
        // 7 are left. It is null for a job that happens once, is done already or has no limit, so
        // no old count is carried over to its new time.
        const left = moment === null && !isDone(job) && repeat !== null ? repeat - count : null;
        requireEnd(when, left, reader);
        // A count means something only where the new time repeats too. Moved to a single moment,
        // the job drops its remaining runs.
        const isCounted = when.kind === "often" && left !== null;
        // The new time is spread over title, prompt and locale, and repeat holds what is left, 7
        // in the example above, not the 10 it began with.
        const moved = { ...known, ...when, ...(isCounted && { repeat: left }) };
        return beyond(
          { kind: "job", job: moved, movedId: job.id },
          done(
            `“${title}” comes at ${clockText(next, timeZone)} instead.`,
            plannedFor(moved, reader),
          ),
        );
      },
    },
  ];
}

/**
 * The schedule is told only of jobs that repeat. A job that is enabled but has no next run counts
 * as off, just like one that was turned off.
 */
const toldOf = (
  { id, title, prompt, schedule, run_at: moment, next_run_at: next, enabled }: TaskRow,
  timeZone: string,
) => ({
  id,
  title,
  prompt,
  ...(moment === null && { schedule }),
  ...(enabled === 1 && next !== null ? { next: clockText(next, timeZone) } : { is_off: true }),
});

/** What was said then may be no more than what was to be done: what came of it is told as well. */
function lastRunOf(store: Store, taskId: string, timeZone: string) {
  // Missed runs are left out of the query below and told apart as left_out, so a missed one never
  // hides what the last real run brought.
  const missed = missedAt(store, taskId);
  const run = store.get<RunRow>(
    "SELECT * FROM task_runs WHERE task_id = ? AND state <> 'missed' ORDER BY id DESC LIMIT 1",
    taskId,
  );
  // Without a run, null is bound, and in SQL nothing equals null: the list stays empty, and
  // last_run is left out as well.
  const asked = store.all<Pick<ApprovalRow, "record"> & { readonly status: ApprovalStatus }>(
    "SELECT status, record FROM approvals WHERE record ->> '$.runId' = ? ORDER BY rowid",
    run?.id ?? null,
  );
  // Both parts are optional: a job that neither ran nor missed a run adds nothing to its entry in
  // the list.
  return {
    ...(run && {
      last_run: {
        due: clockText(run.due_at, timeZone),
        state: run.error ? `failed: ${run.error}` : run.state,
        said: run.preview,
        needed_a_yes: asked.map(({ status, record }) => {
          // The record is stored as JSON; its wish is put in a few words beside where its approval
          // stands, in the order in which the rows were added.
          const { wish } = JSON.parse(record) as Kept<AskedWish>;
          return `${inFewWords(wish)}: ${standing[status]}`;
        }),
      },
    }),
    ...(missed !== null && { left_out: clockText(missed, timeZone) }),
  };
}
