// What the core does for whoever speaks for a teammate, once it is allowed: it calls tools of
// connected servers, and goes beyond the conversation when nobody waits for that yes any more. Every
// call is asked of the account's owner first, unless they always allow that very tool.

import type { ToolServer } from "@orvane/agent-host";
import {
  ConnectorFailure,
  type ConnectorFailureCode,
  type ToolAnswer,
  ToolGateway,
} from "@orvane/connectors";
import { isOwnConnection } from "../browser-pages/own-connection.ts";
import type { CoreWith } from "../core-base.ts";
import type { Reply } from "./answers/reply.ts";
import type { Outcome } from "./approval.ts";
import { titleOf } from "./approval-cards.ts";
import {
  type ApprovalRow,
  type AskNeeds,
  askingOf,
  type Kept,
  noteStatus,
  ownerOf,
} from "./approvals.ts";
import { askerOf } from "./asker.ts";
import { type BeyondNeeds, goBeyond } from "./beyond.ts";
import { questionOf } from "./deeds.ts";
import { filesAbove } from "./errands.ts";
import { endLate, type GoOnNeeds, goOn } from "./late-answers.ts";
import type { Task } from "./minds/mind.ts";
import { MAYBE_DONE, useFor } from "./minds/tool-uses.ts";
import { accountWords, type OfferedTool, offeredTools, wishFor } from "./offered-tools.ts";
import type { SpokenKey } from "./spoken/english.ts";
import { personLocale, say } from "./spoken/spoken.ts";
import type { Turns } from "./turns.ts";
import type { BeyondWish, RequestWish, ToolWish } from "./wish.ts";

export interface Called {
  readonly outcome: Outcome;
  /** What the program or model is told that called. */
  readonly answer: ToolAnswer;
  /** What people are told, where nobody else tells them. */
  readonly reply: Reply;
}

/** Asks, and calls after the yes. `givenUp`: the program waits no longer. */
export type UseTool = (wish: ToolWish, givenUp: AbortSignal) => Promise<ToolAnswer>;

type Needs = AskNeeds & GoOnNeeds & BeyondNeeds & { readonly turns: Turns };

export class TeammateTools {
  readonly #core: CoreWith<Needs>;
  readonly #gateway = new ToolGateway(isOwnConnection);

  constructor(core: CoreWith<Needs>) {
    this.#core = core;
  }

  /** The tools of whoever asked the teammate. */
  offered(task: Task): readonly OfferedTool[] {
    const personId = askerOf(this.#core.store, task) ?? "";
    return offeredTools(this.#core, task.place.conversation, personId);
  }

  /**
   * Where a program that thinks for a teammate finds the tools of its person. `program`: a name for
   * whoever uses them, which it keeps.
   */
  async serve(
    program: string,
    offered: () => readonly OfferedTool[],
    use: UseTool,
  ): Promise<readonly ToolServer[]> {
    if (offered().length === 0) return [];
    const address = await this.#gateway.open(program, {
      tools: () =>
        offered().map((one) => ({
          ...one.tool,
          name: one.name,
          description: `${accountWords(one)}: ${one.tool.description}`,
        })),
      call: async (name, input, givenUp) => {
        const wanted = offered().find((one) => one.name === name);
        return wanted ? use(wishFor(wanted, input), givenUp) : refusal(`There is no ${name}.`);
      },
    });
    return [{ name: "orvane", ...address }];
  }

  stop(): void {
    this.#gateway.stop();
  }

  /**
   * What only its owner can mend is asked of them. A program that gave up waiting tells nobody
   * what came of it: the teammate does.
   */
  async call(
    task: Task,
    wish: ToolWish,
    stopped: AbortSignal,
    isAwaited = () => true,
  ): Promise<Called> {
    const core = this.#core;
    const { place, agent } = task;
    const called = await this.run(wish, stopped);
    if ((called.reply.wish || !isAwaited()) && !core.isClosed) {
      const personId = askerOf(core.store, task) ?? "";
      const reply = { ...called.reply, personId: ownerOf(core, wish, personId) };
      const note = { text: "", personId, question: questionOf(core.store, task) };
      core.change((changes) => core.teammates.speak(place, agent, { note, reply }, changes));
    }
    return called;
  }

  /**
   * Called after a yes, by those who tell by themselves what came of it. Fails where it was stopped
   * before the server had heard of it.
   */
  run(wish: ToolWish, stopped?: AbortSignal): Promise<Called> {
    const tool = { name: wish.tool, print: wish.print };
    return this.#core.connectors.call(wish.accountId, tool, wish.input, stopped).then(
      (answer) => ({
        outcome: answer.isError ? "failed" : "done",
        answer,
        reply: this.#replyOf(wish, answer),
      }),
      (error: Error) => {
        if (error === stopped?.reason) throw error;
        return this.#explain(wish, error);
      },
    );
  }

  /** Nobody waited any more for the yes that came. */
  async carryOutLate(approvalId: string): Promise<void> {
    const core = this.#core;
    const row = core.store.get<ApprovalRow>("SELECT * FROM approvals WHERE id = ?", approvalId);
    if (!row) return;
    const kept = JSON.parse(row.record) as Kept<ToolWish | BeyondWish>;
    const { wish } = kept;
    const called = wish.kind === "connector" ? await this.run(wish) : this.#goBeyond(row, wish);
    if (core.isClosed) return;
    const { outcome: status, answer, reply } = called;
    const came = { status, reply, answer: answer.text || "Done." };
    core.attempt(() =>
      core.change((changes) => {
        // The conversation may be gone by now, and its questions with it.
        if (!core.store.has("SELECT 1 FROM approvals WHERE id = ?", row.id)) return;
        noteStatus(core.store, row, kept, status, changes);
        endLate(core, row, kept, came, changes);
      }),
    );
  }

  #goBeyond(row: ApprovalRow, wish: BeyondWish): Called {
    const core = this.#core;
    const locale = personLocale(core, row.account_id);
    const title = titleOf(wish);
    try {
      const made = filesAbove(core.store, row.conversation_id, row.id);
      const blocks = goBeyond(core, askingOf(core.store, row), wish, made);
      const text = blocks.length > 0 ? "" : say(locale, "used.beyond", { title });
      return { outcome: "done", answer: nothing, reply: { text, blocks } };
    } catch (error) {
      const reason = (error as Error).message;
      const text = say(locale, "used.beyond_failed", { title, reason });
      return { outcome: "failed", answer: refusal(reason), reply: { text } };
    }
  }

  #explain(wish: ToolWish, error: Error): Called {
    const { title, tool } = wish;
    const code = error instanceof ConnectorFailure ? error.code : undefined;
    if (!code) console.error("[Core] a tool could not be called:", error);
    const { told, isMaybeDone, ask }: Failure = (code && failures[code]) ?? { told: "used.failed" };
    const textIn = (locale: string) => say(locale, told, { title, reason: error.message });
    const text = textIn(this.#localeFor(wish));
    const outcome = isMaybeDone ? "stopped" : "failed";
    const failed = { outcome, answer: refusal(textIn("en")) } as const;
    if (ask) return { ...failed, reply: { text, wish: requestFor(wish, ask) } };
    const current = this.#core.connectors
      .find(wish.accountId)
      ?.tools.find(({ name }) => name === tool);
    if (code === "connector_tool_changed" && current)
      return { ...failed, reply: { text, wish: { ...wish, print: current.print } } };
    return { ...failed, reply: { text } };
  }

  #replyOf(wish: ToolWish, { isError, text, files }: ToolAnswer): Reply {
    const { title, tool } = wish;
    const hasAnswer = text !== "" || files.length > 0;
    const key = isError ? "used.refused" : hasAnswer ? "used.answered" : "used.done";
    return {
      text: say(this.#localeFor(wish), key, { title }),
      files,
      ...(text && { quoted: { source: `${title} · ${tool}`, text } }),
    };
  }

  /** The language of the person whose account it is. */
  #localeFor(wish: ToolWish): string {
    return personLocale(this.#core, ownerOf(this.#core, wish, ""));
  }

  /**
   * What ran when the last run of the application ended may or may not have happened. An answer that
   * was cut off with it says so itself.
   */
  resume(): void {
    const core = this.#core;
    const { store, turns } = core;
    for (const row of store.all<ApprovalRow>(
      "SELECT * FROM approvals WHERE kind = 'connector' AND status = 'running'",
    )) {
      const kept = JSON.parse(row.record) as Kept<ToolWish | BeyondWish>;
      const isTold = turns
        .in(row.conversation_id)
        .some(({ agent, reply }) => agent.id === row.agent_id && reply?.error === "maybe_done");
      const title = kept.wish.kind === "connector" ? kept.wish.title : titleOf(kept.wish);
      const text = say(personLocale(core, row.account_id), "used.cut_off", { title });
      const reply = { text, uses: [{ ...useFor(kept.wish), answer: MAYBE_DONE }] };
      core.attempt(() =>
        core.change((changes) => {
          noteStatus(store, row, kept, "stopped", changes);
          if (!isTold) goOn(core, row, kept, { reply }, changes);
        }),
      );
    }
  }
}

const nothing: ToolAnswer = { isError: false, text: "", files: [] };
export const refusal = (text: string): ToolAnswer => ({ isError: true, text, files: [] });

interface Failure {
  /** The text that tells people of it. */
  readonly told: SpokenKey;
  /** The server had the call, and nobody knows what it did with it. */
  readonly isMaybeDone?: true;
  /** What the account's owner can mend. */
  readonly ask?: RequestWish["ask"];
}

const failures: { readonly [Code in ConnectorFailureCode]?: Failure } = {
  connector_not_found: { told: "used.gone" },
  connector_reauth_required: { told: "used.reconnect", ask: "reconnect" },
  connector_access_missing: { told: "used.access", ask: "access" },
  connector_tool_changed: { told: "used.changed" },
  connector_server_unreachable: { told: "used.unreachable" },
  connector_call_interrupted: { told: "used.interrupted", isMaybeDone: true },
  connector_answer_too_large: { told: "used.too_large", isMaybeDone: true },
};

function requestFor(next: ToolWish, ask: RequestWish["ask"]): RequestWish {
  const { accountId, connector, title } = next;
  return { kind: "request", ask, accountId, connector, title, next };
}
