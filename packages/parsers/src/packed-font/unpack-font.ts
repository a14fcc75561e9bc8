// Fonts for the web of old may be packed: an outer layer packs bytes, and below it the outlines
// are written in a short way of their own. What comes out is an ordinary font.

import { readTag } from "@orvane/core/fonts/tables/sfnt-tables";
import { writeFont } from "@orvane/core/fonts/tables/write-font";
import { readGlyphs } from "./glyph-reader.ts";
import { unpackBlock } from "./unpack-block.ts";

const HEADER_BYTES = 10;
/** The places of glyphs have four bytes. */
const LONG_PLACES = 1;
/** They serve the programs of glyphs, which are left behind, and are packed themselves. */
const leftOut = ["cvt ", "cvar", "fpgm", "prep", "hdmx", "VDMX", "LTSH", "loca"];

export function readTables(font: Uint8Array): Map<string, Uint8Array> {
  const view = new DataView(font.buffer, font.byteOffset, font.length);
  const tables = new Map<string, Uint8Array>();
  // Only the outlines may reach over other tables, since nobody knows yet where they end.
  let room = 2 * font.length;
  for (let left = view.getUint16(4), record = 12; left > 0; left -= 1, record += 16) {
    const tag = readTag(view, record);
    if (leftOut.includes(tag)) continue;
    const start = view.getUint32(record + 8);
    // Outlines end by themselves; some programs state how long they were before.
    const end = tag === "glyf" ? undefined : start + view.getUint32(record + 12);
    const table = font.subarray(start, end);
    room -= table.length;
    if (room < 0) throw new Error("The font is damaged");
    tables.set(tag, table.slice());
  }
  return tables;
}

export function unpackFont(packed: Uint8Array): Uint8Array<ArrayBuffer> {
  const header = new DataView(packed.buffer, packed.byteOffset, packed.length);
  // The second block and the third hold the programs of the glyphs.
  const end = header.getUint32(3) & 0xffffff;
  const stored = unpackBlock(packed.subarray(HEADER_BYTES, end), header.getUint8(0));
  const tables = readTables(stored);
  const [glyf, head, maxp] = ["glyf", "head", "maxp"].map((tag) => tables.get(tag));
  if (!glyf || !head || !maxp) throw new Error("The font is damaged");
  const glyphs = readGlyphs(glyf, new DataView(maxp.buffer).getUint16(4));
  new DataView(head.buffer).setInt16(50, LONG_PLACES);
  return writeFont(new Map([...tables, ...Object.entries(glyphs)]));
}
