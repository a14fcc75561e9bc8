/*
 * Checks, by reading pixels back, what drawing commands leave on a canvas: fills, shadows,
 * projections, picture overlays and watermark letters. Most tests hand their commands to a helper
 * that makes them the background of an otherwise empty page and runs the real page painter, so a
 * failing command is seen the way a whole page would see it. The test of a shared shadow calls the
 * group painter directly, on a bare canvas. Shapes, letters and sample points are placed so that
 * each sampled pixel lies well within one colour.
 */
import type { PicturePainter } from "@orvane/core/drawingml/draw-shape";
import { type DrawingmlShape, resolveShapeGeometry } from "@orvane/core/drawingml/shape-geometry";
import { expect, test, vi } from "vitest";
import type {
  DrawingCommand,
  Projection,
  WatermarkTextCommand,
} from "../anchors/drawing-command.ts";
import { loadShapes } from "../anchors/late-shapes.ts";
import { textPathWarp } from "../anchors/text-path-warp.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { paintTogether } from "./paint-drawing.ts";
import { paintPage } from "./paint-page.ts";

// The page painter takes the shape code without waiting for it, so it has to be there before a
// test paints.
await loadShapes();

const upright = { rotationDeg: 0, flipH: false, flipV: false };
/**
 * Red on the left and blue on the right, so that a sampled colour also tells which part of the
 * picture landed there.
 */
const halves: PicturePainter = (context, { x, y, w, h }) => {
  context.fillStyle = "#f00";
  context.fillRect(x, y, w / 2, h);
  context.fillStyle = "#00f";
  context.fillRect(x + w / 2, y, w / 2, h);
};

/** The page has 100 by 100 points, and as many pixels. */
function paint(commands: readonly DrawingCommand[], onFailure = vi.fn()) {
  const context = new OffscreenCanvas(100, 100).getContext("2d", { willReadFrequently: true })!;
  const page: LaidOutPage = {
    pageIndex: 0,
    widthPt: 100,
    heightPt: 100,
    sectionOccurrenceId: "",
    roots: [],
    rules: [],
    pageNumber: { displayNumber: 1, format: "decimal" },
    background: { commands },
  };
  // Whichever picture a fill asks for, it gets the two halves.
  const resources = { paint: () => {}, pictureOf: () => halves };
  const pointToPixel = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 };
  paintPage(page, context, { pointToPixel, resources, onFailure });
  const colourAt = (x: number, y: number) => {
    // Alpha can be left out, as the page is filled with opaque white before its commands run.
    const [r, g, b] = context.getImageData(x, y, 1, 1).data;
    return `${r} ${g} ${b}`;
  };
  return { colourAt, onFailure };
}

const [red, blue, white, grey] = ["255 0 0", "0 0 255", "255 255 255", "128 128 128"];

/**
 * A square of 20 points between 40 and 60 down the page: with x = 10 it covers 10 to 30 across.
 * The members are spread last, so they add to the command or replace what it has.
 */
function box(x: number, color: string, members: Partial<DrawingCommand> = {}): DrawingCommand {
  const shape: DrawingmlShape = {
    rect: { x, y: 40, w: 20, h: 20 },
    transform: upright,
    geometry: { kind: "preset", name: "rect", adjustments: [] },
    fill: { fillType: "solid", color },
  };
  const plan = { ...shape, resolvedGeometry: resolveShapeGeometry(shape, 1) };
  return { kind: "drawingml-shape", plan, ...members } as DrawingCommand;
}

test("a command that fails costs only itself", () => {
  const broken = box(10, "FF0000");
  if (broken.kind === "drawingml-shape") {
    // The width turns negative only after the geometry was resolved, so it is the painting that
    // meets the bad rect and not the building of the box.
    Object.assign(broken, { plan: { ...broken.plan, rect: { x: 0, y: 0, w: -5, h: 9 } } });
  }
  // The broken command stands between two good ones: blue at 60 shows that the commands after it
  // still ran.
  const { colourAt, onFailure } = paint([box(10, "FF0000"), broken, box(50, "0000FF")]);
  expect([colourAt(20, 50), colourAt(60, 50)]).toEqual([red, blue]);
  expect(onFailure).toHaveBeenCalledOnce();
});

test("what casts a shadow together is painted also where one of it cannot be", () => {
  const broken = box(10, "FF0000");
  if (broken.kind === "drawingml-shape") {
    Object.assign(broken, { plan: { ...broken.plan, rect: { x: 0, y: 0, w: -5, h: 9 } } });
  }
  // Distances are in EMU, 12 700 to the point, so this shadow lies 20 points to the right, with
  // sharp edges.
  const shadow = { color: "0000FF", alpha: 1, blur: 0, dist: 12_700 * 20, dir: 0 };
  const drawing = {
    commands: [broken],
    flowBounds: { xPt: 10, yPt: 10, widthPt: 10, heightPt: 10 },
    shared: { effects: { shadow } },
  };
  // There is no page behind this drawing, so alpha alone tells painted from empty.
  const context = new OffscreenCanvas(50, 50).getContext("2d", { willReadFrequently: true })!;
  paintTogether(context, drawing, { paint: () => {}, pictureOf: () => undefined }, (layer) =>
    layer.fillRect(10, 10, 10, 10),
  );
  const alphaAt = (x: number) => context.getImageData(x, 15, 1, 1).data[3];
  // The painted square covers 10 to 20 and its shadow 30 to 40, so 15 and 35 are filled and 25
  // between them is empty.
  expect([15, 25, 35].map(alphaAt)).toEqual([255, 0, 255]);
});

const none = { xPt: 0, xFraction: 0, yPt: 0, yFraction: 0 };
const lying: Projection = {
  linear: { a: 1, b: 0, c: -1, d: 1 },
  vanishing: [0, 0],
  absolutePerspective: false,
  origin: [0, 0.5],
  offset: none,
};

test.each<[string, Projection, readonly string[]]>([
  // From its lower edge at 60, the shadow of a square leans to the right as far as it is high.
  ["leans", lying, [grey, grey, white]],
  // Its far edge is at half the height and half as wide.
  ["and grows smaller far away", { ...lying, vanishing: [0, -1] }, [white, grey, white]],
])("a shadow %s", (_name, projection, expected) => {
  const { colourAt } = paint([box(20, "808080", { projection })]);
  // At 42 the leaning shadow has moved 18 points and runs from 38 to 58, which holds 55. At 54 it
  // runs from 26 to 46, which holds 38. At 45 it runs from 35 to 55, so 22 stays white, though it
  // lies within the square: only the projection is painted. The shadow that grows smaller ends at
  // 50, so 42 lies beyond it.
  expect([colourAt(55, 42), colourAt(38, 54), colourAt(22, 45)]).toEqual(expected);
});

const measuring = new OffscreenCanvas(1, 1).getContext("2d")!;
measuring.font = "10px monospace";
/**
 * The width is measured, as it depends on the monospace font at hand.
 */
const blocks = { text: "███", advancePt: measuring.measureText("███").width };

test("a shape casts the shadow that its file asks for, on its inside as well", () => {
  const shadow = { color: "808080", alpha: 1, blur: 0, dist: 10 * 12_700, dir: 0 };
  const { colourAt } = paint([
    box(10, "FF0000", { effects: { shadow } }),
    box(60, "FF0000", { effects: { innerShadow: shadow } }),
  ]);
  // The first box covers 10 to 30 and its shadow reaches on to 40: red at 20, grey at 35, white at
  // 45. The second covers 60 to 80 and is shaded within its first 10 points: grey at 65, red at
  // 75, and nothing outside at 85.
  const points = [20, 35, 45, 65, 75, 85].map((x) => colourAt(x, 50));
  expect(points).toEqual([red, grey, white, grey, red, white]);
});

test("a picture can be laid over a shape", () => {
  const fill = { fillType: "image", imagePath: "", mimeType: "" } as const;
  const effects = { fillOverlay: { fill, blend: "over" } } as const;
  const { colourAt } = paint([box(10, "00FF00", { effects })]);
  // The box runs from 10 to 30, so the halves meet at 20. No green is left, because the picture is
  // opaque.
  expect([15, 25, 35].map((x) => colourAt(x, 50))).toEqual([red, blue, white]);
});

/**
 * The source bounds reach 8 points up from the baseline and are stretched over the rect, which
 * spans 10 to 90 both ways.
 */
const letters = (members: Partial<WatermarkTextCommand>): WatermarkTextCommand => ({
  kind: "watermark-text",
  rect: { xPt: 10, yPt: 10, widthPt: 80, heightPt: 80 },
  turn: upright,
  fill: { fillType: "image", imagePath: "", mimeType: "" },
  opacity: 1,
  fitShape: true,
  fontSizePt: 10,
  sourceBounds: { xPt: 0, yPt: -8, widthPt: blocks.advancePt, heightPt: 8 },
  spans: [
    {
      ...blocks,
      fontWeight: 400,
      fontStyle: "normal",
      fontRoute: { familyList: "monospace", scope: "generic", fingerprint: "" },
    },
  ],
  ...members,
});

test("a picture shows through letters, also where they are bent into a shape", () => {
  const { colourAt } = paint([letters({})]);
  expect([colourAt(30, 50), colourAt(70, 50), colourAt(5, 50)]).toEqual([red, blue, white]);

  // The text is bent between a roof and a level line.
  const warp = textPathWarp({
    subpaths: [
      [
        { cmd: "moveTo", x: 0, y: 1 },
        { cmd: "lineTo", x: 0.5, y: 0 },
        { cmd: "lineTo", x: 1, y: 1 },
      ],
      [
        { cmd: "moveTo", x: 0, y: 1 },
        { cmd: "lineTo", x: 1, y: 1 },
      ],
    ],
  })!;
  const bent = paint([letters({ warp })]).colourAt;
  // The roof climbs from the lower corners to the middle of the upper edge. At 20 across, an
  // eighth of the width, it is still at 70 down, so the point at 30 lies above it and stays white.
  // At 45 and 55 it is at 20, well above the points at 70.
  expect([bent(45, 70), bent(55, 70), bent(20, 30)]).toEqual([red, blue, white]);
});

test("the line around stretched letters is equally wide on all sides, and may have dashes", () => {
  const rect = { xPt: 10, yPt: 40, widthPt: 80, heightPt: 20 };
  const redAround = (dashStyle: string) => {
    const outline = { width: 6, color: "FF0000", dashStyle };
    // Without a fill only the outline is painted, so every red pixel belongs to the line.
    const { fill: _filled, ...hollow } = letters({ rect, outline });
    const { colourAt } = paint([hollow]);
    const pixels = Array.from({ length: 100 }, (_, at) => at);
    // Only pure red counts. Pixels that an edge covers in part are lost, which is why the bounds
    // below leave some room.
    const countRed = (x: readonly number[], y: readonly number[]) =>
      x.reduce((sum, left) => sum + y.filter((top) => colourAt(left, top) === red).length, 0);
    // The row at 50 crosses the upright sides of the letters, and the column at 30 their level
    // sides.
    return {
      upright: countRed(pixels, [50]),
      level: countRed([30], pixels),
      all: countRed(pixels, pixels),
    };
  };
  const whole = redAround("solid");
  expect(whole.upright).toBeGreaterThan(8);
  // The letters are stretched by 20 / 8 = 2.5 down and by another factor across. A line stretched
  // along with them would differ in width between the two counts.
  expect(Math.abs(whole.upright - whole.level)).toBeLessThan(3);
  // A dash of four parts and a gap of three leave 4 / 7 of the line, here within 0.05.
  expect(redAround("dash").all / whole.all).toBeCloseTo(4 / 7, 1);
});
