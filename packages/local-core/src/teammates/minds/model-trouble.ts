// Why a model gave no answer, or not all of it, as its message tells: by a code that pages have
// a text for, and in the server's own words where those tell more.

import { ModelTrouble, type ModelTroubleKind } from "@orvane/model-servers";
import { SCRIPTED_MODEL } from "@orvane/protocol/records/agents";
import type { CoreBase } from "../../core-base.ts";
import type { Reply } from "../answers/reply.ts";
import type { Task } from "./mind.ts";

/** What the pages call it. They have a text for each, which says what can be done. */
const codes: Readonly<Record<ModelTroubleKind, string>> = {
  unknown_model: "model_missing",
  unreachable: "model_unreachable",
  refused_key: "model_key_refused",
  busy: "rate_limited",
  overloaded: "overloaded",
  too_long: "request_too_large",
  cut_short: "model_cut_short",
  endless: "model_endless",
  silent: "model_silent",
  blocked: "content_blocked",
  broken: "model_failed",
};

/** There is a text for all there is to say. */
export class TurnEnded extends Error {
  readonly code: "limit_reached" | "interrupted";

  constructor(code: "limit_reached" | "interrupted") {
    super(code);
    this.code = code;
  }
}

/** Another model may answer meanwhile. */
const passing: readonly ModelTroubleKind[] = ["busy", "overloaded", "silent", "broken"];

/** Somebody here who thinks with another model, or a program. */
function hasOtherMinds({ store }: CoreBase, { agent }: Task): boolean {
  const found = store.value(
    `SELECT 1 FROM agents WHERE workspace_id = ? AND id <> ? AND archived_at IS NULL
       AND model IS NOT ? AND (program IS NOT NULL OR model IS NOT ?)`,
    agent.workspace_id,
    agent.id,
    agent.model,
    SCRIPTED_MODEL,
  );
  return found !== undefined;
}

/** Where the server's own words tell what to mend. */
const saysMore: readonly ModelTroubleKind[] = ["unknown_model", "refused_key", "broken"];

export function troubleOf(core: CoreBase, task: Task, error: unknown): Partial<Reply> {
  if (error instanceof TurnEnded) return { error: error.code };
  if (!(error instanceof ModelTrouble)) throw error;
  const { kind, quoted } = error;
  return {
    error: codes[kind],
    ...(passing.includes(kind) && hasOtherMinds(core, task) && { recoveryHint: true }),
    // It is shown as it stands, and never read as markup.
    ...(quoted && saysMore.includes(kind) && { blocks: [{ type: "quote", text: quoted }] }),
  };
}
