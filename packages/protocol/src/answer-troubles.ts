// Who can do something about an answer that failed. What the core tries again by itself, and what
// pages offer beside the failure, goes by this table alone.

type Remedy =
  /** Nobody: it passes. */
  | "time"
  /** Whoever lent the model gives its server another key, or lends another one. */
  | "lender"
  /** Whoever may change the agent gives it another model. */
  | "profile"
  /** Whoever asked does it once more, or asks for less. */
  | "asker"
  /** Nobody: the same question fails the same way. */
  | "none";

const ofModels = {
  content_blocked: "none",
  model_cut_short: "asker",
  model_endless: "asker",
  model_failed: "time",
  model_key_refused: "lender",
  model_missing: "profile",
  model_offline: "time",
  model_refused: "asker",
  model_resting: "time",
  model_silent: "time",
  model_unreachable: "time",
  model_used_up: "lender",
  overloaded: "time",
  rate_limited: "time",
  request_too_large: "profile",
} as const satisfies Readonly<Record<string, Remedy>>;

/** These are also the codes of failed answers, for which pages have a text each. */
export type ModelTroubleKind = keyof typeof ofModels;

const remedies = new Map<string, Remedy>([
  ...Object.entries(ofModels),
  ["credits_depleted", "none"],
  ["limit_reached", "none"],
  // What it was for is done.
  ["unsaid", "none"],
]);

export const remedyFor = (code: string): Remedy => remedies.get(code) ?? "asker";
