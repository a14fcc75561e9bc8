/*
 * Checks which problem an error is shown as, given its category, its code and the member's limit;
 * null means that there is nothing to show.
 */
import type { CoreErrorCategory } from "@orvane/protocol/core-protocol";
import { expect, test } from "vitest";
import { speechProblemOf } from "./problems.ts";

// A limit of "0" tells paused from limited only for budget_exceeded. "constructor" is a name that
// plain objects inherit, and it must still come out as "failed".
test.each<[category: CoreErrorCategory, code: string, limit: string, problem: string | null]>([
  ["quota", "budget_exceeded", "0", "member_paused"],
  ["quota", "budget_exceeded", "500", "member_limit"],
  ["quota", "anything_else", "0", "credits"],
  ["internal", "speech_cancelled", "0", null],
  ["auth", "signed_out", "0", null],
  ["internal", "constructor", "0", "failed"],
])("%s, %s with a limit of %s: %s", (category, code, limit, problem) => {
  const billing = {
    enabled: true,
    plan: "pro",
    balance: "0",
    depleted: false,
    member_limit: { reached: true, limit },
  };
  const error = { category, code, message: "", retryable: false };
  expect(speechProblemOf(error, billing)).toBe(problem);
});
