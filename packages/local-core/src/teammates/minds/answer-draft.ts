// What a program or model has told of its answer so far, as a message would hold it.

import type { FileChange, PlanEntry, ProgramEvent, Step } from "@orvane/agent-host";
import type { SpokenPart } from "@orvane/model-servers";
import { cutText } from "@orvane/protocol/cut-text";
import type { MessageBlock, ScreenAction } from "@orvane/protocol/records/messages";
import { structuredPatch } from "diff";
import type { Reply } from "../answers/reply.ts";
import { withoutOwnName } from "../names.ts";
import type { Draft, SheetQuestion } from "./mind.ts";

/** So many steps are in sight while it works. */
const STEPS_SHOWN = 5;
/** So many steps are kept in the message that stays. */
const STEPS_KEPT = 50;
const LONGEST_STEP = 300;
/** A command may be a program of many lines. All steps are read again whenever the draft is kept. */
const LONGEST_TITLE = 2000;
/** Nobody reads a longer plan, and each change of it comes whole. */
const MOST_PLANNED = 100;
const DIFF_LENGTH = 200_000;
const DIFF_LINES = 400;
/** To find more changed lines than that takes long, whatever else the computer does. */
const DIFF_CHANGES = 1500;

/** A step that was broken off never says so itself. */
export type EndedStep = Omit<Step, "state"> & {
  readonly state: Step["state"] | "stopped";
  /** The title repeats what a tool was given. Programs write markdown in theirs. */
  readonly isPlain?: true;
};

/** From this length on, it is settled whether an answer begins with its author's name. */
const SETTLED_LENGTH = 1000;

export class AnswerDraft {
  #text = "";
  /** Its author's name is gone. To look for it in a text that has just grown copies all of it. */
  #isSettled = false;
  #thoughts = "";
  #plan: readonly PlanEntry[] = [];
  readonly #steps = new Map<string, EndedStep>();
  /** Steps that were asked about: their cards tell what came of them. */
  readonly #onCards = new Map<string, "running" | "ended">();
  #cards: readonly MessageBlock[] = [];
  /** The text was broken off by a step. */
  #isBroken = false;

  readonly #author: string;
  readonly #named: (title: string) => string;

  /** `named`: what people call a step, where its program has another name for it. */
  constructor(author: string, named: (title: string) => string = (title) => title) {
    this.#author = author;
    this.#named = named;
  }

  add(event: Exclude<ProgramEvent, { kind: "ended" }> | SpokenPart): void {
    switch (event.kind) {
      case "text":
        if (this.#isBroken && this.#text !== "") this.#text = `${this.#text.trimEnd()}\n\n`;
        this.#isBroken = false;
        this.#text += event.text;
        if (this.#isSettled || this.#text.length < SETTLED_LENGTH) return;
        this.#text = this.#words;
        this.#isSettled = true;
        return;
      case "thought":
        this.#thoughts += event.text;
        return;
      case "taken_back":
        this.#text = this.#text.slice(0, -event.text.length);
        this.#isSettled = false;
        this.#thoughts += event.text;
        return;
      case "step":
        this.tellStep(event.step);
        return;
      case "plan":
        this.#plan = event.entries
          .slice(0, MOST_PLANNED)
          .map(({ text, state }) => ({ text: beginningOf(text), state }));
        return;
    }
  }

  tellStep(step: EndedStep): void {
    const onCard = this.#onCards.get(step.id);
    // Some programs use a name again once its step has ended.
    if (onCard === "ended" && step.state === "running") this.#onCards.delete(step.id);
    if (onCard === "running" && step.state !== "running") this.#onCards.set(step.id, "ended");
    this.#isBroken = true;
    this.#steps.set(step.id, { ...step, title: cutText(step.title, LONGEST_TITLE) });
  }

  /** Cards say how it goes on with a step that outlives the answer. */
  showOnCards(stepId: string, cards: readonly MessageBlock[]): void {
    if (cards.length === 0) return;
    this.#steps.delete(stepId);
    this.#cards = [...this.#cards, ...cards];
  }

  /** Not everything that breaks the text off is told as a step. */
  endParagraph(): void {
    this.#isBroken = true;
  }

  get isEmpty(): boolean {
    return this.#text === "" && this.#thoughts === "" && this.#steps.size === 0;
  }

  /** What it had said by then stands above a card. */
  get hasAsked(): boolean {
    return this.#onCards.size > 0;
  }

  /** What came of it is in the message anyway. */
  leaveOut(stepId: string): void {
    this.#steps.delete(stepId);
  }

  /** What comes now belongs to a new message, and so does what still runs. */
  beginAnew(askedId?: string): void {
    this.#text = "";
    this.#isSettled = false;
    this.#thoughts = "";
    this.#plan = [];
    for (const [id, { state }] of this.#steps) if (state !== "running") this.#steps.delete(id);
    this.#isBroken = false;
    if (askedId !== undefined) this.#onCards.set(askedId, "running");
  }

  /** What stands above a question, and what is done once that is a message of its own. */
  upTo(askedId?: string): Pick<SheetQuestion, "said" | "beginAnew"> {
    return { said: this.reply(askedId), beginAnew: () => this.beginAnew(askedId) };
  }

  /** Not every program tells how each step went. */
  end(outcome: "done" | "failed" | "stopped"): void {
    for (const [id, step] of this.#steps)
      if (step.state === "running") this.#steps.set(id, { ...step, state: outcome });
  }

  /** The last one that says this of itself. */
  runningStep(name: string): string | undefined {
    const isSo = ({ state, title }: EndedStep) => state === "running" && title.includes(name);
    return [...this.#steps.values()].findLast(isSo)?.id;
  }

  current(): Draft {
    const steps = [...this.#steps.values()]
      .slice(-STEPS_SHOWN)
      .map(({ title }) => beginningOf(this.#named(title)));
    const planned = this.#plan.find(({ state }) => state === "running")?.text;
    const shown = planned ? [planned, ...steps] : steps;
    const isWriting = this.#text !== "" && !this.#isBroken;
    const isActing = [...this.#steps.values()].some(({ state }) => state === "running");
    return {
      reply: { text: this.#words },
      stage: isWriting ? "responding" : isActing ? "executing" : "working",
      ...(shown.length > 0 && {
        steps: shown.map((text): ScreenAction => ({ action: "step", text })),
      }),
    };
  }

  get #words(): string {
    return this.#isSettled ? this.#text : withoutOwnName(this.#text, this.#author);
  }

  /** What is left should the application end now, and with it all that still runs. */
  cutOff(): Reply {
    const steps = [...this.#steps.values()].map((step) =>
      step.state === "running" ? { ...step, state: "stopped" as const } : step,
    );
    return { text: this.#words, before: this.#before(steps) };
  }

  /** The reply leaves out what still runs, and what its own card tells of. */
  reply(askedId?: string): Reply {
    const steps = [...this.#steps.values()].filter(({ id }) => id !== askedId);
    const before = this.#before(steps.filter(({ state }) => state !== "running"));
    const changes = changedFiles(steps).flatMap(diffBlock);
    const blocks = [...planBlock(this.#plan), ...changes, ...this.#cards];
    return { text: this.#words.trim(), before, blocks };
  }

  #before(steps: readonly EndedStep[]): MessageBlock[] {
    const told = steps.filter(({ id }) => !this.#onCards.has(id));
    return [...thoughtBlock(this.#thoughts), ...this.#stepsBlock(told)];
  }

  #stepsBlock(steps: readonly EndedStep[]): MessageBlock[] {
    if (steps.length === 0) return [];
    const items = steps.slice(-STEPS_KEPT).map(({ title, state, isPlain }) => ({
      status: state,
      text: inOneLine(this.#named(title)),
      ...(isPlain && { plain: isPlain }),
    }));
    const before = steps.length - items.length;
    const gap = { status: "done", text: `⋯ ${before}`, plain: true } as const;
    return [{ type: "steps", items: before > 0 ? [gap, ...items] : items }];
  }
}

/** A command of several lines is told as one, and what is left out leaves a sign. */
export function inOneLine(title: string): string {
  const lines = title.split("\n").map((part) => part.trim());
  return beginningOf(lines.filter(Boolean).join(" ↵ "));
}

const beginningOf = (line: string) =>
  line.length > LONGEST_STEP ? `${cutText(line, LONGEST_STEP)}…` : line;

function thoughtBlock(thoughts: string): MessageBlock[] {
  const detail = thoughts.trim();
  if (detail === "") return [];
  const [first = ""] = detail.split("\n", 1);
  return [{ type: "reasoning", summary: first.replace(/[*_#`]/g, "").trim(), detail }];
}

function planBlock(plan: readonly PlanEntry[]): MessageBlock[] {
  if (plan.length === 0) return [];
  const items = plan.map(({ text, state }) => (state === "done" ? `✓ ${text}` : text));
  return [{ type: "list", ordered: true, items }];
}

/** If a file was changed several times, the first text and the last one count. */
function changedFiles(steps: readonly EndedStep[]): readonly FileChange[] {
  const files = new Map<string, FileChange>();
  for (const { state, changes } of steps) {
    if (state !== "done") continue;
    for (const change of changes) {
      const before = files.get(change.path)?.before ?? change.before;
      files.set(change.path, { ...change, before });
    }
  }
  // New files come as attachments.
  return [...files.values()].filter(({ before, after }) => before !== null && before !== after);
}

function diffBlock({ path, before, after }: FileChange): MessageBlock[] {
  if ((before?.length ?? 0) + after.length > DIFF_LENGTH) return [];
  // How lines end isn't seen: each would stand there twice.
  const [old = "", present = ""] = [before ?? "", after].map((text) =>
    text.replace(/\r\n?/g, "\n"),
  );
  const patch = structuredPatch("", "", old, present, "", "", {
    context: 3,
    maxEditLength: DIFF_CHANGES,
  });
  const all = patch?.hunks.flatMap(({ lines: some }, index) => (index > 0 ? [GAP, ...some] : some));
  const lines = all?.slice(0, DIFF_LINES) ?? [];
  if (lines.length === 0) return [];
  if (all && all.length > lines.length) lines.push(GAP);
  const name = path.split(/[\\/]/).at(-1) ?? path;
  return [
    {
      type: "diff",
      language: /\.(\w{1,12})$/.exec(name)?.[1] ?? "",
      caption: name,
      lines: lines.filter((line) => !line.startsWith("\\")).map(diffLine),
    },
  ];
}

/** Stands where lines of the file are left out. */
const GAP = " ⋯";

const kinds: Readonly<Record<string, string>> = { "+": "add", "-": "remove" };

const diffLine = (line: string) => ({
  kind: kinds[line[0] ?? ""] ?? "context",
  text: line.slice(1),
});
