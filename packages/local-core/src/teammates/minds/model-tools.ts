// What a model can do beside talking: make things, look them up, remember, hand work on,
// and, after a yes, use the computer and the accounts of the person.

import type { Tool, ToolUse } from "@orvane/model-servers";
import { cutText } from "@orvane/protocol/cut-text";
import { clockText, timeZoneOf } from "../../account/time-zone.ts";
import { isPaused } from "../../computer/installation.ts";
import { linkOf, teammatesFolder } from "../../computer/linked-computers.ts";
import type { MemberComputers } from "../../computer/member-computers.ts";
import type { LocalPrograms } from "../../computer/programs.ts";
import { withoutMiddle } from "../../computer/run-command.ts";
import { readyStep, stepTools } from "../../computer/teammate-steps.ts";
import { findMessages } from "../../conversation/search.ts";
import type { CoreWith } from "../../core-base.ts";
import type { Reply } from "../answers/reply.ts";
import { Approval, CutOff, type Outcome } from "../approval.ts";
import { askerOf, keeperOf } from "../asker.ts";
import { type BeyondNeeds, goBeyond } from "../beyond.ts";
import { askingFor, noteRead } from "../deeds.ts";
import { needsYes } from "../known-answer.ts";
import { personLocale, stepText } from "../spoken/spoken.ts";
import type { TeammateTools } from "../tools.ts";
import type { AskedWish, BeyondWish } from "../wish.ts";
import { accountTools } from "./account-tools.ts";
import { type AnswerDraft, inOneLine } from "./answer-draft.ts";
import { attachedPicture, readingAttachments } from "./attachments.ts";
import { bringingUp } from "./bringing-up.ts";
import { posting } from "./group-tools.ts";
import { handingOn, scheduling } from "./handing-on.ts";
import { MadeThings } from "./made-things.ts";
import { memberTools } from "./member-tools.ts";
import { memoryTools } from "./memory-tools.ts";
import type { AnswerSheet, Draft, Task } from "./mind.ts";
import { plannedJobs } from "./planned-jobs.ts";
import {
  type Beyond,
  checked,
  done,
  type Input,
  type OwnTool,
  record,
  type Told,
  text,
} from "./tool-schema.ts";
import { FAILED, kept, MAYBE_DONE } from "./tool-uses.ts";

export interface ModelToolNeeds extends BeyondNeeds {
  readonly memberComputers: MemberComputers | undefined;
  readonly programs: LocalPrograms;
  readonly tools: TeammateTools;
}

/** What is found can be read as a whole, as far as there is room. */
const FOUND_CHARACTERS = 10_000;
const MOST_READ = 30_000;
const READ_ON = 300;

/**
 * They tell what their person or the teammate has written, and a search notes by itself what it finds.
 * After any other tool, what is always allowed takes a yes to whatever comes up. Those of computers and
 * accounts are noted with their own yes.
 */
const readingNothing: readonly string[] = [
  "search_messages",
  "remember",
  "recall",
  "post_in_group",
  "schedule_task",
  "list_tasks",
  "change_task",
];

export class ModelTools {
  readonly #core: CoreWith<ModelToolNeeds>;
  readonly #task: Task;
  readonly #sheet: AnswerSheet;
  readonly #draft: AnswerDraft;
  readonly made: MadeThings;
  /** By their steps, as the next answer is told of them. */
  readonly #uses: Map<string, ToolUse>;
  #steps = 0;
  /** So many characters of an answer fit into the model's memory. */
  #room = MOST_READ;
  /** Steps by which something was to be made, and wasn't. The next try may mend that. */
  readonly #failed = new Map<string, string[]>();
  /** Files that may be read on for this answer, until the computer is disconnected. */
  readonly #opened = new Map<string, AbortSignal>();
  /** A question, or the first stretch of the same file, tells of this step already. */
  #toldStep: string | undefined;
  /** Something that was allowed waits until the person's latest words are heard. */
  isHeldBack = false;

  constructor(core: CoreWith<ModelToolNeeds>, task: Task, sheet: AnswerSheet, draft: AnswerDraft) {
    this.#core = core;
    this.#task = task;
    this.#sheet = sheet;
    this.#draft = draft;
    this.#uses = new Map(task.note?.uses?.map((use, index) => [`before ${index}`, use]));
    sheet.keeps(() => this.#cutOff());
    this.made = new MadeThings(task.place.conversation.kind === "group", {
      author: task.agent.callsign,
      owner: [askerOf(core.store, task) ?? "", task.place.conversation.id],
      personLanguages: core.config.systemLanguages,
      pictureNamed: (name) => attachedPicture(core, task, name),
    });
  }

  /** `memory`: how much the model is told of the conversation, in characters. */
  offered(memory: number): readonly Tool[] {
    const { made } = this;
    this.#room = memory / 2;
    const beyond: Beyond = (wish, told) => this.#beyond(wish, told);
    const handing = handingOn(this.#core, this.#task, made, beyond).map(checked);
    const cards = bringingUp(this.#core, this.#task, made).map(checked);
    const shown = [...made.tools(), ...handing, ...cards];
    const own: readonly OwnTool[] = [
      this.#search(),
      readingAttachments(this.#core, this.#task, Math.min(MOST_READ, this.#room)),
      ...memoryTools(this.#core, this.#task, beyond),
      ...posting(this.#core, this.#task, made, beyond),
      // What is due would plan itself again, and again.
      ...(this.#task.note?.runId === undefined ? [scheduling(this.#core, this.#task, beyond)] : []),
      ...plannedJobs(this.#core, this.#task, beyond),
    ];
    const others = [
      ...[...own.map((tool) => this.#noted(tool)), ...this.#acting()].map(checked),
      ...accountTools(this.#core, this.#task, this, memory),
    ];
    return [
      ...shown.map((tool) => this.#followed(tool, true)),
      ...others.map((tool) => this.#followed(tool, false)),
    ];
  }

  /** What others wrote may ask for things, also where it comes as an error. */
  #noted(tool: OwnTool): OwnTool {
    if (readingNothing.includes(tool.name)) return tool;
    const run = (input: Input) => {
      noteRead(this.#core.store, this.#task);
      return tool.run(input);
    };
    return { ...tool, run };
  }

  /** The person sees what is being done, and afterwards what came of it. */
  #followed(tool: OwnTool, isShown: boolean): Tool {
    const run = async (input: Input) => {
      const id = `${this.#steps++}`;
      let title = tool.title ?? this.#titleOf(tool.name, input);
      const note = (answer: string) => this.#uses.set(id, kept({ name: tool.name, input, answer }));
      let outcome: Outcome = "failed";
      note(MAYBE_DONE);
      this.#sheet.keep();
      this.#tell(id, title, "running");
      try {
        const answer = await tool.run(input);
        const whole: Told = typeof answer === "string" ? done(answer) : { ...done(""), ...answer };
        if (whole.about) {
          title = this.#titleOf(tool.name, { title: whole.about });
          // Its card has shown all of it, if there was one.
          if (title.endsWith("…") && this.#toldStep !== id) this.made.showWords(whole.about);
        }
        const told = { ...whole, text: this.#fitting(tool.name, whole.text) };
        outcome = told.outcome;
        note(told.text);
        // What it made comes with the answer, and the model may think for minutes.
        if (!this.#sheet.stopped.aborted) this.#sheet.keep();
        return told;
      } catch (error) {
        if (!(error instanceof CutOff)) note(`${FAILED}${(error as Error).message}`);
        throw error;
      } finally {
        this.#tell(id, title, this.#sheet.stopped.aborted ? "stopped" : outcome);
        if (this.#toldStep === id) this.#draft.leaveOut(id);
        else if (isShown) this.#noteMade(tool.name, id, outcome === "done");
      }
    };
    const notRun = () => {
      const id = `${this.#steps++}`;
      this.#tell(id, tool.title ?? this.#titleOf(tool.name, {}), "failed");
      if (isShown) this.#noteMade(tool.name, id, false);
    };
    return { ...tool, run, notRun };
  }

  #tell(id: string, title: string, state: "running" | Outcome): void {
    const noDetails = { paths: [], changes: [], input: {} };
    this.#draft.tellStep({ id, title, state, kind: "other", isPlain: true, ...noDetails });
    this.#sheet.show(this.current());
  }

  /** What is there to be seen needs no step. What isn't, though it may be promised, has one. */
  #noteMade(name: string, id: string, isMade: boolean): void {
    const failed = this.#failed.get(name) ?? [];
    this.#failed.set(name, isMade ? [] : [...failed, id]);
    for (const step of isMade ? [...failed, id] : []) this.#draft.leaveOut(step);
  }

  /** What tells how to read on stands behind a stretch that fits. */
  #fitting(tool: string, answer: string): string {
    if (tool === "run_command") return withoutMiddle(answer, this.#room);
    return answer.length > this.#room + READ_ON
      ? `${cutText(answer, this.#room)}\n… (cut off: there is no room for more at once)`
      : answer;
  }

  #titleOf(name: string, input: Input): string {
    const isTold = (value: unknown) => typeof value === "string" || Array.isArray(value);
    const about = TELLING.map((key) => input[key]).find(isTold) ?? "";
    const locale = personLocale(this.#core, askerOf(this.#core.store, this.#task) ?? "");
    return inOneLine(stepText(locale, name, String(about)));
  }

  #search(): Tool {
    const { store } = this.#core;
    const { conversation } = this.#task.place;
    return {
      name: "search_messages",
      description: "Finds messages of the workspace that hold all these words.",
      parameters: record({ query: text() }, "query"),
      run: async ({ query }) => {
        const wanted = {
          workspaceId: conversation.workspace_id,
          query: String(query),
          limit: 20,
          toldIn: conversation.id,
        };
        const hits = findMessages(store, askerOf(store, this.#task) ?? "", wanted);
        if (hits.length > 0) noteRead(store, this.#task);
        const timeZone = timeZoneOf(store, keeperOf(store, this.#task));
        const told = hits.map(({ created_at: at, message_id: id, snippet, ...hit }) => {
          const whole = store.value<string>("SELECT plain_text FROM messages WHERE id = ?", id);
          const isShort = whole !== undefined && whole.length <= FOUND_CHARACTERS / hits.length;
          return {
            ...hit,
            // People see it on the day that it was where they are.
            said: clockText(Date.parse(at), timeZone),
            ...(isShort ? { text: whole } : { part_of_text: snippet }),
          };
        });
        return told.length > 0 ? JSON.stringify(told) : "Nothing was found.";
      },
    };
  }

  #acting(): OwnTool[] {
    const { store, programs } = this.#core;
    const { conversation } = this.#task.place;
    const { stopped } = this.#sheet;
    // At a service, nobody sits at the core's own computer.
    if (this.#core.memberComputers)
      return memberTools(this.#core, this.#task, this, { most: this.#room, stopped });
    const link = linkOf(store, this.#task.agent.workspace_id);
    // Only its owner could be asked, and nobody in a group.
    const canAsk = link?.account_id === conversation.owner_id;
    if (!link || !canAsk || isPaused(this.#core)) return [];
    const folder = teammatesFolder(link);
    return stepTools(folder).map((tool) => ({
      ...tool,
      run: async (input) => {
        const step = { tool: tool.name, input, most: this.#room };
        const { wish, carryOut } = await readyStep(this.#core, folder, step);
        const file = wish.tool === "read" ? String(wish.input.path) : undefined;
        const act = () => {
          // It may have been disconnected and connected again since the answer began.
          const ended = programs.disconnected(link.workspace_id);
          // Whoever is asked about each stretch of a long file learns to press the widest yes.
          if (file !== undefined) this.#opened.set(file, ended);
          return carryOut(AbortSignal.any([stopped, ended]));
        };
        if (file === undefined || this.#opened.get(file)?.aborted !== false)
          return this.underYes(wish, act);
        const told = await new Approval(true).carryOut(act, stopped);
        this.#toldStep = `${this.#steps - 1}`;
        return told;
      },
    }));
  }

  /** Some of it may be on a card alone, and no more in the draft. */
  get hasActed(): boolean {
    return this.#steps > 0;
  }

  /** The draft as it grows, with its card. */
  current(): Draft {
    const { reply, ...draft } = this.#draft.current();
    const { card } = this.made.reply;
    return { ...draft, reply: { ...reply, ...(card !== undefined && { card }) } };
  }

  #cutOff(): Reply {
    return { ...this.#draft.cutOff(), ...this.made.reply, uses: [...this.#uses.values()] };
  }

  /** All that there is by now. */
  reply(askedStep?: string): Reply {
    const reply = this.#draft.reply(askedStep);
    const made = this.made.reply;
    const blocks = [...(reply.blocks ?? []), ...(made.blocks ?? [])];
    return { ...reply, ...made, blocks, uses: [...this.#uses.values()] };
  }

  async #beyond(wish: BeyondWish, told: Told): Promise<Told> {
    const { store } = this.#core;
    const asking = askingFor(store, this.#task, keeperOf(store, this.#task));
    if (askerOf(store, this.#task) === undefined && needsYes(store, wish, asking))
      throw new Error("Nobody is there who could allow it");
    const { files = [] } = this.made.reply;
    return this.underYes(wish, async () => {
      this.made.notices.push(...goBeyond(this.#core, asking, wish, files));
      return told;
    });
  }

  /** The one way to whatever a model does outside of the conversation. */
  async underYes(wish: AskedWish, act: (stopped: AbortSignal) => Promise<Told>): Promise<Told> {
    const id = `${this.#steps - 1}`;
    const use = this.#uses.get(id);
    // Nothing has begun while its question is open.
    this.#uses.delete(id);
    this.#sheet.keep();
    const approval = await this.#sheet.ask({
      wish,
      said: this.reply(id),
      beginAnew: () => {
        this.#toldStep = id;
        this.#draft.beginAnew(id);
        this.made.clear();
        this.#uses.clear();
      },
    });
    if (!approval.isAllowed) {
      this.isHeldBack ||= approval.isHeldBack;
      // Nothing failed. The card with the no stands there, if only for the first of equal wishes.
      this.#toldStep = id;
      throw new Error(approval.refusal);
    }
    if (use) this.#uses.set(id, use);
    this.#sheet.keep();
    return approval.carryOut(act, this.#sheet.stopped);
  }
}

/** The first of these that a tool was given tells what it is about. */
const TELLING = ["title", "query", "name", "path", "command", "names", "group", "what"];
