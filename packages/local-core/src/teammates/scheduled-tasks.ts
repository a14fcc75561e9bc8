// What teammates do by the clock, while the application runs. What came due while
// it was closed is left out, so that nobody returns to a pile.

import { randomUUID } from "node:crypto";
import type { ModelServers } from "@orvane/model-servers";
import type { RunStatus } from "@orvane/protocol/records/scheduled-tasks";
import { accountById } from "../account/accounts.ts";
import type { Changes } from "../changes.ts";
import { conversationById, placeIn } from "../conversation/access.ts";
import { addSession } from "../conversation/beginnings.ts";
import { addMessage } from "../conversation/messages.ts";
import type { CoreWith } from "../core-base.ts";
import type { AgentRow, ConversationRow } from "../store/rows.ts";
import { agentById } from "../workspace/agents.ts";
import type { Answering } from "./answering.ts";
import type { Reply } from "./answers/reply.ts";
import { thinks } from "./minds/who-thinks.ts";
import { nextTime } from "./schedule.ts";

export interface TaskRow {
  readonly id: string;
  readonly workspace_id: string;
  readonly agent_id: string;
  readonly owner_id: string;
  readonly title: string;
  readonly prompt: string;
  readonly schedule: string;
  readonly enabled: number;
  readonly next_run_at: number | null;
  readonly last_run_at: number | null;
  readonly last_status: RunStatus | null;
  /** A code of a failed turn. */
  readonly last_error: string | null;
  readonly run_count: number;
  readonly repeat: number | null;
}

const PREVIEW_LENGTH = 300;
const RETRY_MS = 60_000;
/** Timers stand still while the machine sleeps, and people set clocks: the time is looked up often. */
const LONGEST_WAIT_MS = 60_000;

interface Needs {
  readonly models: ModelServers;
  readonly teammates: Answering;
}

export class ScheduledTasks {
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly core: CoreWith<Needs>) {}

  start(): void {
    this.pauseOrphans();
    this.correct(Date.now(), true);
    this.wait();
  }

  /** A clock that was ahead for a while leaves times further away than the schedule names. */
  private correct(now: number, skipMissed: boolean): void {
    const { store } = this.core;
    for (const { id, schedule, next_run_at, repeat, run_count } of store.all<TaskRow>(
      "SELECT * FROM scheduled_tasks WHERE enabled = 1",
    )) {
      const isMissed = next_run_at !== null && next_run_at <= now;
      const next = nextTime(schedule, now);
      const isLate = next_run_at !== null && next !== null && next_run_at > next;
      // What happens only once more is better late than never.
      const isLastTime = repeat !== null && run_count >= repeat - 1;
      if (isLate || (isMissed && skipMissed && !isLastTime))
        store.run("UPDATE scheduled_tasks SET next_run_at = ? WHERE id = ?", next, id);
    }
  }

  stop(): void {
    clearTimeout(this.timer);
  }

  add(
    conversation: ConversationRow,
    agent: AgentRow,
    ownerId: string,
    task: NonNullable<Reply["task"]>,
    changes: Changes,
  ): void {
    const owner = accountById(this.core.store, ownerId);
    if (!owner) return;
    const now = Date.now();
    this.core.store.run(
      `INSERT INTO scheduled_tasks (id, workspace_id, agent_id, owner_id, owner_name, title, prompt,
         schedule, repeat, enabled, next_run_at, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, 1, ?, ?)`,
      randomUUID(),
      conversation.workspace_id,
      agent.id,
      owner.id,
      owner.name,
      task.title,
      task.prompt,
      task.schedule,
      task.repeat ?? null,
      nextTime(task.schedule, now),
      now,
    );
    changes.lists("/api/app/scheduled-tasks");
    changes.afterwards(() => this.wait());
  }

  enable({ id, schedule }: TaskRow, isEnabled: boolean): void {
    this.core.store.run(
      "UPDATE scheduled_tasks SET enabled = ?, next_run_at = ? WHERE id = ?",
      Number(isEnabled),
      isEnabled ? nextTime(schedule, Date.now()) : null,
      id,
    );
    this.wait();
  }

  /** Those whose owners have left the workspace, or are gone altogether. */
  pauseOrphans(): void {
    this.core.store.run(
      `UPDATE scheduled_tasks SET enabled = 0, next_run_at = NULL
       WHERE enabled = 1 AND NOT EXISTS (
         SELECT 1 FROM members m
         WHERE m.workspace_id = scheduled_tasks.workspace_id AND m.account_id = owner_id)`,
    );
  }

  private wait(): void {
    clearTimeout(this.timer);
    const next = this.core.store.value<number | null>(
      "SELECT min(next_run_at) FROM scheduled_tasks WHERE enabled = 1",
    );
    if (typeof next !== "number") return;
    const pause = Math.min(Math.max(0, next - Date.now()), LONGEST_WAIT_MS);
    this.timer = setTimeout(() => this.runDue(), pause);
    this.timer.unref();
  }

  lookNow(): void {
    clearTimeout(this.timer);
    this.runDue();
  }

  private runDue(): void {
    this.core.attempt(() => this.correct(Date.now(), false));
    const due = this.core.store.values<string>(
      "SELECT id FROM scheduled_tasks WHERE enabled = 1 AND next_run_at <= ? ORDER BY next_run_at",
      Date.now(),
    );
    const haveRun = due.map((id) => this.core.attempt(() => this.run(id)));
    if (haveRun.every(Boolean)) this.wait();
    else this.timer = setTimeout(() => this.runDue(), RETRY_MS).unref();
  }

  /** Each task keeps to one conversation of its own. */
  run(id: string): void {
    const { core } = this;
    const { store } = core;
    core.change((changes) => {
      const task = store.get<TaskRow>("SELECT * FROM scheduled_tasks WHERE id = ?", id);
      if (!task) return;
      const now = Date.now();
      const conversation = this.conversationOf(task, now);
      const agent = agentById(store, task.agent_id);
      const place = placeIn(conversation);
      addMessage(store, place, {
        author: { kind: "system", id: null, name: "" },
        body: { blocks: [{ type: "notice", key: "scheduled_run", text: task.prompt }] },
        now,
      });
      const runId = store.value<number>(
        `INSERT INTO task_runs (task_id, session_id, preview, created_at) VALUES (?, ?, '', ?)
         RETURNING id`,
        id,
        conversation.id.slice("session:".length),
        now,
      );
      const about = { answersId: null, note: { text: task.prompt, runId } };
      const text = `It's time: **${task.prompt}**. Tell me when it's done, or ask me for a first version.`;
      if (thinks(core, agent)) core.teammates.think(place, agent, about, changes);
      else core.teammates.speak(place, agent, { text }, changes, about);
      const runs = task.run_count + 1;
      const isEnabled = task.enabled === 1 && (task.repeat === null || runs < task.repeat);
      store.run(
        `UPDATE scheduled_tasks SET last_run_at = ?, run_count = ?, enabled = ?, next_run_at = ?
         WHERE id = ?`,
        now,
        runs,
        Number(isEnabled),
        isEnabled ? nextTime(task.schedule, now) : null,
        id,
      );
      this.tell(id, changes);
    });
  }

  private tell(id: string, changes: Changes): void {
    changes.lists("/api/app/scheduled-tasks", `/api/app/scheduled-tasks/${id}/runs`);
  }

  /** The first of its messages stands for the run. */
  said(runId: number, words: string): void {
    this.core.store.run(
      "UPDATE task_runs SET preview = ? WHERE id = ? AND preview = ''",
      words.slice(0, PREVIEW_LENGTH),
      runId,
    );
  }

  ended(runId: number, error: string | undefined, changes: Changes): void {
    const { store } = this.core;
    const run = store.get<{ task_id: string; preview: string }>(
      "SELECT task_id, preview FROM task_runs WHERE id = ?",
      runId,
    );
    if (!run) return;
    const status: RunStatus = error ? "error" : run.preview === "" ? "silent" : "ok";
    store.run(
      "UPDATE scheduled_tasks SET last_status = ?, last_error = ? WHERE id = ?",
      status,
      error ?? null,
      run.task_id,
    );
    this.tell(run.task_id, changes);
  }

  private conversationOf(task: TaskRow, now: number): ConversationRow {
    const { store } = this.core;
    const known = store.get<ConversationRow>(
      `SELECT c.* FROM task_runs r JOIN conversations c ON c.id = 'session:' || r.session_id
       WHERE r.task_id = ? ORDER BY r.id DESC LIMIT 1`,
      task.id,
    );
    if (known) return known;
    const id = `session:${randomUUID()}`;
    addSession(store, {
      id,
      workspaceId: task.workspace_id,
      ownerId: task.owner_id,
      agentId: task.agent_id,
      title: task.title,
      now,
    });
    return conversationById(store, id);
  }
}
