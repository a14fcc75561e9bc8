// JSON that others wrote. What it costs to read goes by its values, not by its length: fifteen
// megabytes of brackets keep the parser busy for ten seconds, a text as long for a tenth of one.

/**
 * A page of a conversation may hold two megabytes of tables, and a cell with one digit takes four
 * bytes. However they are nested, so many values take about half a second to read.
 */
const MOST_VALUES = 1_000_000;
const [SPACE, QUOTE, BACKSLASH] = [32, 34, 92];
/** A comma, "[" and "{". */
const beforeValue = [44, 91, 123];

/**
 * Is given JSON piece by piece, and says whether it can still be read quickly: `all` counts what
 * several texts hold together.
 */
export function valueLimit(
  most = MOST_VALUES,
  all = { values: 0 },
): (piece: Uint8Array) => boolean {
  let isText = false;
  let isEscaped = false;
  return (piece) => {
    for (const byte of piece) {
      if (!isText) {
        if (byte === QUOTE) isText = true;
        else if (beforeValue.includes(byte)) all.values += 1;
      }
      // No text goes on in the next line, whatever stands between two pieces of JSON.
      else if (byte < SPACE) isText = isEscaped = false;
      else if (isEscaped) isEscaped = false;
      else if (byte === QUOTE) isText = false;
      else isEscaped = byte === BACKSLASH;
    }
    return all.values <= most;
  };
}

export function parseLimited(
  json: string,
  revive?: (name: string, value: unknown) => unknown,
): unknown {
  // No text has more values than letters, so those of short ones needn't be counted.
  if (json.length > MOST_VALUES && !valueLimit()(new TextEncoder().encode(json)))
    throw new RangeError(`It has more than ${MOST_VALUES} values`);
  return JSON.parse(json, revive);
}
