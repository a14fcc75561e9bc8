/*
 * Runs one table of ledger entries through the functions that read amount, direction and label,
 * and compares all three at once, so that they are seen to agree about the same entry.
 */
import type { LedgerEntry } from "@orvane/protocol/records/billing";
import { expect, test } from "vitest";
import { addsCredits, ledgerEntryAmount, ledgerEntryKindKey } from "./ledger.ts";

/**
 * The given fields are spread last and so replace the empty defaults. A case names only what it is
 * about.
 */
function entry(kind: string, amount: string, fields: Partial<LedgerEntry> = {}): LedgerEntry {
  return {
    id: "e1",
    kind,
    description: "",
    amount,
    measured: null,
    subscription_debit: null,
    balance_after: "0",
    created_at: "2026-03-02T10:00:00Z",
    input_tokens: null,
    output_tokens: null,
    model_id: null,
    agent: null,
    session_id: null,
    ...fields,
  };
}

// The usage rows show the order of preference: 1200000 measured beats the amount of -1000000, then
// comes the debit, then the amount with its sign turned.
test.each([
  [entry("usage", "-1000000", { measured: "1200000" }), 1_200_000n, false, "kind_usage"],
  [entry("usage", "-1000000", { subscription_debit: "900000" }), 900_000n, false, "kind_usage"],
  [entry("usage", "-1000000"), 1_000_000n, false, "kind_usage"],
  [entry("subscription_grant", "5", { description: "free:2026" }), 5n, true, "kind_free_credit"],
  [entry("subscription_grant", "0", { description: "free:2026" }), 0n, true, "kind_plan_ended"],
  [entry("adjustment", "-7", { description: "Prepaid term ended" }), -7n, false, "kind_plan_ended"],
  [entry("gift", "3"), 3n, true, "kind_gift"],
])("An entry of the credit history: %j", (one, amount, adds, kind) => {
  expect([ledgerEntryAmount(one), addsCredits(one), ledgerEntryKindKey(one)]).toEqual([
    amount,
    adds,
    kind,
  ]);
});
