// What is asked of a running program in the Agent Client Protocol, and how it fails: with a
// kind of trouble, and at once when the program ends.

import { Readable, Writable } from "node:stream";
import {
  type ClientConnection,
  type client,
  methods,
  ndJsonStream,
} from "@agentclientprotocol/sdk";
import { linedOutput, type RunningProgram } from "./lifeline.ts";
import { ProgramTrouble, programTrouble } from "./talk.ts";

const SIGNED_OUT = -32_000;

/**
 * Every request races against the end of the process, so a caller gets a ProgramTrouble instead of
 * waiting for an answer that can't come. Errors from the protocol, a closed stream and a dead
 * process are all sorted into kinds here, and callers choose what to do by that kind.
 */
export class ProgramConnection {
  readonly #connection: ClientConnection;
  readonly #running: RunningProgram;
  /** The program is gone, or was told to go. */
  readonly #onEnd: () => void;
  /**
   * Set by end() and never unset, so that a request which fails afterwards counts as a crash and
   * not as a refusal by the program.
   */
  #isOver = false;

  constructor(running: RunningProgram, answers: ReturnType<typeof client>, onEnd: () => void) {
    this.#running = running;
    this.#onEnd = onEnd;
    void running.ended.then(() => this.end());
    const output = Readable.toWeb(linedOutput(running)) as ReadableStream<Uint8Array>;
    this.#connection = answers.connect(ndJsonStream(Writable.toWeb(running.input), output));
  }

  async ask<Answer>(method: string, params: object): Promise<Answer> {
    // This rejects whenever the program ends, even long after the request was answered.
    // Promise.race keeps a handler on it, so such a late rejection isn't reported as unhandled.
    const crash = this.#running.ended.then(async () => {
      throw await this.#crash();
    });
    try {
      return await Promise.race([this.#connection.agent.request<Answer>(method, params), crash]);
    } catch (error) {
      if (error instanceof ProgramTrouble) throw error;
      // The stream can close before the end of the process is known. The bare error would say
      // little then, so what the program complained of is used instead.
      if (this.#isOver || this.#connection.signal.aborted) throw await this.#crash();
      const { code, message, data } = error as { code?: number; message: string; data?: unknown };
      if (code === SIGNED_OUT) throw new ProgramTrouble("signed_out", message);
      // The data goes into the text because programTrouble is given nothing else to tell the kind
      // by.
      const details = data === undefined ? "" : ` ${JSON.stringify(data)}`;
      throw programTrouble(message + details);
    }
  }

  /**
   * Passing the limit only rejects here: the request isn't withdrawn and the program runs on, so
   * the caller decides whether to end it.
   */
  async askWithin<Answer>(limitMs: number, method: string, params: object): Promise<Answer> {
    let timer: NodeJS.Timeout | undefined;
    const late = new Promise<never>((_, reject) => {
      timer = setTimeout(
        () => reject(new ProgramTrouble("silent", "The program doesn't answer")),
        limitMs,
      );
    });
    return Promise.race([this.ask<Answer>(method, params), late]).finally(() =>
      clearTimeout(timer),
    );
  }

  /** Asks for no answer: a program that hears this ends what it does by itself. */
  cancel(sessionId: string): void {
    const told = this.#connection.agent.notify(methods.agent.session.cancel, { sessionId });
    void told.catch(() => undefined);
  }

  /**
   * This can run several times, as after a call from outside, from #crash and when the process
   * ends, so onEnd has to bear being called again.
   */
  end(): void {
    this.#isOver = true;
    this.#running.end();
    this.#onEnd();
  }

  /**
   * It returns the trouble for the caller to throw. Of the kinds found in the complaint only
   * "signed_out" and "quota" are kept, and any other becomes "crashed".
   */
  async #crash(): Promise<ProgramTrouble> {
    this.end();
    const complaint = await this.#running.complaint();
    const { kind } = programTrouble(complaint);
    const isExplained = kind === "signed_out" || kind === "quota";
    return new ProgramTrouble(isExplained ? kind : "crashed", complaint || "The program ended");
  }
}
