// Prints the rows that font files give the table of metric profiles:
//   node packages/core/scripts/print-metric-profile.mjs SOURCE FONT...
// SOURCE is office-mac, macos-system, macos-supplemental or published-open-font.

import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { runnerImport } from "vite";

/**
 * Reads font files and prints a JSON object for each, as a row of the profile table. Two loaded
 * modules supply the parsed metrics and the offsets of the font's tables; the remaining fields are
 * read straight from the bytes, names from the name table and vertical forms from GSUB and cmap.
 * SOURCE goes into each row as given. A font that lacks a needed table or a family name ends the
 * run with an error, after the rows before it are printed.
 */
const [source, ...files] = process.argv.slice(2);
if (files.length === 0) {
  console.error("usage: print-metric-profile.mjs SOURCE FONT...");
  process.exit(1);
}
/** @param {string} name */
const load = async (name) =>
  (await runnerImport(fileURLToPath(new URL(`../src/fonts/tables/${name}`, import.meta.url))))
    .module;
const { readSfntMetrics } = /** @type {typeof import("../src/fonts/tables/sfnt-metrics.ts")} */ (
  await load("sfnt-metrics.ts")
);
const { readSfntTables } = /** @type {typeof import("../src/fonts/tables/sfnt-tables.ts")} */ (
  await load("sfnt-tables.ts")
);

const verticalCharacters = [
  ..."()<>[]{}…‥‐←→↑↓―∥、。ー～＝＿￣｜（）〔〕［］｛｝〈〉《》「」『』【】〖〗",
];

// Has to stay below the constants that profileOf uses: functions are hoisted, but constants are
// not usable before their line. The comma after each object lets the rows go into an array.
for (const file of files) console.log(`${JSON.stringify(profileOf(readFileSync(file)), null, 2)},`);

/** @param {Buffer} bytes */
function profileOf(bytes) {
  // A Buffer can begin inside a larger ArrayBuffer, so its offset and length must go along.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const metrics = readSfntMetrics(bytes);
  const tables = readSfntTables(view);
  const os2 = tables?.get("OS/2")?.offset;
  const post = tables?.get("post")?.offset;
  const names = readNames(view, tables?.get("name")?.offset);
  if (!metrics || os2 === undefined || post === undefined || !names.family) {
    throw new Error("not a font file with the tables that a profile needs");
  }
  const selection = view.getUint16(os2 + 62);
  const { stacked, vrt2Only } = readVerticalForms(view, tables);
  // Decoration holds position before thickness, first for the underline from post, then for the
  // strikeout from OS/2, hence 28 before 26. Empty strings and a false flag spread to nothing,
  // which leaves their keys out of the row.
  return {
    source,
    family: names.family,
    aliases: [...names.aliases],
    weight: view.getUint16(os2 + 4),
    style: selection & 1 ? "italic" : "normal",
    unitsPerEm: metrics.unitsPerEm,
    xAvgCharWidth: view.getInt16(os2 + 2),
    hhea: [metrics.hheaAscent, metrics.hheaDescent, metrics.hheaLineGap],
    win: [metrics.winAscent, metrics.winDescent],
    ...(metrics.useTypoMetrics && {
      typoMetrics: [metrics.typoAscent, metrics.typoDescent, metrics.typoLineGap],
    }),
    farEastCodePage: metrics.farEastCodePage ?? false,
    panose: [view.getUint8(os2 + 32), view.getUint8(os2 + 33)],
    decoration: [
      view.getInt16(post + 8),
      view.getInt16(post + 10),
      view.getInt16(os2 + 28),
      view.getInt16(os2 + 26),
    ],
    ...(stacked && { stackedVerticalGlyphs: stacked }),
    ...(vrt2Only && { stackedVrt2OnlyGlyphs: vrt2Only }),
  };
}

/**
 * Typographic names go before the old four-style ones.
 * @param {DataView} view
 * @param {number | undefined} table
 */
function readNames(view, table) {
  /** @type {Set<string>} */
  const aliases = new Set();
  /** @type {Map<number, string>} */
  const english = new Map();
  if (table === undefined) return { family: undefined, aliases };
  const strings = table + view.getUint16(table + 4);
  const decoder = new TextDecoder("utf-16be");
  for (let index = 0; index < view.getUint16(table + 2); index++) {
    const record = table + 6 + index * 12;
    const id = view.getUint16(record + 6);
    // Platform 3 is Windows, whose names are UTF-16 as the decoder expects. The ids are family,
    // full name, PostScript name and typographic family.
    if (view.getUint16(record) !== 3 || ![1, 4, 6, 16].includes(id)) continue;
    // The array is laid over the whole underlying buffer, not over the view, so the view's own
    // offset has to be added.
    const start = view.byteOffset + strings + view.getUint16(record + 10);
    const name = decoder.decode(new Uint8Array(view.buffer, start, view.getUint16(record + 8)));
    aliases.add(name);
    // Aliases collect the names of all languages, but the family is taken from American English
    // alone.
    if (view.getUint16(record + 4) === 0x409) english.set(id, name);
  }
  return { family: english.get(16) ?? english.get(1), aliases };
}

/**
 * Which of the characters have vertical forms, from the single substitutions of
 * the face's vert and vrt2 features.
 * @param {DataView} view
 * @param {import("../src/fonts/tables/sfnt-tables.ts").SfntTables | undefined} tables
 */
function readVerticalForms(view, tables) {
  const gsub = tables?.get("GSUB")?.offset;
  const cmap = tables?.get("cmap")?.offset;
  if (gsub === undefined || cmap === undefined) return { stacked: "", vrt2Only: "" };
  const vert = substitutedGlyphs(view, gsub, "vert");
  const vrt2 = substitutedGlyphs(view, gsub, "vrt2");
  const glyphs = verticalCharacters.map((character) => glyphOf(view, cmap, character));
  const stacked = verticalCharacters.filter((_, index) => vert.has(glyphs[index] ?? 0));
  // A character that both features substitute is listed under stacked only.
  const vrt2Only = verticalCharacters.filter(
    (character, index) => vrt2.has(glyphs[index] ?? 0) && !stacked.includes(character),
  );
  return { stacked: stacked.join(""), vrt2Only: vrt2Only.join("") };
}

/**
 * @param {DataView} view
 * @param {number} gsub
 * @param {string} wanted
 */
function substitutedGlyphs(view, gsub, wanted) {
  /** @type {Set<number>} */
  const glyphs = new Set();
  const features = gsub + view.getUint16(gsub + 6);
  const lookups = gsub + view.getUint16(gsub + 8);
  // A tag can occur in several records, for instance one for each script, so the loop goes on
  // after a match and the set merges the glyphs.
  for (let index = 0; index < view.getUint16(features); index++) {
    const record = features + 2 + index * 6;
    const tag = [0, 1, 2, 3].map((at) => String.fromCharCode(view.getUint8(record + at))).join("");
    if (tag !== wanted) continue;
    const feature = features + view.getUint16(record + 4);
    for (let at = 0; at < view.getUint16(feature + 2); at++) {
      const number = view.getUint16(feature + 4 + at * 2);
      const lookup = lookups + view.getUint16(lookups + 2 + number * 2);
      for (let sub = 0; sub < view.getUint16(lookup + 4); sub++) {
        let subtable = lookup + view.getUint16(lookup + 6 + sub * 2);
        let type = view.getUint16(lookup);
        // An extension subtable wraps another one: it holds the real type and a 32-bit offset from
        // its own start.
        if (type === 7) {
          type = view.getUint16(subtable + 2);
          subtable += view.getUint32(subtable + 4);
        }
        if (type !== 1) continue;
        for (const glyph of coveredGlyphs(view, subtable + view.getUint16(subtable + 2))) {
          glyphs.add(glyph);
        }
      }
    }
  }
  return glyphs;
}

/**
 * @param {DataView} view
 * @param {number} coverage
 */
function coveredGlyphs(view, coverage) {
  const glyphs = [];
  // Format 1 lists single glyphs of two bytes. Otherwise there are ranges of six bytes, and one
  // from 10 to 12 yields 10, 11 and 12.
  const isList = view.getUint16(coverage) === 1;
  for (let index = 0; index < view.getUint16(coverage + 2); index++) {
    const first = view.getUint16(coverage + 4 + index * (isList ? 2 : 6));
    const last = isList ? first : view.getUint16(coverage + 6 + index * 6);
    for (let glyph = first; glyph <= last; glyph++) glyphs.push(glyph);
  }
  return glyphs;
}

/**
 * Through the map of the basic plane, where all these characters lie.
 * @param {DataView} view
 * @param {number} cmap
 * @param {string} character
 */
function glyphOf(view, cmap, character) {
  const code = character.charCodeAt(0);
  for (let index = 0; index < view.getUint16(cmap + 2); index++) {
    const table = cmap + view.getUint32(cmap + 8 + index * 8);
    if (view.getUint16(table) !== 4) continue;
    // The length in bytes of each parallel array, two for each segment. With two segments it is 4:
    // ends start at 14, starts at 20, deltas at 24 and range offsets at 28.
    const size = view.getUint16(table + 6);
    for (let at = 0; at < size; at += 2) {
      // Segments are sorted by their end, so the first that ends at or after the code is the only
      // one that can hold it.
      if (code > view.getUint16(table + 14 + at)) continue;
      const first = view.getUint16(table + 16 + size + at);
      if (code < first) return 0;
      const offsetAt = table + 16 + 3 * size + at;
      const offset = view.getUint16(offsetAt);
      const delta = view.getUint16(table + 16 + 2 * size + at);
      // Deltas wrap at 65,536: code 0x3001 with delta 0xD000 gives glyph 1.
      if (offset === 0) return (code + delta) & 0xffff;
      // The offset counts bytes from the place where it is itself stored.
      const glyph = view.getUint16(offsetAt + offset + 2 * (code - first));
      return glyph === 0 ? 0 : (glyph + delta) & 0xffff;
    }
  }
  return 0;
}
