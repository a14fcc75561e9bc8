// Why a model gave no answer, or not all of it, as its message tells: by its kind, for which pages
// have a text, and in the server's own words where those tell more.

import { ModelTrouble } from "@orvane/model-servers";
import { type ModelTroubleKind, remedyFor } from "@orvane/protocol/answer-troubles";
import { SCRIPTED_MODEL } from "@orvane/protocol/records/agents";
import type { CoreBase } from "../../core-base.ts";
import type { Reply } from "../answers/reply.ts";
import type { Task } from "./mind.ts";

/** There is a text for all there is to say. */
export class TurnEnded extends Error {
  readonly code: "limit_reached" | "interrupted";

  constructor(code: "limit_reached" | "interrupted") {
    super(code);
    this.code = code;
  }
}

/**
 * Somebody here who thinks with another model, or a program. What was done, and not told yet, they would do
 * once more.
 */
const canTakeOver = ({ store }: CoreBase, { agent, place }: Task): boolean =>
  store.has(
    `SELECT 1 FROM agents WHERE workspace_id = ? AND id <> ? AND archived_at IS NULL
       AND model IS NOT ? AND (program IS NOT NULL OR model IS NOT ?) AND NOT EXISTS (
         SELECT 1 FROM approvals WHERE agent_id = ? AND conversation_id = ? AND told_at IS NULL
           AND status IN ('running', 'done', 'stopped') AND record ->> '$.wish.tool' IS NOT 'read')`,
    agent.workspace_id,
    agent.id,
    agent.model,
    SCRIPTED_MODEL,
    agent.id,
    place.conversation.id,
  );

/** Where the server's own words tell what to mend. */
const saysMore: readonly ModelTroubleKind[] = [
  "model_failed",
  "model_key_refused",
  "model_missing",
  "model_refused",
  "model_resting",
  "model_used_up",
  "rate_limited",
];

/** `hasActed`: not all that was done has a record, such as commands that nobody was asked about. */
export function troubleOf(
  core: CoreBase,
  task: Task,
  error: unknown,
  hasActed: boolean,
): Partial<Reply> {
  if (error instanceof TurnEnded) return { error: error.code };
  if (!(error instanceof ModelTrouble)) throw error;
  const { kind, quoted } = error;
  return {
    error: kind,
    // Another model may answer meanwhile.
    ...(remedyFor(kind) === "time" &&
      !hasActed &&
      canTakeOver(core, task) && { recoveryHint: true }),
    // It is shown as it stands, and never read as markup.
    ...(quoted && saysMore.includes(kind) && { blocks: [{ type: "quote", text: quoted }] }),
  };
}
