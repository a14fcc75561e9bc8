// What teammates do by the clock, while the application runs. What came due while it was closed, or
// the computer slept, is made up for once, if it still matters: nobody returns to a pile.

import { randomUUID } from "node:crypto";
import { uptime } from "node:os";
import type { ModelServers } from "@orvane/model-servers";
import { cutText } from "@orvane/protocol/cut-text";
import { PREVIEW_LENGTH } from "@orvane/protocol/preview-text";
import type { RunStatus } from "@orvane/protocol/records/scheduled-tasks";
import { localTimeZone, wallTimeAt } from "@orvane/protocol/time-zones";
import { accountById } from "../account/accounts.ts";
import { clockText, timeZoneOf } from "../account/time-zone.ts";
import type { Changes } from "../changes.ts";
import { conversationById, placeIn } from "../conversation/access.ts";
import { addSession } from "../conversation/beginnings.ts";
import { addMessage } from "../conversation/messages.ts";
import { tellReaders } from "../conversation/notices.ts";
import type { CoreWith } from "../core-base.ts";
import { fail } from "../failure.ts";
import { hasRoomForJobs, mostOfOne } from "../house-rules.ts";
import type { AgentRow, ConversationRow } from "../store/rows.ts";
import { agentById } from "../workspace/agents.ts";
import { errorOf } from "./answers/message-body.ts";
import { plainly } from "./answers/reminder.ts";
import type { Reply } from "./answers/reply.ts";
import type { Kept } from "./approvals.ts";
import { noteComingRound, QUESTION } from "./deeds.ts";
import { headings } from "./minds/alone-with-owner.ts";
import type { TaskNote } from "./minds/mind.ts";
import { mayThink } from "./minds/who-thinks.ts";
import { nextTime } from "./schedule.ts";
import {
  beginRun,
  hasWordsBelow,
  isBusy,
  isOpenRun,
  leaveCard,
  lostRuns,
  OPEN,
  questionsOfRuns,
  type RunRow,
  stopRuns,
  waitsSince,
} from "./scheduled-runs.ts";
import { say } from "./spoken/spoken.ts";
import {
  dueTime,
  isDone,
  isEmptyClock,
  isWorthMakingUp,
  movedTo,
  nextRun,
  plannedAnew,
  type TaskTimes,
  type When,
} from "./task-times.ts";
import { UNSAID } from "./told-deeds.ts";
import type { Turn, Turns } from "./turns.ts";
import { endLateQuestions, endUnanswered, type UnansweredNeeds } from "./unanswered.ts";
import { whenText } from "./when-text.ts";
import type { PlannedTask } from "./wish.ts";

export interface TaskRow extends TaskTimes {
  readonly id: string;
  readonly workspace_id: string;
  readonly agent_id: string;
  readonly owner_id: string;
  readonly owner_name: string;
  readonly title: string;
  readonly prompt: string;
  /** Its prompt is said at its time, whoever thinks for the agent by then. All else is done. */
  readonly is_reminder: number;
  /** The language in which it was asked for. */
  readonly locale: string;
  readonly enabled: number;
  readonly last_status: RunStatus | null;
  /** A code of a failed turn. */
  readonly last_error: string | null;
}

/** So many of somebody's tasks a model hears of. */
const MOST_TOLD = 50;
const RETRY_MS = 60_000;
/** Timers stand still while the machine sleeps, and people set clocks: the time is looked up often. */
const LONGEST_WAIT_MS = 60_000;
/** Without a job, there are questions whose time runs out. */
const UNPLANNED_WAIT_MS = 60 * 60_000;
/** Whoever comes back may be in another time zone: their application tells in a moment. */
const ARRIVAL_MS = 10_000;
/** Less than that is no more than a clock's usual setting right. */
const CLOCK_IS_SET_MS = 2 * 60_000;
/** In the store: when the computer was started, by the clock that all plans were made with. */
const STARTED = "computer_started_at";
/** A question that is older gives way when its job comes round again. */
const GIVES_WAY_MS = 12 * 60 * 60_000;
/** A run that is later than this says when it was due. */
const LATE_MS = 2 * 60_000;

/** Tasks of archived agents stay enabled, but don't run until the agent is restored. */
const WAITING = "enabled = 1 AND agent_id NOT IN (SELECT id FROM agents WHERE archived_at > 0)";

/** A last time isn't left out: it waits until the run before it has ended. */
const NEXT = `${WAITING} AND NOT (repeat IS NOT NULL AND run_count >= repeat - 1
  AND id IN (SELECT task_id FROM task_runs WHERE ${OPEN}))`;

/** Some applications know no moments: for those, what happens once has a schedule as well. */
function timesOf(when: When, timeZone: string, now: number) {
  if (when.kind === "often") {
    const { schedule } = when;
    return { schedule, run_at: null, next_run_at: nextTime(schedule, now, timeZone) };
  }
  const { minute, hour, day, month } = wallTimeAt(when.at, timeZone);
  return { schedule: `${minute} ${hour} ${day} ${month} *`, run_at: when.at, next_run_at: when.at };
}

interface Needs extends UnansweredNeeds {
  readonly models: ModelServers;
  readonly turns: Turns;
}

export class ScheduledTasks {
  readonly #core: CoreWith<Needs>;
  #timer: NodeJS.Timeout | undefined;
  #lookedAt = Date.now();
  /** This is true after a sleep, until the pages had time to tell where the person is. */
  #isArriving = false;

  constructor(core: CoreWith<Needs>) {
    this.#core = core;
  }

  start(): void {
    this.pauseOrphans();
    this.#completeOldOnes();
    const core = this.#core;
    // The computer may have travelled while the application was closed.
    if (!core.config.isShared)
      core.change((changes) => this.moveComputer(localTimeZone(), changes));
    core.change((changes) => this.#endLost(changes));
    this.#wait();
  }

  /** Those of earlier versions know no time zone, and keep what happens once as a yearly schedule. */
  #completeOldOnes(): void {
    const { store } = this.#core;
    const here = localTimeZone();
    store.run("UPDATE scheduled_tasks SET time_zone = ? WHERE time_zone = ''", here);
    for (const { id, schedule, created_at, next_run_at, time_zone } of store.all<TaskRow>(
      "SELECT * FROM scheduled_tasks WHERE repeat = 1 AND run_at IS NULL",
    )) {
      const moment = nextTime(schedule, created_at, time_zone) ?? next_run_at ?? created_at;
      store.run("UPDATE scheduled_tasks SET run_at = ? WHERE id = ?", moment, id);
      store.run(
        "UPDATE scheduled_tasks SET next_run_at = ? WHERE id = ? AND next_run_at IS NOT NULL",
        moment,
        id,
      );
    }
  }

  #endLost(changes: Changes): void {
    endLateQuestions(this.#core, changes);
    for (const id of lostRuns(this.#core)) this.ended(id, "interrupted", changes);
  }

  /**
   * Somebody, or the network, may have set the clock, also while the application was closed. The
   * computer counts how long it has been on by itself: its start seems to move with the clock.
   */
  #lookAtClock(): void {
    const core = this.#core;
    const now = Date.now();
    this.#lookedAt = now;
    core.attempt(() => {
      // Until it is right, what was planned before waits as it is.
      if (isEmptyClock(now)) {
        core.setState(STARTED, null);
        return;
      }
      const started = now - uptime() * 1000;
      const ahead = Number(core.state(STARTED) ?? 0) - started;
      if (Math.abs(ahead) < CLOCK_IS_SET_MS) return;
      core.store.transaction(() => {
        for (const task of core.store.all<TaskRow>(
          "SELECT * FROM scheduled_tasks WHERE enabled = 1",
        ))
          this.#plan(task.id, plannedAnew(task, now, ahead));
        core.setState(STARTED, String(started));
      });
    });
  }

  #plan(id: string, next: number | null): void {
    this.#core.store.run("UPDATE scheduled_tasks SET next_run_at = ? WHERE id = ?", next, id);
  }

  stop(): void {
    clearTimeout(this.#timer);
  }

  /** All who use a computer are where it is. */
  moveComputer(timeZone: string, changes: Changes): void {
    for (const id of this.#core.store.values<string>("SELECT id FROM accounts"))
      this.movePerson(id, timeZone, changes);
  }

  /** Their tasks go with them: "at nine" is nine o'clock there. */
  movePerson(ownerId: string, timeZone: string, changes: Changes): void {
    const { store } = this.#core;
    const now = Date.now();
    store.run("UPDATE accounts SET time_zone = ? WHERE id = ?", timeZone, ownerId);
    const tasks = store.all<TaskRow>(
      "SELECT * FROM scheduled_tasks WHERE owner_id = ? AND time_zone <> ?",
      ownerId,
      timeZone,
    );
    for (const task of tasks)
      store.run(
        "UPDATE scheduled_tasks SET time_zone = ?, next_run_at = ? WHERE id = ?",
        timeZone,
        movedTo(task, timeZone, now),
        task.id,
      );
    if (tasks.length === 0) return;
    changes.lists("/api/app/scheduled-tasks");
    changes.afterwards(() => this.#wait());
  }

  /** `toldIn`: the message whose card can move it. */
  add(
    conversation: ConversationRow,
    agent: AgentRow,
    ownerId: string,
    task: PlannedTask,
    toldIn: string | null,
    changes: Changes,
  ): void {
    const { store } = this.#core;
    const owner = accountById(store, ownerId);
    if (!owner) return;
    const now = Date.now();
    const timeZone = timeZoneOf(store, ownerId);
    store.insert("scheduled_tasks", {
      id: randomUUID(),
      workspace_id: conversation.workspace_id,
      agent_id: agent.id,
      owner_id: ownerId,
      owner_name: owner.name,
      title: task.title,
      prompt: task.prompt,
      is_reminder: Number(task.isReminder === true),
      locale: task.locale,
      ...timesOf(task, timeZone, now),
      time_zone: timeZone,
      repeat: task.kind === "once" ? 1 : (task.repeat ?? null),
      enabled: 1,
      told_in: toldIn,
      created_at: now,
    });
    changes.lists("/api/app/scheduled-tasks");
    changes.afterwards(() => this.#wait());
  }

  /** What happens once, and whose moment has passed meanwhile, happens at once. */
  enable(task: TaskRow, isEnabled: boolean, changes: Changes): void {
    if (isEnabled && isDone(task))
      fail("conflict", "already_run", "It has run as often as it was to");
    if (isEnabled && task.enabled === 0 && !hasRoomForJobs(this.#core, task.owner_id))
      fail("quota", "forbidden", `One person has at most ${mostOfOne.jobs} jobs`);
    const next = task.enabled === 1 ? task.next_run_at : nextRun(task, Date.now());
    this.#core.store.run(
      "UPDATE scheduled_tasks SET enabled = ?, next_run_at = ? WHERE id = ?",
      Number(isEnabled),
      isEnabled ? next : null,
      task.id,
    );
    if (!isEnabled) stopRuns(this.#core, task.id, changes);
    this.#tell(task.id, changes);
    changes.afterwards(() => this.#wait());
  }

  /** The reminder that this message told its person of: a card below it can move it. */
  toldIn(messageId: string, ownerId: string): TaskRow | undefined {
    return this.#core.store.get<TaskRow>(
      "SELECT * FROM scheduled_tasks WHERE told_in = ? AND owner_id = ? AND is_reminder = 1",
      messageId,
      ownerId,
    );
  }

  correct(
    task: TaskRow,
    to: NonNullable<Reply["corrects"]>["to"],
    toldIn: string,
    changes: Changes,
  ): void {
    if (to === "off") this.enable(task, false, changes);
    else if (to !== "same") this.move(task, to, changes);
    this.#core.store.run("UPDATE scheduled_tasks SET told_in = ? WHERE id = ?", toldIn, task.id);
  }

  /** The latest first. */
  plannedBy(agentId: string, ownerId: string): readonly TaskRow[] {
    return this.#core.store.all<TaskRow>(
      `SELECT * FROM scheduled_tasks WHERE agent_id = ? AND owner_id = ?
       ORDER BY created_at DESC, rowid DESC LIMIT ?`,
      agentId,
      ownerId,
      MOST_TOLD,
    );
  }

  /** It begins anew at the other time, also where it was off or had its last run. */
  move(task: TaskRow, when: When, changes: Changes): void {
    const now = Date.now();
    const isOnce = when.kind === "once";
    const hasCount = !isOnce && task.run_at === null && !isDone(task);
    this.#core.store.run(
      `UPDATE scheduled_tasks SET schedule = @schedule, run_at = @run_at, repeat = @repeat,
         run_count = @count, enabled = 1, next_run_at = @next_run_at WHERE id = @id`,
      {
        id: task.id,
        repeat: isOnce ? 1 : hasCount ? task.repeat : null,
        count: hasCount ? task.run_count : 0,
        ...timesOf(when, task.time_zone, now),
      },
    );
    this.#tell(task.id, changes);
    changes.afterwards(() => this.#wait());
  }

  delete(id: string, changes: Changes): void {
    stopRuns(this.#core, id, changes);
    this.#core.store.run("DELETE FROM scheduled_tasks WHERE id = ?", id);
    this.#tell(id, changes);
  }

  /** Somebody wants it now, whatever its time. One that waits for its model asks it again. */
  runNow(id: string, changes: Changes): void {
    this.#endLost(changes);
    this.#core.models.tellNews();
    if (isBusy(this.#core.store, id))
      fail("conflict", "already_running", "It is at work, or waits for an answer");
    changes.afterwards(() => this.run(id));
  }

  /**
   * The last run in this conversation came to nothing, and its person still wants it. False where its
   * job was deleted.
   */
  runAgain(conversationId: string, changes: Changes, question?: string): boolean {
    const run = this.#core.store.get<RunRow>(
      `SELECT * FROM task_runs WHERE 'session:' || session_id = ? AND ${QUESTION} = ifnull(?, ${QUESTION})
       ORDER BY id DESC LIMIT 1`,
      conversationId,
      question ?? null,
    );
    if (!run) return false;
    changes.afterwards(() => this.run(run.task_id, run.due_at, { again: `${headings.again}\n\n` }));
    return true;
  }

  /** Its agent answers again. What came round meanwhile is left out, but for what happens once. */
  takeUp(agentId: string): void {
    const now = Date.now();
    for (const task of this.#core.store.all<TaskRow>(
      "SELECT * FROM scheduled_tasks WHERE agent_id = ? AND enabled = 1 AND next_run_at <= ?",
      agentId,
      now,
    ))
      this.#plan(task.id, nextRun(task, now));
    this.#wait();
  }

  /** Those whose owners have left the workspace, or are gone altogether. */
  pauseOrphans(): void {
    this.#core.store.run(
      `UPDATE scheduled_tasks SET enabled = 0, next_run_at = NULL
       WHERE enabled = 1 AND NOT EXISTS (
         SELECT 1 FROM members m
         WHERE m.workspace_id = scheduled_tasks.workspace_id AND m.account_id = owner_id)`,
    );
  }

  #wait(): void {
    clearTimeout(this.#timer);
    this.#isArriving = false;
    this.#lookAtClock();
    const next = this.#core.store.value<number | null>(
      `SELECT min(next_run_at) FROM scheduled_tasks WHERE ${NEXT}`,
    );
    const pause =
      typeof next === "number"
        ? Math.min(Math.max(0, next - Date.now()), LONGEST_WAIT_MS)
        : UNPLANNED_WAIT_MS;
    this.#timer = setTimeout(() => this.#runDue(), pause);
    this.#timer.unref();
  }

  lookNow(): void {
    if (this.#isArriving) return;
    clearTimeout(this.#timer);
    this.#runDue();
  }

  #runDue(): void {
    const now = Date.now();
    const passed = now - this.#lookedAt;
    this.#lookAtClock();
    this.#isArriving = passed > 2 * LONGEST_WAIT_MS;
    if (this.#isArriving) {
      this.#timer = setTimeout(() => this.#runDue(), ARRIVAL_MS).unref();
      return;
    }
    const core = this.#core;
    core.attempt(() => core.change((changes) => this.#endLost(changes)));
    const due = core.store.all<TaskRow>(
      `SELECT * FROM scheduled_tasks WHERE ${NEXT} AND next_run_at <= ? ORDER BY next_run_at`,
      now,
    );
    const haveRun = due.map((task) =>
      core.attempt(() => this.#comeRound(task, dueTime(task, now) ?? now, now)),
    );
    if (haveRun.every(Boolean)) this.#wait();
    else this.#timer = setTimeout(() => this.#runDue(), RETRY_MS).unref();
  }

  /**
   * What comes round while the last run still waits or works is left out. Only, yesterday's question
   * keeps nobody from today's. Nor does one that was left behind by a restart, once its person has
   * written below it.
   */
  #comeRound(task: TaskRow, due: number, now: number): void {
    const core = this.#core;
    const isWanted = isWorthMakingUp(task, due, now);
    if (isWanted)
      core.change((changes) => {
        for (const row of questionsOfRuns(core.store, task.id)) {
          const { runId = 0 } = JSON.parse(row.record) as Kept;
          if (now - row.created_at >= GIVES_WAY_MS) endUnanswered(core, row, "late", changes);
          else if (!core.questions.isAwaited(row.id) && hasWordsBelow(core.store, row)) {
            leaveCard(core.store, row.id);
            this.ended(runId, undefined, changes);
          }
        }
      });
    // Nor does a model that yesterday's run still waits for.
    if (isWanted && waitsSince(core, task.id, now - GIVES_WAY_MS))
      core.change((changes) => stopRuns(core, task.id, changes));
    if (isWanted && !isBusy(core.store, task.id)) this.run(task.id, due, { due: "untold" });
    else
      core.change((changes) => {
        beginRun(core.store, { task_id: task.id, session_id: "", due_at: due }, "missed");
        this.#plan(task.id, nextRun(task, now));
        this.#tell(task.id, changes);
      });
  }

  /** Each task keeps to one conversation of its own. `again`: why a run is tried once more. */
  run(
    id: string,
    due = Date.now(),
    { again = "", ...more }: Pick<TaskNote, "due"> & { readonly again?: string } = {},
  ): void {
    const core = this.#core;
    const { store } = core;
    core.change((changes) => {
      const task = store.get<TaskRow>("SELECT * FROM scheduled_tasks WHERE id = ?", id);
      if (!task || isBusy(store, id)) return;
      const now = Date.now();
      const conversation = this.#conversationOf(task, now);
      if (more.due) noteComingRound(store, conversation.id, id);
      const agent = agentById(store, task.agent_id);
      const place = placeIn(conversation);
      const { id: noticeId } = addMessage(store, place, {
        author: { kind: "system", id: null, name: "" },
        body: { blocks: [{ type: "notice", key: "scheduled_run", text: task.prompt }] },
        now,
      });
      const sessionId = conversation.id.slice("session:".length);
      const runId = beginRun(store, { task_id: id, session_id: sessionId, due_at: due });
      const note = { ...more, text: again + orderOf(task, due, now), runId, noticeId };
      const isSaid = task.is_reminder === 1 || !mayThink(core, agent);
      const reply = isSaid ? { text: reminderOf(task, due, now) } : undefined;
      core.teammates.speak(place, agent, { note, reply }, changes);
      // Whoever tries a reminder beforehand still wants it at its time.
      const isAhead = task.run_at !== null && task.run_at > now;
      const after = { ...task, run_count: task.run_count + (isAhead || again ? 0 : 1) };
      const isEnabled = task.enabled === 1 && !isDone(after);
      // How the run before it ended says nothing of this one.
      store.run(
        `UPDATE scheduled_tasks SET last_run_at = ?, run_count = ?, enabled = ?, next_run_at = ?,
           last_status = NULL, last_error = NULL WHERE id = ?`,
        now,
        after.run_count,
        Number(isEnabled),
        isEnabled ? nextRun(after, now) : null,
        id,
      );
      this.#tell(id, changes);
    });
  }

  #tell(id: string, changes: Changes): void {
    changes.lists("/api/app/scheduled-tasks", `/api/app/scheduled-tasks/${id}/runs`);
  }

  /** False for one that was ended meanwhile: its answer isn't given. */
  begins(runId: number): boolean {
    const { store } = this.#core;
    store.run("UPDATE task_runs SET state = 'working' WHERE id = ? AND state = 'waiting'", runId);
    return isOpenRun(store, runId);
  }

  /** It may have waited for its model since yesterday. */
  asDueNow(note: TaskNote): TaskNote {
    const task = this.#core.store.get<TaskRow & Pick<RunRow, "due_at">>(
      "SELECT t.*, r.due_at FROM scheduled_tasks t JOIN task_runs r ON r.task_id = t.id WHERE r.id = ?",
      note.runId ?? null,
    );
    const text = task && orderOf(task, task.due_at, Date.now(), note.due === "told");
    return text ? { ...note, text } : note;
  }

  /** Where a run fails before a word was said, its person hears at least what it was about. */
  atLeastNamed({ note }: Turn, reply: Reply): Reply {
    if (reply.text !== "" || !errorOf(reply) || note?.due === "told") return reply;
    const text = this.#named(note?.runId, "due_failed");
    if (!text) return reply;
    const { isCutOff: _, ...failed } = reply;
    return { ...failed, text };
  }

  /** What nobody has said a word of yet. */
  #named(runId: number | undefined, key: "due_failed" | "due_waiting"): string | undefined {
    const task = this.#core.store.get<TaskRow>(
      `SELECT t.* FROM scheduled_tasks t JOIN task_runs r ON r.task_id = t.id
       WHERE r.id = ? AND r.preview = ''`,
      runId ?? null,
    );
    return (
      task && say(task.locale, `reminder.${key}`, { what: plainly(task.title || task.prompt) })
    );
  }

  /** A run waits for its model, and its person may have to know now what it is about. */
  tellDue(turn: Turn): void {
    const core = this.#core;
    const text = this.#named(turn.note?.runId, "due_waiting");
    if (!text || !turn.note) return;
    turn.note = { ...turn.note, due: "told" };
    const { place, agent } = turn;
    core.change((changes) => {
      const author = { kind: "agent", id: agent.id, name: agent.callsign } as const;
      const body = { blocks: [{ type: "text", text }] } as const;
      const message = addMessage(core.store, place, { author, body, now: Date.now() });
      tellReaders(core, place.conversation, message, changes);
    });
  }

  /** The first of its messages stands for the run. */
  said(runId: number, words: string): void {
    this.#core.store.run(
      "UPDATE task_runs SET preview = ? WHERE id = ? AND preview = ''",
      cutText(words, PREVIEW_LENGTH),
      runId,
    );
  }

  ended(runId: number, error: string | undefined, changes: Changes): void {
    const { store } = this.#core;
    const run = store.get<RunRow>("SELECT * FROM task_runs WHERE id = ?", runId);
    // Its question may have ended it before its last words came.
    if (!run || run.state === "failed") return;
    // What comes of an open question ends it.
    if (!error && questionsOfRuns(store, run.task_id).length > 0) return;
    const failure = error === UNSAID ? null : (error ?? null);
    const state = run.state === "stopped" ? run.state : failure ? "failed" : "done";
    store.run("UPDATE task_runs SET state = ?, error = ? WHERE id = ?", state, failure, runId);
    const hasWords = run.preview !== "" && error !== UNSAID;
    const status: RunStatus = failure ? "error" : hasWords ? "ok" : "silent";
    store.run(
      "UPDATE scheduled_tasks SET last_status = ?, last_error = ? WHERE id = ?",
      status,
      error ?? null,
      run.task_id,
    );
    this.#tell(run.task_id, changes);
    // Its last time may have waited for this.
    changes.afterwards(() => {
      if (!this.#isArriving) this.#wait();
    });
  }

  #conversationOf(task: TaskRow, now: number): ConversationRow {
    const { store } = this.#core;
    const known = store.get<ConversationRow>(
      `SELECT c.* FROM task_runs r JOIN conversations c ON c.id = 'session:' || r.session_id
       WHERE r.task_id = ? ORDER BY r.id DESC LIMIT 1`,
      task.id,
    );
    if (known) return known;
    const id = `session:${randomUUID()}`;
    addSession(store, {
      id,
      workspace_id: task.workspace_id,
      owner_id: task.owner_id,
      agent_id: task.agent_id,
      title: task.title,
      last_activity_at: now,
    });
    return conversationById(store, id);
  }
}

const isLate = (due: number, now: number) => now - due >= LATE_MS;

function reminderOf(task: TaskRow, due: number, now: number): string {
  const what = plainly(task.is_reminder === 1 ? task.prompt : task.title || task.prompt);
  const { locale, time_zone: timeZone } = task;
  if (!isLate(due, now)) return say(locale, "reminder.due", { what });
  const when = whenText({ kind: "once", at: due }, { locale, timeZone }, now);
  return say(locale, "reminder.due_late", { when, what });
}

/** Whoever thinks is told what it is: bare words would read as a new wish of the person. */
function orderOf(task: TaskRow, due: number, now: number, isTold = false): string {
  const late = isLate(due, now)
    ? ` It was due on ${clockText(due, task.time_zone)}: say so. "Today" or "this month" in it is that of then.`
    : "";
  const reminder = isTold
    ? "they have had it meanwhile: say only that you are back."
    : "remind them: the thing itself is theirs to do.";
  return `(Nobody wrote this just now. You planned it for ${task.owner_name || "this person"}, and it is due.${late} Do it now, and don't plan it again. If it is a reminder, ${reminder})\n\n${task.prompt}`;
}
