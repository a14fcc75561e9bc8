// A running program that speaks the Agent Client Protocol, with its sessions. It reads
// and writes files through us where it offers that; outside its folder each of those
// needs a yes.

import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { Readable, Writable } from "node:stream";
import { pathToFileURL } from "node:url";
import {
  type ClientConnection,
  type ContentBlock,
  client,
  type InitializeResponse,
  methods,
  ndJsonStream,
  PROTOCOL_VERSION,
  RequestError,
  type RequestPermissionRequest,
  type RequestPermissionResponse,
  type SessionUpdate,
} from "@agentclientprotocol/sdk";
import { AllowedFiles, textOf } from "./allowed-files.ts";
import { isSameDeed } from "./deed.ts";
import { readText, truePath, writeWhole } from "./folder.ts";
import { linedOutput, type ProgramStart, type RunningProgram, startProgram } from "./lifeline.ts";
import { type ProgramLimits, usualLimits } from "./program-limits.ts";
import { offersIn, planFrom, stepFrom, wordsIn } from "./protocol-steps.ts";
import {
  choiceOf,
  modelChoice,
  type SessionAnswer,
  type SessionChoice,
} from "./session-settings.ts";
import type { Surroundings } from "./surroundings.ts";
import {
  type AgentSession,
  DEFAULT_MODEL,
  type Listener,
  ProgramTrouble,
  type PromptPart,
  type SessionWish,
  type Step,
  type ToolServer,
  troubleFrom,
} from "./talk.ts";

const SIGNED_OUT = -32_000;
const REFUSED = -32_603;
/** A program that tells its step anew each time gets a no. */
const MOST_CHANGES = 3;
const PICTURE_BYTES = 5 * 1024 * 1024;

export interface ProgramOptions {
  readonly limits?: ProgramLimits;
  /** The session mode in which it asks before it acts. */
  readonly askingMode?: string | undefined;
  /** It reads and writes files by itself, and asks first. */
  readonly keepsFiles?: boolean | undefined;
  /** It asks before it reads its own folder, too, and needs no person for that. */
  readonly asksToRead?: boolean | undefined;
  /** Its commands may go on after an answer. */
  readonly leavesCommands?: boolean | undefined;
  /** It is gone, or was told to go. */
  readonly onOver?: () => void;
}

interface Turn {
  readonly folder: string;
  readonly listener: Listener;
  readonly steps: Map<string, Step>;
  readonly allowed: AllowedFiles;
  /** Some programs ask twice for one step: once for a folder, and once for all of it. */
  readonly agreed: Map<string, Step>;
  openQuestions: number;
  lastSign: number;
  stoppedAt: number | null;
  /** The message that the program is writing, where it tells them apart. */
  messageId?: string;
}

interface StopAnswer {
  readonly stopReason: string;
}

export class ProtocolProgram {
  readonly #turns = new Map<string, Turn>();
  /** Answers that are whole, by the steps that still run. */
  readonly #outlived = new Map<string, Turn>();
  #connection!: ClientConnection;
  #about!: InitializeResponse;
  #isOver = false;

  readonly #running: RunningProgram;
  readonly #surroundings: Surroundings;
  readonly #options: ProgramOptions;

  private constructor(
    running: RunningProgram,
    surroundings: Surroundings,
    options: ProgramOptions,
  ) {
    this.#running = running;
    this.#surroundings = surroundings;
    this.#options = options;
    void running.ended.then(() => this.end());
  }

  static async start(start: ProgramStart, options: ProgramOptions = {}): Promise<ProtocolProgram> {
    const program = new ProtocolProgram(startProgram(start), start.surroundings, options);
    try {
      await program.#connect();
      return program;
    } catch (error) {
      program.end();
      throw error;
    }
  }

  /** The version as the program names it itself. */
  get version(): string {
    return this.#about.agentInfo?.version ?? "";
  }

  /** Something that it began for an answer still runs. */
  get isBusy(): boolean {
    return this.#outlived.size > 0;
  }

  get #limits(): ProgramLimits {
    return this.#options.limits ?? usualLimits;
  }

  async #connect(): Promise<void> {
    const stream = ndJsonStream(
      Writable.toWeb(this.#running.input),
      Readable.toWeb(linedOutput(this.#running)) as ReadableStream<Uint8Array>,
    );
    this.#connection = client({ name: "orvane" })
      .onNotification(methods.client.session.update, ({ params }) =>
        this.#hear(params.sessionId, params.update),
      )
      .onRequest(methods.client.session.requestPermission, ({ params }) => this.#permit(params))
      .onRequest(methods.client.fs.readTextFile, async ({ params }) => {
        const { sessionId, path, line, limit } = params;
        const text = await this.#withAccess(sessionId, path, undefined, readText);
        if (!line && !limit) return { content: text };
        const from = Math.max(0, (line ?? 1) - 1);
        return {
          content: text
            .split("\n")
            .slice(from, limit ? from + limit : undefined)
            .join("\n"),
        };
      })
      .onRequest(methods.client.fs.writeTextFile, async ({ params }) => {
        const { sessionId, path, content } = params;
        await this.#withAccess(sessionId, path, content, (place) => writeWhole(place, content));
      })
      .connect(stream);
    const sharesFiles = !this.#options.keepsFiles;
    const about = this.#ask<InitializeResponse>(methods.agent.initialize, {
      protocolVersion: PROTOCOL_VERSION,
      clientInfo: { name: "orvane", title: "Orvane", version: "1" },
      clientCapabilities: { fs: { readTextFile: sharesFiles, writeTextFile: sharesFiles } },
    });
    this.#about = await this.#within(about, this.#limits.startMs);
  }

  /** Whatever goes wrong arrives as a trouble with a kind; an end of the program does so at once. */
  async #ask<Answer>(method: string, params: object): Promise<Answer> {
    const crash = this.#running.ended.then(async () => {
      throw await this.#crash();
    });
    try {
      return await Promise.race([this.#connection.agent.request<Answer>(method, params), crash]);
    } catch (error) {
      if (error instanceof ProgramTrouble) throw error;
      if (this.#isOver || this.#connection.signal.aborted) throw await this.#crash();
      const { code, message, data } = error as { code?: number; message: string; data?: unknown };
      if (code === SIGNED_OUT) throw new ProgramTrouble("signed_out", message);
      const details = data === undefined ? "" : ` ${JSON.stringify(data)}`;
      throw troubleFrom(message + details);
    }
  }

  async #crash(): Promise<ProgramTrouble> {
    this.end();
    const complaint = await this.#running.complaint();
    const { kind } = troubleFrom(complaint);
    const isExplained = kind === "signed_out" || kind === "quota";
    return new ProgramTrouble(isExplained ? kind : "crashed", complaint || "The program ended");
  }

  async #within<T>(answer: Promise<T>, limitMs: number): Promise<T> {
    let timer: NodeJS.Timeout | undefined;
    const late = new Promise<never>((_, reject) => {
      timer = setTimeout(
        () => reject(new ProgramTrouble("silent", "The program doesn't answer")),
        limitMs,
      );
    });
    return Promise.race([answer, late]).finally(() => clearTimeout(timer));
  }

  /** Looks at what the program offers, without a word to any model. */
  async look(folder: string): Promise<SessionAnswer> {
    const answer = await this.#newSession(folder, []);
    if (this.#about.agentCapabilities?.sessionCapabilities?.close)
      await this.#ask(methods.agent.session.close, { sessionId: answer.sessionId }).catch(
        () => null,
      );
    return answer;
  }

  /** Not every program speaks with such servers. */
  #reachable(servers: readonly ToolServer[]) {
    return this.#about.agentCapabilities?.mcpCapabilities?.http ? servers.map(toolServer) : [];
  }

  async #newSession(folder: string, servers: readonly ToolServer[]): Promise<SessionAnswer> {
    const open = () =>
      this.#within(
        this.#ask<SessionAnswer>(methods.agent.session.new, {
          cwd: folder,
          mcpServers: this.#reachable(servers),
        }),
        this.#limits.startMs,
      );
    try {
      return await open();
    } catch (error) {
      const methodId = this.#keyMethod();
      if (!(error instanceof ProgramTrouble) || error.kind !== "signed_out" || !methodId)
        throw error;
      await this.#ask(methods.agent.authenticate, { methodId });
      return open();
    }
  }

  /** A way to sign in with a key that stands in the person's environment already. */
  #keyMethod(): string | undefined {
    interface WithKeys {
      readonly id: string;
      readonly vars?: readonly { readonly name: string }[];
    }
    const ways = (this.#about.authMethods ?? []) as readonly WithKeys[];
    return ways.find(
      ({ vars = [] }) => vars.length > 0 && vars.every(({ name }) => this.#surroundings[name]),
    )?.id;
  }

  async open(wish: SessionWish): Promise<AgentSession> {
    const continued = wish.sessionId === null ? undefined : await this.#goOn(wish, wish.sessionId);
    const answer = continued ?? (await this.#newSession(wish.folder, wish.toolServers));
    const id = continued ? wish.sessionId : answer.sessionId;
    if (!id) throw new ProgramTrouble("other", "The program opened no session");
    await this.#choose(id, modelChoice(answer), wish.model === DEFAULT_MODEL ? null : wish.model);
    await this.#choose(id, choiceOf(answer, "thought_level"), wish.thinkingLevel);
    await this.#askBeforeActing(id, answer);
    return {
      id,
      isContinued: continued !== undefined,
      prompt: (parts, listener) => this.#prompt(id, wish.folder, parts, listener),
      stop: () => this.#stop(id),
    };
  }

  /** Undefined when the program has forgotten the session. */
  async #goOn(
    { folder, toolServers }: SessionWish,
    sessionId: string,
  ): Promise<SessionAnswer | undefined> {
    const { loadSession, sessionCapabilities } = this.#about.agentCapabilities ?? {};
    const { resume, load } = methods.agent.session;
    const method = sessionCapabilities?.resume ? resume : loadSession ? load : undefined;
    if (!method) return undefined;
    const request = { sessionId, cwd: folder, mcpServers: this.#reachable(toolServers) };
    try {
      return await this.#within(this.#ask<SessionAnswer>(method, request), this.#limits.startMs);
    } catch (error) {
      if (error instanceof ProgramTrouble && error.kind === "other") return undefined;
      throw error;
    }
  }

  async #choose(
    sessionId: string,
    choice: SessionChoice | undefined,
    wanted: string | null,
  ): Promise<void> {
    if (!choice || wanted === null || choice.current === wanted) return;
    if (!choice.values.some(({ id }) => id === wanted))
      throw new ProgramTrouble("model", `The program doesn't offer ${wanted}`);
    if (choice.optionId === null)
      await this.#ask("session/set_model", { sessionId, modelId: wanted });
    else
      await this.#ask(methods.agent.session.setConfigOption, {
        sessionId,
        configId: choice.optionId,
        value: wanted,
      });
  }

  async #askBeforeActing(sessionId: string, answer: SessionAnswer): Promise<void> {
    const { modes } = answer;
    const choice = choiceOf(answer, "mode");
    const modeId = this.#options.askingMode;
    if (!modeId || (!modes && !choice) || modes?.currentModeId === modeId) return;
    if (modes?.availableModes?.some(({ id }) => id === modeId))
      await this.#ask(methods.agent.session.setMode, { sessionId, modeId });
    else if (choice?.values.some(({ id }) => id === modeId))
      await this.#choose(sessionId, choice, modeId);
    else throw new ProgramTrouble("other", "The program has no mode in which it asks first");
  }

  async #prompt(
    sessionId: string,
    folder: string,
    parts: readonly PromptPart[],
    listener: Listener,
  ): Promise<"done" | "stopped"> {
    const prompt = (await Promise.all(parts.map((part) => this.#contentOf(part)))).flat();
    const turn: Turn = {
      folder,
      listener,
      steps: new Map(),
      allowed: new AllowedFiles(folder),
      agreed: new Map(),
      openQuestions: 0,
      lastSign: Date.now(),
      stoppedAt: null,
    };
    this.#turns.set(sessionId, turn);
    const watch = this.#watch(turn);
    try {
      const answer = this.#ask<StopAnswer>(methods.agent.session.prompt, { sessionId, prompt });
      const { stopReason } = await Promise.race([answer, watch.givenUp]);
      if (stopReason === "refusal") throw new ProgramTrouble("refused", "The model refused");
      if (stopReason === "cancelled") return "stopped";
      if (this.#options.leavesCommands) this.#outlive(turn);
      return "done";
    } finally {
      watch.end();
      this.#turns.delete(sessionId);
    }
  }

  #outlive(turn: Turn): void {
    for (const id of turn.agreed.keys()) {
      this.#outlived.set(id, turn);
      turn.listener.outlives(id, () => this.end());
    }
  }

  /** Whether it was told of a step of an earlier answer. */
  #hearOutlived(update: SessionUpdate): boolean {
    if (update.sessionUpdate !== "tool_call_update") return false;
    const { toolCallId: id } = update;
    const turn = this.#outlived.get(id);
    if (!turn) return false;
    const { state } = stepFrom(update, turn.steps.get(id), turn.folder);
    if (state !== "running") {
      this.#outlived.delete(id);
      turn.listener.hear({ kind: "ended", id, state });
    }
    return true;
  }

  /** A program that says nothing for too long, or that can't be stopped, is ended. */
  #watch(turn: Turn): { readonly givenUp: Promise<StopAnswer>; readonly end: () => void } {
    const { silenceMs, stopMs } = this.#limits;
    let timer: NodeJS.Timeout | undefined;
    const givenUp = new Promise<StopAnswer>((resolve, reject) => {
      const look = () => {
        const now = Date.now();
        if (turn.openQuestions > 0) turn.lastSign = now;
        if (turn.stoppedAt !== null && now - turn.stoppedAt >= stopMs) {
          this.end();
          resolve({ stopReason: "cancelled" });
        } else if (now - turn.lastSign >= silenceMs) {
          this.end();
          reject(new ProgramTrouble("silent", "The program fell silent"));
        }
      };
      timer = setInterval(look, Math.min(1000, silenceMs, stopMs));
    });
    return { givenUp, end: () => clearInterval(timer) };
  }

  async #contentOf(part: PromptPart): Promise<ContentBlock[]> {
    if (part.kind === "text") return [{ type: "text", text: part.text }];
    const { path, name, mimeType } = part;
    const link: ContentBlock = {
      type: "resource_link",
      uri: pathToFileURL(path).href,
      name,
      mimeType,
    };
    const showsPictures = this.#about.agentCapabilities?.promptCapabilities?.image;
    if (!showsPictures || !/^image\/(?:png|jpeg|gif|webp)$/.test(mimeType)) return [link];
    const bytes = await readFile(path);
    if (bytes.length > PICTURE_BYTES) return [link];
    return [link, { type: "image", mimeType, data: bytes.toString("base64") }];
  }

  #stop(sessionId: string): void {
    const turn = this.#turns.get(sessionId);
    if (!turn) return;
    void this.#connection.agent
      .notify(methods.agent.session.cancel, { sessionId })
      .catch(() => undefined);
    turn.stoppedAt = Date.now();
  }

  #hear(sessionId: string, update: SessionUpdate): void {
    if (this.#hearOutlived(update)) return;
    const turn = this.#turns.get(sessionId);
    // What a loaded session repeats is known already.
    if (!turn) return;
    turn.lastSign = Date.now();
    const { listener, steps } = turn;
    switch (update.sessionUpdate) {
      case "agent_message_chunk": {
        if (update.content.type !== "text") return;
        const isNext = turn.messageId && update.messageId && turn.messageId !== update.messageId;
        turn.messageId = update.messageId ?? turn.messageId;
        const { text } = update.content;
        listener.hear({ kind: "text", text: isNext ? `\n\n${text}` : text });
        return;
      }
      case "agent_thought_chunk":
        if (update.content.type === "text")
          listener.hear({ kind: "thought", text: update.content.text });
        return;
      case "tool_call":
      case "tool_call_update": {
        const known = steps.get(update.toolCallId);
        // Some programs use a name again once its step has ended.
        const isNew = update.sessionUpdate === "tool_call" && known?.state !== "running";
        const step = stepFrom(update, isNew ? undefined : known, turn.folder);
        steps.set(step.id, step);
        if (step.state !== "running") turn.agreed.delete(step.id);
        listener.hear({ kind: "step", step });
        return;
      }
      case "plan":
        listener.hear({ kind: "plan", entries: planFrom(update) });
        return;
      default:
    }
  }

  async #permit(request: RequestPermissionRequest): Promise<RequestPermissionResponse> {
    const { sessionId, toolCall, options } = request;
    const turn = this.#turns.get(sessionId);
    const optionFor = (...wanted: readonly string[]) =>
      wanted.map((kind) => options.find((option) => option.kind === kind)).find(Boolean);
    if (!turn) return { outcome: { outcome: "cancelled" } };
    const known = turn.steps.get(toolCall.toolCallId);
    const before = known?.state === "running" ? known : undefined;
    const step = { ...stepFrom(toolCall, before, turn.folder), state: "running" } as const;
    turn.steps.set(step.id, step);
    const [yes, ...others] = options.filter(({ kind }) => kind === "allow_once");
    const isAllowed = await this.#askUntilSure(turn, step, {
      ...wordsIn(toolCall),
      ...offersIn(options),
      // If there are several answers, the person has to know which one a yes gives.
      ...(yes && others.length > 0 && { answer: yes.name }),
    });
    if (turn.stoppedAt !== null) return { outcome: { outcome: "cancelled" } };
    // What is allowed for longer is kept on our side, where it can be taken back: a program that
    // is told "always" asks no more.
    const chosen = isAllowed ? yes : optionFor("reject_once", "reject_always");
    return chosen
      ? { outcome: { outcome: "selected", optionId: chosen.optionId } }
      : { outcome: { outcome: "cancelled" } };
  }

  /** While the question is open, the program may tell its step anew: that is another question. */
  async #askUntilSure(turn: Turn, asked: Step, words: Step["input"]): Promise<boolean> {
    let step = asked;
    const agreed = turn.agreed.get(step.id);
    if (agreed && isSameDeed(agreed, { ...step, words }, turn.folder)) return true;
    for (let count = 0; count < MOST_CHANGES; count += 1) {
      const whole = this.#options.asksToRead ? await turn.allowed.withGuides(step) : step;
      const isOwn = this.#options.asksToRead && (await turn.allowed.isOwnReading(whole));
      if (!isOwn && !(await this.#askPerson(turn, { ...whole, words }))) return false;
      const now = turn.steps.get(step.id) ?? step;
      if (isSameDeed(now, step, turn.folder)) {
        turn.agreed.set(step.id, { ...step, words });
        return true;
      }
      step = now;
    }
    return false;
  }

  async #askPerson(turn: Turn, step: Step): Promise<boolean> {
    turn.openQuestions += 1;
    try {
      const shown = await turn.allowed.filesIn(step);
      if (!(await turn.listener.ask(step))) return false;
      await turn.allowed.add(step, shown);
      return true;
    } finally {
      turn.openQuestions -= 1;
      turn.lastSign = Date.now();
    }
  }

  /** Opens the place that the path leads to. `after` is what a file shall hold. */
  async #withAccess<Result>(
    sessionId: string,
    path: string,
    after: string | undefined,
    act: (place: string) => Promise<Result>,
  ): Promise<Result> {
    const turn = this.#turns.get(sessionId);
    if (!turn) throw new Error("No question is being answered");
    if (!isAbsolute(path)) throw new RequestError(REFUSED, `${path} is no whole path`);
    const place = await truePath(path);
    if (await turn.allowed.has(place, after))
      return act(place).catch((error) => refuse(error, path));
    const before = after === undefined ? null : await textOf(place);
    const step: Step = {
      id: randomUUID(),
      title: place,
      kind: after === undefined ? "read" : "change",
      state: "running",
      paths: [place],
      changes: after === undefined ? [] : [{ path: place, before, after }],
      input: {},
    };
    if (!(await this.#askPerson(turn, step)))
      throw new RequestError(REFUSED, `The person didn't allow ${path}`);
    let state: "done" | "failed" = "failed";
    try {
      // A link may have taken its place while the question was open.
      if ((await truePath(place)) !== place)
        throw new RequestError(REFUSED, `${path} leads elsewhere by now`);
      if (after !== undefined && (await textOf(place)) !== before)
        throw new RequestError(REFUSED, `${path} holds something else by now`);
      const result = await act(place).catch((error) => refuse(error, path));
      state = "done";
      return result;
    } finally {
      turn.listener.hear({ kind: "ended", id: step.id, state });
    }
  }

  end(): void {
    this.#isOver = true;
    this.#options.onOver?.();
    this.#running.end();
    for (const [id, { listener }] of this.#outlived)
      listener.hear({ kind: "ended", id, state: "failed" });
    this.#outlived.clear();
  }
}

/** Programs look at a file before they make it, and tell a missing one by its code. */
function refuse(error: NodeJS.ErrnoException, path: string): never {
  if (error.code === "ENOENT") throw RequestError.resourceNotFound(path);
  throw new RequestError(REFUSED, error.message);
}

function toolServer({ name, url, headers }: ToolServer) {
  return { type: "http", name, url, headers };
}
