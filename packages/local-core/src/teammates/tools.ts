// What the core does for whoever speaks for a teammate, once it is allowed: tools of connected
// servers, and posts in groups. Every call is asked of the account's owner first, unless they
// always allow that very tool.

import type { ToolServer } from "@orvane/agent-host";
import {
  ConnectorFailure,
  type ConnectorFailureCode,
  type ToolAnswer,
  ToolGateway,
} from "@orvane/connectors";
import type { Place } from "../conversation/access.ts";
import type { CoreWith } from "../core-base.ts";
import type { AgentRow } from "../store/rows.ts";
import type { Answering } from "./answering.ts";
import type { PostWish, Reply, RequestWish, ToolWish } from "./answers/reply.ts";
import type { Outcome } from "./approval.ts";
import {
  type ApprovalRow,
  type AskNeeds,
  askingOf,
  type Kept,
  noteStatus,
  ownerOf,
} from "./approvals.ts";
import { postInGroup } from "./group-posts.ts";
import { speakOn } from "./late-answers.ts";
import { type OfferedTool, offeredTools } from "./offered-tools.ts";
import { wishFor } from "./tool-wish.ts";

/** A teammate in a conversation, and the person that it works for there. */
export interface ToolUser {
  readonly agent: AgentRow;
  readonly place: Place;
  readonly personId: string;
}

export interface Called {
  readonly outcome: Outcome;
  /** For whoever called. */
  readonly answer: ToolAnswer;
  /** For people, where nobody else tells them. */
  readonly reply: Reply;
}

/** Asks, and calls after the yes. `givenUp`: the program waits no longer. */
export type UseTool = (wish: ToolWish, givenUp: AbortSignal) => Promise<ToolAnswer>;

type Needs = AskNeeds & { teammates: Answering };

export class TeammateTools {
  readonly #core: CoreWith<Needs>;
  readonly #gateway = new ToolGateway();

  constructor(core: CoreWith<Needs>) {
    this.#core = core;
  }

  offered({ place, personId }: ToolUser): readonly OfferedTool[] {
    return offeredTools(this.#core, place.conversation, personId);
  }

  /** Where a program that thinks for a teammate finds the tools of its person. */
  async serverFor(user: ToolUser, use: UseTool): Promise<readonly ToolServer[]> {
    return this.serve(`${user.agent.id} ${user.place.streamId}`, () => this.offered(user), use);
  }

  /** `program`: a name for whoever uses them, which it keeps. */
  async serve(
    program: string,
    offered: () => readonly OfferedTool[],
    use: UseTool,
  ): Promise<readonly ToolServer[]> {
    if (offered().length === 0) return [];
    const address = await this.#gateway.open(program, {
      tools: () =>
        offered().map(({ name, account, tool }) => ({
          ...tool,
          name,
          description: `${account.title}: ${tool.description}`,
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
  async call(user: ToolUser, wish: ToolWish, givenUp?: AbortSignal): Promise<Called> {
    const core = this.#core;
    const called = await this.run(wish);
    if ((called.reply.wish || givenUp?.aborted) && !core.isClosed) {
      const reply = { ...called.reply, personId: ownerOf(core, wish, user.personId) };
      core.change((changes) => core.teammates.speak(user.place, user.agent, reply, changes));
    }
    return called;
  }

  /** After a yes, for those who tell by themselves what came of it. */
  run(wish: ToolWish): Promise<Called> {
    const tool = { name: wish.tool, print: wish.print };
    return this.#core.connectors.call(wish.accountId, tool, wish.input).then(
      (answer) => ({
        outcome: answer.isError ? "failed" : "done",
        answer,
        reply: replyOf(wish, answer),
      }),
      (error: Error) => this.#explain(wish, error),
    );
  }

  /** After a yes that nobody waited for any more: the teammate tells what came of it. */
  async carryOutLate(approvalId: string): Promise<void> {
    const core = this.#core;
    const row = core.store.get<ApprovalRow>("SELECT * FROM approvals WHERE id = ?", approvalId);
    if (!row) return;
    const kept = JSON.parse(row.record) as Kept<ToolWish | PostWish>;
    const { wish } = kept;
    if (wish.kind === "post") {
      const { outcome, text, notices } = postInGroup(core, askingOf(core.store, row), wish);
      this.#settle(row, kept, { outcome, reply: { text, blocks: notices } });
      return;
    }
    const called = await this.run(wish);
    if (!core.isClosed) this.#settle(row, kept, called);
  }

  #settle(row: ApprovalRow, kept: Kept, { outcome, reply }: Pick<Called, "outcome" | "reply">) {
    const core = this.#core;
    core.attempt(() =>
      core.change((changes) => {
        // The conversation may be gone by now, and its questions with it.
        if (!core.store.value("SELECT 1 FROM approvals WHERE id = ?", row.id)) return;
        noteStatus(core.store, row, kept, outcome, changes);
        speakOn(core, row, kept, reply, changes);
      }),
    );
  }

  #explain(wish: ToolWish, error: Error): Called {
    const { title, tool } = wish;
    const code = error instanceof ConnectorFailure ? error.code : undefined;
    if (!code) console.error("[Core] a tool could not be called:", error);
    const text = (code && reasons[code]?.(title)) ?? `${title} couldn't do that: ${error.message}`;
    const failed = { outcome: "failed", answer: refusal(text) } as const;
    const ask = code && asksOf[code];
    if (ask) return { ...failed, reply: { text, wish: requestFor(wish, ask) } };
    const current = this.#core.connectors
      .find(wish.accountId)
      ?.tools.find(({ name }) => name === tool);
    if (code === "connector_tool_changed" && current)
      return { ...failed, reply: { text, wish: { ...wish, print: current.print } } };
    return { ...failed, reply: { text } };
  }

  /** What ran when the last run of the application ended may or may not have happened. */
  resume(): void {
    const { store } = this.#core;
    for (const row of store.all<ApprovalRow>(
      "SELECT * FROM approvals WHERE kind = 'connector' AND status = 'running'",
    )) {
      const kept = JSON.parse(row.record) as Kept<ToolWish | PostWish>;
      const place = kept.wish.kind === "post" ? kept.wish.groupName : kept.wish.title;
      const text = `I was cut off while ${place} was at work, so I can't tell whether it was done. Have a look there before you ask me again.`;
      this.#settle(row, kept, { outcome: "failed", reply: { text } });
    }
  }
}

export const refusal = (text: string): ToolAnswer => ({ isError: true, text, files: [] });

function replyOf({ title, tool }: ToolWish, { isError, text, files }: ToolAnswer): Reply {
  const words = isError
    ? `${title} says that it didn't work:`
    : text || files.length > 0
      ? `Done. This is what ${title} answered:`
      : `Done. ${title} had nothing to add.`;
  return {
    text: words,
    files,
    ...(text && { quoted: { source: `${title} · ${tool}`, text } }),
  };
}

type Reasons = { readonly [Code in ConnectorFailureCode]?: (title: string) => string };

const reasons: Reasons = {
  connector_not_found: (title) =>
    `Your ${title} account was disconnected meanwhile, so nothing happened.`,
  connector_reauth_required: (title) =>
    `${title} doesn't know me any more. Connect it again, and I'll go on from here.`,
  connector_access_missing: (title) =>
    `${title} says that this account may not do that. You can give it more access, and I'll try again.`,
  connector_tool_changed: (title) =>
    `${title} has changed what this tool does since I asked you, so I didn't use it. Please look again.`,
  connector_server_unreachable: (title) =>
    `${title} doesn't answer right now, so nothing happened. Ask me again later.`,
  connector_call_interrupted: (title) =>
    `${title} never answered, so I can't tell whether it was done. Have a look there before you ask me again.`,
  connector_answer_too_large: (title) =>
    `${title} sent more than I can read. It may have done what you asked for all the same.`,
};

const asksOf: { readonly [Code in ConnectorFailureCode]?: RequestWish["ask"] } = {
  connector_reauth_required: "reconnect",
  connector_access_missing: "access",
};

function requestFor(next: ToolWish, ask: RequestWish["ask"]): RequestWish {
  const { accountId, connector, title } = next;
  return { kind: "request", ask, accountId, connector, title, next };
}
