// What agents of this computer want to do for the workspaces of services. It is asked, shown
// and answered here alone: a service only learns that its person is asked, and what they said.
// Others write what these agents are told, so nothing is allowed ahead but the very same reading,
// for the circle of people that it was allowed for. Commands are asked about each time: what they
// run may be another file by then.

import { randomUUID } from "node:crypto";
import type { ApprovalStatus, ComputerApproval } from "@orvane/protocol/records/approvals";
import type { WorkOrder } from "@orvane/protocol/records/computer-work";
import type { ComputerGrant } from "@orvane/protocol/records/computers";
import { isProtected } from "../computer/allowed.ts";
import type { CoreBase } from "../core-base.ts";
import { fail, notFound } from "../failure.ts";
import { Approval, canFollow } from "../teammates/approval.ts";
import { computerRecord } from "../teammates/approval-cards.ts";
import { OpenQuestions } from "../teammates/open-questions.ts";
import type { ComputerWish } from "../teammates/wish.ts";
import { noteDeed, subjectOf } from "./lent-deeds.ts";
import type { SeenAnswers } from "./seen-answers.ts";

export interface Asker
  extends Pick<
    WorkOrder,
    "computerId" | "computerName" | "agentId" | "agentName" | "askedBy" | "askedIn" | "askedInName"
  > {
  /** For whom the agent works. */
  readonly circle: string;
}

/** The card goes with its conversation. */
interface KeptRecord extends ComputerApproval {
  readonly conversation?: string;
}

interface LiveQuestion {
  readonly asker: Asker;
  readonly wish: ComputerWish;
}

interface YesRow {
  readonly id: string;
  readonly agent: string;
  readonly title: string;
  readonly wish: string;
}

const readings: readonly string[] = ["read", "list_dir", "search_files"];
/** What a workspace asks for beside the steps of a program. */
const entries: readonly string[] = ["own_folder", "own_words", "accounts"];

export class LentQuestions {
  /** The computers' workspaces that its person shows none of their accounts. */
  readonly keptBack = new Set<string>();
  /**
   * What they said to steps of a service's teammates, by the question that these were for: "no", or
   * the state in which they let a file be read.
   */
  readonly said = new Map<string, Map<string, string>>();
  readonly #waiting = new OpenQuestions();
  /** Nobody has answered yet, or it runs. */
  readonly #live = new Map<string, LiveQuestion>();

  readonly #core: CoreBase;
  readonly #seen: SeenAnswers;
  readonly #accountKey: string;

  constructor(core: CoreBase, seen: SeenAnswers, accountKey: string) {
    this.#core = core;
    this.#seen = seen;
    this.#accountKey = accountKey;
  }

  isAllowedAhead(asker: Asker, wish: ComputerWish): boolean {
    const same = this.#sameAs(wish);
    return (
      same !== undefined &&
      this.#core.store.has(
        `SELECT 1 FROM lent_yeses
         WHERE computer_id = ? AND agent_id = ? AND circle = ? AND wish = ?`,
        asker.computerId,
        holderOf(asker, wish),
        asker.circle,
        same,
      )
    );
  }

  /**
   * Undefined for what is asked about every time: commands, protected places, changes of files, and
   * steps that don't tell all that they do. Another one could look the same.
   */
  #sameAs(wish: ComputerWish): string | undefined {
    const { tool, input } = wish;
    // What somebody agreed to tell an agent is known from then on.
    if (tool === "own_words") return undefined;
    if (tool === "accounts") return JSON.stringify([tool, {}]);
    if (tool === "own_folder") return JSON.stringify([tool, { path: input.path }]);
    if (!readings.includes(tool) || isProtected(wish, this.#core.config.v2DataDir))
      return undefined;
    return JSON.stringify([tool, input]);
  }

  ask(
    asker: Asker,
    wish: ComputerWish,
    stopped: AbortSignal,
  ): { readonly id: string; readonly answer: Promise<Approval> } {
    const id = randomUUID();
    this.#live.set(id, { asker, wish });
    const reach = this.#sameAs(wish) ? "same" : "once";
    const shown = computerRecord(wish, asker.agentName, asker.computerName);
    const { askedBy, askedIn, askedInName } = asker;
    this.#keep(id, {
      ...shown,
      conversation: askedIn,
      reach,
      ...(askedInName && { asked_by: askedBy ?? "", asked_in: askedInName }),
    });
    const answer = this.#waiting.wait(id, stopped).then((said) => {
      // Nobody said so: it was stopped, or has lapsed.
      if (said === "no" || said === "late") this.#end(id, "expired");
      return new Approval(said, (outcome) => this.#end(id, outcome));
    });
    return { id, answer };
  }

  /** Undefined for questions of others. */
  find(id: string): KeptRecord | undefined {
    const text = this.#seen.get(this.#accountKey, keyOf(id));
    if (text === undefined) return undefined;
    const record = JSON.parse(text) as KeptRecord;
    if (this.#live.has(id)) return record;
    // Those that the last run left behind.
    if (record.status === "pending") return { ...record, status: "expired" };
    return record.status === "running" ? { ...record, status: "failed" } : record;
  }

  #keep(id: string, record: KeptRecord): void {
    this.#seen.keep(this.#accountKey, keyOf(id), JSON.stringify(record));
  }

  decide(id: string, isAllowed: boolean, remember: string | null): ComputerApproval {
    const record = this.find(id) ?? notFound("The approval");
    const question = this.#live.get(id);
    if (!question || record.status !== "pending")
      fail("conflict", "already_decided", "This question was answered already, or has lapsed");
    if (isAllowed && remember !== null) this.#allowAlways(question, remember);
    const decided = { ...record, status: isAllowed ? "running" : "rejected" } as const;
    this.#keep(id, decided);
    if (isAllowed) this.#noteDeed(question.asker, question.wish);
    else this.#live.delete(id);
    this.#waiting.tell(id, isAllowed ? "yes" : "no");
    return decided;
  }

  /** What was allowed ahead is done without a card. */
  isDoneAhead(asker: Asker, wish: ComputerWish): boolean {
    const isAllowed = this.isAllowedAhead(asker, wish);
    if (isAllowed) this.#noteDeed(asker, wish);
    return isAllowed;
  }

  #noteDeed(asker: Asker, wish: ComputerWish): void {
    // To enter is to do nothing yet.
    if (!entries.includes(wish.tool)) noteDeed(this.#core.store, asker, wish);
  }

  #allowAlways({ asker, wish }: LiveQuestion, remember: string): void {
    const same = this.#sameAs(wish);
    if (remember !== "same" || same === undefined)
      fail("validation", "invalid_argument", "This can only be allowed once");
    const isForAll = holderOf(asker, wish) === "";
    this.#core.store.insert(
      "lent_yeses",
      {
        id: randomUUID(),
        computer_id: asker.computerId,
        agent_id: holderOf(asker, wish),
        agent: isForAll ? "" : asker.agentName,
        circle: asker.circle,
        title: asker.askedInName ?? "",
        wish: same,
        created_at: Date.now(),
      },
      "IGNORE",
    );
  }

  /** What was decided otherwise meanwhile stays. */
  #end(id: string, status: ApprovalStatus): void {
    const record = this.find(id);
    if (!record || !canFollow(status, record.status)) return;
    this.#keep(id, { ...record, status });
    this.#live.delete(id);
  }

  grants(computerId: string): ComputerGrant[] {
    return this.#core.store
      .all<YesRow>("SELECT * FROM lent_yeses WHERE computer_id = ? ORDER BY created_at", computerId)
      .map(({ id, agent, title, wish }) => {
        const [tool, input] = JSON.parse(wish) as [string, Readonly<Record<string, unknown>>];
        return {
          id,
          kind: tool === "accounts" ? tool : "same",
          name: subjectOf({ tool, input }),
          agent,
          title,
        };
      });
  }

  takeBack(computerId: string, id: string): void {
    const sql = "DELETE FROM lent_yeses WHERE id = ? AND computer_id = ?";
    if (this.#core.store.run(sql, id, computerId) === 0) notFound("The grant");
  }
}

const keyOf = (id: string) => `question ${id}`;

/** Accounts are shown to a workspace, whichever agent of it asks first. */
const holderOf = ({ agentId }: Asker, { tool }: ComputerWish) =>
  tool === "accounts" ? "" : agentId;
