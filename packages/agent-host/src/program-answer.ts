// An answer that a program is giving: what it tells of it, and what it asks for on the way. It
// reads and writes files through us where it offers that; outside its folder each of those
// needs a yes.

import { randomUUID } from "node:crypto";
import { isAbsolute } from "node:path";
import {
  RequestError,
  type RequestPermissionRequest,
  type RequestPermissionResponse,
  type SessionUpdate,
  type ToolCallUpdate,
} from "@agentclientprotocol/sdk";
import { AllowedFiles, fileText } from "./allowed-files.ts";
import { isSameDeed } from "./deed.ts";
import { truePath } from "./folder.ts";
import type { ProgramLimits } from "./program-limits.ts";
import { offersIn, planFrom, stepFrom, wordsIn } from "./protocol-steps.ts";
import { type Listener, ProgramTrouble, type Step } from "./talk.ts";

const REFUSED = -32_603;
/** A program that tells its step anew each time gets a no. */
const MOST_CHANGES = 3;

export interface StopAnswer {
  readonly stopReason: string;
}

export class ProgramAnswer {
  readonly #steps = new Map<string, Step>();
  readonly #allowed: AllowedFiles;
  /** Some programs ask twice for one step: once for a folder, and once for all of it. */
  readonly #agreed = new Map<string, Step>();
  #openQuestions = 0;
  /** Counted by its timer, which rests while the computer sleeps. A clock may be set. */
  #silentMs = 0;
  #stoppingMs: number | null = null;
  /** The message that the program is writing, where it tells them apart. */
  #messageId: string | undefined;

  readonly #folder: string;
  readonly #listener: Listener;
  /** The program asks before it reads its own folder, too, and needs no person for that. */
  readonly #asksToRead: boolean;

  constructor(folder: string, listener: Listener, asksToRead = false) {
    this.#folder = folder;
    this.#listener = listener;
    this.#asksToRead = asksToRead;
    this.#allowed = new AllowedFiles(folder);
  }

  /** A program that doesn't heed this gets nothing more through us until it is ended. */
  stop(): void {
    this.#stoppingMs = 0;
  }

  get #isStopped(): boolean {
    return this.#stoppingMs !== null;
  }

  #refuseStopped(): void {
    if (this.#isStopped) throw new RequestError(REFUSED, "The answer was stopped");
  }

  /** A program that says nothing for too long, or that can't be stopped, is given up. */
  watch(
    { silenceMs, stopMs }: ProgramLimits,
    giveUp: () => void,
  ): {
    readonly givenUp: Promise<StopAnswer>;
    readonly end: () => void;
  } {
    let timer: NodeJS.Timeout | undefined;
    const pause = Math.min(1000, silenceMs, stopMs);
    const givenUp = new Promise<StopAnswer>((resolve, reject) => {
      const look = () => {
        this.#silentMs = this.#openQuestions > 0 ? 0 : this.#silentMs + pause;
        if (this.#stoppingMs !== null) this.#stoppingMs += pause;
        if (this.#stoppingMs !== null && this.#stoppingMs >= stopMs) {
          giveUp();
          resolve({ stopReason: "cancelled" });
        } else if (this.#silentMs >= silenceMs) {
          giveUp();
          reject(new ProgramTrouble("silent", "The program fell silent"));
        }
      };
      timer = setInterval(look, pause);
    });
    return { givenUp, end: () => clearInterval(timer) };
  }

  hear(update: SessionUpdate): void {
    this.#silentMs = 0;
    switch (update.sessionUpdate) {
      case "agent_message_chunk": {
        if (update.content.type !== "text") return;
        const isNext = this.#messageId && update.messageId && this.#messageId !== update.messageId;
        this.#messageId = update.messageId ?? this.#messageId;
        const { text } = update.content;
        this.#listener.hear({ kind: "text", text: isNext ? `\n\n${text}` : text });
        return;
      }
      case "agent_thought_chunk":
        if (update.content.type === "text")
          this.#listener.hear({ kind: "thought", text: update.content.text });
        return;
      case "tool_call":
      case "tool_call_update": {
        const known = this.#steps.get(update.toolCallId);
        // Some programs use a name again once its step has ended.
        const isNew = update.sessionUpdate === "tool_call" && known?.state !== "running";
        const step = stepFrom(update, isNew ? undefined : known, this.#folder);
        this.#steps.set(step.id, step);
        if (step.state !== "running") this.#agreed.delete(step.id);
        this.#listener.hear({ kind: "step", step });
        return;
      }
      case "plan":
        this.#listener.hear({ kind: "plan", entries: planFrom(update) });
        return;
      default:
    }
  }

  /** The answer is whole, but for these steps. Whoever listens can end them. */
  outlive(end: () => void): readonly string[] {
    const ids = [...this.#agreed.keys()];
    for (const id of ids) this.#listener.outlives(id, end);
    return ids;
  }

  /** Whether that ends a step which has outlived the answer. */
  endsOutlived(update: ToolCallUpdate): boolean {
    const { toolCallId: id } = update;
    const { state } = stepFrom(update, this.#steps.get(id), this.#folder);
    if (state === "running") return false;
    this.#listener.hear({ kind: "ended", id, state });
    return true;
  }

  failOutlived(id: string): void {
    this.#listener.hear({ kind: "ended", id, state: "failed" });
  }

  async permit(request: RequestPermissionRequest): Promise<RequestPermissionResponse> {
    if (this.#isStopped) return { outcome: { outcome: "cancelled" } };
    const { toolCall, options } = request;
    const optionFor = (...wanted: readonly string[]) =>
      wanted.map((kind) => options.find((option) => option.kind === kind)).find(Boolean);
    const known = this.#steps.get(toolCall.toolCallId);
    const before = known?.state === "running" ? known : undefined;
    const step = { ...stepFrom(toolCall, before, this.#folder), state: "running" } as const;
    this.#steps.set(step.id, step);
    const [yes, ...others] = options.filter(({ kind }) => kind === "allow_once");
    const isAllowed = await this.#askUntilSure(step, {
      ...wordsIn(toolCall),
      ...offersIn(options),
      // If there are several answers, the person has to know which one a yes gives.
      ...(yes && others.length > 0 && { answer: yes.name }),
    });
    if (this.#isStopped) return { outcome: { outcome: "cancelled" } };
    // What is allowed for longer is kept on our side, where it can be taken back: a program that
    // is told "always" asks no more.
    const chosen = isAllowed ? yes : optionFor("reject_once", "reject_always");
    return chosen
      ? { outcome: { outcome: "selected", optionId: chosen.optionId } }
      : { outcome: { outcome: "cancelled" } };
  }

  /** While the question is open, the program may tell its step anew: that is another question. */
  async #askUntilSure(asked: Step, words: Step["input"]): Promise<boolean> {
    let step = asked;
    const agreed = this.#agreed.get(step.id);
    if (agreed && isSameDeed(agreed, { ...step, words }, this.#folder)) return true;
    for (let count = 0; count < MOST_CHANGES; count += 1) {
      const whole = this.#asksToRead ? await this.#allowed.withGuides(step) : step;
      const isOwn = this.#asksToRead && (await this.#allowed.isOwnReading(whole));
      if (!isOwn && !(await this.#askPerson({ ...whole, words }))) return false;
      const now = this.#steps.get(step.id) ?? step;
      if (isSameDeed(now, step, this.#folder)) {
        this.#agreed.set(step.id, { ...step, words });
        return true;
      }
      step = now;
    }
    return false;
  }

  async #askPerson(step: Step): Promise<boolean> {
    this.#openQuestions += 1;
    try {
      const shown = await this.#allowed.filesIn(step);
      if (!(await this.#listener.ask(step))) return false;
      await this.#allowed.add(step, shown);
      return true;
    } finally {
      this.#openQuestions -= 1;
      this.#silentMs = 0;
    }
  }

  /** Opens the place that the path leads to. `after` is what a file shall hold. */
  async access<Result>(
    path: string,
    after: string | undefined,
    act: (place: string) => Promise<Result>,
  ): Promise<Result> {
    if (!isAbsolute(path)) throw new RequestError(REFUSED, `${path} is no whole path`);
    const place = await truePath(path);
    const isAllowed = await this.#allowed.has(place, after);
    this.#refuseStopped();
    if (isAllowed) return act(place).catch((error) => refuse(error, path));
    const before = after === undefined ? null : await fileText(place);
    const step: Step = {
      id: randomUUID(),
      title: place,
      kind: after === undefined ? "read" : "change",
      state: "running",
      paths: [place],
      changes: after === undefined ? [] : [{ path: place, before, after }],
      input: {},
    };
    if (!(await this.#askPerson(step)))
      throw new RequestError(REFUSED, `The person didn't allow ${path}`);
    let state: "done" | "failed" = "failed";
    try {
      // A link may have taken its place while the question was open.
      if ((await truePath(place)) !== place)
        throw new RequestError(REFUSED, `${path} leads elsewhere by now`);
      if (after !== undefined && (await fileText(place)) !== before)
        throw new RequestError(REFUSED, `${path} holds something else by now`);
      this.#refuseStopped();
      const result = await act(place).catch((error) => refuse(error, path));
      state = "done";
      return result;
    } finally {
      this.#listener.hear({ kind: "ended", id: step.id, state });
    }
  }
}

/** Programs look at a file before they make it, and tell a missing one by its code. */
function refuse(error: NodeJS.ErrnoException, path: string): never {
  if (error.code === "ENOENT") throw RequestError.resourceNotFound(path);
  throw new RequestError(REFUSED, error.message);
}
