// Why a model gave no answer, or not all of it, as its message tells: what pages have a text
// for, and where that leaves something open, the reason and what can be done.

import { ModelTrouble, type ModelTroubleKind } from "@orvane/model-servers";
import type { CoreBase } from "../../core-base.ts";
import type { Reply } from "../answers/reply.ts";
import type { Task } from "./mind.ts";
import { SCRIPTED_MODEL } from "./who-thinks.ts";

/** What the pages call it. */
const codes: Readonly<Record<ModelTroubleKind, string>> = {
  unknown_model: "model_error",
  unreachable: "model_error",
  refused_key: "model_error",
  busy: "rate_limited",
  overloaded: "overloaded",
  too_long: "request_too_large",
  cut_short: "interrupted",
  endless: "turn_limit",
  silent: "turn_limit",
  blocked: "content_blocked",
  broken: "model_error",
};

const ways: Readonly<Partial<Record<ModelTroubleKind, string>>> = {
  unknown_model: "Choose another model in this agent's profile.",
  unreachable: "Start it, or choose another model in this agent's profile.",
  refused_key: "Check the server's key in models.json.",
  cut_short: "Ask for the rest, and it goes on from here.",
  endless: "Ask for less at once, or choose another model in this agent's profile.",
  silent: "Ask again, or choose another model in this agent's profile.",
  broken: "Ask again, or choose another model in this agent's profile.",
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
const passing: readonly ModelTroubleKind[] = [
  "unreachable",
  "busy",
  "overloaded",
  "silent",
  "broken",
];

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

export function troubleOf(core: CoreBase, task: Task, error: unknown): Partial<Reply> {
  if (error instanceof TurnEnded) return { error: error.code };
  if (!(error instanceof ModelTrouble)) throw error;
  const { kind, message, quoted } = error;
  const way = ways[kind];
  return {
    error: codes[kind],
    ...(passing.includes(kind) && hasOtherMinds(core, task) && { recoveryHint: true }),
    ...(way && {
      isExplained: true,
      blocks: [
        { type: "text", text: `${message.replace(/\.$/, "")}. ${way}` },
        // It is shown as it stands, and never read as markup.
        ...(quoted ? [{ type: "quote", text: quoted } as const] : []),
      ],
    }),
  };
}
