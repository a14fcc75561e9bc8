/*
 * Draws what tiffCodec.render gives onto a canvas and reads the pixels back. The first test
 * encodes its picture with utif2 and asks for a smaller one. The table of cases builds its files
 * byte by byte with tiffFile instead, so that it can choose the tags for inks, planes, tiles,
 * orientation and JPEG data.
 */
import { encodeImage } from "utif2";
import { expect, test } from "vitest";
import { tiffCodec } from "./tiff-codec.ts";

test("a TIFF picture comes in its colours, as large as it is shown", async () => {
  // Eight rows of sixteen pixels, so the picture is red above and blue below.
  const half = (red: number, blue: number) =>
    Array(8 * 16)
      .fill([red, 0, blue, 255])
      .flat();
  const rgba = new Uint8Array([...half(255, 0), ...half(0, 255)]);
  const part = new Uint8Array(encodeImage(rgba, 16, 16));
  const limit = { maxRetainedPixels: 1000 };
  const bitmap = await tiffCodec.render(part, { ...limit, targetWidthPx: 8, targetHeightPx: 4 });
  expect([bitmap?.width, bitmap?.height]).toEqual([8, 4]);
  const context = new OffscreenCanvas(8, 4).getContext("2d")!;
  context.drawImage(bitmap!, 0, 0);
  // Rows 0 and 3 are the outermost of the four, farthest from the middle, where scaling may blend
  // red with blue.
  const colourAt = (y: number) => [...context.getImageData(4, y, 1, 1).data];
  expect([colourAt(0), colourAt(3)]).toEqual([
    [255, 0, 0, 255],
    [0, 0, 255, 255],
  ]);
});

/** Two pixels above each other. The tags before those of the strips have one short value each. */
function tiffFile(values: Record<number, number>, ...strips: readonly (readonly number[])[]) {
  // Each strip has 200 bytes to itself. A longer one would be overwritten by the next, or make
  // `set` throw if it is the last.
  const offsets = strips.map((_, at) => 500 + 200 * at);
  const sizes = strips.map((strip) => strip.length);
  // Tag 322, the tile width, turns the same data into tiles, whose offsets and sizes have tags of
  // their own.
  const places = 322 in values ? { 324: offsets, 325: sizes } : { 273: offsets, 279: sizes };
  const tags = { 256: [1], 257: [2], 258: [8], 259: [1], 278: [2], ...places };
  for (const [tag, value] of Object.entries(values)) Object.assign(tags, { [tag]: [value] });
  const file = new Uint8Array(500 + 200 * strips.length);
  const view = new DataView(file.buffer);
  // Written high byte first, this gives 49 49 2a 00: the little-endian mark and 42. All later
  // numbers must therefore pass true.
  view.setUint32(0, 0x49492a00);
  view.setUint32(4, 8, true);
  view.setUint16(8, Object.keys(tags).length, true);
  // Keys that are whole numbers come out ascending, however they were added, and TIFF wants its
  // tags in that order.
  Object.entries(tags).forEach(([tag, list], index) => {
    const at = 10 + 12 * index;
    view.setUint16(at, Number(tag), true);
    view.setUint16(at + 2, 3, true);
    view.setUint32(at + 4, list.length, true);
    // Two shorts fit into the entry's own four bytes. Three, as for three planes, go elsewhere:
    // those of index 5 to 330.
    const start = list.length > 2 ? 300 + 6 * index : at + 8;
    if (list.length > 2) view.setUint32(at + 8, start, true);
    for (const [item, value] of list.entries()) view.setUint16(start + 2 * item, value, true);
  });
  for (const [at, strip] of strips.entries()) file.set(strip, offsets[at]);
  return file;
}

const fromBase64 = (text: string) => Array.from(atob(text), (letter) => letter.charCodeAt(0));
const photo = fromBase64(
  "/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAAEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQH/wAALCAACAAEBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAACf/EABQQAQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAD8AH9//2Q==",
);
/** All of the second and the third ink, and nothing of the others. */
const photoInInks = fromBase64(
  "/9j/2wBDAAEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQH/wAAUCAACAAEEAREAAhEAAxEABBEA/8QAFQAAAgAAAAAAAAAAAAAAAAAACgv/xAAUEAEAAAAAAAAAAAAAAAAAAAAA/9oADgQBAAIAAwAEAAA/AF/4/gfwX/v/2Q==",
);

// Colours are listed from the upper pixel down. With planes, the first bytes of the three strips,
// 255, 0 and 9, make the upper pixel. Orientation 3 is a half turn, so 20 comes before 10.
test.each<[string, Uint8Array, number[][]]>([
  [
    "inks",
    tiffFile({ 262: 5, 277: 4 }, [0, 255, 255, 0, 0, 0, 0, 255]),
    [
      [255, 0, 0],
      [0, 0, 0],
    ],
  ],
  [
    "a plane for each colour",
    tiffFile({ 262: 2, 277: 3, 284: 2 }, [255, 1], [0, 2], [9, 3]),
    [
      [255, 0, 9],
      [1, 2, 3],
    ],
  ],
  [
    "a plane for each colour, in tiles",
    tiffFile({ 262: 2, 277: 3, 284: 2, 322: 1, 323: 2 }, [255, 1], [0, 2], [9, 3]),
    [
      [255, 0, 9],
      [1, 2, 3],
    ],
  ],
  [
    "a scanner that stood on its head",
    tiffFile({ 262: 1, 274: 3, 277: 1 }, [10, 20]),
    [
      [20, 20, 20],
      [10, 10, 10],
    ],
  ],
  [
    "a grey photo",
    tiffFile({ 259: 7, 262: 1, 277: 1 }, photo),
    [
      [80, 80, 80],
      [80, 80, 80],
    ],
  ],
  [
    "a photo in inks",
    tiffFile({ 259: 7, 262: 5, 277: 4 }, photoInInks),
    [
      [255, 0, 0],
      [255, 0, 0],
    ],
  ],
])("a TIFF picture with %s", async (_name, file, colors) => {
  const bitmap = await tiffCodec.render(file, { maxRetainedPixels: 1000 });
  const context = new OffscreenCanvas(1, 2).getContext("2d")!;
  context.drawImage(bitmap!, 0, 0);
  expect([0, 1].map((y) => [...context.getImageData(0, y, 1, 1).data].slice(0, 3))).toEqual(colors);
});
