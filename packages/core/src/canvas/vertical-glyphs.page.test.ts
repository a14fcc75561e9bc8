/*
 * Builds a small font whose glyph has a second form for vertical lines, registers it, and measures
 * one character inside and outside `withVerticalGlyphs`. `prepareVerticalGlyphs` must run before
 * the measuring, since it loads the second face that the swapped font list names. Releasing the
 * font's face then has to take that second face along.
 */
import { expect, test } from "vitest";
import { acquireRegisteredFace, releaseRegisteredFaces } from "../fonts/face-registry.ts";
import { buildSentinelFont } from "../fonts/route-sentinels.ts";
import { readSfntTables } from "../fonts/tables/sfnt-tables.ts";
import { writeFont } from "../fonts/tables/write-font.ts";
import { prepareVerticalGlyphs, withVerticalGlyphs } from "./vertical-glyphs.ts";

/**
 * Font tables hold big-endian 16-bit numbers: 1024 becomes the bytes 4 and 0.
 */
const words = (...values: readonly number[]) =>
  Uint8Array.from(values.flatMap((value) => [(value >> 8) & 0xff, value & 0xff]));
const letters = (tag: string) => [
  (tag.charCodeAt(0) << 8) | tag.charCodeAt(1),
  (tag.charCodeAt(2) << 8) | tag.charCodeAt(3),
];

function tablesOf(file: Uint8Array<ArrayBuffer>): Map<string, Uint8Array> {
  const tables = [...readSfntTables(new DataView(file.buffer))!];
  return new Map(
    tables.map(([tag, { offset, length }]) => [tag, file.slice(offset, offset + length)]),
  );
}

/** Its one glyph is 640 high, and 320 where lines run down. */
function verticalFont(): Uint8Array<ArrayBuffer> {
  const tables = tablesOf(buildSentinelFont(1024, 800, 200, 640, 0, "Upright"));
  const glyph = tables.get("glyf")!;
  const other = tablesOf(buildSentinelFont(1024, 800, 200, 320, 0, "Upright")).get("glyf")!;
  const maxp = tables.get("maxp")!.slice();
  // The low byte of the glyph count: an empty glyph 0, the usual glyph 1 and the vertical glyph 2.
  maxp[5] = 3;
  // `loca` counts in units of two bytes, so glyph 2 ends at `glyph.length` only because both
  // outlines are equally long. In `GSUB`, the lookup covers glyph 1 and adds 1 to its number.
  return writeFont(
    new Map([
      ...tables,
      ["glyf", Uint8Array.from([...glyph, ...other])],
      ["loca", words(0, 0, glyph.length / 2, glyph.length)],
      ["hmtx", words(1024, 0, 1024, 0, 1024, 0)],
      ["maxp", maxp],
      [
        "GSUB",
        words(
          ...[1, 0, 10, 30, 44],
          ...[1, ...letters("DFLT"), 8, 4, 0, 0, 0xffff, 1, 0],
          ...[1, ...letters("vert"), 8, 0, 1, 0],
          ...[1, 4, 1, 0, 1, 8, 1, 6, 1, 1, 1, 1],
        ),
      ],
    ]),
  );
}

test("text is drawn with the glyphs that its font has for vertical lines, while it is there", async () => {
  const family = "Own Upright";
  const source = verticalFont();
  const { face } = acquireRegisteredFace("own-upright", document.fonts, { family, source });
  await face.load();
  const context = new OffscreenCanvas(10, 10).getContext("2d")!;
  context.font = `1024px "${family}", serif`;
  const { font } = context;
  const heights = () => {
    const height = () => Math.round(context.measureText("ょ").actualBoundingBoxAscent);
    let inside = 0;
    withVerticalGlyphs(context, () => {
      inside = height();
    });
    // Measured after the callback, so the usual height also shows that the font was put back.
    return [height(), inside];
  };
  const text = { fontRoute: { familyList: `"${family}", serif` }, fontWeight: 400 };
  await prepareVerticalGlyphs([text]);
  expect(heights()).toEqual([640, 320]);
  expect(context.font).toBe(font);
  const before = document.fonts.size;
  releaseRegisteredFaces([face]);
  await prepareVerticalGlyphs([]);
  // Even an empty list of texts sweeps out copies whose origin has left the set: one face
  // released, one copy deleted.
  expect(document.fonts.size).toBe(before - 2);
});
