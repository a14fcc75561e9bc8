// One record for each run of a scheduled job, from its time to its end. Its job tells what it is
// for, for whom, and in whose words; the run itself where it speaks, and how it stands. While one
// waits or works, no other of that job begins, and what was ended never does.

import type { Changes } from "../changes.ts";
import type { CoreWith } from "../core-base.ts";
import type { Store } from "../store/store.ts";
import { type ApprovalRow, type Kept, noteStatus } from "./approvals.ts";
import type { Turns } from "./turns.ts";

/** A run that was missed never began: its job was still busy, or the application closed. */
type RunState = "waiting" | "working" | "done" | "failed" | "stopped" | "missed";

export interface RunRow {
  readonly id: number;
  readonly task_id: string;
  /** The conversation in which it speaks; "" for one that was missed. */
  readonly session_id: string;
  readonly state: RunState;
  readonly due_at: number;
  /** The beginning of what it said. */
  readonly preview: string;
  /** A code of a failed turn. */
  readonly error: string | null;
  readonly created_at: number;
}

/** Stands for the runs that have yet to end, in a query. */
export const OPEN = "state IN ('waiting', 'working')";

const openRuns = (store: Store, taskId: string): readonly number[] =>
  store.values<number>(`SELECT id FROM task_runs WHERE task_id = ? AND ${OPEN}`, taskId);

export const isBusy = (store: Store, taskId: string): boolean => openRuns(store, taskId).length > 0;

export const isOpenRun = (store: Store, runId: number): boolean =>
  store.has(`SELECT 1 FROM task_runs WHERE id = ? AND ${OPEN}`, runId);

type NewRun = Pick<RunRow, "task_id" | "session_id" | "due_at">;

/** Only the last of those that were missed is kept: a night may bring hundreds. */
export function beginRun(store: Store, run: NewRun, state: "waiting" | "missed" = "waiting") {
  store.run("DELETE FROM task_runs WHERE task_id = ? AND state = 'missed'", run.task_id);
  const row = { ...run, preview: "", state, created_at: Date.now() };
  return store.insert<RunRow>("task_runs", row)?.id;
}

export const missedAt = (store: Store, taskId: string): number | null =>
  store.value<number>(
    "SELECT due_at FROM task_runs WHERE task_id = ? AND state = 'missed'",
    taskId,
  ) ?? null;

/** What the open runs of a task ask, and nobody has answered. */
export const questionsOfRuns = (store: Store, taskId: string): readonly ApprovalRow[] =>
  store.all<ApprovalRow>(
    `SELECT * FROM approvals WHERE status = 'pending' AND record ->> '$.runId' IN (
       SELECT id FROM task_runs WHERE task_id = ? AND ${OPEN})`,
    taskId,
  );

/** Its run doesn't wait for that card, nor does the next one. It can still be allowed. */
export function leaveCard(store: Store, id: string): void {
  store.run("UPDATE approvals SET record = json_remove(record, '$.runId') WHERE id = ?", id);
}

/** Whether its person has written something since, which may answer it or not. */
export const hasWordsBelow = (
  store: Store,
  { id, conversation_id: conversationId }: ApprovalRow,
): boolean =>
  store.has(
    `SELECT 1 FROM messages card JOIN messages m USING (conversation_id)
     WHERE conversation_id = ? AND instr(card.body, ?) > 0
       AND m.seq > card.seq AND m.author_kind = 'user'`,
    conversationId,
    id,
  );

/** Whether a run that began by then waits for its model, which was out of reach all the time. */
export const waitsSince = (
  { store, turns }: CoreWith<{ turns: Turns }>,
  taskId: string,
  time: number,
): boolean =>
  turns.all.some(
    ({ note, draft }) =>
      draft?.stage === "retrying" &&
      store.has(
        "SELECT 1 FROM task_runs WHERE id = ? AND task_id = ? AND created_at <= ?",
        note?.runId ?? null,
        taskId,
        time,
      ),
  );

/** Somebody ended the job: its answer stops, and nobody can say yes to what it asked. */
export function stopRuns(
  { store, turns }: CoreWith<{ turns: Turns }>,
  taskId: string,
  changes: Changes,
): void {
  const ended = new Set(openRuns(store, taskId));
  if (ended.size === 0) return;
  for (const row of questionsOfRuns(store, taskId))
    noteStatus(store, row, JSON.parse(row.record) as Kept, "expired", changes);
  store.run(`UPDATE task_runs SET state = 'stopped' WHERE task_id = ? AND ${OPEN}`, taskId);
  changes.afterwards(() => {
    for (const { note, stop } of turns.all) if (ended.has(note?.runId ?? 0)) stop.abort();
  });
}

/** Nobody works on them any more, and nobody can say yes to what they asked. */
export function lostRuns({ store, turns }: CoreWith<{ turns: Turns }>): readonly number[] {
  const held = new Set(turns.all.map(({ note }) => note?.runId));
  return store
    .values<number>(
      `SELECT id FROM task_runs WHERE ${OPEN}
         AND id NOT IN (SELECT note ->> '$.runId' FROM turns WHERE note ->> '$.runId' IS NOT NULL)
         AND id NOT IN (SELECT record ->> '$.runId' FROM approvals
           WHERE record ->> '$.runId' IS NOT NULL
             AND status IN ('running', 'pending'))`,
    )
    .filter((id) => !held.has(id));
}
