/*
 * Checks the text body made for word art, from property bytes up to the finished markup. A helper
 * packs the stated properties into a record, wraps it in a shape and returns the children of the
 * body: its frame first, then a paragraph for the line of text. The tests pick out words, colour,
 * alignment and the guides of the bend by their position in that tree.
 */
import { expect, test } from "vitest";
import { ArtProperties, artProperty } from "./art-properties.ts";
import { artType } from "./art-records.ts";
import type { ArtShape } from "./art-shapes.ts";
import { wordArtMarkup } from "./word-art-text.ts";

const surroundings = { schemeColor: () => undefined, pictureAt: () => undefined };

/** A shape whose text says "Hi". */
function wordArt(kind: number, ...stated: readonly (readonly [property: number, value: number])[]) {
  const text = new Uint8Array([...new TextEncoder().encode("Hi")].flatMap((byte) => [byte, 0]));
  // With 0x8000 set, the value is the length of bytes that follow the whole list, here 4 for two
  // letters.
  const properties = [[artProperty.wordArtText | 0x8000, text.length] as const, ...stated];
  const data = new Uint8Array(properties.length * 6 + text.length);
  const view = new DataView(data.buffer);
  // Each entry takes six bytes: two for the property, four for its signed value.
  for (const [index, [property, value]] of properties.entries()) {
    view.setUint16(index * 6, property, true);
    view.setInt32(index * 6 + 2, value, true);
  }
  data.set(text, properties.length * 6);
  const record = { type: artType.properties, instance: properties.length, version: 3, data };
  const shape: ArtShape = {
    id: 1,
    kind,
    flipH: false,
    flipV: false,
    isDeleted: false,
    isBackground: false,
    isConnector: false,
    properties: new ArtProperties([record]),
  };
  return wordArtMarkup(shape, surroundings)?.children ?? [];
}

test("word art keeps its words, in the colour that the shape is filled with", () => {
  const [frame, paragraph] = wordArt(144, [artProperty.fillColor, 0x0000ff]);
  expect(frame?.children[0]?.attributes.get("prst")).toBe("textArchUp");
  const [letters, words] = paragraph?.children[1]?.children ?? [];
  expect(words?.text).toBe("Hi");
  // The lowest byte of the stored colour is red, so 0x0000ff comes out as FF0000.
  expect(letters?.children[0]?.children[0]?.attributes.get("val")).toBe("FF0000");
});

test.each([
  ["in the middle, as usual", [], "ctr"],
  ["on the right, where the file says so", [[artProperty.wordArtAlignment, 3]], "r"],
] as const)("word art that is shorter than its path stands %s", (_name, stated, expected) => {
  const [, paragraph] = wordArt(144, ...stated);
  expect(paragraph?.children[0]?.attributes.get("algn")).toBe(expected);
});

/**
 * Angles are stored in 65,536ths of a degree.
 */
const degree = 65_536;
const [first, second] = [artProperty.firstAdjustment, artProperty.firstAdjustment + 1];

// An angle of -150 degrees wraps to 210, times 60,000. The wave's 9,720 is 45000 as a share, less
// a half; the circle's 7,560 is 35000, doubled.
test.each([
  ["lengths are shares of the shape", 168, [[first, 10_800]], ["50000"]],
  ["arches begin at an angle", 144, [[first, -150 * degree]], ["12600000"]],
  [
    "waves lean to one side",
    156,
    [
      [first, 4_320],
      [second, 9_720],
    ],
    ["20000", "-5000"],
  ],
  ["a circle inside may be all that is stated", 149, [[second, 7_560]], ["0", "70000"]],
] as const)("%s", (_name, kind, stated, adjust) => {
  const [frame] = wordArt(kind, ...stated);
  const guides = frame?.children[0]?.children[0]?.children ?? [];
  expect(guides.map(({ attributes }) => attributes.get("fmla"))).toEqual(
    adjust.map((value) => `val ${value}`),
  );
});
