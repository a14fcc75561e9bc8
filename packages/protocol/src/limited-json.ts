// JSON that others wrote. What it costs to read goes by its values, not by its length: fifteen
// megabytes of brackets keep the parser busy for ten seconds, a text as long for a tenth of one.

/** Ten thousand people, with fifty facts about each. */
const MOST_VALUES = 500_000;
const [QUOTE, BACKSLASH] = [34, 92];
/** A comma, "[" and "{". */
const beforeValue = [44, 91, 123];

/** Is given JSON piece by piece, and says whether it can still be read quickly. */
export function valueLimit(): (piece: Uint8Array) => boolean {
  let values = 0;
  let isText = false;
  let isEscaped = false;
  return (piece) => {
    for (const byte of piece) {
      if (isEscaped) isEscaped = false;
      else if (byte === QUOTE) isText = !isText;
      else if (isText) isEscaped = byte === BACKSLASH;
      else if (beforeValue.includes(byte)) values += 1;
    }
    return values <= MOST_VALUES;
  };
}

export function parseLimited(
  json: string,
  revive?: (name: string, value: unknown) => unknown,
): unknown {
  if (!valueLimit()(new TextEncoder().encode(json)))
    throw new RangeError(`It has more than ${MOST_VALUES} values`);
  return JSON.parse(json, revive);
}
