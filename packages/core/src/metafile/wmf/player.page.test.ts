/*
 * Plays small metafiles built in memory and checks what reaches an offscreen canvas. Shapes and
 * bitmaps go through `play`, which returns the surface as rows of colour letters, so an expected
 * picture can be read as a string. Text goes through `drawnText`, which replaces `fillText` and
 * records the place, turn and stretch of what is drawn, so that the results do not hang on the
 * look of a font. Objects are selected by number, and a new one takes the lowest free slot, so the
 * order of the creating records decides the numbers used after them.
 */
import { expect, test } from "vitest";
import { isOoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { decodeImageBlob } from "../../image/decode-image.ts";
import { gridSide, pixelGrid } from "../pixel-grid.fixture.ts";
import { playWmf } from "./player.ts";
import {
  brush,
  type FontSource,
  latin,
  logFont,
  pen,
  type WmfRecordSource,
  wmfFile,
} from "./wmf-file.fixture.ts";

/**
 * The pen is the first object created, so it takes slot 0. `red` selects slot 1 and therefore has
 * to follow this list, or another record that creates one object.
 */
const noPen = [pen(5, 0, 0, 0, 0), ["SELECTOBJECT", 0]] as const;
const red = [brush(255, 0, 0), ["SELECTOBJECT", 1]] as const;
/**
 * The words of a box run bottom, right, top, left, so this covers the surface from 0, 0.
 */
const everything: WmfRecordSource = ["RECTANGLE", gridSide, gridSide, 0, 0];
function play(...records: readonly WmfRecordSource[]) {
  let drew = false;
  const grid = pixelGrid((context) => {
    drew = playWmf(wmfFile(...records), context, gridSide, gridSide);
  });
  return { drew, grid };
}

/**
 * Takes slots 0 and 1 when it comes first. Records that create objects before it would shift both
 * numbers.
 */
const shape = [...noPen, ...red, everything] as const;

// A grid has four rows of four cells, and four units fill two cells: RECTANGLE 4, 4, 0, 0 gives
// "rr.. rr.. .... ....". In the region case five words are skipped, 1 is the number of rows, five
// more are skipped, then 2, 0, 4 give the count of sides, top and bottom, and 0, 4 the left and
// right side. That is a square from 0, 0 to 4, 4 in slot 2, which the offset of 4, 4 moves to the
// lower right quarter.
test.each<[string, records: readonly WmfRecordSource[], grid: string]>([
  ["a shape is white until a brush is selected", [...noPen, everything], "wwww wwww wwww wwww"],
  ["a brush fills", [...noPen, ...red, ["RECTANGLE", 4, 4, 0, 0]], "rr.. rr.. .... ...."],
  [
    "a window is laid over the whole surface",
    [["SETWINDOWEXT", 100, 100], ...noPen, ...red, ["RECTANGLE", 100, 100, 0, 50]],
    "..rr ..rr ..rr ..rr",
  ],
  [
    "figures that overlap leave a hole",
    [...noPen, ...red, ["POLYPOLYGON", 2, 4, 4, 0, 0, 8, 0, 8, 8, 0, 8, 2, 2, 6, 2, 6, 6, 2, 6]],
    "rrrr r..r r..r rrrr",
  ],
  [
    "an excluded rectangle stays untouched",
    [["EXCLUDECLIPRECT", 6, 6, 2, 2], ...shape],
    "rrrr r..r r..r rrrr",
  ],
  [
    "rectangles that do not meet leave nothing to draw on",
    [["INTERSECTCLIPRECT", 4, 4, 0, 0], ["INTERSECTCLIPRECT", 8, 8, 4, 4], ...shape],
    ".... .... .... ....",
  ],
  [
    "a restored context has its clip back",
    [
      ["INTERSECTCLIPRECT", 8, 4, 0, 0],
      ["SAVEDC"],
      ["INTERSECTCLIPRECT", 4, 8, 0, 0],
      ["RESTOREDC", -1],
      ...shape,
    ],
    "rr.. rr.. rr.. rr..",
  ],
  [
    "a region moves with its offset",
    [
      ...noPen,
      ...red,
      ["CREATEREGION", 0, 6, 0, 0, 0, 1, 0, 0, 0, 0, 0, 2, 0, 4, 0, 4, 2],
      ["SELECTCLIPREGION", 2],
      ["OFFSETCLIPRGN", 4, 4],
      everything,
    ],
    ".... .... ..rr ..rr",
  ],
  ["an ellipse", [...noPen, ...red, ["ELLIPSE", 8, 8, 0, 0]], "?rr? rrr? rrr? ???."],
  [
    "a pie from the right to the top",
    [...noPen, ...red, ["PIE", 0, 4, 4, 8, 8, 8, 0, 0]],
    "..r? ..r? .... ....",
  ],
  [
    "a rectangle with round corners",
    [...noPen, ...red, ["ROUNDRECT", 6, 6, 8, 8, 0, 0]],
    "rrr? rrrr rrr? ?r??",
  ],
  [
    "a brush that is mixed with what is below twice leaves it as it was",
    [...shape, ["SETROP2", 7], everything, everything],
    "rrrr rrrr rrrr rrrr",
  ],
  [
    "a mix that has no counterpart draws no shape",
    [["SETROP2", 2], ...shape],
    ".... .... .... ....",
  ],
  [
    "an area is painted with the brush",
    [...noPen, ...red, ["PATBLT", 0x21, 0xf0, 8, 4, 0, 0]],
    "rr.. rr.. rr.. rr..",
  ],
  [
    "a record that does not fit ends the picture",
    [["RECTANGLE", 8, 8, 0, 4], [0xffff, ...Array<number>(3).fill(0)], ...shape],
    "rrrr rrrr rrrr rrrr",
  ],
])("%s", (_name, records, grid) => {
  expect(play(...records).grid).toBe(grid);
});

test("a shadow of grey dots is half as dark as its grey", () => {
  const context = new OffscreenCanvas(gridSide, gridSide).getContext("2d")!;
  const [white, grey] = [brush(255, 255, 255), brush(128, 128, 128)];
  // Three full rectangles with the same grey brush, each preceded by the mix it is drawn with.
  const steps = [7, 9, 7].flatMap((mix) => [["SETROP2", mix], everything] as const);
  const ground = [...noPen, white, ["SELECTOBJECT", 1], everything] as const;
  playWmf(wmfFile(...ground, grey, ["SELECTOBJECT", 2], ...steps), context, gridSide, gridSide);
  // One channel is enough, as white and grey have equal channels. The expected 191 lies midway
  // between them, (255 + 128) / 2 = 191.5, and the tolerance leaves room for rounding.
  const [shade = 0] = context.getImageData(4, 4, 1, 1).data;
  expect(Math.abs(shade - 191)).toBeLessThan(3);
});

test("a bitmap is stretched over its place, its last row on top", () => {
  // The operation comes first as two words, low word before high. The last four words are height,
  // width, y and x of the place.
  const place = [0x20, 0xcc, 0, 2, 1, 0, 0, 8, 8, 0, 0];
  const header = [40, 0, 1, 0, 2, 0, 1, 24, ...Array<number>(12).fill(0)];
  // One pixel of 24 bits takes three bytes and is padded to four, so each row is two words. The
  // first row has the bytes 0, 0, 255, which is red, and the second 255, 0, 0, which is blue. Rows
  // are stored from the bottom up, so blue is expected on top.
  const rows = [0x0000, 0x00ff, 0x00ff, 0x0000];
  const { grid } = play(["STRETCHDIBITS", ...place, ...header, ...rows]);
  expect(grid).toMatch(/^bbbb .* rrrr$/);
});

test("a mask and a picture make an icon on its ground", () => {
  // The rectangle goes one unit beyond the surface on every side, which keeps its outline out of
  // the picture.
  const ground = [brush(255, 0, 0), ["SELECTOBJECT", 0], ["RECTANGLE", 9, 9, -1, -1]] as const;
  /** Two pixels beside each other, each blue, green and red. */
  const bitmap = (...pixels: number[]) => {
    const header = [40, 0, 2, 0, 1, 0, 1, 24, ...Array<number>(12).fill(0)];
    // Two pixels make six bytes, and a row must fill a multiple of four, hence two zero bytes.
    return [...header, new Uint8Array([...pixels, 0, 0])];
  };
  // The white half of the mask keeps the red ground and the black half clears it. The picture then
  // adds nothing on the left and blue on the right, so each row reads red to blue. The two middle
  // cells are left open, since the stretched pixels may blend there.
  const mask = bitmap(255, 255, 255, 0, 0, 0);
  const picture = bitmap(0, 0, 0, 255, 0, 0);
  const place = [8, 8, 0, 0];
  const { grid } = play(
    ["SETWINDOWEXT", 8, 8],
    ...ground,
    ["DIBBITBLT", 0x00c6, 0x0088, 0, 0, ...place, ...mask],
    ["DIBSTRETCHBLT", 0x0046, 0x0066, 1, 2, 0, 0, ...place, ...picture],
  );
  expect(grid).toMatch(/^(r..b ?){4}$/);
});

test("a record that is unknown or damaged costs only itself", () => {
  const line = (x: number): WmfRecordSource => ["LINETO", 3, x];
  const wide = [["SETWINDOWEXT", 8, 8], pen(0, 2, 255, 0, 0), ["SELECTOBJECT", 0]] as const;
  // A type that is not in the table, a record that is ignored, and two without their parameters.
  // The line after them must still start at 0, 3 with the red pen: two units wide, it covers y 2
  // to 4, the second row of cells.
  const damaged = [[0x0149], ["ESCAPE", 99, 0], ["SETWINDOWORG"], ["CREATEPENINDIRECT"]] as const;
  expect(play(...wide, ["MOVETO", 3, 0], ...damaged, line(4)).grid).toBe(".... rr.. .... ....");
});

test("run-length bitmaps share a budget of pixels", async () => {
  const place = [0x20, 0xcc, 0, 1, 1, 0, 0, 8, 8, 0, 0];
  // Claims 5000 by 5000 pixels, 25 million for each bitmap, with hardly any data. The 513 words
  // after it are 256 colours of two words and one word of pixels.
  const header = [40, 0, 5000, 0, 5000, 0, 1, 8, 1, ...Array<number>(11).fill(0)];
  const bitmap: WmfRecordSource = ["STRETCHDIBITS", ...place, ...header, ...Array(513).fill(0)];
  const part = new Blob([wmfFile(...Array<WmfRecordSource>(50).fill(bitmap))]);
  // The rejection is turned into a value. If decoding succeeded, the result would not pass the
  // check for a limit error.
  const error = await decodeImageBlob(part).catch((reason: unknown) => reason);
  expect(isOoxmlDecodedImageLimitError(error)).toBe(true);
});

interface Drawn {
  readonly text: string;
  readonly x: number;
  readonly y: number;
  /**
   * Length of the transformed horizontal unit vector, so 1 means letters of natural width.
   */
  readonly stretch: number;
  /**
   * In degrees, clockwise when positive, because y grows downwards on a canvas.
   */
  readonly turn: number;
  readonly direction: CanvasDirection;
}

/** What is drawn by `fillText`, with its place on the surface. */
function drawnText(font: FontSource, ...records: readonly WmfRecordSource[]) {
  const context = new OffscreenCanvas(400, 400).getContext("2d");
  if (!context) throw new Error("No 2D context");
  const drawn: Drawn[] = [];
  // The transform is read at the moment of the call, since the player may change it before the
  // next piece of text.
  context.fillText = (text, x, y) => {
    const { a, b, c, d, e, f } = context.getTransform();
    drawn.push({
      text,
      x: Math.round(a * x + c * y + e),
      y: Math.round(b * x + d * y + f),
      stretch: Math.hypot(a, b),
      turn: Math.round((Math.atan2(b, a) * 180) / Math.PI),
      direction: context.direction,
    });
  };
  let problems: readonly string[] = [];
  // The font is the first object and sits in slot 0, which is the slot that the case without a
  // font deletes.
  const select: WmfRecordSource[] = [
    ["CREATEFONTINDIRECT", logFont(font)],
    ["SELECTOBJECT", 0],
  ];
  // With this mapping mode and alignment the expected places equal the numbers in the records.
  const file = wmfFile(["SETMAPMODE", 1], ["SETTEXTALIGN", 24], ...select, ...records);
  playWmf(file, context, 400, 400, {
    onUnsupported: (list) => {
      problems = list;
    },
  });
  return { drawn, problems };
}

/**
 * The record holds y before x. The length counts bytes, so a character of two bytes counts twice.
 */
const textAt = (text: string, x: number, y: number, ...dx: number[]): WmfRecordSource => [
  "EXTTEXTOUT",
  y,
  x,
  text.length,
  0,
  latin(text),
  ...dx,
];

test("the file's spacings place every character, and cursive letters keep their forms", () => {
  // The spacings add up from the start: 10, 10 + 30 = 40, 40 + 7 = 47. The last one, 9, places
  // nothing here.
  const { drawn } = drawnText({}, textAt("abc", 10, 50, 30, 7, 9));
  expect(drawn.map(({ text, x }) => [text, x])).toEqual([
    ["a", 10],
    ["b", 40],
    ["c", 47],
  ]);
  const arabic = (...dx: number[]) =>
    drawnText({ charset: 178 }, textAt("\xc8\xc8\xe1\xc7", 10, 50, ...dx)).drawn;
  // Four letters of 10 make a run from 10 to 50, filled from the right: the first starts at 40,
  // the second at 30. The last two letters join into one form that takes both spacings and starts
  // at 10. The joiners keep the connected shapes although the pieces are drawn apart.
  expect(arabic(10, 10, 10, 10).map(({ text, x, direction }) => [text, x, direction])).toEqual([
    ["ب\u200d", 40, "rtl"],
    ["\u200dب\u200d", 30, "rtl"],
    ["\u200dلا", 10, "rtl"],
  ]);
});

test("justified blanks share the odd pixels, the first ones first", () => {
  const line = textAt("   ", 0, 50, 10, 10, 10);
  const { drawn } = drawnText({}, ["SETTEXTJUSTIFICATION", 3, 7], line, line);
  // 7 pixels over 3 blanks are 2 each and 1 left over, which goes to the first: 10 + 3 = 13, then
  // 13 + 12 = 25. The second line gets 12 and 24, so a new text record does not start the sharing
  // again.
  expect(drawn.map(({ x }) => x)).toEqual([0, 13, 25, 0, 12, 24]);
});

test("text is turned, stretched and moved on as its font asks", () => {
  // The escapement counts tenths of a degree counterclockwise, so 900 appears as -90 on the
  // canvas.
  const turned = drawnText({ escapement: 900 }, textAt("up", 100, 100));
  expect(turned.drawn).toMatchObject([{ text: "up", x: 100, y: 100, turn: -90 }]);
  const narrow = drawnText({ width: 10 }, textAt("n", 0, 50)).drawn[0]!.stretch;
  const wide = drawnText({ width: 20 }, textAt("n", 0, 50)).drawn[0]!.stretch;
  // Only the ratio is compared, because the stretch itself depends on the font that is found.
  expect(wide / narrow).toBeCloseTo(2);
});

test("letters are stretched with their picture, those that run upwards by their height", () => {
  const squeezed: WmfRecordSource[] = [
    ["SETMAPMODE", 8],
    ["SETWINDOWEXT", 400, 800],
    textAt("n", 200, 200),
  ];
  const stretchOf = (font: FontSource) => drawnText(font, ...squeezed).drawn[0]!.stretch;
  expect([stretchOf({}), stretchOf({ escapement: 900 })]).toEqual([0.5, 2]);
});

test("a vertical font keeps its characters upright where the text runs down the page", () => {
  // 2700 tenths turn the line to run downwards. The first two bytes are one character in this
  // character set, and it stays upright, while the Latin letter turns with the line.
  const font = { face: "@MS Gothic", charset: 128, escapement: 2700 };
  const { drawn } = drawnText(font, textAt("\x93\xfaA", 100, 100));
  expect(drawn.map(({ text, turn }) => [text, turn])).toEqual([
    ["日", 0],
    ["A", 90],
  ]);
});

test.each<[string, font: FontSource, records: readonly WmfRecordSource[]]>([
  ["META_EXTTEXTOUT (default font height)", { height: 0 }, [textAt("a", 0, 0)]],
  ["META_EXTTEXTOUT (undefined character set)", { charset: 99 }, [textAt("a", 0, 0)]],
  ["META_EXTTEXTOUT (no font selected)", {}, [["DELETEOBJECT", 0], textAt("a", 0, 0)]],
  ["META_EXTTEXTOUT (malformed)", {}, [["EXTTEXTOUT", 0, 0, 9, 0]]],
])("%s", (problem, font, records) => {
  // Comparing the whole result also proves that no text was drawn and that no second problem was
  // named.
  expect(drawnText(font, ...records)).toEqual({ drawn: [], problems: [problem] });
});
