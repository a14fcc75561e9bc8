// Credits. Amounts are millionths, as text or number, larger than a double holds
// exactly; whatever cannot be read counts as nothing rather than failing a screen.

import type { BillingStatus } from "@orvane/protocol/records/workspace";
import { formatLocaleNumber } from "../i18n/format.ts";

const MILLIONTHS = 1_000_000n;

export function readAmount(amount: string | number | null | undefined): bigint {
  try {
    return BigInt(typeof amount === "number" ? Math.trunc(amount) : (amount ?? 0));
  } catch {
    return 0n;
  }
}

/** To some, 1.000 is a thousand, though it equals 1. */
export function areWholeCredits(text: string): boolean {
  return /^\d+$/.test(text) && Number.isSafeInteger(Number(text));
}

/** Nothing is bought here: there are no plans, and no balance that could be left. */
export function isUnpaid(status: BillingStatus | undefined): boolean {
  return status !== undefined && (!status.enabled || status.plan === "local");
}

export type CreditsBlock = "credits" | "member_paused" | "member_limit";

export function creditsBlockReason(status: BillingStatus | undefined): CreditsBlock | null {
  if (!status?.enabled) return null;
  if (status.depleted) return "credits";
  if (!status.member_limit?.reached) return null;
  return status.member_limit.limit === "0" ? "member_paused" : "member_limit";
}

export function isCreditsBlocked(status: BillingStatus | undefined): boolean {
  return creditsBlockReason(status) !== null;
}

/** Whole credits, or with as many decimals as are asked for. */
export function formatCredits(
  amount: string | number,
  locale: string,
  rounding: "down" | "up" = "down",
  decimals: 0 | 3 = 0,
): string {
  const value = readAmount(amount);
  const size = value < 0n ? -value : value;
  const step = MILLIONTHS / 10n ** BigInt(decimals);
  const steps = size / step + (rounding === "up" && size % step !== 0n ? 1n : 0n);
  const shown = formatLocaleNumber(locale, Number(steps) / 10 ** decimals, {
    maximumFractionDigits: decimals,
  });
  return (value < 0n ? "−" : "") + shown;
}

/** A free plan with no more than this left is reminded. */
export const LOW_CREDIT_THRESHOLD = 500n * MILLIONTHS;

export function isLowFreeCredit(status: BillingStatus | undefined): boolean {
  if (!status?.enabled || status.plan !== "free" || isCreditsBlocked(status)) return false;
  const balance = readAmount(status.balance);
  return balance > 0n && balance <= LOW_CREDIT_THRESHOLD;
}

/** The last tenth of one's own monthly limit. */
export function isOwnLimitNear(status: BillingStatus | undefined): boolean {
  const { left, limit, reached = false } = status?.member_limit ?? {};
  if (!status?.enabled || left === undefined || reached) return false;
  return readAmount(left) * 10n <= readAmount(limit);
}

export function planIdOf(priceId: string): string {
  return /^(pro|business)_\d+$/.exec(priceId)?.[1] ?? priceId;
}
