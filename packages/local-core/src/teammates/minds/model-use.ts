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
      core.store.insert("model_uses", {
        id: randomUUID(),
        workspace_id: workspaceId,
        agent_id: agentId,
        account_id: personId ?? null,
        conversation_id: conversationId,
        model,
        input_tokens: usage.input,
        output_tokens: usage.output,
        millionths: costOf({ price }, usage),
        created_at: Date.now(),
      });
      changes.spending(workspaceId, personId, agentId);
    }),
  );
}
