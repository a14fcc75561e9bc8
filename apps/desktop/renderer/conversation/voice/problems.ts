// Why voice input did not work, in words that say how to go on.

import type { CoreError, CoreErrorCategory } from "@orvane/protocol/core-protocol";
import type { BillingStatus } from "@orvane/protocol/records/workspace";
import type { CreditsBlock } from "../../data/billing.ts";

/**
 * The codes are also parts of message keys, so a new one needs its text under
 * settings.threads.speech_error_.
 */
export type SpeechProblem =
  | CreditsBlock
  | "permission"
  | "no_microphone"
  | "unsupported"
  | "short"
  | "large"
  | "interrupted"
  | "busy"
  | "empty"
  | "failed";

export function speechProblemText(problem: SpeechProblem) {
  if (problem === "no_microphone") return "desktop.voice.no_microphone";
  // The const assertion keeps the key a literal type instead of a plain string; "short" gives
  // settings.threads.speech_error_short.
  return problem === "permission"
    ? "desktop.voice.permission_denied"
    : (`settings.threads.speech_error_${problem}` as const);
}

/**
 * A null entry is an answer of its own: the code is known, and the user is told nothing. A code
 * that isn't listed gives undefined and goes on to its category.
 */
const problemsByCode = new Map<string, SpeechProblem | null>([
  ["speech_cancelled", null],
  ["speech_scope_changed", null],
  ["speech_too_short", "short"],
  ["speech_interrupted", "interrupted"],
  ["credits_depleted", "credits"],
  ["speech_rate_limited", "busy"],
  ["speech_concurrency_limited", "busy"],
  ["speech_no_speech", "empty"],
  ["speech_audio_too_large", "large"],
]);

const problemsByCategory = new Map<CoreErrorCategory, SpeechProblem | null>([
  ["auth", null],
  ["quota", "credits"],
  ["rate_limit", "busy"],
]);

/** Null where nothing needs to be said. */
export function speechProblemOf(
  { code, category }: CoreError,
  billing: BillingStatus | undefined,
): SpeechProblem | null {
  // The limit is text, so it is compared with "0" and not with 0. Without billing data the answer
  // is "member_limit".
  if (code === "budget_exceeded")
    return billing?.member_limit?.limit === "0" ? "member_paused" : "member_limit";
  // The code is asked before the category, and null counts as found: speech_cancelled ends here
  // with null, whatever its category.
  for (const known of [problemsByCode.get(code), problemsByCategory.get(category)])
    if (known !== undefined) return known;
  return "failed";
}
