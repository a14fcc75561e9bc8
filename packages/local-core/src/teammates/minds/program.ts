// Agents whose thinking a program does, on this computer or on a member's own one. Each
// has a folder to work in, and a session with the program for every conversation, which
// outlasts both.

import { once } from "node:events";
import { type AgentSession, ProgramTrouble, type Step, type TroubleKind } from "@orvane/agent-host";
import type { ToolAnswer } from "@orvane/connectors";
import { type SpokenPart, ThinkingAloud } from "@orvane/model-servers";
import { humanizeToolName } from "@orvane/protocol/tool-words";
import type { MemberComputers } from "../../computer/member-computers.ts";
import type { CoreBase, CoreWith } from "../../core-base.ts";
import { pause } from "../../pause.ts";
import type { Reply } from "../answers/reply.ts";
import { Approval } from "../approval.ts";
import { askerOf } from "../asker.ts";
import { personLocale } from "../spoken/spoken.ts";
import { StepApprovals } from "../step-approvals.ts";
import { refusal } from "../tools.ts";
import type { ToolWish } from "../wish.ts";
import { AnswerDraft } from "./answer-draft.ts";
import { type Briefing, briefingFor } from "./briefing.ts";
import type { AnswerSheet, Mind, Task } from "./mind.ts";
import { tooLargeText } from "./new-files.ts";
import { thisWorkplace, type Workplace, type WorkplaceNeeds } from "./workplace.ts";

interface SessionRow {
  readonly program: string;
  readonly session_id: string;
  readonly heard_seq: number;
  readonly told: string;
}

/** The codes by which the pages know each trouble. */
const codes: Readonly<Record<TroubleKind, string>> = {
  signed_out: "local_auth_failed",
  quota: "local_quota_exceeded",
  model: "local_model_unavailable",
  folder: "local_workspace_failed",
  crashed: "local_process_crashed",
  missing: "local_program_missing",
  settings: "local_settings_declined",
  offline: "local_computer_offline",
  silent: "turn_limit",
  refused: "content_blocked",
  other: "local_execution_failed",
};

/** Those say all there is to say; of others, the program's own words help. */
const plainCodes: readonly string[] = [
  "local_auth_failed",
  "local_program_missing",
  "local_settings_declined",
  "local_computer_offline",
  "turn_limit",
  "content_blocked",
];

export interface ProgramMindNeeds extends WorkplaceNeeds {
  readonly memberComputers: MemberComputers | undefined;
}

export function programMind(core: CoreWith<ProgramMindNeeds>): Mind {
  const busy = new Map<string, Promise<unknown>>();
  // In a group, it may be asked twice at once. A session has one answer at a time.
  return (task, sheet) => {
    const key = `${task.agent.id} ${task.place.streamId}`;
    const before = busy.get(key);
    const turn = before ? Promise.race([before, stopOf(sheet)]) : Promise.resolve();
    const answer = turn.then(() => answerOne(core, task, sheet));
    const over = Promise.allSettled([before, answer]);
    busy.set(key, over);
    void over.then(() => busy.get(key) === over && busy.delete(key));
    return answer;
  };
}

const stopOf = ({ stopped }: AnswerSheet) => once(stopped, "abort");

async function answerOne(
  core: CoreWith<ProgramMindNeeds>,
  task: Task,
  sheet: AnswerSheet,
): Promise<Reply> {
  const place = core.memberComputers?.workplace(task) ?? thisWorkplace(core, task);
  const draft = new AnswerDraft(task.agent.callsign, toolNames(core, task));
  sheet.keeps(() => draft.cutOff());
  const isStopped = stopOf(sheet);
  let trouble: Partial<Reply> = {};
  try {
    sheet.show({ reply: { text: "" }, stage: "received" });
    const isWanted = !place.refusal() && !sheet.stopped.aborted;
    const answer = isWanted ? converse(core, task, place, sheet, draft) : undefined;
    // One that can't be stopped goes on by itself, unheard.
    await Promise.race([answer, isStopped.then(() => pause(STOPPING_MS))]);
  } catch (error) {
    const told = troubleOf(error);
    // What a stop broke off is no trouble.
    if (!sheet.stopped.aborted) trouble = told;
  }
  // The refusal may have come before, or meanwhile: what ran was stopped with that.
  const refusal = place.refusal();
  if (refusal) trouble = { error: refusal };
  const reply = draft.reply();
  const blocks = [...(reply.blocks ?? []), ...(trouble.blocks ?? [])];
  const { files, tooLarge } = place.made();
  const locale = personLocale(core, askerOf(core.store, task) ?? "");
  const text = [reply.text, tooLargeText(locale, tooLarge)].filter(Boolean).join("\n\n");
  return { ...reply, ...trouble, text, blocks, files };
}

const STOPPING_MS = 6000;

/** A book or two. */
const LONGEST_ANSWER = 2_000_000;
const MOST_STEPS = 10_000;
/** Letters of what its steps are about, such as the files that they change. */
const MOST_HELD = 100_000_000;

function sizeOf({ title, input, changes }: Step): number {
  const parts = [
    title,
    ...Object.values(input),
    ...changes.flatMap(({ before, after }) => [before, after]),
  ];
  return parts.reduce<number>((sum, part) => sum + (typeof part === "string" ? part.length : 0), 0);
}

async function converse(
  core: CoreWith<WorkplaceNeeds>,
  task: Task,
  place: Workplace,
  sheet: AnswerSheet,
  draft: AnswerDraft,
): Promise<void> {
  const known = knownSession(core, task);
  const steps = new StepApprovals(async (step) => {
    const wish = await place.wishOf(step);
    if (sheet.stopped.aborted) return new Approval(false);
    return sheet.ask({ wish, ...draft.upTo(step.id) });
  }, sheet.stopped);
  const session = await place.open(known?.session_id ?? null, sheet.stopped, {
    useTool: (wish, givenUp) =>
      steps.call(wish, givenUp, (isAwaited) =>
        useTool(core, task, { sheet, draft }, { wish, givenUp, isAwaited }),
      ),
    askForSettings: (wish) => sheet.ask({ wish, ...draft.upTo() }),
  });
  if (sheet.stopped.aborted) return;
  const remembered = session.isContinued ? known : undefined;
  const briefing = await briefingFor(
    core,
    task,
    remembered && { told: remembered.told, heardSeq: remembered.heard_seq },
    (file) => place.attach(file),
  );
  if (sheet.stopped.aborted) return;
  keepSession(core, task, session, briefing);
  sheet.heard(briefing.heardSeq);
  sheet.stopped.addEventListener("abort", () => session.stop(), { once: true });
  let isDone = false;
  let length = 0;
  let held = 0;
  const sizes = new Map<string, number>();
  const isEndless = () => length > LONGEST_ANSWER || sizes.size > MOST_STEPS || held > MOST_HELD;
  // Programs hand on what a model of this computer writes as they get it.
  let aloud = new ThinkingAloud();
  const say = (parts: readonly SpokenPart[]) => {
    for (const part of parts) draft.add(part);
  };
  try {
    const end = await session.prompt(briefing.parts, {
      hear(event) {
        if (event.kind === "step") steps.follow(event.step);
        if (event.kind === "ended") return steps.follow(event);
        if (sheet.stopped.aborted || isEndless()) return;
        if ("text" in event) length += event.text.length;
        if (event.kind === "step") {
          const size = sizeOf(event.step);
          held += size - (sizes.get(event.step.id) ?? 0);
          sizes.set(event.step.id, size);
        }
        if (isEndless()) session.stop();
        if (event.kind === "text") say(aloud.add(event.text));
        else {
          say(aloud.end());
          if (event.kind === "step") aloud = new ThinkingAloud();
          draft.add(event);
        }
        sheet.show(draft.current());
      },
      ask: (step) => steps.ask(step),
      outlives(id, stop) {
        draft.showOnCards(id, steps.outlives(id, stop));
        // Whoever turns the access to the computer off ends this, too.
        core.programs.accessEnded.addEventListener("abort", stop, { once: true });
      },
    });
    isDone = end === "done";
  } finally {
    say(aloud.end());
    steps.end(isDone);
    draft.end(sheet.stopped.aborted ? "stopped" : isDone ? "done" : "failed");
  }
  if (isEndless()) throw new ProgramTrouble("silent", "The answer has no end");
}

/** Programs put names before those of our tools, and each its own. */
function toolNames(core: CoreWith<WorkplaceNeeds>, task: Task) {
  const offered = [...core.tools.offered(task)].sort(
    (one, other) => other.name.length - one.name.length,
  );
  return (title: string): string => {
    const found = /\s/.test(title) ? undefined : offered.find(({ name }) => title.endsWith(name));
    return found ? humanizeToolName(found.tool.name, found.account.connector) : title;
  };
}

interface AwaitedCall {
  readonly wish: ToolWish;
  readonly givenUp: AbortSignal;
  /** Its program waits, or has tried again. */
  readonly isAwaited: () => boolean;
}

/** Tools of the person's accounts are called here, and asked about as everything else is. */
async function useTool(
  core: CoreWith<WorkplaceNeeds>,
  task: Task,
  { sheet, draft }: { readonly sheet: AnswerSheet; readonly draft: AnswerDraft },
  { wish, givenUp, isAwaited }: AwaitedCall,
): Promise<ToolAnswer> {
  // Its program tells the same call as a step of its own.
  const step = draft.runningStep(wish.tool);
  const approval = await sheet.ask({ wish, ...draft.upTo(step), givenUp });
  if (!approval.isAllowed) return refusal(approval.refusal);
  const call = (stopped: AbortSignal) => core.tools.call(task, wish, stopped, isAwaited);
  return (await approval.carryOut(call, sheet.stopped)).answer;
}

function knownSession({ store }: CoreBase, { agent, place }: Task): SessionRow | undefined {
  return store.get<SessionRow>(
    "SELECT * FROM program_sessions WHERE agent_id = ? AND stream_id = ? AND program = ?",
    agent.id,
    place.streamId,
    agent.program,
  );
}

/**
 * Called before the program is asked: should it end now, it has heard the question all the
 * same.
 */
function keepSession(
  { store }: CoreBase,
  { agent, place }: Task,
  { id }: AgentSession,
  { heardSeq, told }: Briefing,
): void {
  const row = {
    agent_id: agent.id,
    conversation_id: place.conversation.id,
    stream_id: place.streamId,
    program: agent.program,
    session_id: id,
    heard_seq: heardSeq,
    told,
  };
  store.insert("program_sessions", row, "REPLACE");
}

function troubleOf(error: unknown): Partial<Reply> {
  if (!(error instanceof ProgramTrouble)) throw error;
  const code = codes[error.kind];
  return {
    error: code,
    ...(!plainCodes.includes(code) && {
      blocks: [
        {
          type: "code",
          language: "text",
          code: error.message,
          ...(error.kept !== undefined && { kept: error.kept }),
        },
      ],
    }),
  };
}
