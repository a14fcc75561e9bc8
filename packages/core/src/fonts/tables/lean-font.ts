// Makes the font that the page gets of one that came with a document. The page checks every
// byte of a font on its own thread, and follows what the file points to, however often it
// does. So a worker copies what text is drawn with, and nothing else: one character map,
// written anew, no names, and of the many thousand East Asian signs those that are written
// somewhere in the document.

import { joinBytes } from "../../join-bytes.ts";
import {
  addGroup,
  type CharacterGroup,
  type CharacterMap,
  readCharacterMap,
} from "./character-map.ts";
import {
  areGlyphsShort,
  type GlyphOutlines,
  partsOfGlyph,
  readGlyphOutlines,
} from "./glyph-outlines.ts";
import { areProgramsShort } from "./outline-programs.ts";
import { readSfntTables, type SfntTable } from "./sfnt-tables.ts";
import { writeFont } from "./write-font.ts";

/** Those that lay out and draw text, as they are. */
const copiedTables = [
  ...["BASE", "CBDT", "CBLC", "CFF ", "COLR", "CPAL", "GDEF", "GPOS", "GSUB", "HVAR"],
  ...["MVAR", "OS/2", "STAT", "SVG ", "VORG", "VVAR", "avar", "cvar", "cvt ", "fpgm", "fvar"],
  ...["gasp", "glyf", "gvar", "head", "hhea", "hmtx", "kern", "loca", "maxp", "prep", "sbix"],
  ...["vhea", "vmtx"],
];

/** Smaller fonts are checked in no time, with all of their signs. */
const LARGE_OUTLINES = 1024 * 1024;

/** Ideographs and Hangul syllables: no other character is ever drawn as one of them. */
const manySigns = [
  [0x3400, 0x4dbf],
  [0x4e00, 0x9fff],
  [0xac00, 0xd7a3],
  [0xf900, 0xfaff],
  [0x20000, 0x3ffff],
] as const;

export type SignSet = Pick<ReadonlySet<number>, "has">;

/** Undefined for what is no font, or a damaged one. */
export function leanFont(
  bytes: Uint8Array,
  writtenSigns: () => SignSet,
): Uint8Array<ArrayBuffer> | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    const tables = readSfntTables(view);
    const cmap = tables?.get("cmap");
    if (!tables || !cmap) return undefined;
    const bytesOf = ({ offset, length }: SfntTable) => bytes.subarray(offset, offset + length);
    const parts = new Map<string, Uint8Array>();
    for (const tag of copiedTables) {
      const table = tables.get(tag);
      if (table) parts.set(tag, bytesOf(table));
    }
    const programs = parts.get("CFF ");
    if (programs && !areProgramsShort(programs)) return undefined;
    let map = readCharacterMap(view, cmap);
    const outlines = parts.has("glyf") ? readGlyphOutlines(parts) : undefined;
    if (outlines && !areGlyphsShort(outlines)) return undefined;
    if (outlines && outlines.glyf.byteLength > LARGE_OUTLINES) {
      const kept = withoutOtherSigns(map, writtenSigns());
      const lean = keptOutlines(parts.get("head")!, outlines, map, kept);
      for (const [tag, table] of lean) parts.set(tag, table);
      map = kept;
    }
    parts.set("cmap", writeCharacterMap(map));
    parts.set("name", Uint8Array.of(0, 0, 0, 0, 0, 6));
    const post = tables.get("post");
    if (post) parts.set("post", withoutNames(bytesOf(post)));
    return writeFont(parts, view.getUint32(0));
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

function withoutOtherSigns(map: CharacterMap, signs: SignSet): CharacterMap {
  const { isShared } = map;
  const groups: CharacterGroup[] = [];
  for (const { first, last, glyph } of map.groups) {
    const keep = (from: number, to: number) =>
      addGroup(groups, from, to, isShared ? glyph : glyph + from - first, isShared);
    let from = first;
    for (const [firstSign, lastSign] of manySigns) {
      if (lastSign < from || firstSign > last) continue;
      keep(from, firstSign - 1);
      const end = Math.min(last, lastSign);
      for (let code = Math.max(from, firstSign); code <= end; code++) {
        if (signs.has(code)) keep(code, code);
      }
      from = end + 1;
    }
    keep(from, last);
  }
  return { ...map, groups };
}

/**
 * A glyph may belong to no character, to characters that were all dropped, or to one that
 * the new map keeps.
 */
const use = { unmapped: 0, dropped: 1, kept: 2 } as const;

/** Glyphs of dropped characters are left empty, and with them what only they are made of. */
function keptOutlines(
  head: Uint8Array,
  outlines: GlyphOutlines,
  whole: CharacterMap,
  kept: CharacterMap,
): [string, Uint8Array][] {
  const { glyf, starts } = outlines;
  const uses = new Uint8Array(starts.length - 1);
  markGlyphs(whole, uses, use.dropped);
  markGlyphs(kept, uses, use.kept);
  const dropped = Array.from(uses.keys()).filter((glyph) => uses[glyph] === use.dropped);
  markParts(dropped, uses, use.unmapped, use.dropped, outlines);
  const others = Array.from(uses.keys()).filter((glyph) => uses[glyph] !== use.dropped);
  markParts(others, uses, use.dropped, use.kept, outlines);

  const places = new DataView(new ArrayBuffer(starts.length * 4));
  const pieces: Uint8Array[] = [];
  let size = 0;
  for (const [glyph, state] of uses.entries()) {
    const [start = 0, end = 0] = starts.subarray(glyph);
    if (state !== use.dropped) {
      pieces.push(new Uint8Array(glyf.buffer, glyf.byteOffset + start, end - start));
      size += end - start;
    }
    places.setUint32((glyph + 1) * 4, size);
  }
  const longHead = Uint8Array.from(head);
  longHead[51] = 1;
  return [
    ["head", longHead],
    ["loca", new Uint8Array(places.buffer)],
    ["glyf", joinBytes(pieces)],
  ];
}

function markGlyphs({ groups, isShared }: CharacterMap, marks: Uint8Array, mark: number): void {
  for (const { first, last, glyph } of groups) {
    marks.fill(mark, glyph, glyph + (isShared ? 1 : last - first + 1));
  }
}

function markParts(
  open: number[],
  uses: Uint8Array,
  from: number,
  to: number,
  outlines: GlyphOutlines,
): void {
  for (let glyph = open.pop(); glyph !== undefined; glyph = open.pop()) {
    for (const part of partsOfGlyph(outlines, glyph)) {
      if (uses[part] !== from) continue;
      uses[part] = to;
      open.push(part);
    }
  }
}

function writeCharacterMap({ groups, isShared, isSymbolic }: CharacterMap): Uint8Array {
  // Text in symbol fonts is written with the low codes, too.
  const low = isSymbolic ? groups.flatMap(lowGroup) : [];
  const all = [...low, ...groups.filter(({ first }) => !isSymbolic || first > 0xff)];
  const view = new DataView(new ArrayBuffer(28 + all.length * 12));
  view.setUint16(2, 1);
  view.setUint16(4, 3);
  view.setUint16(6, 10);
  view.setUint32(8, 12);
  view.setUint16(12, isShared ? 13 : 12);
  view.setUint32(16, view.byteLength - 12);
  view.setUint32(24, all.length);
  for (const [index, { first, last, glyph }] of all.entries()) {
    view.setUint32(28 + index * 12, first);
    view.setUint32(32 + index * 12, last);
    view.setUint32(36 + index * 12, glyph);
  }
  return new Uint8Array(view.buffer);
}

function lowGroup({ first, last, glyph }: CharacterGroup): CharacterGroup[] {
  const from = Math.max(first, 0xf020);
  const to = Math.min(last, 0xf0ff);
  return from > to
    ? []
    : [{ first: from - 0xf000, last: to - 0xf000, glyph: glyph + from - first }];
}

function withoutNames(post: Uint8Array): Uint8Array {
  const header = new Uint8Array(32);
  header.set(post.subarray(0, 32));
  header.set([0, 3, 0, 0]);
  return header;
}
