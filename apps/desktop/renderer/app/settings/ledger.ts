// How the entries of the credit history are read.

import type { LedgerEntry, LedgerFilter } from "@orvane/protocol/records/billing";
import { readAmount } from "../../data/billing.ts";

export const LEDGER_FILTERS: readonly LedgerFilter[] = ["all", "usage", "credits"];

/**
 * Usage is given as what was taken, normally positive; other kinds keep their own sign.
 */
export function ledgerEntryAmount(entry: LedgerEntry): bigint {
  const { kind, amount, measured, subscription_debit: debit } = entry;
  if (kind !== "usage") return readAmount(amount);
  // Only null falls through, so a measured "0" still counts.
  const taken = measured ?? debit;
  return taken === null ? -readAmount(amount) : readAmount(taken);
}

export function addsCredits(entry: LedgerEntry): boolean {
  // The kind is asked first, because usage would pass the test for zero or more.
  return entry.kind !== "usage" && ledgerEntryAmount(entry) >= 0n;
}

export function ledgerEntryKindKey({ kind, description, amount }: LedgerEntry): string {
  if (kind === "subscription_grant" && description.startsWith("free:"))
    return readAmount(amount) > 0n ? "kind_free_credit" : "kind_plan_ended";
  if (kind === "adjustment" && description === "Prepaid term ended") return "kind_plan_ended";
  // A kind without a text is caught by LedgerEntryRow, which shows it raw.
  return `kind_${kind}`;
}
