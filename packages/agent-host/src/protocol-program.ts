// A running program that speaks the Agent Client Protocol, with its sessions.

import { readFile } from "node:fs/promises";
import { pathToFileURL } from "node:url";
import {
  type ContentBlock,
  client,
  type InitializeResponse,
  methods,
  PROTOCOL_VERSION,
  type SessionUpdate,
} from "@agentclientprotocol/sdk";
import manifest from "../package.json" with { type: "json" };
import { readText, writeWhole } from "./folder.ts";
import type { KnownProgram } from "./known-programs.ts";
import { type ProgramStart, startProgram } from "./lifeline.ts";
import { ProgramAnswer, type StopAnswer } from "./program-answer.ts";
import { ProgramConnection } from "./program-connection.ts";
import { type ProgramLimits, usualLimits } from "./program-limits.ts";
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
  type ToolServer,
} from "./talk.ts";

/**
 * That is 5,242,880 bytes, measured on the file itself. The base64 text that is sent is about a
 * third longer.
 */
const PICTURE_BYTES = 5 * 1024 * 1024;

type Ways = Pick<KnownProgram, "askingMode" | "keepsFiles" | "asksToRead" | "leavesCommands">;

export interface ProgramOptions extends Ways {
  readonly limits?: ProgramLimits;
  /** It is gone, or was told to go. */
  readonly onOver?: () => void;
}

/**
 * One process serves several sessions. Each prompt puts a ProgramAnswer under its session id while
 * it runs, and what the program tells or asks meanwhile is led there by that id. Ending the
 * program, also when a single answer is given up, ends all of its sessions.
 */
export class ProtocolProgram {
  /** By session. */
  readonly #answers = new Map<string, ProgramAnswer>();
  /** Answers that are whole, by the steps that still run. */
  readonly #outlived = new Map<string, ProgramAnswer>();
  readonly #connection: ProgramConnection;
  /**
   * Empty until the program has answered the first request. start() hands the instance out only
   * after that, so the other methods read it unchecked.
   */
  #about!: InitializeResponse;

  readonly #surroundings: Surroundings;
  readonly #options: ProgramOptions;

  private constructor(start: ProgramStart, options: ProgramOptions) {
    this.#surroundings = start.surroundings;
    this.#options = options;
    this.#connection = new ProgramConnection(startProgram(start), this.#ourSide(), () =>
      this.#isOver(),
    );
  }

  /**
   * The process already runs once the constructor returns. If the first exchange fails or exceeds
   * startMs, it is ended here, as the caller never gets an instance to end.
   */
  static async start(start: ProgramStart, options: ProgramOptions = {}): Promise<ProtocolProgram> {
    const program = new ProtocolProgram(start, options);
    try {
      // A program that keeps files to itself is told that we offer neither reading nor writing.
      const sharesFiles = !options.keepsFiles;
      program.#about = await program.#askSoon(methods.agent.initialize, {
        protocolVersion: PROTOCOL_VERSION,
        clientInfo: { name: "orvane", title: "Orvane", version: manifest.version },
        clientCapabilities: { fs: { readTextFile: sharesFiles, writeTextFile: sharesFiles } },
      });
      return program;
    } catch (error) {
      program.end();
      throw error;
    }
  }

  /** What the program may tell us and ask of us. */
  #ourSide() {
    return client({ name: "orvane" })
      .onNotification(methods.client.session.update, ({ params }) => {
        // Outlived steps come first: their updates belong to the earlier answer, even when the
        // same session is answering a new prompt by now.
        if (!this.#hearOutlived(params.update))
          // What a loaded session repeats is known already.
          this.#answers.get(params.sessionId)?.hear(params.update);
      })
      .onRequest(
        methods.client.session.requestPermission,
        async ({ params }) =>
          (await this.#answers.get(params.sessionId)?.permit(params)) ?? {
            outcome: { outcome: "cancelled" },
          },
      )
      .onRequest(methods.client.fs.readTextFile, async ({ params }) => {
        const { path, line, limit } = params;
        const text = await this.#answerIn(params).access(path, undefined, readText);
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
        const { path, content } = params;
        await this.#answerIn(params).access(path, content, (place) => writeWhole(place, content));
      });
  }

  /**
   * Files can be reached only while a prompt of that session runs. Outside of one this throws,
   * whereas a request for permission is answered with "cancelled".
   */
  #answerIn({ sessionId }: { readonly sessionId: string }): ProgramAnswer {
    const answer = this.#answers.get(sessionId);
    if (!answer) throw new Error("No question is being answered");
    return answer;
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

  #askSoon<Answer>(method: string, params: object): Promise<Answer> {
    return this.#connection.askWithin(this.#limits.startMs, method, params);
  }

  /** Looks at what the program offers, without a word to any model. */
  async look(folder: string): Promise<SessionAnswer> {
    const answer = await this.#newSession(folder, []);
    // The session served only to get its answer, so it is closed where the program can do that. A
    // failure to close is ignored, because the answer is here already.
    if (this.#about.agentCapabilities?.sessionCapabilities?.close)
      await this.#connection
        .ask(methods.agent.session.close, { sessionId: answer.sessionId })
        .catch(() => null);
    return answer;
  }

  /** Not every program speaks with such servers. */
  #reachable(servers: readonly ToolServer[]) {
    // Without support for HTTP the list is empty, so the session still opens, but without these
    // servers.
    return this.#about.agentCapabilities?.mcpCapabilities?.http ? servers.map(toolServer) : [];
  }

  async #newSession(folder: string, servers: readonly ToolServer[]): Promise<SessionAnswer> {
    const open = () =>
      this.#askSoon<SessionAnswer>(methods.agent.session.new, {
        cwd: folder,
        mcpServers: this.#reachable(servers),
      });
    try {
      return await open();
    } catch (error) {
      const methodId = this.#keyMethod();
      // Only a missing sign-in with a usable key is worth a second try. That try stands outside
      // the try block's reach, so if it fails too, its error goes to the caller and nothing loops.
      if (!(error instanceof ProgramTrouble) || error.kind !== "signed_out" || !methodId)
        throw error;
      await this.#connection.ask(methods.agent.authenticate, { methodId });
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
    // A way counts only if each variable it names has a value that isn't empty. With two names and
    // one of them unset it is passed over. The length check is needed because every() is true for
    // an empty list, which would pick ways that need no key.
    return ways.find(
      ({ vars = [] }) => vars.length > 0 && vars.every(({ name }) => this.#surroundings[name]),
    )?.id;
  }

  async open(wish: SessionWish): Promise<AgentSession> {
    // Null asks for a new session. Undefined from #goOn leads to a new one as well, and
    // isContinued then tells the caller that the earlier talk is lost.
    const continued = wish.sessionId === null ? undefined : await this.#goOn(wish, wish.sessionId);
    const answer = continued ?? (await this.#newSession(wish.folder, wish.toolServers));
    // The answer about a continued session needn't repeat its id, so the one that was asked for is
    // kept.
    const id = continued ? wish.sessionId : answer.sessionId;
    if (!id) throw new ProgramTrouble("other", "The program opened no session");
    // The default model becomes null, which #choose takes as "leave what the program has set".
    await this.#choose(id, modelChoice(answer), wish.model === DEFAULT_MODEL ? null : wish.model);
    await this.#choose(id, choiceOf(answer, "thought_level"), wish.thinkingLevel);
    // This is awaited before the session is handed out, so no prompt can go out before the asking
    // mode is set. If it fails, open() fails.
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
    // Resuming is preferred where both are offered. With neither, the caller gets undefined and
    // opens a new session.
    const method = sessionCapabilities?.resume ? resume : loadSession ? load : undefined;
    if (!method) return undefined;
    const request = { sessionId, cwd: folder, mcpServers: this.#reachable(toolServers) };
    try {
      return await this.#askSoon<SessionAnswer>(method, request);
    } catch (error) {
      // Only the kind "other" is taken to mean that the session is unknown. Being signed out,
      // silent or crashed would hit a new session just the same, so those are thrown on.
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
    // The wish is checked against the offered values first, so an unknown one fails with the kind
    // "model" before anything is sent.
    if (!choice.values.some(({ id }) => id === wanted))
      throw new ProgramTrouble("model", `The program doesn't offer ${wanted}`);
    // A null optionId comes from modelChoice, for programs that list models in their own field.
    // There is no option to set then, so the model goes through a separate method.
    if (choice.optionId === null)
      await this.#connection.ask("session/set_model", { sessionId, modelId: wanted });
    else
      await this.#connection.ask(methods.agent.session.setConfigOption, {
        sessionId,
        configId: choice.optionId,
        value: wanted,
      });
  }

  async #askBeforeActing(sessionId: string, answer: SessionAnswer): Promise<void> {
    const { modes } = answer;
    const choice = choiceOf(answer, "mode");
    const modeId = this.#options.askingMode;
    // Nothing is sent if no asking mode is named, if the program has no modes at all, or if the
    // mode is already on. A program that has modes but lacks this one gets as far as the error
    // below.
    if (!modeId || (!modes && !choice) || modes?.currentModeId === modeId) return;
    if (modes?.availableModes?.some(({ id }) => id === modeId))
      await this.#connection.ask(methods.agent.session.setMode, { sessionId, modeId });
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
    // Files are read before anything is registered, so a failure here leaves no answer or timer
    // behind. Promise.all keeps the parts in their order.
    const prompt = (await Promise.all(parts.map((part) => this.#contentOf(part)))).flat();
    const answer = new ProgramAnswer(folder, listener, this.#options.asksToRead);
    // This has to stand before the request is sent, since updates and questions arrive while it is
    // open. The key is the session alone, so a session takes one prompt at a time.
    this.#answers.set(sessionId, answer);
    const watch = answer.watch(this.#limits, () => this.end());
    try {
      const { agent } = methods;
      const told = this.#connection.ask<StopAnswer>(agent.session.prompt, { sessionId, prompt });
      // Whichever settles first decides. givenUp yields "cancelled" when a stop isn't heeded in
      // time, and rejects when the program is silent for too long.
      const { stopReason } = await Promise.race([told, watch.givenUp]);
      if (stopReason === "refusal") throw new ProgramTrouble("refused", "The model refused");
      if (stopReason === "cancelled") return "stopped";
      // Reached only by an answer that is whole. Its agreed steps that still run are kept by step
      // id, and ending any one of them ends the whole program.
      if (this.#options.leavesCommands)
        for (const id of answer.outlive(() => this.end())) this.#outlived.set(id, answer);
      return "done";
    } finally {
      // Without this the timer would go on counting silence after the answer and end a healthy
      // program.
      watch.end();
      this.#answers.delete(sessionId);
    }
  }

  /** Whether it was told of a step of an earlier answer. */
  #hearOutlived(update: SessionUpdate): boolean {
    if (update.sessionUpdate !== "tool_call_update") return false;
    const answer = this.#outlived.get(update.toolCallId);
    if (answer?.endsOutlived(update)) this.#outlived.delete(update.toolCallId);
    // True also while the step still runs, so that its updates never reach a newer answer. The
    // entry goes only when the step has ended.
    return answer !== undefined;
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
    // Only these four formats are sent as pictures. Others, such as image/svg+xml, go as a link,
    // as does a picture that is too large.
    if (!showsPictures || !/^image\/(?:png|jpeg|gif|webp)$/.test(mimeType)) return [link];
    const bytes = await readFile(path);
    if (bytes.length > PICTURE_BYTES) return [link];
    return [link, { type: "image", mimeType, data: bytes.toString("base64") }];
  }

  #stop(sessionId: string): void {
    const answer = this.#answers.get(sessionId);
    if (!answer) return;
    this.#connection.cancel(sessionId);
    // From here on the answer refuses files and permissions, and its watch counts towards stopMs.
    // With the usual limits, a program that hasn't stopped after 5 seconds is ended.
    answer.stop();
  }

  end(): void {
    this.#connection.end();
  }

  #isOver(): void {
    this.#options.onOver?.();
    // A program that is gone can't report these steps any more, so each is told as failed.
    // Clearing the map keeps a repeated call from telling them twice.
    for (const [id, answer] of this.#outlived) answer.failOutlived(id);
    this.#outlived.clear();
  }
}

function toolServer({ name, url, headers }: ToolServer) {
  return { type: "http", name, url, headers };
}
