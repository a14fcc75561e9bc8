/**
 * What a table has under a name that a file gives. Plain objects also answer to names that
 * nobody gave them, such as "constructor"; here these find nothing.
 */
export function entryOf<Value>(
  table: Readonly<Record<string, Value>>,
  name: string | null | undefined,
): Value | undefined {
  return typeof name === "string" && Object.hasOwn(table, name) ? table[name] : undefined;
}
