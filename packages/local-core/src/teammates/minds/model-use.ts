// Each answer of a model is written into the ledger.

import { randomUUID } from "node:crypto";
import type { Model, Usage } from "@orvane/model-servers";
import type { CoreBase } from "../../core-base.ts";
import type { Payer } from "../../workspace/spending.ts";

export interface User extends Payer {
  readonly conversationId: string;
}

/** A price for a million tokens is one in millionths for a single token. */
export const costOf = ({ price }: Pick<Model, "price">, { input, output }: Usage): number =>
  Math.ceil((price?.input ?? 0) * input + (price?.output ?? 0) * output);

export function noteUse(
  core: CoreBase,
  { workspaceId, agentId, personId, conversationId }: User,
  { id: model, price }: Pick<Model, "id" | "price">,
  usage: Usage,
): void {
  core.attempt(() =>
    core.change((changes) => {
      core.store.run(
        `INSERT INTO model_uses (id, workspace_id, agent_id, account_id, conversation_id, model,
           input_tokens, output_tokens, millionths, created_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        randomUUID(),
        workspaceId,
        agentId,
        personId ?? null,
        conversationId,
        model,
        usage.input,
        usage.output,
        costOf({ price }, usage),
        Date.now(),
      );
      changes.spending(workspaceId, personId, agentId);
    }),
  );
}
