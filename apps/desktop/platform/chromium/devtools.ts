// The debugging protocol over the pipe that Chromium inherits: JSON texts, each
// ended by a NUL. A session is the protocol as one page or frame speaks it.

import type { Readable, Writable } from "node:stream";
import { Signal } from "@orvane/protocol/signal";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";
import type { Off } from "../host.ts";

// biome-ignore lint/suspicious/noExplicitAny: the protocol's records are named where they are read
export type ProtocolRecord = any;
type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Listener<Method extends keyof Events> = (params: Events[Method][0]) => void;

/** The browser closes the pipe on a longer one. */
const MESSAGE_LIMIT = 100 * 1024 * 1024 - 1;

interface Waiting {
  readonly method: string;
  readonly sessionId: string | undefined;
  readonly resolve: (result: ProtocolRecord) => void;
  readonly reject: (error: Error) => void;
}

export class DevToolsConnection {
  #lastId = 0;
  readonly #waiting = new Map<number, Waiting>();
  readonly #sessions = new Map<string, DevToolsSession>();
  #rest: Buffer[] = [];
  /** The browser as a whole. */
  readonly browser = new DevToolsSession(this, undefined);

  readonly #input: Writable;

  constructor(input: Writable, output: Readable) {
    this.#input = input;
    output.on("data", (chunk: Buffer) => this.#read(chunk));
    output.on("close", () => this.#end());
    // A write that meets a closing browser fails with the calls that wait on it.
    input.on("error", () => this.#end());
  }

  session(id: string): DevToolsSession {
    const known = this.#sessions.get(id);
    if (known) return known;
    const made = new DevToolsSession(this, id);
    this.#sessions.set(id, made);
    return made;
  }

  call(
    method: string,
    params: object | undefined,
    sessionId: string | undefined,
  ): Promise<ProtocolRecord> {
    if (!this.#input.writable) return Promise.reject(new Error(`${method}: the browser has ended`));
    this.#lastId += 1;
    const id = this.#lastId;
    const text = JSON.stringify({ id, method, params, sessionId });
    if (Buffer.byteLength(text) > MESSAGE_LIMIT)
      return Promise.reject(new Error(`${method}: ${text.length} characters are too many`));
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, { method, sessionId, resolve, reject });
      this.#input.write(`${text}\0`);
    });
  }

  #read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.#rest.push(chunk.subarray(start, end));
      const text = Buffer.concat(this.#rest).toString("utf8");
      this.#rest = [];
      start = end + 1;
      this.#receive(JSON.parse(text));
    }
    if (start < chunk.length) this.#rest.push(chunk.subarray(start));
  }

  #receive(message: ProtocolRecord): void {
    if (message.id === undefined) {
      const session = message.sessionId ? this.#sessions.get(message.sessionId) : this.browser;
      session?.emit(message.method, message.params);
      if (message.method === "Target.detachedFromTarget") this.#forget(message.params.sessionId);
      return;
    }
    const waiting = this.#waiting.get(message.id);
    this.#waiting.delete(message.id);
    if (message.error) waiting?.reject(new Error(`${waiting.method}: ${message.error.message}`));
    else waiting?.resolve(message.result);
  }

  /** A page, frame or worker is gone. Whoever listens or waits there would be held for ever. */
  #forget(session: string): void {
    this.#sessions.delete(session);
    for (const [id, { method, sessionId, reject }] of this.#waiting) {
      if (sessionId !== session) continue;
      this.#waiting.delete(id);
      reject(new Error(`${method}: the page has ended`));
    }
  }

  #end(): void {
    for (const { method, reject } of this.#waiting.values()) {
      reject(new Error(`${method}: the browser has ended`));
    }
    this.#waiting.clear();
  }
}

export class DevToolsSession {
  readonly #listeners = new Map<string, Signal<[ProtocolRecord]>>();

  readonly #connection: DevToolsConnection;
  readonly id: string | undefined;

  constructor(connection: DevToolsConnection, id: string | undefined) {
    this.#connection = connection;
    this.id = id;
  }

  call<Method extends keyof Commands>(
    method: Method,
    ...[params]: Commands[Method]["paramsType"]
  ): Promise<Commands[Method]["returnType"]> {
    return this.#connection.call(method, params, this.id);
  }

  /** Tests press keys and take pictures by this, as a person would. */
  callByName(method: string, params?: object): Promise<unknown> {
    return this.#connection.call(method, params, this.id);
  }

  /** What a script answers, once it has. */
  async evaluate(
    expression: string,
    how?: { readonly contextId: number; readonly userGesture: boolean },
  ): Promise<unknown> {
    const question = { expression, awaitPromise: true, returnByValue: true, ...how };
    const { result, exceptionDetails: thrown } = await this.call("Runtime.evaluate", question);
    if (thrown) throw new Error(thrown.exception?.description ?? thrown.text);
    return result.value;
  }

  /** Some steps can only fail because the page is gone already. They are taken like this. */
  tell<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]["paramsType"]
  ): void {
    this.call(method, ...params).catch(() => undefined);
  }

  on<Method extends keyof Events>(method: Method, listener: Listener<Method>): Off {
    const known = this.#listeners.get(method) ?? new Signal<[ProtocolRecord]>();
    this.#listeners.set(method, known);
    return known.on(listener);
  }

  emit(method: string, params: ProtocolRecord): void {
    this.#listeners.get(method)?.fire(params);
  }
}
