// What agents of this computer want to do for the workspaces of services. It is asked, shown
// and answered here alone: a service only learns that its person is asked, and what they said.
// Others write what these agents are told, so nothing is allowed ahead but the very same thing.

import { randomUUID } from "node:crypto";
import type { ApprovalStatus, ComputerApproval } from "@orvane/protocol/records/approvals";
import type { ComputerGrant } from "@orvane/protocol/records/computers";
import { isProtected } from "../computer/allowed.ts";
import type { WorkOrder } from "../computer/work.ts";
import type { CoreBase } from "../core-base.ts";
import { fail, notFound } from "../failure.ts";
import { Approval, canFollow } from "../teammates/approval.ts";
import { computerRecord } from "../teammates/approval-cards.ts";
import type { ComputerWish } from "../teammates/minds/mind.ts";
import { OpenQuestions } from "../teammates/open-questions.ts";
import type { SeenAnswers } from "./seen-answers.ts";

type Asker = Pick<WorkOrder, "computerId" | "computerName" | "agentId" | "agentName">;

interface LiveQuestion {
  readonly asker: Asker;
  readonly wish: ComputerWish;
}

interface GrantRow {
  readonly id: string;
  readonly agent: string;
  readonly wish: string;
}

const repeatable: readonly string[] = ["exec", "read", "list_dir", "search_files"];

export class LentQuestions {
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

  isAllowedAhead({ computerId, agentId }: Asker, wish: ComputerWish): boolean {
    const same = this.#sameAs(wish);
    const found =
      same &&
      this.#core.store.value(
        "SELECT 1 FROM lent_grants WHERE computer_id = ? AND agent_id = ? AND wish = ?",
        computerId,
        agentId,
        same,
      );
    return found === 1;
  }

  /**
   * Undefined for what is asked about every time: protected places, changes of files, and steps
   * that don't tell all that they do. Another one could look the same.
   */
  #sameAs(wish: ComputerWish): string | undefined {
    if (!repeatable.includes(wish.tool) || isProtected(wish, this.#core.config.v2DataDir))
      return undefined;
    return JSON.stringify([wish.tool, wish.input]);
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
    this.#keep(id, { ...shown, reach });
    const answer = this.#waiting.wait(id, stopped).then((said) => {
      // Nobody said so: it was stopped, or has lapsed.
      if (said === "no" || said === "late") this.#end(id, "expired");
      return new Approval(said, (outcome) => this.#end(id, outcome));
    });
    return { id, answer };
  }

  /** Undefined for questions of others. */
  find(id: string): ComputerApproval | undefined {
    const text = this.#seen.get(this.#accountKey, keyOf(id));
    if (text === undefined) return undefined;
    const record = JSON.parse(text) as ComputerApproval;
    if (this.#live.has(id)) return record;
    // Those that the last run left behind.
    if (record.status === "pending") return { ...record, status: "expired" };
    return record.status === "running" ? { ...record, status: "failed" } : record;
  }

  #keep(id: string, record: ComputerApproval): void {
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
    if (!isAllowed) this.#live.delete(id);
    this.#waiting.tell(id, isAllowed ? "yes" : "no");
    return decided;
  }

  #allowAlways({ asker, wish }: LiveQuestion, remember: string): void {
    const same = this.#sameAs(wish);
    if (remember !== "same" || same === undefined)
      fail("validation", "invalid_argument", "This can only be allowed once");
    this.#core.store.run(
      `INSERT OR IGNORE INTO lent_grants (id, computer_id, agent_id, agent, wish, created_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
      randomUUID(),
      asker.computerId,
      asker.agentId,
      asker.agentName,
      same,
      Date.now(),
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
      .all<GrantRow>(
        "SELECT * FROM lent_grants WHERE computer_id = ? ORDER BY created_at",
        computerId,
      )
      .map(({ id, agent, wish }) => {
        const [tool, input] = JSON.parse(wish) as [string, Readonly<Record<string, unknown>>];
        return {
          id,
          kind: "same",
          name: String(input.command ?? input.path ?? JSON.stringify(input.more ?? tool)),
          agent,
          title: "",
        };
      });
  }

  takeBack(computerId: string, id: string): void {
    const sql = "DELETE FROM lent_grants WHERE id = ? AND computer_id = ?";
    if (this.#core.store.run(sql, id, computerId) === 0) notFound("The grant");
  }
}

const keyOf = (id: string) => `question ${id}`;
