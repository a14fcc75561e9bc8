// Tools of connected servers, for whoever speaks for a teammate: what it may ask for in
// a conversation, and calling it. Every call is asked of the account's owner first,
// unless they always allow that very tool.

import type { ToolServer } from "@orvane/agent-host";
import {
  ConnectorFailure,
  type ConnectorFailureCode,
  type ToolAnswer,
  ToolGateway,
} from "@orvane/connectors";
import type { Place } from "../conversation/access.ts";
import { addMessage } from "../conversation/messages.ts";
import type { CoreWith } from "../core-base.ts";
import type { AgentRow } from "../store/rows.ts";
import type { Answering } from "./answering.ts";
import type { Reply, RequestWish, ToolWish } from "./answers/reply.ts";
import {
  type ApprovalRow,
  type AskNeeds,
  askApproval,
  type Kept,
  noteStatus,
  speakOn,
} from "./approvals.ts";
import { type OfferedTool, offeredTools } from "./offered-tools.ts";
import { QUESTION_LIFETIME_MS } from "./open-questions.ts";
import { wishFor } from "./tool-wish.ts";

/** A teammate in a conversation, and the person that it works for there. */
export interface ToolUser {
  readonly agent: AgentRow;
  readonly place: Place;
  readonly personId: string;
}

type Input = Readonly<Record<string, unknown>>;

type Needs = AskNeeds & { teammates: Answering };

export class TeammateTools {
  /** Programs that wait for their answer, by approval. Without one, the teammate tells it. */
  readonly #waiting = new Map<string, (answer: ToolAnswer) => void>();

  readonly #gateway = new ToolGateway();

  readonly #core: CoreWith<Needs>;

  constructor(core: CoreWith<Needs>) {
    this.#core = core;
  }

  offered({ place, personId }: ToolUser): readonly OfferedTool[] {
    return offeredTools(this.#core, place.conversation, personId);
  }

  /** Comes back with what the tool said, which may be a day later, or with a no. */
  callTool(
    user: ToolUser,
    name: string,
    input: Input,
    /** Whoever called waits no longer: the teammate tells the answer instead. */
    givenUp?: AbortSignal,
  ): Promise<ToolAnswer> {
    const offered = this.offered(user).find((one) => one.name === name);
    if (!offered) return Promise.resolve(refusal(`There is no tool named ${name}.`));
    const { place, agent, personId } = user;
    const id = this.#core.change((changes) => {
      const wish = wishFor(offered, input);
      const asking = { conversation: place.conversation, agent, personId };
      const asked = askApproval(this.#core, asking, wish, place.streamId, changes);
      // In a group, the question shows to its owner alone.
      if (place.conversation.kind !== "group") {
        const author = { kind: "agent", id: agent.id, name: agent.callsign } as const;
        addMessage(this.#core.store, place, {
          author,
          body: { blocks: [asked.notice] },
          now: Date.now(),
        });
        changes.conversation(place.streamId);
      }
      return asked.id;
    });
    return new Promise((resolve) => {
      const lapse = setTimeout(
        () => this.tell(id, refusal("Nobody answered.")),
        QUESTION_LIFETIME_MS,
      );
      lapse.unref();
      givenUp?.addEventListener("abort", () => this.#waiting.delete(id), { once: true });
      this.#waiting.set(id, (answer) => {
        clearTimeout(lapse);
        resolve(answer);
      });
    });
  }

  /** Where a program that thinks for a teammate finds the tools of its person. */
  async serverFor(user: ToolUser): Promise<readonly ToolServer[]> {
    if (this.offered(user).length === 0) return [];
    const { agent, place } = user;
    const address = await this.#gateway.open(`${agent.id} ${place.streamId}`, {
      tools: () =>
        this.offered(user).map(({ name, account, tool }) => ({
          ...tool,
          name,
          description: `${account.title}: ${tool.description}`,
        })),
      call: (name, input, givenUp) => this.callTool(user, name, input, givenUp),
    });
    return [{ name: "orvane", ...address }];
  }

  stop(): void {
    this.#gateway.stop();
  }

  /** Whether somebody waited for it. */
  tell(approvalId: string, answer: ToolAnswer): boolean {
    const waiting = this.#waiting.get(approvalId);
    this.#waiting.delete(approvalId);
    waiting?.(answer);
    return waiting !== undefined;
  }

  /** After the yes. */
  async run(approvalId: string): Promise<void> {
    const core = this.#core;
    const row = core.store.get<ApprovalRow>("SELECT * FROM approvals WHERE id = ?", approvalId);
    if (!row) return;
    const kept = JSON.parse(row.record) as Kept<ToolWish>;
    const { wish } = kept;
    const outcome = await core.connectors
      .call(wish.accountId, { name: wish.tool, print: wish.print }, wish.input)
      .then(
        (answer) => ({ answer, reply: replyOf(wish, answer) }),
        (error: Error) => this.#explain(wish, error),
      );
    if (!core.isClosed) this.#settle(row, kept, outcome);
  }

  #settle(
    row: ApprovalRow,
    kept: Kept,
    { answer, reply }: { readonly answer: ToolAnswer; readonly reply: Reply },
  ): void {
    const core = this.#core;
    core.attempt(() =>
      core.change((changes) => {
        // The conversation may be gone by now, and its questions with it.
        if (!core.store.value("SELECT 1 FROM approvals WHERE id = ?", row.id)) return;
        noteStatus(core.store, row, kept, answer.isError ? "failed" : "done", changes);
        const isHeard = this.tell(row.id, answer);
        if (!isHeard || reply.wish) speakOn(core, row, kept, reply, changes);
      }),
    );
  }

  #explain(wish: ToolWish, error: Error) {
    const { title, tool } = wish;
    const code = error instanceof ConnectorFailure ? error.code : undefined;
    if (!code) console.error("[Core] a tool could not be called:", error);
    const text = (code && reasons[code]?.(title)) ?? `${title} couldn't do that: ${error.message}`;
    const answer = refusal(text);
    const ask = code && asksOf[code];
    if (ask) return { answer, reply: { text, wish: requestFor(wish, ask) } };
    const current = this.#core.connectors
      .find(wish.accountId)
      ?.tools.find(({ name }) => name === tool);
    if (code === "connector_tool_changed" && current)
      return { answer, reply: { text, wish: { ...wish, print: current.print } } };
    return { answer, reply: { text } };
  }

  /** What ran when the last run of the application ended may or may not have happened. */
  resume(): void {
    const { store } = this.#core;
    for (const row of store.all<ApprovalRow>(
      "SELECT * FROM approvals WHERE kind = 'connector' AND status = 'running'",
    )) {
      const kept = JSON.parse(row.record) as Kept<ToolWish>;
      const text = `I was cut off while ${kept.wish.title} was at work, so I can't tell whether it was done. Have a look there before you ask me again.`;
      this.#settle(row, kept, { answer: refusal(text), reply: { text } });
    }
  }
}

const refusal = (text: string): ToolAnswer => ({ isError: true, text, files: [] });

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
