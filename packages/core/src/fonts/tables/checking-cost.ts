// Before the page draws with a font it checks the whole file, and reads names and character
// maps as often as the file points to them. A small file can point to the same bytes again
// and again, and so keep the page busy for minutes. What the tables ask for is summed up
// here first; sound fonts stay far below the limits.

import { readSfntTables, type SfntTable } from "./sfnt-metrics.ts";

const mostNameBytes = 1 << 20;
const mostMapEntries = 1 << 19;

/** False for whatever is no plain TrueType or OpenType font, too. */
export function isCheapToCheck(bytes: Uint8Array): boolean {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    const tables = readSfntTables(view);
    const name = tables?.get("name");
    const cmap = tables?.get("cmap");
    return (
      tables !== undefined &&
      (!name || isWithinLimit(nameLengths(view, name), mostNameBytes)) &&
      (!cmap || isWithinLimit(mapSizes(view, cmap), mostMapEntries))
    );
  } catch (error) {
    if (error instanceof RangeError) return false;
    throw error;
  }
}

function isWithinLimit(sizes: Iterable<number>, limit: number): boolean {
  let sum = 0;
  for (const size of sizes) {
    sum += size;
    if (sum > limit) return false;
  }
  return true;
}

function* nameLengths(view: DataView, { offset }: SfntTable): Generator<number> {
  const count = view.getUint16(offset + 2);
  for (let index = 0; index < count; index++) yield view.getUint16(offset + 14 + 12 * index);
  if (view.getUint16(offset) === 0) return;
  const languages = offset + 6 + 12 * count;
  const languageCount = view.getUint16(languages);
  for (let index = 0; index < languageCount; index++) {
    yield view.getUint16(languages + 2 + 4 * index);
  }
}

/** Each counts for something, so that a list without end comes to the limit as well. */
function* mapSizes(view: DataView, { offset }: SfntTable): Generator<number> {
  const count = view.getUint16(offset + 2);
  for (let index = 0; index < count; index++) {
    const map = offset + view.getUint32(offset + 8 + 8 * index);
    const format = view.getUint16(map);
    if (format === 14) yield* variationSizes(view, map);
    else if (format === 12 || format === 13) yield 1 + view.getUint32(map + 12);
    else yield format === 4 ? 0x10000 : 0x100;
  }
}

function* variationSizes(view: DataView, map: number): Generator<number> {
  const count = view.getUint32(map + 6);
  for (let index = 0; index < count; index++) {
    yield 1;
    for (const at of [13, 17]) {
      const list = view.getUint32(map + at + 11 * index);
      if (list !== 0) yield view.getUint32(map + list);
    }
  }
}
