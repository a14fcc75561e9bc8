// An answer that an agent gives on a member's computer, as a session with a program of this
// one. What comes from there is numbered, so that nothing counts twice after a broken line.

import { readFile, stat } from "node:fs/promises";
import {
  type AgentSession,
  type Listener,
  ProgramTrouble,
  type PromptPart,
  type Step,
} from "@orvane/agent-host";
import type {
  SentFile,
  SentPart,
  TroubleKind,
  WorkNews,
  WorkOrder,
} from "@orvane/protocol/records/computer-work";
import type { CoreWith } from "../core-base.ts";
import { deferred } from "../deferred.ts";
import { record, text } from "../input.ts";
import type { MadeFile } from "../teammates/answers/reply.ts";
import { decideElsewhere, endApproval } from "../teammates/approvals.ts";
import { MOST_MADE, MOST_MADE_BYTES } from "../teammates/minds/new-files.ts";
import type { OpenQuestions } from "../teammates/open-questions.ts";
import type { ComputerWish } from "../teammates/wish.ts";
import { emptyStep } from "./work.ts";

interface Owner {
  readonly id: string;
  /** The name that the workspace has for the person's computer. */
  readonly computer: string;
}

export class MemberWork {
  made: readonly MadeFile[] = [];
  /** Nothing more is wanted of its computer, though files may still be on their way. */
  isClosed = false;
  readonly #opened = deferred<AgentSession>();
  readonly #asked = deferred<readonly SentPart[] | null>();
  readonly #ended = deferred<"done" | "stopped">();
  readonly #questions = new Map<string, { readonly id: string; readonly tool: string }>();
  #listener: Listener | undefined;
  #isBegun = false;
  #lastNumber = 0;

  readonly #core: CoreWith<{ questions: OpenQuestions }>;
  readonly order: WorkOrder;
  readonly #owner: Owner;

  constructor(core: CoreWith<{ questions: OpenQuestions }>, order: WorkOrder, owner: Owner) {
    this.#core = core;
    this.order = order;
    this.#owner = owner;
    // Whoever waits for the one may never come to the other.
    this.#opened.promise.catch(() => undefined);
    void this.over.then(() => this.#dropQuestions());
  }

  get session(): Promise<AgentSession> {
    return this.#opened.promise;
  }

  /** Settles once nothing is wanted of the computer any more. */
  get over(): Promise<void> {
    const settled = () => undefined;
    return this.#ended.promise.then(settled, settled);
  }

  #dropQuestions(): void {
    if (this.#core.isClosed) return;
    for (const { id } of this.#questions.values()) {
      endApproval(this.#core, id, "expired");
      this.#core.questions.tell(id, "gone");
    }
  }

  /** Gives what the program is asked. */
  begin(sessionText: string): Promise<readonly SentPart[] | null> {
    const session = record(JSON.parse(sessionText));
    this.#isBegun = true;
    this.#opened.resolve({
      id: text(session, "id").slice(0, 500),
      isContinued: session.isContinued === true,
      prompt: (parts, listener) => {
        this.#listener = listener;
        this.#asked.resolve(parts.map(sent));
        return this.#ended.promise;
      },
      stop: () => this.stop(),
    });
    return this.#asked.promise;
  }

  hear(number: number, read: () => readonly WorkNews[]): void {
    if (number <= this.#lastNumber) return;
    this.#lastNumber = number;
    for (const news of read()) this.#take(news);
  }

  #take(news: WorkNews): void {
    switch (news.kind) {
      case "question":
        // Whoever names somebody else's question could answer it.
        if (!this.#isNewName(news.id)) {
          this.fail("other", "The computer asked under a name that is taken, or none");
          return;
        }
        this.#questions.set(news.step.id, news);
        // The answer is given over there. Here it shows that one is waited for.
        void this.#listener?.ask({ ...emptyStep, ...news.step });
        return;
      case "decision": {
        const isOurs = [...this.#questions.values()].some(({ id }) => id === news.id);
        if (isOurs) decideElsewhere(this.#core, news.id, news.isAllowed);
        return;
      }
      case "end":
        this.isClosed = true;
        void this.#end(news.files, news.isStopped);
        return;
      case "trouble":
        this.fail(news.trouble, news.message, news.kept ?? undefined);
        return;
      case "step":
        this.#listener?.hear({ ...news, step: { ...emptyStep, ...news.step } });
        return;
      default:
        this.#listener?.hear(news);
    }
  }

  #isNewName(id: string): boolean {
    const taken = "SELECT 1 FROM approvals WHERE id = ?";
    return /^[\da-f-]{36}$/.test(id) && !this.#core.store.has(taken, id);
  }

  async #end(files: readonly SentFile[], isStopped: boolean): Promise<void> {
    const arrived = files.slice(0, MOST_MADE).map(({ handle, name, mimeType }) =>
      this.#core.arrivals.take(this.#owner.id, handle, async (path) => {
        const { size } = await stat(path);
        return size > MOST_MADE_BYTES ? [] : [{ name, mimeType, bytes: await readFile(path) }];
      }),
    );
    const kept = await Promise.allSettled(arrived);
    this.made = kept.flatMap((file) => (file.status === "fulfilled" ? file.value : []));
    this.#ended.resolve(isStopped ? "stopped" : "done");
  }

  /** What a question here says: all else of it stays on the computer, with its owner. */
  wishOf(step: Step): ComputerWish | undefined {
    const question = this.#questions.get(step.id);
    return (
      question && {
        kind: "computer",
        tool: question.tool,
        summary: "",
        input: {},
        elsewhere: { id: question.id, computer: this.#owner.computer, ownerId: this.#owner.id },
      }
    );
  }

  stop(): void {
    this.isClosed = true;
    // Before it had begun, there is nobody to ask.
    this.#opened.resolve({ id: "", isContinued: false, prompt: stopped, stop: () => undefined });
    this.#asked.resolve(null);
    this.#ended.resolve("stopped");
  }

  fail(kind: TroubleKind, message: string, kept?: string): void {
    this.isClosed = true;
    const trouble = new ProgramTrouble(kind, message, kept);
    this.#opened.reject(trouble);
    this.#asked.resolve(null);
    this.#ended.reject(trouble);
  }

  /** The application that had begun it doesn't know of it any more. */
  forgotten(): void {
    if (this.#isBegun) this.fail("offline", "The application was closed");
  }
}

const stopped = async () => "stopped" as const;

const sent = (part: PromptPart): SentPart =>
  part.kind === "text"
    ? part
    : { kind: "file", url: part.path, name: part.name, mimeType: part.mimeType };
