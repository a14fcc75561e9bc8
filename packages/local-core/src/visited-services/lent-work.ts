// One answer that an agent of this computer gives in a service's workspace. The program runs
// as it does at home; what it says goes out in numbered pieces, each again until it arrives.

import { randomUUID } from "node:crypto";
import { rmSync } from "node:fs";
import { stat } from "node:fs/promises";
import { homedir } from "node:os";
import { relative, resolve } from "node:path";
import {
  type AgentSession,
  isInside,
  ProgramTrouble,
  type PromptPart,
  type Step,
  type ToolServer,
} from "@orvane/agent-host";
import type { Account, Connectors, ToolAnswer } from "@orvane/connectors";
import { parseLimited } from "@orvane/protocol/limited-json";
import type {
  SentFile,
  SentPart,
  WorkNews,
  WorkOrder,
} from "@orvane/protocol/records/computer-work";
import { humanizeToolName } from "@orvane/protocol/tool-words";
import { AgentFolder } from "../computer/agent-folder.ts";
import { LONGEST_SHOWN } from "../computer/file-wish.ts";
import { agreeToSettings, newSettings } from "../computer/folder-settings.ts";
import type { LocalPrograms } from "../computer/programs.ts";
import { readyStep } from "../computer/teammate-steps.ts";
import { emptyStep, readWork, TEAMMATE } from "../computer/work.ts";
import type { CoreWith } from "../core-base.ts";
import { notFound } from "../failure.ts";
import { fileKeyIn } from "../files/file-store.ts";
import { record } from "../input.ts";
import type { MadeFile } from "../teammates/answers/reply.ts";
import { Approval, type Outcome } from "../teammates/approval.ts";
import { MOST_REFUSED } from "../teammates/known-answer.ts";
import { BETWEEN } from "../teammates/minds/briefing.ts";
import { leftText, tooLargeText } from "../teammates/minds/new-files.ts";
import { FAILED } from "../teammates/minds/tool-uses.ts";
import { withoutOwnName } from "../teammates/names.ts";
import { accountsHere, toolsOf } from "../teammates/offered-tools.ts";
import { StepApprovals } from "../teammates/step-approvals.ts";
import { type Called, refusal, type TeammateTools } from "../teammates/tools.ts";
import type { ComputerWish, ToolWish } from "../teammates/wish.ts";
import { type Circle, OWN_CIRCLE } from "./lent-circles.ts";
import type { Asker, LentQuestions } from "./lent-questions.ts";
import type { OwnWords } from "./own-words.ts";
import type { ServiceLink } from "./service-link.ts";
import { TooMuch } from "./transfers.ts";

export interface LentNeeds {
  readonly connectors: Connectors;
  readonly programs: LocalPrograms;
  readonly tools: TeammateTools;
}

type ToolResult = Pick<Called, "outcome" | "answer">;

/** For whom an answer is, and where the agent works for them. */
export interface WorkPlace {
  /**
   * Who asks. It is "unproven" when the service names the computer's owner, whose question didn't
   * go out from here: they may be at another computer, or it is a scheduled job, or a lie.
   */
  readonly claim: "owner" | "unproven" | "others";
  /** What the owner asked from here; empty where they want another answer to what they asked. */
  readonly words: string | undefined;
  /** The circle of the owner alone. */
  own(): Circle;
  /** The one of the conversation. */
  here(): Circle;
  /** The folder of teammates that think at the service. */
  readonly teammates: string;
}

export interface WorkOffice {
  readonly questions: LentQuestions;
  readonly ownWords: OwnWords;
  readonly link: ServiceLink;
  /** Again after every broken connection, until it is answered. */
  reach<T>(call: () => Promise<T>): Promise<T>;
  /** Fails with `TooMuch` where there are more bytes. */
  fetch(url: string, path: string, most: number): Promise<void>;
  /** Tried again after a broken connection, too, while the file is wanted. */
  send(file: MadeFile, isWanted: () => boolean): Promise<SentFile>;
  /** What a program said of its failure stays here. This is what the service hears instead. */
  keepWords(words: string, order: WorkOrder): { readonly message: string; readonly kept: string };
  /** What the computer's owner connected in the workspace that it is lent to. */
  accountsThere(computerId: string): Promise<readonly Account[]>;
  callThere(computerId: string, wish: ToolWish): Promise<ToolResult>;
}

/** A service hangs up on whoever says far more in one go, and would do so at every try. */
const MOST_CHARACTERS_AT_ONCE = 250_000;
/** Others don't fill the disk of whoever lends their computer: what each group attaches has this. */
const MOST_OF_GROUP = 2 * 1024 ** 3;
/** Far more than a service takes. */
const LARGEST_OWN = 1024 ** 3;
/** Larger ones are shown nowhere. */
const LONGEST_CHANGE = 200_000;

export class LentWork {
  /** It has failed, or its service takes no word of it. That one may ask for it again and again. */
  isRefused = false;
  readonly #waiting: WorkNews[] = [];
  readonly #stopped = new AbortController();
  readonly #steps = new StepApprovals((step) => this.#ask(step), this.#stopped.signal);
  /** Both are there once it is settled for whom the agent works. */
  #circle: Circle | undefined;
  #folder: AgentFolder | undefined;
  /** What the program is asked, from when the answer has begun; null if nobody wants it any more. */
  #asked: Promise<string | null> | undefined;
  readonly #running = new Map<string, Step>();
  #accountsThere: readonly Account[] = [];
  /** All that the program said and did. */
  #told = "";
  /** What it said since it last asked. */
  #said = "";
  /** The answer is whole: nobody hears of anything else. */
  readonly #over = new AbortController();
  #sending: Promise<void> = Promise.resolve();
  #isSending = false;
  #number = 0;

  readonly #core: CoreWith<LentNeeds>;
  readonly #office: WorkOffice;
  readonly #order: WorkOrder;
  readonly #place: WorkPlace;

  constructor(core: CoreWith<LentNeeds>, office: WorkOffice, order: WorkOrder, place: WorkPlace) {
    this.#core = core;
    this.#office = office;
    this.#order = order;
    this.#place = place;
  }

  get computerId(): string {
    return this.#order.computerId;
  }

  get isStep(): boolean {
    return this.#order.program === TEAMMATE;
  }

  /** The work goes on until the service has all of it, or wants no more. */
  async run(): Promise<void> {
    try {
      this.#tell(await this.#answer());
    } catch (error) {
      // What was stopped here may be wanted again.
      this.isRefused ||= !this.#stopped.signal.aborted;
      const trouble = error instanceof ProgramTrouble ? error.kind : "other";
      if (trouble === "other") console.warn("[Core] an agent could not answer a service:", error);
      const words = error instanceof Error ? error.message : String(error);
      this.#tell({ kind: "trouble", trouble, ...this.#office.keepWords(words, this.#order) });
    }
    this.#over.abort();
    await this.#sending;
  }

  async #answer(): Promise<WorkNews> {
    if (this.isStep) return this.#takeStep();
    const circle = await this.#findCircle();
    if (!circle) return over;
    this.#circle = circle;
    const toolServers = await this.#ownTools(circle);
    if ((await newSettings(this.#core, circle.folder)) !== undefined) {
      if (!(await this.#mayAsk())) return over;
      await agreeToSettings(this.#core, circle.folder, (wish) =>
        this.#askFirst(wish, String(wish.input.path).replaceAll("\n", ", ")),
      );
    }
    if (this.#stopped.signal.aborted) return over;
    const folder = new AgentFolder(circle.folder);
    this.#folder = folder;
    const session = await this.#open(circle, toolServers);
    const asked = await this.#begin(session);
    if (asked === null || this.#stopped.signal.aborted) return over;
    const parts = await this.#partsOf(folder, readWork("parts", asked));
    const isDone = parts !== undefined && (await this.#prompt(session, parts));
    if (!isDone) return over;
    const { locale } = this.#core.preferences;
    const made = folder.made(circle.name !== OWN_CIRCLE, this.#told);
    for (const text of [tooLargeText(locale, made.tooLarge), leftText(locale, made)])
      if (text) this.#tell({ kind: "text", text: `\n\n${text}` });
    const isWanted = () => !this.#stopped.signal.aborted;
    const files = await Promise.all(made.files.map((file) => this.#office.send(file, isWanted)));
    return { kind: "end", isStopped: false, files };
  }

  /**
   * A teammate that thinks at the service has this computer take one step. Before its person says yes,
   * the service learns nothing of what is here: not even whether a file exists.
   */
  async #takeStep(): Promise<WorkNews> {
    const asked = await this.#begin({ id: "", isContinued: false });
    if (asked === null) return over;
    const { tool, input, most } = record(parseLimited(textsIn(readWork("parts", asked)).join("")));
    const named = { tool: String(tool), input: record(input), most: Number(most) };
    // To look at a path on another computer, Windows signs its person in there.
    if (/^[\\/]{2}/.test(String(named.input.path))) throw new Error("That is another computer");
    const ready = await readyStep(this.#core, this.#place.teammates, named);
    const step = newStep("");
    const approval = await this.#askOnce(ready.wish, step);
    const { outcome, text } = approval.isAllowed
      ? await approval
          .carryOut(ready.carryOut, this.#stopped.signal)
          .catch((error) => ({ outcome: "failed", text: `${FAILED}${error.message}` }))
      : { outcome: "failed", text: approval.refusal };
    this.#endStep(step, outcome === "done");
    this.#tell({ kind: "text", text });
    return { kind: "end", isStopped: false, files: [] };
  }

  /** A no goes for the whole question, and a yes to a file for all of it, while it stays as it is. */
  async #askOnce(wish: ComputerWish, step: Step): Promise<Approval> {
    const { said } = this.#office.questions;
    const question = this.#order.sessionId ?? "";
    const answers = said.get(question) ?? new Map<string, string>();
    const same = JSON.stringify(wish);
    const file =
      wish.tool === "read" ? await stat(String(wish.input.path)).catch(() => undefined) : undefined;
    const now = file && `${file.ino} ${file.size} ${file.ctimeMs}`;
    const before = answers.get(same);
    if (before === "no") return new Approval(false);
    if (before !== undefined && before === now) return new Approval(true);
    if ([...answers.values()].filter((one) => one === "no").length >= MOST_REFUSED)
      return new Approval("tired");
    const approval = await this.#askPerson(wish, step);
    const answer = approval.isAllowed ? now : "no";
    if (answer !== undefined && !this.#stopped.signal.aborted)
      said.set(question, answers.set(same, answer));
    return approval;
  }

  /**
   * A service can say that the owner asks: that alone opens nothing of theirs. After a no, the agent
   * answers from a folder that only this conversation has. Undefined where nobody waits any more.
   */
  async #findCircle(): Promise<Circle | undefined> {
    const { claim, own, here } = this.#place;
    if (claim === "others") return here();
    const circle = own();
    if (claim === "owner") return circle;
    const isOpen = await this.#mayEnter("own_folder", { path: circle.folder }, (handed) => ({
      more: this.#office.ownWords.read(handed, "").foreign.join("\n\n"),
    }));
    return this.#stopped.signal.aborted ? undefined : isOpen ? circle : here();
  }

  /** What the program is told. Undefined where the owner doesn't want it to hear that. */
  async #partsOf(
    folder: AgentFolder,
    sent: readonly SentPart[],
  ): Promise<readonly PromptPart[] | undefined> {
    const parts: PromptPart[] = [];
    // One after the other: each leaves less room.
    for (const part of sent) if (part.kind === "file") parts.push(await this.#take(folder, part));
    const handed = textsIn(sent);
    const texts = this.#place.claim === "owner" ? await this.#ownTexts(handed, parts) : handed;
    if (!texts) return undefined;
    const text = texts.join(BETWEEN).trim();
    // Programs have commands of their own, such as one that installs extensions. The owner alone
    // gives them, in just these words.
    const isForeignCommand = /^[/$!]/.test(text) && text !== this.#place.words;
    return [...(isForeignCommand ? [noCommand] : []), ...parts, { kind: "text", text }];
  }

  /**
   * A question of the owner's opens their folder for itself alone. What a service adds to it, they
   * read first; from then on it is known.
   */
  async #ownTexts(
    handed: readonly string[],
    parts: readonly PromptPart[],
  ): Promise<readonly string[] | undefined> {
    const { ownWords } = this.#office;
    const { texts, foreign } = ownWords.read(handed, this.#place.words ?? "");
    const files: string[] = [];
    for (const part of parts)
      if (part.kind === "file" && !(await ownWords.knowsFile(part.path))) files.push(part.path);
    if (foreign.length + files.length === 0) return texts;
    const input = { path: this.#circle?.folder, more: [...foreign, ...files].join("\n\n") };
    if (await this.#mayEnter("own_words", input)) {
      ownWords.note(...foreign);
      return texts;
    }
    for (const path of files) rmSync(path, { force: true });
    return undefined;
  }

  /** What it said before a question stands in a message of its own. */
  #noteSaid(): void {
    if (this.#circle?.name === OWN_CIRCLE)
      this.#office.ownWords.noteAnswer(withoutOwnName(this.#said, this.#order.agentName));
    this.#said = "";
  }

  /** Asks its person what lies before the program's first step. `shown`: beside what is allowed. */
  async #mayEnter(
    tool: "own_folder" | "own_words" | "accounts",
    input: ComputerWish["input"],
    shown: (handed: readonly string[]) => ComputerWish["input"] = () => ({}),
  ): Promise<boolean> {
    const wish: ComputerWish = { kind: "computer", tool, summary: "", input };
    if (this.#office.questions.isAllowedAhead(this.#asker, wish)) return true;
    if (!(await this.#mayAsk())) return false;
    const handed = textsIn(readWork("parts", (await this.#asked) ?? "[]"));
    const whole = { ...wish, input: { ...input, ...shown(handed) } };
    if (String(whole.input.more ?? "").length > LONGEST_SHOWN)
      throw new Error("The service tells an agent more than its owner could read");
    const approval = await this.#askFirst(whole, this.#order.agentName);
    approval.end("done");
    return approval.isAllowed;
  }

  async #open(circle: Circle, toolServers: readonly ToolServer[]): Promise<AgentSession> {
    const { program: programId, model, thinkingLevel } = this.#order;
    const { folder } = circle;
    // The service was told of a new one where somebody had to be asked first.
    const sessionId = this.#asked ? null : circle.sessionId;
    const wish = { programId, folder, sessionId, model, thinkingLevel, toolServers };
    const session = await this.#core.programs.host.open(wish);
    circle.keepSession(session.id);
    return session;
  }

  /** Only the first call counts. */
  #begin({ id, isContinued }: Pick<AgentSession, "id" | "isContinued">): Promise<string | null> {
    const { link, reach } = this.#office;
    const about = JSON.stringify({ id, isContinued });
    this.#asked ??= reach(() => link.call("beginWork", this.#order.id, about));
    return this.#asked;
  }

  /** A service shows questions only once the answer has begun. */
  async #mayAsk(): Promise<boolean> {
    const asked = await this.#begin({ id: "", isContinued: false });
    return asked !== null && !this.#stopped.signal.aborted;
  }

  /** The service takes this for a step of the program. */
  async #askFirst(wish: ComputerWish, title: string): Promise<Approval> {
    const step = newStep(title);
    const approval = await this.#askPerson(wish, step);
    this.#endStep(step, approval.isAllowed);
    return approval;
  }

  #endStep(step: Step, isDone: boolean): void {
    this.#tell({ kind: "step", step: { ...step, state: isDone ? "done" : "failed" } });
  }

  /** Accounts of the owner are for the owner: nobody else gets at them through their agent. */
  async #ownTools({ name }: Circle): Promise<readonly ToolServer[]> {
    const { computerId, agentId, aloneIn } = this.#order;
    if (aloneIn === null || name !== OWN_CIRCLE) return [];
    const core = this.#core;
    this.#accountsThere = await this.#office.accountsThere(computerId);
    const titles = new Set(accountsHere(core).map(({ title }) => title));
    // The names of what they connected elsewhere tell much of a person.
    const isShown = titles.size > 0 && (await this.#mayShow([...titles]));
    return core.tools.serve(
      `${computerId} ${agentId} ${aloneIn}`,
      () => toolsOf([...this.#accountsThere, ...(isShown ? accountsHere(core) : [])]),
      (wish, givenUp) => this.#steps.call(wish, givenUp, () => this.#useTool(wish)),
    );
  }

  /** Asked once for each workspace. A no holds until the application starts anew. */
  async #mayShow(accounts: readonly string[]): Promise<boolean> {
    const { computerId } = this.#order;
    const { keptBack } = this.#office.questions;
    if (keptBack.has(computerId)) return false;
    const isAllowed = await this.#mayEnter("accounts", { accounts });
    if (!isAllowed && !this.#stopped.signal.aborted) keptBack.add(computerId);
    return isAllowed;
  }

  /** Asked, answered and called here. The service learns that something was asked. */
  async #useTool(wish: ToolWish): Promise<ToolAnswer> {
    if (this.#over.signal.aborted) return refusal("Nobody waits for this any more.");
    const { title, accountName, tool, input } = wish;
    const account = accountName ? `${title} (${accountName})` : title;
    // The program may have told the same call as a step of its own.
    const own = [...this.#running.values()].findLast((step) => step.title.includes(tool));
    const step = own ?? newStep(humanizeToolName(tool, wish.connector));
    const asked = { account, tool, input };
    const approval = await this.#askPerson(
      { kind: "computer", tool: "other", summary: "", input: asked },
      step,
    );
    let outcome: Outcome = "failed";
    try {
      if (!approval.isAllowed) return refusal(approval.refusal);
      const called = await approval.carryOut(() => this.#run(wish), this.#stopped.signal);
      outcome = called.outcome;
      return called.answer;
    } finally {
      if (!own) this.#endStep(step, outcome === "done");
    }
  }

  #run(wish: ToolWish): Promise<ToolResult> {
    const isThere = this.#accountsThere.some(({ id }) => id === wish.accountId);
    return isThere
      ? this.#office.callThere(this.computerId, wish)
      : this.#core.tools.run(wish, this.#stopped.signal);
  }

  async #prompt(session: AgentSession, parts: readonly PromptPart[]): Promise<boolean> {
    const stop = () => session.stop();
    this.#stopped.signal.addEventListener("abort", stop, { once: true });
    let isDone = false;
    try {
      const end = await session.prompt(parts, {
        hear: (event) => {
          if (event.kind === "step") this.#follow(event.step);
          if (event.kind === "text") {
            this.#told += event.text;
            this.#said += event.text;
          }
          // That was no step of the program, and the service knows of none.
          if (event.kind === "ended") this.#steps.follow(event);
          else this.#tell(event);
        },
        ask: (step) => this.#steps.ask(step),
        // Those who asked see no card that could tell of it: it ends with the answer.
        outlives: (_id, stop) => stop(),
      });
      isDone = end === "done";
      return isDone;
    } finally {
      this.#noteSaid();
      this.#steps.end(isDone);
    }
  }

  #follow(step: Step): void {
    this.#steps.follow(step);
    if (step.state === "running") this.#running.set(step.id, step);
    else {
      this.#running.delete(step.id);
      this.#told += JSON.stringify(step);
    }
  }

  async #take(folder: AgentFolder, part: Extract<SentPart, { kind: "file" }>): Promise<PromptPart> {
    const key = fileKeyIn(part.url) ?? notFound("The attachment");
    const isOwn = this.#circle?.name === OWN_CIRCLE;
    const room = isOwn ? LARGEST_OWN : MOST_OF_GROUP - folder.attachedBytes();
    try {
      return await folder.attach({ ...part, key }, (path) =>
        this.#office.fetch(part.url, path, room),
      );
    } catch (error) {
      if (!(error instanceof TooMuch)) throw error;
      const text = `The file "${part.name}" isn't here: there is no room left for what people attach. Say so if it matters.`;
      return { kind: "text", text };
    }
  }

  async #ask(step: Step): Promise<Approval> {
    const folder = this.#folder ?? notFound("The agent's folder");
    return this.#askPerson(await folder.wishOf(step), step);
  }

  get #asker(): Asker {
    const circle = this.#circle?.name ?? (this.isStep ? TEAMMATE : OWN_CIRCLE);
    return { ...this.#order, circle };
  }

  async #askPerson(wish: ComputerWish, step: Step): Promise<Approval> {
    const { questions } = this.#office;
    if (this.#stopped.signal.aborted) return new Approval(false);
    if (questions.isDoneAhead(this.#asker, wish)) return new Approval(true);
    const left = AbortSignal.any([this.#stopped.signal, this.#over.signal]);
    const { id, answer } = questions.ask(this.#asker, wish, left);
    this.#noteSaid();
    const tool = this.isStep && wish.tool === "edit" ? "write" : wish.tool;
    this.#tell({ kind: "question", id, tool, step });
    // The service knows of each before the next: what it hasn't heard of a yes to was never begun.
    if (this.isStep) await this.#sending;
    const approval = await answer;
    this.#tell({ kind: "decision", id, isAllowed: approval.isAllowed });
    if (this.isStep) await this.#sending;
    return approval;
  }

  #tell(news: WorkNews): void {
    if (this.#over.signal.aborted) return;
    if ("text" in news && news.text.length > MOST_CHARACTERS_AT_ONCE) {
      this.#tell({ ...news, text: news.text.slice(0, MOST_CHARACTERS_AT_ONCE) });
      this.#tell({ ...news, text: news.text.slice(MOST_CHARACTERS_AT_ONCE) });
      return;
    }
    const waiting = this.#waiting;
    const last = waiting.at(-1);
    const isLonger =
      (news.kind === "text" || news.kind === "thought") &&
      last?.kind === news.kind &&
      last.text.length + news.text.length < MOST_CHARACTERS_AT_ONCE;
    if (isLonger) waiting[waiting.length - 1] = { ...news, text: last.text + news.text };
    else waiting.push(news);
    if (!this.#isSending) this.#sending = this.#send();
  }

  async #send(): Promise<void> {
    const office = this.#office;
    const order = this.#order;
    const waiting = this.#waiting;
    this.#isSending = true;
    try {
      // Whatever is told meanwhile goes with the next piece.
      while (waiting.length > 0 && !this.#stopped.signal.aborted) {
        const news = JSON.stringify(
          await Promise.all(this.#nextPiece().map((one) => this.#shared(one))),
        );
        this.#number += 1;
        const number = this.#number;
        const isWanted = await office.reach(() =>
          office.link.call("tellWork", order.id, number, news),
        );
        if (!isWanted) this.stop();
      }
    } catch (error) {
      console.warn("[Core] an answer could not be sent to its service:", error);
      this.isRefused = true;
      this.stop();
    } finally {
      this.#isSending = false;
    }
  }

  #nextPiece(): readonly WorkNews[] {
    let characters = 0;
    const end = this.#waiting.findIndex((news) => {
      characters += lengthOf(news);
      return characters > MOST_CHARACTERS_AT_ONCE;
    });
    return this.#waiting.splice(0, end === -1 ? this.#waiting.length : Math.max(1, end));
  }

  /** Texts of files go along only from the agent's own folder, and no places of this computer. */
  async #shared(news: WorkNews): Promise<WorkNews> {
    if (news.kind !== "step" && news.kind !== "question") return news;
    const { id, title, kind, state } = news.step;
    const folder = this.#circle?.folder ?? "";
    const changes = [];
    let room = MOST_CHARACTERS_AT_ONCE;
    for (const change of news.step.changes) {
      const path = resolve(folder, change.path);
      const length = lengthOfChange(change);
      if (length > Math.min(LONGEST_CHANGE, room) || !(await isInside(folder, path))) continue;
      room -= length;
      changes.push({ ...change, path: relative(folder, path) });
    }
    const step = { id, title: this.#withoutPlaces(title), kind, state, changes };
    return { ...news, step };
  }

  #withoutPlaces(text: string): string {
    const folder = this.#circle?.folder;
    const inside = folder ? text.replaceAll(`${folder}/`, "") : text;
    return inside.replaceAll(homedir(), "~");
  }

  stop(): void {
    this.#stopped.abort();
  }
}

/** One that isn't the program's own. */
const newStep = (title: string): Step => ({
  ...emptyStep,
  id: randomUUID(),
  title,
  kind: "other",
  state: "running",
});

/** Texts and files may be long. All else is short. */
function lengthOf(news: WorkNews): number {
  if ("text" in news) return news.text.length;
  if (!("step" in news)) return 0;
  return news.step.changes.reduce((sum, change) => sum + lengthOfChange(change), 0);
}

const lengthOfChange = ({ before, after }: Step["changes"][number]) =>
  (before?.length ?? 0) + after.length;

const textsIn = (parts: readonly SentPart[]) =>
  parts.flatMap((part) => (part.kind === "text" ? [part.text] : []));

const noCommand: PromptPart = { kind: "text", text: "Somebody writes to you:\n\n" };

const over: WorkNews = { kind: "end", isStopped: true, files: [] };
