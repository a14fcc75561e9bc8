// Draws the sheets with the engine, and tells how far another drawing of the same
// shapes agrees. Driven by shape-sheets.mjs.

import { colorToCss } from "../../src/drawingml/colours.ts";
import { drawShape } from "../../src/drawingml/draw-shape.ts";
import type { Rect } from "../../src/drawingml/drawing-records.ts";
import { fillBrush } from "../../src/drawingml/fill-brush.ts";
import { evaluatePresetGeometry, pathFillShade } from "../../src/drawingml/preset-geometry.ts";
import { presetPatterns } from "../../src/drawingml/preset-patterns.ts";
import presetShapes from "../../src/drawingml/preset-shapes.json" with { type: "json" };
import { replayRetainedPath } from "../../src/drawingml/retained-path.ts";
import type { DrawingmlShape } from "../../src/drawingml/shape-geometry.ts";
import { applyResolvedStroke, resolveStroke } from "../../src/drawingml/stroke.ts";
import { DOTS_PER_INCH, fillColor, lightColor, page, placeShapes } from "./layout.mjs";
import { linePlaces } from "./lines.mjs";

const pages = placeShapes(Object.keys(presetShapes));
/** The red that the lightest shade of the fill has; white has 255. */
const LIGHTEST_RED = 143;
/** Fewer are the trace of a line without width. */
const FEWEST_PIXELS = 100;
const outline = resolveStroke({ width: 1 }, DOTS_PER_INCH / 72);

function blankSheet(width: number, height: number) {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("The page has no 2D context.");
  context.fillStyle = "white";
  context.fillRect(0, 0, canvas.width, canvas.height);
  return context;
}

function inDots({ x, y, w, h }: Rect): Rect {
  return { x: x * DOTS_PER_INCH, y: y * DOTS_PER_INCH, w: w * DOTS_PER_INCH, h: h * DOTS_PER_INCH };
}

type Sheet = ReturnType<typeof blankSheet>;

function drawShapes(places: (typeof pages)[number], withLines: boolean): Sheet {
  const context = blankSheet(page.w * DOTS_PER_INCH, page.h * DOTS_PER_INCH);
  for (const { name, frame } of places) {
    const { x, y, w, h } = inDots(frame);
    for (const { path, fill, stroke } of evaluatePresetGeometry(name, w, h, []) ?? []) {
      context.beginPath();
      replayRetainedPath(context, path, x, y);
      for (const style of fill === "none" ? [] : [colorToCss(fillColor), pathFillShade(fill)]) {
        if (!style) continue;
        context.fillStyle = style;
        context.fill();
      }
      if (!withLines || !stroke) continue;
      context.strokeStyle = "#1F3864";
      applyResolvedStroke(context, outline);
      context.stroke();
    }
    if (!withLines) continue;
    context.fillStyle = "black";
    context.font = "24px sans-serif";
    context.fillText(name, x - 60, y + h + 60);
  }
  return context;
}

function drawLines(): Sheet {
  const context = blankSheet(page.w * DOTS_PER_INCH, page.h * DOTS_PER_INCH);
  for (const { name, frame, line, outline, flipV = false } of linePlaces) {
    const shape: DrawingmlShape = {
      rect: inDots(frame),
      transform: { rotationDeg: 0, flipH: false, flipV },
      geometry: outline
        ? { kind: "custom", subpaths: [outline] }
        : { kind: "preset", name, adjustments: [] },
      stroke: { ...line, color: fillColor },
      fill: outline && { fillType: "solid", color: lightColor },
    };
    drawShape(context, shape, DOTS_PER_INCH / 72);
  }
  return context;
}

function drawPatterns(): Sheet {
  const context = blankSheet(1800, 1560);
  const side = 160;
  for (const [index, preset] of [...presetPatterns().keys()].entries()) {
    const x = (index % 9) * 200 + 20;
    const y = Math.floor(index / 9) * 260 + 20;
    const rect = { x, y, w: side, h: side };
    const fill = { fillType: "pattern", preset, fg: "203864", bg: "FFF2CC" } as const;
    context.fillStyle = fillBrush(fill, context, { rect, patternScale: side / 20 }) ?? "red";
    context.fillRect(x, y, side, side);
    context.fillStyle = "black";
    context.font = "20px sans-serif";
    context.fillText(preset, x, y + side + 24);
  }
  return context;
}

async function pngOf({ canvas }: Sheet): Promise<string> {
  const reader = new FileReader();
  const read = new Promise((resolve) => reader.addEventListener("load", resolve));
  reader.readAsDataURL(await canvas.convertToBlob());
  await read;
  return String(reader.result).replace(/^.*,/, "");
}

async function readSheet(png: string): Promise<Sheet> {
  const sheet = blankSheet(page.w * DOTS_PER_INCH, page.h * DOTS_PER_INCH);
  const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${png}`)).blob());
  sheet.drawImage(image, 0, 0, sheet.canvas.width, sheet.canvas.height);
  return sheet;
}

/** How much of a pixel is filled, at the rim of a shape less than all. */
function coverage(red: number): number {
  return Math.min(1, (255 - red) / (255 - LIGHTEST_RED));
}

/**
 * The share that both drawings paint of what either paints in a place. It is missing where
 * neither paints.
 */
function overlapOf(ours: Sheet, theirs: Sheet, cell: Rect): number | undefined {
  const { x, y, w, h } = inDots(cell);
  const one = ours.getImageData(x, y, w, h).data;
  const other = theirs.getImageData(x, y, w, h).data;
  let both = 0;
  let either = 0;
  for (let at = 0; at < one.length; at += 4) {
    const [ink, otherInk] = [coverage(one[at]!), coverage(other[at]!)];
    both += Math.min(ink, otherInk);
    either += Math.max(ink, otherInk);
  }
  return either < FEWEST_PIXELS ? undefined : both / either;
}

async function compareShapes(index: number, png: string) {
  const places = pages[index] ?? [];
  const ours = drawShapes(places, false);
  const theirs = await readSheet(png);
  return places.map(({ name, frame, cell }) => ({
    name,
    proportion: `${frame.w} × ${frame.h}`,
    overlap: overlapOf(ours, theirs, cell),
  }));
}

const sheets = {
  count: pages.length,
  shapes: (index: number) => pngOf(drawShapes(pages[index] ?? [], true)),
  lines: () => pngOf(drawLines()),
  patterns: () => pngOf(drawPatterns()),
  compareShapes,
};

declare global {
  interface Window {
    sheets: typeof sheets;
  }
}
window.sheets = sheets;
