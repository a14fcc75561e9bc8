// The values that cards compute with, and how one kind becomes another.

export type UiValue = number | string | boolean | null;
/** `undefined` is a name that nobody declared, or a computation that failed. */
export type ExpressionValue = UiValue | undefined;
export type UiState = Readonly<Record<string, UiValue>>;

export function toUiNumber(value: ExpressionValue): number {
  if (typeof value === "number") return value;
  if (typeof value === "boolean") return value ? 1 : 0;
  return typeof value === "string" && value.trim() !== "" ? Number(value) : Number.NaN;
}

export function toUiText(value: ExpressionValue): string {
  return typeof value === "number" ? formatUiNumber(value) : String(value ?? "");
}

export function isUiTruthy(value: ExpressionValue): boolean {
  return Boolean(value);
}

/**
 * Halves go away from zero, or up where `half` is 1. What counts as one is the number as people
 * write it, with 15 digits: 2.175, though its binary form is less.
 */
export function roundUiNumber(value: number, decimals: number, half = Math.sign(value)): number {
  // Written with another exponent, since 1.005 * 100 is less than 100.5.
  const [digits, exponent] = value.toExponential().split("e");
  const scaled = Number(`${digits}e${Number(exponent) + decimals}`);
  if (!(Math.abs(scaled) < 1e15)) return Number(value.toFixed(decimals));
  // Bounded, so that numbers of 16 digits keep their last one.
  const unwritten = Math.min(Math.abs(scaled) * 1e-15, 0.001);
  return Math.round(scaled + half * unwritten) / 10 ** decimals;
}

/** The shortest text of the number rounded to so many decimals. */
export function formatUiNumber(value: number, decimals = 10): string {
  if (Number.isNaN(value)) return "—";
  if (!Number.isFinite(value)) return value > 0 ? "∞" : "-∞";
  return String(roundUiNumber(value, Math.min(20, Math.max(0, decimals))));
}
