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

/** Without what sums and products leave behind the last digit: 0.575 * 100 is 57.49999999999999. */
export function asWritten(value: number, places = 0): number {
  // Large ones need all their digits for so many decimals.
  return Math.abs(value) * 10 ** places < 1e13 ? Number(value.toPrecision(15)) : value;
}

/** The shortest text of the number rounded to so many decimals. */
export function formatUiNumber(value: number, decimals = 10): string {
  if (Number.isNaN(value)) return "—";
  if (!Number.isFinite(value)) return value > 0 ? "∞" : "-∞";
  return String(Number(value.toFixed(Math.min(20, Math.max(0, decimals)))));
}
