/*
 * Checks readFaceMetrics with a real WOFF file and with a small variable font put together here.
 * Both go in as whole array buffers, and what comes back is a function that is asked for a weight
 * and slant. The variable font holds just the tables the metrics need, with one change to the
 * Windows ascent that rises and falls along a single axis.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { joinBytes } from "../../join-bytes.ts";
import { readFaceMetrics } from "./face-metrics.ts";
import { writeFont } from "./write-font.ts";

const words = (...numbers: readonly number[]) =>
  Uint8Array.from(numbers.flatMap((number) => [(number >> 8) & 0xff, number & 0xff]));
const tag = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));
const half = 0x2000;
const one = 0x4000;

const packed = () => {
  const name = "@fontsource/carlito/files/carlito-latin-400-normal.woff";
  // Node may hand out a view into a larger shared buffer, so the file's own bytes are copied into
  // a buffer that holds nothing else and may be written to.
  const { buffer, byteOffset, byteLength } = readFileSync(new URL(import.meta.resolve(name)));
  return new Uint8Array(buffer.slice(byteOffset, byteOffset + byteLength));
};

test("the heights of a packed font are read without its outlines", async () => {
  const font = packed();
  const metrics = (await readFaceMetrics(font.buffer))?.(400, false);
  expect(metrics).toMatchObject({ unitsPerEm: 2048, winAscent: 1950, winDescent: 550 });
  expect(metrics?.unicodeRanges[0]?.[0]).toBeLessThan(0x41);
  // Directory entries of 20 bytes begin at byte 44, so the second one gets the tag of the first.
  // This changes the font in place and must come after the good reading.
  const view = new DataView(font.buffer);
  // The first table is there twice.
  view.setUint32(64, view.getUint32(44));
  expect(await readFaceMetrics(font.buffer)).toBeUndefined();
  expect(await readFaceMetrics(font.buffer.slice(0, 50))).toBeUndefined();
});

/** Weights from 400 to 700; half way there the Windows ascent has grown by 100. */
const variableFont = (axis = "wght", peak = half) =>
  writeFont(
    new Map([
      ["head", joinBytes([new Uint8Array(18), words(1000), new Uint8Array(34)])],
      ["hhea", words(1, 0, 800, -200, 0, ...Array<number>(13).fill(0))],
      ["OS/2", joinBytes([new Uint8Array(74), words(900, 250), new Uint8Array(8)])],
      [
        "fvar",
        joinBytes([
          words(1, 0, 16, 2, 1, 20, 0, 0),
          tag(axis),
          words(400, 0, 400, 0, 700, 0, 0, 0),
        ]),
      ],
      [
        "MVAR",
        joinBytes([
          words(1, 0, 0, 8, 1, 20),
          joinBytes([tag("hcla"), words(0, 0)]),
          words(1, 0, 12, 1, 0, 22),
          words(1, 1, 0, peak, one),
          words(1, 1, 1, 0, 100),
        ]),
      ],
    ]),
  );

// Weight 475 lies at (475 - 400) / 300 = 0.25 of the axis, half way to the peak at 0.5, so 50 of
// the 100 units are added. At 700 the change has faded to nothing, and 900 is held at 700.
test.each([
  ["at its lightest", 400, 900],
  ["on the way to the peak", 475, 950],
  ["at the peak", 550, 1000],
  ["at its boldest", 700, 900],
  ["beyond", 900, 900],
])("a variable font %s", async (_name, weight, winAscent) => {
  const metricsAt = await readFaceMetrics(variableFont().buffer);
  expect(metricsAt?.(weight, false)?.winAscent).toBeCloseTo(winAscent, 6);
});

// Only weight and slant are passed on, so the place on a size axis stays unknown and no height may
// be given.
test("heights that change with the size of the letters are left to the page", async () => {
  const metricsAt = await readFaceMetrics(variableFont("opsz").buffer);
  expect(metricsAt?.(400, false)).toBeUndefined();
});
