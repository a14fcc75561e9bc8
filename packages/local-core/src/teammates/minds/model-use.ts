// What models cost: each answer is written into the ledger, and limits are measured by it.

import { randomUUID } from "node:crypto";
import type { Model } from "@orvane/model-servers";
import type { LocalCore } from "../../core.ts";
import type { Store } from "../../store/store.ts";
import { askerOf } from "../asker.ts";
import type { Task } from "./mind.ts";

export const MILLIONTHS_PER_CREDIT = 1_000_000;

export function startOfMonth(now = new Date()): number {
  return Date.UTC(now.getUTCFullYear(), now.getUTCMonth(), 1);
}

export function noteUse(
  core: LocalCore,
  task: Task,
  { id: model, price }: Model,
  { input, output }: { readonly input: number; readonly output: number },
): void {
  const { agent, place } = task;
  // A price for a million tokens is one in millionths for a single token.
  const millionths = Math.ceil((price?.input ?? 0) * input + (price?.output ?? 0) * output);
  core.attempt(() =>
    core.change((changes) => {
      core.store.run(
        `INSERT INTO model_uses (id, workspace_id, agent_id, account_id, conversation_id, model,
           input_tokens, output_tokens, millionths, created_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        randomUUID(),
        agent.workspace_id,
        agent.id,
        askerOf(core.store, task) ?? null,
        place.conversation.id,
        model,
        input,
        output,
        millionths,
        Date.now(),
      );
      changes.lists("/api/app/billing/ledger", "/api/app/billing/members");
    }),
  );
}

export function usedThisMonth(
  store: Store,
  column: "agent_id" | "account_id",
  workspaceId: string,
  id: string,
): number {
  return (
    store.value<number>(
      `SELECT sum(millionths) FROM model_uses
       WHERE workspace_id = ? AND ${column} = ? AND created_at >= ?`,
      workspaceId,
      id,
      startOfMonth(),
    ) ?? 0
  );
}

/** Of the agent, and of the person that it works for. A limit of 0 pauses at once. */
export function limitReached(store: Store, { agent, place }: Task): boolean {
  const { id, workspace_id: workspaceId, monthly_budget_credits: own } = agent;
  const isOver = (limit: number | null | undefined, used: () => number) =>
    typeof limit === "number" && used() >= limit * MILLIONTHS_PER_CREDIT;
  if (isOver(own, () => usedThisMonth(store, "agent_id", workspaceId, id))) return true;
  const personId = place.conversation.owner_id;
  if (!personId) return false;
  const limit = store.value<number | null>(
    "SELECT credit_limit FROM members WHERE workspace_id = ? AND account_id = ?",
    workspaceId,
    personId,
  );
  return isOver(limit, () => usedThisMonth(store, "account_id", workspaceId, personId));
}
