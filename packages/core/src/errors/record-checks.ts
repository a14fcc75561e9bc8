// Tests that values from other threads must pass before they count as what they claim to be.

/** U+0000 to U+001F and U+007F, but not the controls above it. */
const controlCharacter = /[^\P{Cc}\x80-\x9f]/u;
const identifier = /^[a-z0-9][a-z0-9-]{0,127}$/;

export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** A whole number from 0 to 2^53 − 1. */
export function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}

export function isPlainText(value: unknown, longest: number): value is string {
  return (
    typeof value === "string" &&
    value.length > 0 &&
    value.length <= longest &&
    !controlCharacter.test(value)
  );
}

export function isIdentifier(value: unknown): value is string {
  return typeof value === "string" && identifier.test(value);
}
