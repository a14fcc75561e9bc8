// Agents whose thinking a program of this computer does. Each has a folder to work in,
// and a session with the program for every conversation, which outlasts both.

import { isAbsolute, join } from "node:path";
import {
  type AgentSession,
  isInside,
  ProgramTrouble,
  type Step,
  type TroubleKind,
  truePath,
} from "@orvane/agent-host";
import { isPaused } from "../../computer/installation.ts";
import type { LocalCore } from "../../core.ts";
import { fail } from "../../failure.ts";
import type { Reply } from "../answers/reply.ts";
import { askerOf } from "../asker.ts";
import { AnswerDraft } from "./answer-draft.ts";
import { type Briefing, briefingFor } from "./briefing.ts";
import type { Mind, Permission, Sheet, Task } from "./mind.ts";
import { filesIn, newFiles } from "./new-files.ts";
import { wishOf } from "./program-wish.ts";

interface SessionRow {
  readonly program: string;
  readonly session_id: string;
  readonly heard_seq: number;
  readonly told: string;
}

/** What the pages call it. */
const codes: Readonly<Record<TroubleKind, string>> = {
  signed_out: "local_auth_failed",
  quota: "local_quota_exceeded",
  model: "local_model_unavailable",
  folder: "local_workspace_failed",
  crashed: "local_process_crashed",
  missing: "local_program_missing",
  silent: "turn_limit",
  refused: "content_blocked",
  other: "local_execution_failed",
};

/** Those say all there is to say; of others, the program's own words help. */
const plainCodes: readonly string[] = [
  "local_auth_failed",
  "local_program_missing",
  "turn_limit",
  "content_blocked",
];

export function programMind(core: LocalCore): Mind {
  return {
    async answer(task, sheet) {
      const folder = task.agent.folder ?? fail("internal", "not_found", "The agent has no folder");
      const draft = new AnswerDraft();
      const before = filesIn(folder);
      const isStopped = new Promise<void>((resolve) =>
        sheet.stopped.addEventListener("abort", () => resolve(), { once: true }),
      );
      let trouble: Partial<Reply> = {};
      try {
        sheet.show({ reply: { text: "" }, stage: "received" });
        const answer = isPaused(core) ? undefined : converse(core, task, sheet, draft);
        // One that can't be stopped goes on by itself, unheard.
        await Promise.race([answer, isStopped.then(() => waitFor(STOPPING_MS))]);
      } catch (error) {
        trouble = troubleOf(error);
      }
      // Before, or meanwhile: what ran was stopped with that.
      if (isPaused(core)) trouble = { error: "local_computer_off" };
      const reply = draft.reply();
      const blocks = [...(reply.blocks ?? []), ...(trouble.blocks ?? [])];
      return { ...reply, ...trouble, blocks, files: newFiles(folder, before) };
    },
  };
}

const STOPPING_MS = 6000;
const waitFor = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms).unref());

/** A book or two. */
const LONGEST_ANSWER = 2_000_000;

async function converse(
  core: LocalCore,
  task: Task,
  sheet: Sheet,
  draft: AnswerDraft,
): Promise<void> {
  const known = knownSession(core, task);
  const session = await openSession(core, task, known?.session_id ?? null);
  const remembered = session.isContinued ? known : undefined;
  const briefing = await briefingFor(
    core,
    task,
    remembered && { told: remembered.told, heardSeq: remembered.heard_seq },
  );
  if (sheet.stopped.aborted) return;
  keepSession(core, task, session, briefing);
  sheet.stopped.addEventListener("abort", () => session.stop(), { once: true });
  const permissions = new Permissions(task, sheet, draft);
  let isDone = false;
  let length = 0;
  try {
    const end = await session.prompt(briefing.parts, {
      hear(event) {
        if (event.kind === "step") permissions.follow(event.step);
        if (sheet.stopped.aborted || length > LONGEST_ANSWER) return;
        if ("text" in event) length += event.text.length;
        if (length > LONGEST_ANSWER) session.stop();
        draft.add(event);
        sheet.show(draft.current());
      },
      ask: (step) => permissions.ask(step),
    });
    isDone = end === "done";
  } finally {
    permissions.end(isDone);
  }
  if (length > LONGEST_ANSWER) throw new ProgramTrouble("silent", "The answer has no end");
}

/** One question at a time; what comes of a yes is told on its card. */
class Permissions {
  private last: Promise<unknown> = Promise.resolve();
  private readonly running = new Map<string, Permission["report"]>();

  constructor(
    private readonly task: Task,
    private readonly sheet: Sheet,
    private readonly draft: AnswerDraft,
  ) {}

  ask(step: Step): Promise<boolean> {
    const answer = this.last.then(() => this.askNow(step));
    this.last = answer.catch(() => undefined);
    return answer;
  }

  private async askNow(step: Step): Promise<boolean> {
    const { sheet, draft, task } = this;
    if (sheet.stopped.aborted) return false;
    const said = draft.reply(step.id);
    const folder = task.agent.folder ?? "";
    const wish = wishOf(await withTruePlaces(step, folder), folder);
    const asked = sheet.ask(said, wish, () => draft.clear());
    const { isAllowed, report } = await asked;
    if (isAllowed) this.running.set(step.id, report);
    return isAllowed;
  }

  follow({ id, state }: Step): void {
    if (state === "running") return;
    this.running.get(id)?.(state === "done");
    this.running.delete(id);
  }

  /** Not every program tells how each step went. */
  end(isDone: boolean): void {
    for (const report of this.running.values()) report(isDone);
    this.running.clear();
  }
}

/** A link in the agent's folder may lead anywhere: what counts is the file that it leads to. */
async function withTruePlaces(step: Step, folder: string): Promise<Step> {
  const placeOf = async (path: string) => {
    const whole = isAbsolute(path) ? path : join(folder, path);
    return (await isInside(folder, whole)) ? path : truePath(whole);
  };
  return {
    ...step,
    paths: await Promise.all(step.paths.map(placeOf)),
    changes: await Promise.all(
      step.changes.map(async (change) => ({ ...change, path: await placeOf(change.path) })),
    ),
  };
}

function knownSession({ store }: LocalCore, { agent, place }: Task): SessionRow | undefined {
  return store.get<SessionRow>(
    "SELECT * FROM program_sessions WHERE agent_id = ? AND stream_id = ? AND program = ?",
    agent.id,
    place.streamId,
    agent.program,
  );
}

async function openSession(
  core: LocalCore,
  task: Task,
  sessionId: string | null,
): Promise<AgentSession> {
  const { model, thinking_level: thinkingLevel, folder, program } = task.agent;
  return core.programs.host.open({
    programId: program ?? "",
    folder: folder ?? "",
    sessionId,
    model,
    thinkingLevel,
    toolServers: await toolServersFor(core, task),
  });
}

/** Of the accounts that the person connected. */
function toolServersFor(core: LocalCore, task: Task) {
  const { agent, place } = task;
  const personId = askerOf(core.store, task) ?? "";
  return core.tools.serverFor({ agent, place, personId });
}

/** Before it is asked: should it end now, it has heard the question all the same. */
function keepSession(
  { store }: LocalCore,
  { agent, place }: Task,
  { id }: AgentSession,
  { heardSeq, told }: Briefing,
): void {
  store.run(
    `INSERT OR REPLACE INTO program_sessions
       (agent_id, conversation_id, stream_id, program, session_id, heard_seq, told)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
    agent.id,
    place.conversation.id,
    place.streamId,
    agent.program,
    id,
    heardSeq,
    told,
  );
}

function troubleOf(error: unknown): Partial<Reply> {
  if (!(error instanceof ProgramTrouble)) throw error;
  const code = codes[error.kind];
  return {
    error: code,
    ...(!plainCodes.includes(code) && {
      blocks: [{ type: "code", language: "text", code: error.message }],
    }),
  };
}
