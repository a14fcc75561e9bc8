// One connection to a service, made again whenever it breaks, after a pause that grows.
// A call that was cut off fails: only its caller knows whether it may be made twice.

import {
  CLOSE_CODES,
  type CoreNews,
  MOST_CALL_BYTES,
  PROTOCOL_HEADER,
  SERVICE_LINK_PATH,
  SERVICE_PROTOCOL,
  type ServiceFunctions,
  SIGN_IN_HEADER,
} from "@orvane/protocol/core-messages";
import { parseLimited } from "@orvane/protocol/limited-json";
import { WebSocket } from "ws";
import { deferred } from "../deferred.ts";
import { fail } from "../failure.ts";
import { answerFor } from "../outlive-errors.ts";

export type LinkState =
  | "connecting"
  | "connected"
  /** The service knows the sign-in no more, and not why. */
  | "signed_out"
  /** It speaks another version than this application. */
  | "older"
  | "newer"
  /** It says again and again what can't be understood. */
  | "unclear"
  /** Its certificate has run out, or isn't for it, or nobody known here gave it. */
  | "untrusted";

export interface LinkWatch {
  onEvent(text: string): void;
  onState(state: LinkState): void;
  /** The person did that at another computer, or deleted the account. */
  onSignInEnded(isDeleted: boolean): void;
}

interface Waiting {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

export class ConnectionLost extends Error {
  constructor() {
    super("There is no connection to the service");
  }
}

/** The first try of a run may take so long, before what was seen last time is good enough. */
const FIRST_PATIENCE_MS = 5000;
const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 30_000;
/** The service gives a sign every few seconds. */
const SILENCE_MS = 40_000;
/** The service hangs up on whoever is silent for three times as long. */
const OWN_SIGN_MS = 5000;
/** Lines that take longer for a sign are made anew when the network changes. */
const SIGN_MS = 3000;
/** What can't be understood twice within this time is put aside for a while. */
const DOUBT_MS = 60_000;
/** The largest answer has two messages of two million letters, each of three bytes. */
const MOST_NEWS_BYTES = 16 * 1024 * 1024;

/** Node names each after what OpenSSL found. */
const CERTIFICATE_TROUBLE = /CERT|_SIGNATURE$/;

export class ServiceLink {
  state: LinkState = "connecting";
  #socket: WebSocket | undefined;
  readonly #waiting = new Map<number, Waiting>();
  #lastId = 0;
  #pause = FIRST_PAUSE_MS;
  #timer: NodeJS.Timeout | undefined;
  #silence: NodeJS.Timeout | undefined;
  #isClosed = false;
  #doubtedAt = Number.NEGATIVE_INFINITY;
  #refusal: LinkState | undefined;
  readonly #tried = deferred<void>();

  readonly #origin: string;
  readonly #token: string;
  readonly #watch: LinkWatch;

  constructor(origin: string, token: string, watch: LinkWatch) {
    this.#origin = origin;
    this.#token = token;
    this.#watch = watch;
  }

  /** Resolves once the first try has ended, or a silent line has been given its time. */
  get tried(): Promise<void> {
    return this.#tried.promise;
  }

  /** The link connects at once, also when a pause had begun. */
  connect(): void {
    if (this.#isClosed || this.#socket) return;
    clearTimeout(this.#timer);
    answerFor(
      (error) => this.doubt(error),
      () => this.#connect(),
    );
  }

  #connect(): void {
    const address = this.#origin.replace(/^http/, "ws") + SERVICE_LINK_PATH;
    const headers = {
      Authorization: `Bearer ${this.#token}`,
      [PROTOCOL_HEADER]: String(SERVICE_PROTOCOL),
    };
    const options = { headers, handshakeTimeout: 20_000, perMessageDeflate: false };
    const socket = new WebSocket(address, options);
    this.#socket = socket;
    this.#refusal = undefined;
    let end: number | undefined;
    setTimeout(this.#tried.resolve, FIRST_PATIENCE_MS).unref();
    socket.on("open", () => {
      this.#pause = FIRST_PAUSE_MS;
      this.#listen();
      this.#enter("connected");
      this.#tried.resolve();
    });
    socket.on("upgrade", ({ socket: line }) => {
      let saidAt = performance.now();
      // The service's pings wait in line behind a long answer. So each part of one counts as a sign
      // of life, and gets one in return: otherwise, the service would hang up.
      const hear = () => {
        this.#listen();
        if (performance.now() - saidAt < OWN_SIGN_MS) return;
        saidAt = performance.now();
        socket.pong();
      };
      // The first news may have come already. Whoever listens sooner takes them from the socket.
      socket.on("open", () => line.on("data", hear));
    });
    socket.on("message", (data: Buffer) => {
      try {
        if (data.length > MOST_NEWS_BYTES) throw new RangeError(`It has ${data.length} bytes`);
        this.#receive(parseLimited(String(data)) as CoreNews);
      } catch (error) {
        this.doubt(error);
      }
    });
    socket.on("unexpected-response", (_request, response) => {
      this.#refusal = refusalOf(response.statusCode, response.headers[PROTOCOL_HEADER]);
      if (response.headers[SIGN_IN_HEADER] === "ended")
        end = response.statusCode === 410 ? CLOSE_CODES.deleted : CLOSE_CODES.ended;
      response.destroy();
      socket.terminate();
    });
    // What went wrong shows in the state; the close follows.
    socket.on("error", ({ code = "" }: NodeJS.ErrnoException) => {
      if (CERTIFICATE_TROUBLE.test(code)) this.#refusal = "untrusted";
    });
    socket.on("close", (code) => {
      this.#lost(socket, code === CLOSE_CODES.signedOut ? "signed_out" : this.#refusal);
      end ??= code;
      if (!this.#isClosed && (end === CLOSE_CODES.ended || end === CLOSE_CODES.deleted))
        this.#watch.onSignInEnded(end === CLOSE_CODES.deleted);
    });
  }

  /**
   * Whatever a service says, it ends its own connection at most. Whoever waits for an answer
   * hears of that, and pages ask for all that they show once there is another.
   */
  doubt(error: unknown): void {
    // What came with it is no news.
    if (this.#socket?.readyState !== WebSocket.OPEN) return;
    console.warn("[Core] a service said what can't be understood:", error);
    const now = performance.now();
    if (now - this.#doubtedAt < DOUBT_MS) this.#refusal = "unclear";
    this.#doubtedAt = now;
    this.#socket.terminate();
  }

  call<Name extends keyof ServiceFunctions>(
    name: Name,
    ...args: Parameters<ServiceFunctions[Name]>
  ): Promise<Awaited<ReturnType<ServiceFunctions[Name]>>> {
    this.#lastId += 1;
    const id = this.#lastId;
    return new Promise((resolve, reject) => {
      if (this.state !== "connected" || !this.#socket) {
        reject(new ConnectionLost());
        return;
      }
      const said = JSON.stringify({ id, name, args });
      // The service would hang up, and so would the next try end.
      if (Buffer.byteLength(said) > MOST_CALL_BYTES)
        fail("validation", "invalid_argument", `A call has at most ${MOST_CALL_BYTES} bytes`);
      this.#waiting.set(id, { resolve: resolve as Waiting["resolve"], reject });
      this.#socket.send(said);
    });
  }

  tell<Name extends keyof ServiceFunctions>(
    name: Name,
    ...args: Parameters<ServiceFunctions[Name]>
  ): void {
    if (this.state === "connected") this.#socket?.send(JSON.stringify({ id: null, name, args }));
  }

  /** A network of containers is nothing to the line, and behind a new tunnel it may be dead. */
  networkChanged(): void {
    if (this.#socket?.readyState !== WebSocket.OPEN) return void this.renew();
    this.#listen(SIGN_MS);
    this.#socket.ping();
  }

  /** The way it was connected may be gone, though nobody said so. */
  renew(): void {
    if (this.state === "signed_out") return;
    this.#pause = FIRST_PAUSE_MS;
    if (this.#socket) this.#socket.terminate();
    else this.connect();
  }

  close(): void {
    this.#isClosed = true;
    this.state = "connecting";
    clearTimeout(this.#timer);
    clearTimeout(this.#silence);
    this.#socket?.terminate();
  }

  #listen(patienceMs = SILENCE_MS): void {
    clearTimeout(this.#silence);
    this.#silence = setTimeout(() => this.#socket?.terminate(), patienceMs).unref();
  }

  #receive(news: CoreNews): void {
    if (news.kind === "event") {
      this.#watch.onEvent(news.text);
      return;
    }
    // Most are one text, and may be long: as a record, it would fall into its letters.
    const isRecord = news.kind === "answer" && typeof news.value !== "string";
    if (isRecord && Object.values(Object(news.value)).some((one) => typeof one !== "string"))
      throw new TypeError("Every answer is a text, a plain yes or no, or a record of texts");
    const waiting = this.#waiting.get(news.id);
    // Whoever asked for it under another number would wait for ever.
    if (!waiting) throw new TypeError(`Nobody asked for an answer ${news.id}`);
    if (news.kind === "answer") waiting.resolve(news.value);
    else waiting.reject(new Error(news.error.message));
    this.#waiting.delete(news.id);
  }

  #lost(socket: WebSocket, refusal: LinkState | undefined): void {
    if (this.#socket !== socket) return;
    this.#socket = undefined;
    clearTimeout(this.#silence);
    const unanswered = [...this.#waiting.values()];
    this.#waiting.clear();
    if (!this.#isClosed) this.#enter(refusal ?? "connecting");
    this.#tried.resolve();
    for (const { reject } of unanswered) reject(new ConnectionLost());
    if (this.#isClosed || refusal === "signed_out") return;
    // Not all at the same moment, when a service comes back.
    const wait = refusal ? LONGEST_PAUSE_MS : this.#pause * (0.5 + Math.random() / 2);
    this.#timer = setTimeout(() => this.connect(), wait).unref();
    this.#pause = Math.min(this.#pause * 2, LONGEST_PAUSE_MS);
  }

  #enter(state: LinkState): void {
    if (state === this.state) return;
    this.state = state;
    this.#watch.onState(state);
  }
}

function refusalOf(status = 0, protocol?: string | string[]): LinkState | undefined {
  if (status === 401 || status === 410) return "signed_out";
  if (status !== 426) return undefined;
  return Number(protocol) < SERVICE_PROTOCOL ? "older" : "newer";
}
