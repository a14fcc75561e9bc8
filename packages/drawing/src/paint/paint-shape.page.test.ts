/*
 * Paints whole slides in a page and looks at single pixels. Colours are written as three digits
 * for red, green and blue: "999" is the bare ground, "900" red and "009" blue. The test picture is
 * red on its left half and blue on its right, so that a crop, a turn or a mirroring shows in which
 * colour turns up where.
 */
import type { ImageFill, Line, Subpath } from "@orvane/core/drawingml/drawing-records";
import type { PictureElement, ShapeElement } from "@orvane/core/models/slide";
import { expect, test, vi } from "vitest";
import { paragraph, textBody, textRun } from "../text/text-canvas.fixture.ts";
import { paintSlide, pictureAt, shapeAt, slideOf, twoColourPicture } from "./slide.fixture.ts";

const red = { fillType: "solid", color: "FF0000" } as const;
const picture: ImageFill = { fillType: "image", imagePath: "a.png", mimeType: "image/png" };
const fetchImage = twoColourPicture;

type Points = readonly (readonly [x: number, y: number, colour: string])[];

async function expectColours(
  elements: Parameters<typeof slideOf>[0],
  points: Points,
): Promise<void> {
  const at = await paintSlide(slideOf(elements), { fetchImage });
  // The places are kept beside the colours, so that a failure tells which point is off.
  expect(points.map(([x, y]) => [x, y, at(x, y)])).toEqual(points);
}

/**
 * An upright strip of the shape's box, in fractions of it: 0 to 0.5 is the left half at full
 * height.
 */
const square = (from: number, to: number): Subpath => [
  { cmd: "moveTo", x: from, y: 0 },
  { cmd: "lineTo", x: to, y: 0 },
  { cmd: "lineTo", x: to, y: 1 },
  { cmd: "lineTo", x: from, y: 1 },
  { cmd: "close" },
];
/**
 * There are 12,700 units to the point, so this line is four points wide.
 */
const blueLine: Line = { width: 12_700 * 4, color: "0000FF" };

// The shape spans 20 to 80 both ways, and its line reaches two to either side of the edge, so 20
// and 21 lie on it and 85 lies beyond the shape. In the turned case the width is 30: the centre is
// at 35, 50, and after a quarter turn the shape runs from 5 to 65 across, which is why 7 and 63
// are still inside.
test.each<[string, Partial<ShapeElement>, Points]>([
  [
    "a ring has a hole",
    { geometry: "donut", fill: red },
    [
      [25, 50, "900"],
      [50, 50, "999"],
    ],
  ],
  [
    "each path of a drawn shape is filled and stroked as it says",
    {
      geometry: undefined,
      fill: red,
      stroke: blueLine,
      custGeom: [square(0, 0.5), square(0.5, 1)],
      custGeomPaint: [{ fill: "none" }, { fill: "darken", stroke: false }],
    },
    [
      [35, 50, "999"],
      [21, 50, "009"],
      [65, 50, "500"],
    ],
  ],
  [
    "a picture stands upright in a turned shape and fills it",
    { fill: { ...picture, rotWithShape: false }, rotation: 90, width: 12_700 * 30 },
    [
      [7, 50, "900"],
      [63, 50, "009"],
    ],
  ],
  [
    "a picture turns with its shape",
    { fill: picture, rotation: 90 },
    [
      [50, 25, "900"],
      [50, 75, "009"],
    ],
  ],
  [
    "a picture is laid over a shape",
    { fill: red, fillOverlay: { fill: picture, blend: "over" } },
    [
      [25, 50, "900"],
      [75, 50, "009"],
      [85, 50, "999"],
    ],
  ],
  [
    "without its picture a shape keeps its line",
    { fill: { ...picture, mimeType: "image/x-pict" }, stroke: blueLine },
    [
      [50, 50, "999"],
      [20, 50, "009"],
    ],
  ],
])("%s", async (_name, look, points) => {
  await expectColours([shapeAt([20, 20, 60, 60], look)], points);
});

test.each([
  ["a line", {}],
  ["text that is turned", { vert: "vert" }],
  ["stacked text", { vert: "wordArtVert" }],
  ["bent text", { textWarp: { preset: "textPlain" } }],
] as const)("a picture in the letters runs over the whole of %s", async (_name, direction) => {
  const look = { fontSize: 20, glyphFill: picture };
  // Two runs, because the picture must go on from one to the next. If each run began it anew, red
  // and blue would turn up twice.
  const line = { ...paragraph(""), runs: [textRun("██", look), textRun("██", look)] };
  const shape = shapeAt([10, 10, 80, 80], { textBody: textBody([line], direction) });
  // Walks along the line of text in steps of five and tells which colours follow one another.
  // Upright directions are walked from top to bottom, the others from left to right.
  const coloursAlong = async (options: Parameters<typeof paintSlide>[1]) => {
    const at = await paintSlide(slideOf([shape]), options);
    const places = Array.from({ length: 20 }, (_, index) => 5 * index);
    const seen = places.flatMap((along) => {
      const across = places.map((place) =>
        "vert" in direction ? at(place, along) : at(along, place),
      );
      // The first telling colour across the line is taken. A step that meets only ground or a
      // blended edge gives an empty list, which flatMap drops.
      return across.find((colour) => ["900", "009", "000"].includes(colour)) ?? [];
    });
    // Repeats are folded: red, red, blue, blue becomes red, blue.
    return seen.filter((colour, index) => colour !== seen[index - 1]);
  };
  expect(await coloursAlong({ fetchImage })).toEqual(["900", "009"]);
  // Without a way to fetch the picture, the letters fall back to black.
  expect(await coloursAlong({})).toEqual(["000"]);
});

test("the text of a shape without a fill casts its shadow", async () => {
  // The shadow is thrown 40 straight down and is not blurred, so that of the shape, which spans 10
  // to 40, lies between 50 and 80, clear of the shape itself.
  const shadow = { color: "0000FF", alpha: 1, blur: 0, dist: 12_700 * 40, dir: 90 };
  const textBodyOf = textBody([paragraph("████")]);
  const shadowAt = async (fill?: typeof red) => {
    const onTextRun = vi.fn();
    const shape = shapeAt([10, 10, 80, 30], { fill, shadow, textBody: textBodyOf });
    const at = await paintSlide(slideOf([shape]), {}, onTextRun);
    // The shadow may need the text painted more than once, but whoever listens must hear of the
    // run only once.
    expect(onTextRun).toHaveBeenCalledOnce();
    // The first point lies in the shadow of the letters. The second is beside the text and turns
    // blue only if the shape itself casts a shadow.
    return [at(15, 57), at(85, 75)];
  };
  expect(await shadowAt()).toEqual(["009", "999"]);
  expect(await shadowAt(red)).toEqual(["009", "009"]);
});

// The shape runs from 10 to 24, too low for two lines. What is too much hangs out below when the
// text stands at the top, and above when it stands at the bottom; 5 and 28 probe those two sides
// and 18 the shape itself.
test("a text that is cut begins and ends with its shape", async () => {
  const lines = [paragraph("████"), paragraph("████")];
  const rowsOf = async (isCut: boolean, verticalAnchor: "t" | "b") => {
    const body = { ...textBody(lines, { verticalAnchor }), isCut };
    const at = await paintSlide(slideOf([shapeAt([10, 10, 80, 14], { textBody: body })]));
    return [5, 18, 28].map((y) => at(20, y));
  };
  expect(await rowsOf(false, "t")).toEqual(["999", "000", "000"]);
  expect(await rowsOf(false, "b")).toEqual(["000", "000", "999"]);
  expect(await rowsOf(true, "b")).toEqual(["999", "000", "999"]);
});

test("tiles are as large as their picture says", async () => {
  const png = await twoColourPicture();
  // 72 pixels to the inch, in pixels to the metre, right after the picture's size.
  const chunk = Uint8Array.from([0, 0, 0, 9, 112, 72, 89, 115, 0, 0, 11, 19, 0, 0, 11, 19, 1]);
  const checksum = Uint8Array.of(0, 154, 156, 24);
  // The signature and the header chunk of a PNG take up 8 + 25 = 33 bytes, so the added chunk has
  // to go in there, followed by its checksum.
  const loadPicture = async () => new Blob([png.slice(0, 33), chunk, checksum, png.slice(33)]);
  const slide = slideOf([shapeAt([0, 0, 100, 100], { fill: { ...picture, tile: {} } })]);
  const at = await paintSlide(slide, { fetchImage: loadPicture });
  // The colour changes at every step of 20, as it does with tiles 40 wide. A picture stretched
  // over the shape would change only once.
  expect([5, 25, 45, 65, 85].map((x) => at(x, 50))).toEqual(["900", "009", "900", "009", "900"]);
});

test("what lies under a double line shows between its parts", async () => {
  // Twelve points about y = 50 reach from 44 to 56. The points at 45 and 54 hit the two parts, and
  // 50 falls into the gap, where the red shape shows.
  const stroke: Line = { width: 12_700 * 12, color: "0000FF", cmpd: "dbl" };
  const line = shapeAt([10, 50, 80, 0], { geometry: "line", stroke });
  await expectColours(
    [shapeAt([0, 0, 100, 100], { fill: red }), line],
    [
      [50, 45, "009"],
      [50, 50, "900"],
      [50, 54, "009"],
    ],
  );
});

// The picture spans 20 to 80. Cropping off its left half brings blue to x = 25, and so does
// mirroring. Blue under the red half of an overlay that screens gives "909". The contour of 5 lies
// outside the ellipse, between 15 and 20, hence green at 17. The inner shadow, moved by 10,
// darkens 20 to 30 but must leave the line at 20 blue.
test.each<[string, Partial<PictureElement>, Points]>([
  ["cropped", { srcRect: { l: 0.5, t: 0, r: 0, b: 0 } }, [[25, 50, "009"]]],
  ["mirrored", { flipH: true }, [[25, 50, "009"]]],
  [
    "under another picture",
    { srcRect: { l: 0.5, t: 0, r: 0, b: 0 }, fillOverlay: { fill: picture, blend: "screen" } },
    [[25, 50, "909"]],
  ],
  [
    "inside its outline, with a frame around it",
    { prstGeom: "ellipse", sp3d: { contourW: 12_700 * 5, contourClr: "00FF00" } },
    [
      [22, 22, "999"],
      [25, 50, "900"],
      [17, 50, "090"],
      [50, 17, "090"],
    ],
  ],
  [
    "under an inner shadow that leaves its line alone",
    {
      stroke: blueLine,
      innerShadow: { color: "000000", alpha: 1, blur: 0, dist: 12_700 * 10, dir: 0 },
    },
    [
      [27, 50, "000"],
      [40, 50, "900"],
      [20, 50, "009"],
    ],
  ],
])("a picture is painted %s", async (_name, look, points) => {
  await expectColours([pictureAt([20, 20, 60, 60], look)], points);
});

test("the outline of a picture is smooth, with effects as without", async () => {
  // White on a white ground and not moved, this shadow changes no colour. It is there only to send
  // the picture through the painting of effects.
  const shadow = { color: "FFFFFF", alpha: 1, blur: 0, dist: 0, dir: 0 };
  const shades = await Promise.all(
    [{}, { shadow }].map(async (effects) => {
      const look = { prstGeom: "ellipse", ...effects };
      const at = await paintSlide(slideOf([pictureAt([10, 10, 80, 80], look)]), { fetchImage });
      // The column at x = 15 crosses the edge of the ellipse near y = 31, well within the 30
      // pixels counted. A jagged edge would give just two colours.
      return new Set(Array.from({ length: 30 }, (_, y) => at(15, 20 + y))).size;
    }),
  );
  // White, red, and what lies between them at the edge.
  expect(Math.min(...shades)).toBeGreaterThan(2);
});
