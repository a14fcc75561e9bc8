/*
 * Builds small metafiles from lists of record numbers, draws them on a canvas of gridSide by
 * gridSide and compares the result as a grid of letters, one for two by two units. Where letters
 * cannot tell enough, the tests compare messages, recorded fillText calls, errors or raw pixels
 * instead. Plain records come first, then EMF+ records wrapped in comments, then whole files that
 * pass through the image decoding around the player. The records of a list are played in order on
 * one drawing state, so a brush, clip or transform holds for those that follow it.
 */
import { expect, test } from "vitest";
import { decodeImageBlob } from "../../image/decode-image.ts";
import { decodePictures, shownImage } from "../../image/shown-pictures.ts";
import { gridSide, pixelGrid } from "../pixel-grid.fixture.ts";
import { type WmfRecordSource, wmfFile } from "../wmf/wmf-file.fixture.ts";
import {
  type EmfRecordSource,
  emfFile,
  floats,
  type PlusRecordSource,
  plusComment,
  toBytes,
} from "./emf-file.fixture.ts";
import { playEmf, renderEmfToBitmap } from "./player.ts";

/**
 * The messages stay an empty list when the callback is not called, and playEmf calls it just for a
 * picture that lacks something. A test that expects no messages thus also shows that nothing was
 * reported.
 */
function play(records: readonly EmfRecordSource[]) {
  let messages: readonly string[] = [];
  const grid = pixelGrid((context) => {
    playEmf(emfFile(records), context, gridSide, gridSide, {
      onUnsupported: (list) => {
        messages = list;
      },
    });
  });
  return { grid, messages };
}

/**
 * Handles with the top bit set name objects that exist from the start, so noPen needs no record
 * that creates it. Small handles such as 1 are made by the file itself.
 */
const stock = 0x8000_0000;
const noPen: EmfRecordSource = [37, stock + 8];
/**
 * With a pen selected, the outline would add its colour along the edges. Record 39 makes brush 1
 * and record 37 selects it. Plain records keep red in the lowest byte of a colour, so 0xff is red
 * and 0xff0000 is blue.
 */
const red = [noPen, [39, 1, 0, 0xff, 0], [37, 1]] as const;
const box = (left: number, top: number, right: number, bottom: number): EmfRecordSource => [
  43,
  left,
  top,
  right,
  bottom,
];
const everything = box(0, 0, gridSide, gridSide);
/** Whatever is painted from here on is joined with what is below, bit by bit. */
const mixedBlue: readonly EmfRecordSource[] = [
  [39, 2, 0, 0xff0000, 0],
  [37, 2],
  [20, 7],
];
const save: EmfRecordSource = [33];
/**
 * A negative number counts back from the newest saved state, so -1 undoes the latest save. The
 * table's -5 meets two saved states and ends at the older one, from before the transform that
 * squeezes the picture to a point.
 */
const restore = (levels: number): EmfRecordSource => [34, levels];
/**
 * The box that many records begin with. It is empty here and the shapes are still expected, so
 * drawing must not depend on it.
 */
const bounds = [0, 0, 0, 0];
/**
 * A shape between the start and the end of a path is collected instead of painted, and a fill
 * finds nothing to paint while the path is still open.
 */
const beginPath: EmfRecordSource = [59];
const endPath: EmfRecordSource = [60];
const fill: EmfRecordSource = [62];
/**
 * A header of ten words and then one word of pixels. The fourth word packs two fields, one plane
 * in its low half and 24 bits per pixel in its high half.
 */
const blackPixel = [40, 1, 1, 1 | (24 << 16), 0, 0, 0, 0, 0, 0, 0];
/** The bitmap has two pixels, one transparent and one blue, the one at `left`. */
const blend = (left: number, x: number, width: number): EmfRecordSource => {
  // The numbers near the end are byte positions in the whole record: 2 words of type and size, 4
  // of bounds and these 21 make 27 words, so the bitmap's header starts at 108. It takes 40 bytes,
  // which puts the pixels at 148, and two pixels of 4 bytes make 8. Adding a field here moves both
  // positions.
  const place = [
    x,
    0,
    width,
    8,
    0x01ff0000,
    left,
    0,
    0,
    0,
    0,
    0,
    0,
    0,
    0,
    0,
    108,
    40,
    148,
    8,
    1,
    1,
  ];
  // The first pixel is the zero that ends the run of zeros, and the second has full alpha and full
  // blue. The "| 0" turns the number into a signed one with the same bits.
  return [114, ...bounds, ...place, 40, 2, 1, 1 | (32 << 16), 0, 0, 0, 0, 0, 0, 0, 0xff0000ff | 0];
};
const nothing = ".... .... .... ....";
const leftHalf = "rr.. rr.. rr.. rr..";
const hole = "rrrr r..r r..r rrrr";

// Some results, worked out. A window of 100 over a viewport of 8 makes the box of 50 four units
// wide, the left half. For the change from the left, -1 to 0 is first scaled by 4 to -4 to 0 and
// then moved by 4 to 0 to 4; the other order would land at 12 to 16, off the canvas. Blue mixed
// into red twice gives red again, but black that was painted in between meets blue once and ends
// up blue. The dashed pen draws 4, skips 2 and draws the last 2 of 8 units, hence "rr.r".
test.each<[string, records: readonly EmfRecordSource[], grid: string]>([
  ["a shape is white until a brush is selected", [noPen, everything], "wwww wwww wwww wwww"],
  [
    "a window is laid over its viewport",
    [[17, 8], [9, 100, 100], [11, 8, 8], ...red, box(0, 0, 50, 100)],
    leftHalf,
  ],
  [
    "a change from the left is applied before the world transform",
    [[35, floats(1, 0, 0, 1, 4, 0)], [36, floats(4, 0, 0, 8, 0, 0), 2], ...red, box(-1, 0, 0, 1)],
    leftHalf,
  ],
  [
    "restoring goes back as many levels as there are",
    [...red, save, [35, floats(0, 0, 0, 0, 0, 0)], save, restore(-5), everything],
    "rrrr rrrr rrrr rrrr",
  ],
  [
    "figures that overlap leave a hole",
    [...red, [8, ...bounds, 2, 8, 4, 4, 0, 0, 8, 0, 8, 8, 0, 8, 2, 2, 6, 2, 6, 6, 2, 6]],
    hole,
  ],
  [
    "a polygon with too few points shows those",
    [...red, [3, ...bounds, 9, 0, 0, 0, 8, 4, 8, 4, 0]],
    leftHalf,
  ],
  [
    "a hatched brush leaves gaps between its lines",
    [noPen, [39, 1, 2, 0xff, 0], [37, 1], everything],
    "???? .... .... ....",
  ],
  [
    "the gaps of a hatch have an opaque background's colour",
    [noPen, [39, 1, 2, 0xff, 0], [37, 1], [18, 2], [25, 0xff0000], everything],
    "???? bbbb bbbb bbbb",
  ],
  ["a path is filled only when it has ended", [...red, beginPath, everything, fill], nothing],
  ["a path is filled", [...red, beginPath, box(0, 0, 4, 8), endPath, fill], leftHalf],
  [
    "a restored context has its path back",
    [...red, beginPath, box(0, 0, 4, 8), save, everything, restore(-1), endPath, fill],
    leftHalf,
  ],
  ["an excluded rectangle stays untouched", [[29, 2, 2, 6, 6], ...red, everything], hole],
  [
    "an excluded rectangle moves with the clip",
    [[29, 0, 0, 4, 8], [26, 4, 0], ...red, everything],
    leftHalf,
  ],
  [
    "a restored context has its clip back",
    [[30, 0, 0, 4, 8], save, [30, 0, 0, 1, 1], restore(-1), ...red, everything],
    leftHalf,
  ],
  [
    "a region without rectangles leaves nothing to draw on",
    [[75, 32, 5, 32, 1, 0, 0, ...bounds], ...red, everything],
    nothing,
  ],
  [
    "an area is painted with the brush",
    [...red, [76, ...bounds, 0, 0, 4, 8, 0xf00021, ...Array<number>(14).fill(0)]],
    leftHalf,
  ],
  [
    "an area is inverted, and what nothing has touched counts as white",
    [...red, [76, ...bounds, 0, 0, 4, 8, 0x550009, ...Array<number>(14).fill(0)]],
    "kk.. kk.. kk.. kk..",
  ],
  [
    "a gradient between two corners of one colour",
    [[118, ...bounds, 2, 1, 0, 0, 0, 0xff00, 0, 4, 8, 0xff00, 0, 0, 1]],
    leftHalf,
  ],
  [
    "two triangles of one colour make a rectangle without a seam",
    [
      [
        ...([118, ...bounds, 4, 2, 2] as const),
        ...[0, 0, 0xff00, 0, 4, 0, 0xff00, 0, 4, 8, 0xff00, 0, 0, 8, 0xff00, 0],
        ...[0, 1, 2, 2, 3, 0],
      ],
    ],
    leftHalf,
  ],
  [
    "colours that are mixed in twice fill the black shape that comes between",
    [
      ...[...red, everything, ...mixedBlue, everything, [20, 13], [39, 3, 0, 0, 0], [37, 3]],
      ...[box(0, 0, 4, 8), ...mixedBlue, everything],
    ] as readonly EmfRecordSource[],
    "bbrr bbrr bbrr bbrr",
  ],
  [
    "a black shape with a coloured outline is filled in the same way",
    [
      ...[...red, everything, ...mixedBlue, everything, [20, 13], [39, 3, 0, 0, 0], [37, 3]],
      ...[[38, 4, 0, 0, 0, 0xff00], [37, 4], everything, noPen, ...mixedBlue, everything],
    ] as readonly EmfRecordSource[],
    "bbbb bbbb bbbb bbbb",
  ],
  [
    "a black shape is there although nothing is mixed in after it",
    [
      ...[...red, everything, ...mixedBlue, everything, everything],
      ...[[20, 13], [39, 3, 0, 0, 0], [37, 3], box(0, 0, 4, 8)],
    ] as readonly EmfRecordSource[],
    "kkrr kkrr kkrr kkrr",
  ],
  [
    "parts of a bitmap are as transparent as their pixels",
    [...red, everything, blend(0, 0, 8), blend(1, 4, 4)],
    "rrbb rrbb rrbb rrbb",
  ],
  [
    "a black pixel that is added to the picture changes nothing",
    [
      ...[...red, everything],
      [81, ...bounds, 0, 0, 0, 0, 1, 1, 80, 40, 120, 4, 0, 0x00ee0086, 8, 8, ...blackPixel],
    ],
    "rrrr rrrr rrrr rrrr",
  ],
  [
    "a pattern without colours takes those of the moment",
    [
      noPen,
      [93, 1, 2, 32, 40, 72, 4, 40, 1, 1, 1 | (1 << 16), 0, 0, 0, 0, 0, 0, 0x80],
      ...[[37, 1], [24, 0xff0000], [25, 0xff], everything],
    ] as readonly EmfRecordSource[],
    "rrrr rrrr rrrr rrrr",
  ],
  [
    "lines leave the current position, as they should",
    [
      [38, 1, 0, 2, 0, 0xff],
      [37, 1],
      [27, 0, 3],
      [4, ...bounds, 2, 0, 40, 8, 40],
      [54, 4, 3],
    ],
    ".... rr.. .... ....",
  ],
  [
    "a pen has dashes of its own",
    [
      [95, 1, 0, 0, 0, 0, 0x10207, 2, 0, 0xff, 0, 2, 4, 2],
      [37, 1],
      [27, 0, 3],
      [54, 8, 3],
    ],
    ".... rr.r .... ....",
  ],
])("%s", (_name, records, grid) => {
  // The messages are compared too, so a record that is drawn correctly but also reported fails
  // here.
  expect(play(records)).toEqual({ grid, messages: [] });
});

// The names are the exact messages. A record without a handler is reported under its name, and one
// whose handler throws is called malformed: the rectangle has one number of its four, and the
// region claims nine rectangles but brings none.
test.each<[string, records: readonly EmfRecordSource[]]>([
  ["EMR_PLGBLT", [[79]]],
  ["EMF record 43 (malformed)", [[43, 0]]],
  ["EMF record 75 (malformed)", [[75, 32, 5, 32, 1, 9, 0, ...bounds]]],
  ["EMR_EXTSELECTCLIPRGN (mode 2)", [[75, 32, 2, 32, 1, 0, 0, ...bounds]]],
  [
    "EMR_BITBLT (raster operation 0xfb0a09)",
    [[76, ...bounds, 0, 0, 4, 8, 0xfb0a09, ...Array<number>(14).fill(0)]],
  ],
])("%s is reported, and the rest is drawn", (message, records) => {
  // Mode 1 of record 36 puts the world transform back to the identity and must ignore the matrix
  // that comes with it. Were these zeros applied, the red shape would shrink to nothing and the
  // grid would stay empty.
  const { grid, messages } = play([
    ...records,
    [17, 1],
    [36, floats(0, 0, 0, 0, 0, 0), 1],
    ...red,
    everything,
  ]);
  expect({ grid, messages }).toEqual({ grid: "rrrr rrrr rrrr rrrr", messages: [message] });
});

// The first list keeps a hundred exclusions in force during 10,000 rounds of saving, narrowing,
// drawing, restoring and drawing again, 50,000 records in total. The second saves 131,073 times,
// one more than two to the seventeenth, and draws nothing, so the number of saved states has to be
// bounded by itself.
test.each<[string, metric: string, records: readonly EmfRecordSource[]]>([
  [
    "contexts that are restored again and again",
    "metafile-painting",
    [
      ...Array<EmfRecordSource>(100).fill([29, 0, 0, 1, 1]),
      ...Array<readonly EmfRecordSource[]>(10_000)
        .fill([save, [29, 0, 0, 1, 1], everything, restore(-1), everything])
        .flat(),
    ],
  ],
  [
    "contexts that are saved and never restored",
    "metafile-record-polygons",
    Array<EmfRecordSource>(131_073).fill(save),
  ],
])("%s end with a limit", async (_name, metric, records) => {
  // The limit error has to come out of the decoding. The player turns other errors of a handler
  // into messages and goes on, but throws this kind again, or such a file would be played to its
  // end.
  await expect(decodeImageBlob(new Blob([emfFile(records)]))).rejects.toMatchObject({
    code: "ooxml-decoded-image-limit",
    metric,
  });
});

/**
 * Flag 1 says that the plain records hold the same picture. Without it the EMF+ records are the
 * only picture, and their failures are then reported instead of being made up for.
 */
const plusHeader = (isDual: boolean): PlusRecordSource => [0x4001, isDual ? 1 : 0];
/** One blue pixel, and what it is drawn with. */
const image: PlusRecordSource = [
  0x4008,
  0x0501,
  toBytes([0, 1, 1, 1, 4, 0x26200a, 0, 0xff0000ff | 0]),
];
/**
 * In the flags of an object record the high byte is the type and the low byte the number: 0x0802
 * is type 8 under number 2, and the image above is type 5 under number 1.
 */
const attributes: PlusRecordSource = [0x4008, 0x0802, toBytes([0, 0, 0, 0, 0, 0])];
/**
 * The flags name image 1. The data starts with two words that the drawing skips, followed by the
 * part of the image and the place it goes to, which is 8 high.
 */
const drawImage = (width: number): PlusRecordSource => [
  0x401a,
  1,
  new Uint8Array([...toBytes([2, 2]), ...floats(0, 0, 1, 1, 0, 0, width, 8)]),
];

test("EMF+ records go before the plain ones, unless some of them cannot be drawn", () => {
  const plain = [...red, everything];
  const picture = [plusHeader(true), image, attributes, drawImage(4)];
  // The right half stays empty, which shows that the red plain records were not played as well.
  expect(play([plusComment(...picture), ...plain])).toEqual({
    grid: "bb.. bb.. bb.. bb..",
    messages: [],
  });
  const withShape = [
    plusHeader(true),
    plusObject(3, 3, 3, 0, floats(0, 0, 8, 0, 0, 8), Uint8Array.of(0, 1, 0x81, 0)),
    [0x4014, 0x8003, plusData(0xff0000ff | 0)],
  ] as const;
  expect(play([plusComment(...withShape), ...plain]).grid).toBe("bbb. bb.. b... ....");
  // This fill names path 0, which was not defined, and has no data. In a file with both pictures
  // one such failure wipes what was drawn and plays the plain records, and no message is left
  // because that picture is whole.
  const withPath = [...picture, [0x4014, 0]] as const;
  expect(play([plusComment(...withPath), ...plain])).toEqual({
    grid: "rrrr rrrr rrrr rrrr",
    messages: [],
  });
  // Four wide and running down x = 2, the line covers 0 to 4.
  const line = [0x400d, 4, plusData(2, floats(2, 0, 2, 8))] as const;
  expect(play([plusComment(plusHeader(true), redPen, line), ...plain]).grid).toBe(leftHalf);
  // Arrowheads are not drawn, and a line that lacks them is enough for the plain picture to take
  // over.
  const arrow = [plusHeader(true), arrowPen, line] as const;
  expect(play([plusComment(...arrow), ...plain])).toEqual({
    grid: "rrrr rrrr rrrr rrrr",
    messages: [],
  });
  // The same failing fill in a file whose only picture is this one: the blue half is kept, the
  // failure is named, and the plain records are still left out since something was drawn.
  const alone = [plusHeader(false), ...withPath.slice(1)];
  expect(play([plusComment(...alone), ...plain])).toEqual({
    grid: "bb.. bb.. bb.. bb..",
    messages: ["EMF+ record 0x4014 (malformed)"],
  });
});

/** All of a type's bytes, and then numbers or bytes. */
const plusObject = (id: number, type: number, ...content: readonly (number | Uint8Array)[]) =>
  [0x4008, id | (type << 8), plusData(0, ...content)] as const;
/**
 * The function above refers to this one before it is defined. That works because the first call at
 * module level, for the triangle, stands further down, so such constants have to stay below this
 * line.
 */
const plusData = (...content: readonly (number | Uint8Array)[]) =>
  new Uint8Array(
    content.flatMap((part) => [...(typeof part === "number" ? toBytes([part]) : part)]),
  );
/**
 * EMF+ colours have alpha in the highest byte, then red, green and blue, the reverse of the plain
 * records, where red is lowest.
 */
const solidRed = 0xffff0000 | 0;
const fillAll: PlusRecordSource = [0x400a, 0x8000, plusData(solidRed, 1, floats(0, 0, 8, 8))];
/**
 * Three points, and then one byte for the kind of each: a start, a line, and a line whose high bit
 * closes the figure. The fourth byte pads the data to a whole word.
 */
const triangle = plusObject(3, 3, 3, 0, floats(0, 0, 8, 0, 0, 8), Uint8Array.of(0, 1, 0x81, 0));
/**
 * The unit is 0, so the width of 4 is measured in the units of the drawing itself and follows its
 * transform.
 */
const redPen = plusObject(4, 2, 0, 0, 0, floats(4), 0, 0, solidRed);
/**
 * It has the number of redPen, so one line record can be drawn with either. The 4 in its flags
 * announces one more field, the 0x14 that stands before the brush.
 */
const arrowPen = plusObject(4, 2, 0, 4, 0, floats(4), 0x14, 0, 0, solidRed);

// The transform halves widths, so the rectangle of 8 fills four units. The container does the same
// by fitting 8 units into 4. In the clip case the blue rectangle lies outside the clip and shows
// up just because the state was restored before it. In the last but one case a transparent pixel
// wipes the left half while it replaces what is below, and after the restore the same pixel over
// the whole grid changes nothing.
test.each<[string, records: readonly PlusRecordSource[], grid: string]>([
  [
    "rectangles, under a transform",
    [
      [0x402e, 0, floats(0.5, 1)],
      [0x400a, 0xc000, plusData(solidRed, 1, new Uint8Array(Int16Array.of(0, 0, 8, 8).buffer))],
    ],
    leftHalf,
  ],
  ["a path", [triangle, [0x4014, 0x8003, plusData(solidRed)]], "rrr. rr.. r... ...."],
  ["a line", [redPen, [0x400d, 4, plusData(2, floats(2, 0, 2, 8))]], leftHalf],
  [
    "what lies in a clip, until its state is restored",
    [
      [0x4025, 0, plusData(7)],
      [0x4032, 0, floats(0, 0, 4, 8)],
      fillAll,
      [0x4026, 0, plusData(7)],
      [0x400a, 0x8000, plusData(0xff0000ff | 0, 1, floats(4, 0, 4, 8))],
    ],
    "rrbb rrbb rrbb rrbb",
  ],
  [
    "in a container, by its own measures",
    [[0x4027, 0, plusData(floats(0, 0, 4, 8, 0, 0, 8, 8), 1)], fillAll, [0x4029, 0, plusData(1)]],
    leftHalf,
  ],
  [
    "a picture in place of what is below it, until its state is restored",
    [
      fillAll,
      [0x4008, 0x0501, toBytes([0, 1, 1, 1, 4, 0x26200a, 0, 0])],
      [0x4025, 0, plusData(7)],
      [0x4023, 1],
      drawImage(4),
      [0x4026, 0, plusData(7)],
      drawImage(8),
    ],
    "..rr ..rr ..rr ..rr",
  ],
  ["without the unknown records among them", [[0x4037, 0], fillAll], "rrrr rrrr rrrr rrrr"],
])("EMF+ records that have the only picture draw %s", (_name, records, grid) => {
  // The plain brush is black, so a "k" in the grid would give away that the plain records were
  // played as well.
  const plain = [[39, 1, 0, 0, 0], [37, 1], everything] as const;
  expect(play([plusComment(plusHeader(false), ...records), ...plain]).grid).toBe(grid);
});

test("EMF+ records draw texts, line by line, and pictures that are files", async () => {
  const context = new OffscreenCanvas(200, 200).getContext("2d")!;
  const drawn: string[] = [];
  // The calls are recorded instead of painted, so the result holds the words and their places and
  // not the shapes of the letters.
  context.fillText = (text, x, y) => drawn.push(`${text} ${Math.round(x)} ${Math.round(y)}`);
  const utf16 = (text: string) =>
    new Uint8Array(Uint16Array.from(text, (letter) => letter.charCodeAt(0)).buffer);
  const font = plusObject(1, 6, floats(1), 2, 0, 0, 6, utf16("Roboto"));
  const words = "nine words";
  const room = floats(0, 0, 5, 8);
  // The flags say that the first word is a colour and that the font is object 1. The 2 names a
  // format that was not defined, which must not stop the text. The box is 5 units wide at a font
  // size of 1, too narrow for both words, so they come as two calls with the same x.
  const text: PlusRecordSource = [0x401c, 0x8001, plusData(solidRed, 2, 10, room, utf16(words))];
  playEmf(emfFile([plusComment(plusHeader(false), font, text)]), context, 200, 200);
  expect(drawn).toEqual([expect.stringMatching(/^nine 4 /), expect.stringMatching(/^words 4 /)]);

  const canvas = new OffscreenCanvas(2, 2);
  const paint = canvas.getContext("2d")!;
  paint.fillStyle = "#0000ff";
  paint.fillRect(0, 0, 2, 2);
  const file = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
  // Fills the data up to whole words: for 70 bytes, -70 & 3 is 2, which makes 72, and for 72 it is
  // 0.
  const padding = new Uint8Array(-file.length & 3);
  // The 1 just before the file marks the content as an encoded file, where the one-pixel image
  // above has 0 and raw pixels. The sizes are left at 0, as the file brings its own.
  const picture = plusObject(1, 5, 1, 0, 0, 0, 0, 1, file, padding);
  const corners = floats(0, 0, 8, 0, 0, 4);
  // Three corners place the picture: upper left, upper right and lower left. They span 8 by 4
  // units, the upper half of the grid.
  const show: PlusRecordSource = [0x401b, 1, plusData(0, 2, floats(0, 0, 2, 2), 3, corners)];
  const bytes = emfFile([plusComment(plusHeader(false), picture, show)]);
  // This takes the way through renderEmfToBitmap, since encoded pictures are decoded
  // asynchronously before the playing starts; playEmf alone has no pictures unless its caller
  // passes them.
  const { bitmap } = await renderEmfToBitmap(bytes, gridSide, gridSide);
  expect(pixelGrid((target) => target.drawImage(bitmap!, 0, 0))).toBe("bbbb bbbb .... ....");
});

test("an image may come in fragments, which nothing may interrupt", () => {
  // The object's bytes without the record around them. They are 32 long, so the cuts at 8 and 12
  // below fall inside the image's own header.
  const [type, , data] = image;
  const total = toBytes([data!.length]);
  // The top bit of the flags marks a piece of a longer object, and each piece repeats the total
  // length before its own bytes. The object is complete when the pieces add up to that total.
  const fragment = (from: number, to: number): PlusRecordSource => [
    type,
    0x8501,
    new Uint8Array([...total, ...data!.subarray(from, to)]),
  ];
  const show = [attributes, drawImage(8)] as const;
  const whole = [plusHeader(true), fragment(0, 8), fragment(8, 12), fragment(12, 32), ...show];
  expect(play([plusComment(...whole)]).grid).toBe("bbbb bbbb bbbb bbbb");
  // The attributes between the pieces break the object off. The header says that the picture is
  // here alone, because a file with both would drop the message once the plain records take over.
  const broken = [plusHeader(false), fragment(0, 8), attributes, fragment(8, 32), ...show];
  expect(play([plusComment(...broken)]).messages).toContain("EMF+ continued object (unfinished)");
});

/** A font of 20 units, and a text at 100, 50. */
function textRecords(text: string, charset: number, face: string): EmfRecordSource[] {
  // A font record's fixed layout: the height in the first 4 bytes, the character set at byte 23,
  // and the face name from byte 28 with room for 32 units, which makes 92.
  const font = new Uint8Array(92);
  new DataView(font.buffer).setInt32(0, -20, true);
  font[23] = charset;
  font.set(new Uint8Array(Uint16Array.from(face, (letter) => letter.charCodeAt(0)).buffer), 28);
  // One more unit keeps the text at whole words of 4 bytes. The record below still gives the real
  // length, so the padding must not be drawn.
  const padded = text.length % 2 === 0 ? text : `${text}\0`;
  const units = new Uint8Array(Uint16Array.from(padded, (unit) => unit.charCodeAt(0)).buffer);
  // The text starts at byte 76, after 19 words of fixed fields. Alignment 24 puts the point on the
  // baseline, so y reaches fillText as it is.
  return [
    [82, 1, font],
    [37, 1],
    [22, 24],
    [84, ...bounds, 1, 0, 0, 100, 50, text.length, 76, 0, ...bounds, 0, units],
  ];
}

test("text is drawn at its point, symbols as ordinary text, and poster fonts as heavy", () => {
  const context = new OffscreenCanvas(200, 200).getContext("2d");
  if (!context) throw new Error("No 2D context");
  const drawn: string[] = [];
  context.fillText = (text, x, y) => {
    drawn.push(`${text} ${Math.round(x)} ${Math.round(y)} ${context.font}`);
  };
  // The canvas has 200 pixels for the file's 8 units, 25 for each, and 0.04 undoes that: 100 ×
  // 0.04 × 25 = 100. The places and the font size of 20 can so be read as pixels.
  const frame: EmfRecordSource = [35, floats(0.04, 0, 0, 0.04, 0, 0)];
  const latin = textRecords("Hi", 0, "Arial");
  // Character set 2 marks a symbol font, whose letters sit in the private range from U+F000. 0x61
  // in it is the Greek alpha, which must come out as an ordinary character.
  const symbols = textRecords("\uf061", 2, "Symbol");
  // The record asks for no weight of its own; the 900 that is expected has to come from "Black" in
  // the face name.
  const poster = textRecords("Now", 0, "Unheard Black");
  playEmf(emfFile([frame, ...latin, ...symbols, ...poster]), context, 200, 200);
  expect(drawn).toEqual([
    expect.stringMatching(/^Hi 100 50 20px Arial, .*, sans-serif, "Noto Sans Tamil"$/),
    'α 100 50 20px serif, "Noto Sans Symbols 2", "Noto Sans Tamil"',
    expect.stringMatching(/^Now 100 50 900 20px "Unheard Black", /),
  ]);
});

test("a Windows metafile is shown from the enhanced one in its comments", async () => {
  const enhanced = emfFile([...red, everything]);
  const half = enhanced.length / 2;
  const comment = (piece: Uint8Array, remaining: number): WmfRecordSource => {
    // The number of pieces, the length of this one, what is still to come after it, and the length
    // of the whole. Their 16 bytes and the 9 words before them make the 34 that are added to the
    // length of the piece below.
    const sizes = toBytes([2, piece.length, remaining, enhanced.length]);
    const head = [15, 34 + piece.length, 0x4d57, 0x4346, 1, 0, 0, 1, 0, 0, 0];
    return ["ESCAPE", ...head, sizes, piece];
  };
  const plain: WmfRecordSource = ["RECTANGLE", gridSide, gridSide, 0, 0];
  const show = async (...comments: readonly WmfRecordSource[]) => {
    const image = await decodeImageBlob(new Blob([wmfFile(...comments, plain)]));
    return pixelGrid((context) => context.drawImage(image!, 0, 0));
  };
  const first = comment(enhanced.subarray(0, half), half);
  const last = comment(enhanced.subarray(half), 0);
  expect(await show(first, last)).toBe("rrrr rrrr rrrr rrrr");
  // With its second piece missing, the enhanced file cannot be put together, and the white
  // rectangle of the plain records is shown instead.
  expect(await show(first)).toContain("www");
});

test("what is missing in a picture is told to its document, and the rest is shown", async () => {
  const picture = { imagePath: "media/image1.emf", mimeType: "image/x-emf" };
  const fetchImage = async () => new Blob([emfFile([[79], ...red, everything])]);
  const failures: unknown[] = [];
  const shown = await decodePictures([{ shownBy: "a", picture }], { fetchImage }, (error) =>
    failures.push(error),
  );
  expect(String(failures)).toMatch(/media\/image1.emf cannot be drawn: EMR_PLGBLT$/);
  expect(pixelGrid((context) => context.drawImage(shownImage(shown, "a")!, 0, 0))).toMatch(/^rrrr/);
});

test("a picture of which nothing can be drawn has a box in its place", async () => {
  const picture = { imagePath: "media/image1.emf", mimeType: "image/x-emf" };
  const shownFor = async (...records: readonly EmfRecordSource[]) => {
    const fetchImage = async () => new Blob([emfFile(records)]);
    return (await decodePictures([{ shownBy: "a", picture }], { fetchImage }, () => {})).get("a");
  };
  const path: PlusRecordSource = [0x4014, 0];
  // Something was there but could not be drawn, so a box takes its place. An empty file has
  // nothing to miss and gives no entry.
  expect(await shownFor(plusComment(plusHeader(false), path))).toEqual({ unavailable: "emf" });
  expect(await shownFor()).toBeUndefined();
});

test("text is drawn in the font that stands in for its own", async () => {
  const utf16 = (text: string, units: number) => {
    const field = new Uint16Array(units);
    field.set(Array.from(text, (letter) => letter.charCodeAt(0)));
    return new Uint8Array(field.buffer);
  };
  const text = "Hamburgefonts willow";
  const draw = async (face: string) => {
    const place = [0, 0, 0, 0, 1, 0, 0, 0, 0, text.length, 76, 0, 0, 0, 0, 0, 0];
    // Seven words come before the face name, which puts it at byte 28, and its field is a fixed 32
    // units. The text has 20 letters, an even number, so it needs no padding.
    const records: EmfRecordSource[] = [
      [82, 1, -2, 0, 0, 0, 400, 0, 0, utf16(face, 32)],
      [37, 1],
      [84, ...place, utf16(text, text.length)],
    ];
    const { bitmap } = await renderEmfToBitmap(emfFile(records), 1000, 200);
    const context = new OffscreenCanvas(1000, 200).getContext("2d")!;
    context.drawImage(bitmap!, 0, 0);
    // Joined into a string, the 800,000 values can be compared with a plain equality.
    return context.getImageData(0, 0, 1000, 200).data.join();
  };
  const withoutFace = await draw("No such face");
  // Draws anew until the pixels differ from those of a face that does not exist, so a font that
  // becomes available a little later still counts.
  await expect.poll(async () => (await draw("Calibri")) === withoutFace).toBe(false);
});
