// Fonts packed for the web. Only the small tables that the heights of lines rest on are
// unpacked: never the outlines, which are nearly all of a font.

import { readTag } from "./sfnt-tables.ts";
import { writeFont } from "./write-font.ts";

const metricTables = new Set(["head", "hhea", "OS/2", "cmap", "fvar", "avar", "MVAR"]);
const MOST_BYTES = 120 * 1024 * 1024;

/** An unpacked font as it is. Undefined for damaged ones, and for those that nothing unpacks. */
export async function unpackMetricTables(
  bytes: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array | undefined> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (bytes.length < 44 || view.getUint32(0) !== 0x774f4646) return bytes;
  const tables = new Map<string, Uint8Array>();
  const seen = new Set<string>();
  let size = 0;
  for (let index = 0, count = view.getUint16(12); index < count; index++) {
    const entry = 44 + index * 20;
    if (entry + 20 > bytes.length) return undefined;
    const tag = readTag(view, entry);
    if (seen.has(tag)) return undefined;
    seen.add(tag);
    if (!metricTables.has(tag)) continue;
    const [start, packed, whole] = [4, 8, 12].map((at) => view.getUint32(entry + at)) as [
      number,
      number,
      number,
    ];
    size += whole;
    if (start + packed > bytes.length || packed > whole || size > MOST_BYTES) return undefined;
    const stored = bytes.subarray(start, start + packed);
    const table = packed === whole ? stored : await inflate(stored, whole);
    if (!table) return undefined;
    tables.set(tag, table);
  }
  return writeFont(tables, view.getUint32(4));
}

/** Undefined unless exactly that much comes out. */
async function inflate(
  packed: Uint8Array<ArrayBuffer>,
  size: number,
): Promise<Uint8Array | undefined> {
  const table = new Uint8Array(size);
  let at = 0;
  try {
    const pieces = new Blob([packed]).stream().pipeThrough(new DecompressionStream("deflate"));
    for await (const piece of pieces) {
      if (at + piece.length > size) return undefined;
      table.set(piece, at);
      at += piece.length;
    }
  } catch {
    return undefined;
  }
  return at === size ? table : undefined;
}
