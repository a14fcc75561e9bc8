/*
 * Renders slides to a canvas, builds the highlight and text layers from the runs that the painter
 * reports, and checks in a real layout that their boxes lie where the letters were painted. The
 * run reports are the only link between the two sides: `renderSlide` hands them over one by one,
 * and the layers are built from nothing else but them and the size. One layer element serves the
 * whole file and is taken out of the page after each test. As it is fixed at the page's corner and
 * a canvas pixel is one CSS pixel, ink columns and client rectangles compare directly.
 */
import type {
  ShapeElement,
  SlideParagraph,
  SlideTextRun,
  TextBody,
} from "@orvane/core/models/slide";
import { heapOfMarks } from "@orvane/core/text/letter-runs.fixture";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";
import { renderSlide } from "@orvane/drawing/paint/render-slide";
import { shapeAt, slideOf, slideSide } from "@orvane/drawing/paint/slide.fixture";
import { paragraph, textBody, textRun } from "@orvane/drawing/text/text-canvas.fixture";
import { afterEach, expect, test } from "vitest";
import { buildPptxHighlightLayer } from "./slide-highlight-layer.ts";
import { buildPptxTextLayer } from "./slide-text-layer.ts";

const side = 800;
const layer = document.createElement("div");
layer.style.cssText = `position:fixed;left:0;top:0;width:${side}px;height:${side}px`;

afterEach(() => layer.remove());

/** The ink reaches from the first column that has some to the last. */
function inkOf(canvas: OffscreenCanvas) {
  // Reads a square of the full side, so the canvas must have been painted at that size before.
  // Pixels beyond a canvas come back as zeros, which the test below would take for ink.
  const { data } = canvas.getContext("2d")!.getImageData(0, 0, side, side);
  let [left, right] = [side, 0];
  for (let at = 0; at < data.length; at += 4) {
    // Only the red channel is looked at, so this holds for dark letters on a light, painted
    // ground.
    if (data[at]! > 128) continue;
    // Four bytes make a pixel: byte 3220 belongs to pixel 805, which is column 5 of the second
    // row.
    const x = (at / 4) % side;
    left = Math.min(left, x);
    // The right end is exclusive: ink in column 5 alone gives 5 and 6. A canvas without ink gives
    // 800 and 0.
    right = Math.max(right, x + 1);
  }
  return { left, right };
}

function camera(prst: string): Partial<ShapeElement> {
  return { scene3d: { camera: { prst } }, rotation: 20, flipV: true };
}

function stacked(text: string): TextBody {
  return textBody([paragraph("", { runs: [textRun(text)] })], { vert: "wordArtVert" });
}

// The edge says at which end of the ink the last character of the string is expected. That is the
// left one for text that runs from right to left, and also for the turned and flipped shapes.
test.each<
  [
    ...[name: string, text: string, look: Partial<SlideTextRun>, own: Partial<SlideParagraph>],
    ...[edge: "left" | "right", shape?: Partial<ShapeElement>],
  ]
>([
  ["spaced letters", "HHHHH", { letterSpacing: 6 }, {}, "right"],
  ["distributed text", "HH HHH", {}, { alignment: "dist" }, "right"],
  ["text from right to left", "םםםםם", {}, { rtl: true, alignment: "r" }, "left"],
  ["spaced text from right to left", "םםםםם", { letterSpacing: 6 }, { rtl: true }, "left"],
  ["a slanted shape", "HHHHH", {}, {}, "left", camera("isometricTopUp")],
  ["a shape in perspective", "HHHHH", {}, {}, "left", camera("perspectiveRelaxed")],
  ["stacked text", "s", {}, {}, "left", { textBody: stacked("s") }],
])("marks and selection lie over letters of %s", async (_name, text, look, own, edge, shape) => {
  const runs: SlideTextRunReport[] = [];
  const canvas = new OffscreenCanvas(1, 1);
  const body = textBody([paragraph("", { runs: [textRun(text, look)], ...own })]);
  // What the row says of the shape comes last, so the stacked row's own text body replaces the one
  // made above.
  const slide = slideOf([shapeAt([10, 10, 80, 80], { textBody: body, ...shape })]);
  const size = { width: side, dpr: 1 };
  await renderSlide(canvas, slide, slideSide, slideSide, size, (run) => runs.push(run));
  // The text must arrive as a single run, since the offsets below count within run 0 and within
  // the first span.
  expect(runs.map((run) => run.text)).toEqual([text]);
  const ink = inkOf(canvas);
  // For "HHHHH" this is 4 to 5. An error in spacing adds up along the line, so the last letter
  // shows it best.
  const last = { start: text.length - 1, end: text.length };
  document.body.append(layer);

  const highlights = [{ active: false, slices: [{ runIndex: 0, ...last }] }];
  buildPptxHighlightLayer(layer, runs, highlights, side, side, () => () => 0);
  // Measured before the text layer is built, because that build replaces what the element holds,
  // and a mark that is out of the page has an empty rectangle.
  const marked = layer.querySelector("mark")!.getBoundingClientRect();
  buildPptxTextLayer(layer, runs, side, side);
  const range = document.createRange();
  const letters = layer.querySelector("span")!.firstChild!;
  range.setStart(letters, last.start);
  range.setEnd(letters, last.end);
  const selected = range.getBoundingClientRect();
  // A column 30 pixels inside the ink's edge. Both boxes have to span it, which leaves room for
  // side bearings but not for a box that sits on a neighbouring letter.
  const middle = edge === "right" ? ink.right - 30 : ink.left + 30;
  for (const box of [marked, selected]) {
    expect(box.left).toBeLessThan(middle);
    expect(box.right).toBeGreaterThan(middle);
  }
});

test.each<[name: string, place: Parameters<typeof shapeAt>[0], body: Partial<TextBody>]>([
  ["runs down at the side of its shape", [5, 40, 90, 20], { vert: "vert" }],
  ["stands below its shape", [10, 10, 80, 5], { tIns: slideSide / 5 }],
])("text that %s is marked where it is found", async (_name, place, own) => {
  const runs: SlideTextRunReport[] = [];
  const slide = slideOf([
    shapeAt(place, { textBody: { ...textBody([paragraph("found")]), ...own } }),
  ]);
  const size = { width: side, dpr: 1 };
  await renderSlide(new OffscreenCanvas(1, 1), slide, slideSide, slideSide, size, (run) =>
    runs.push(run),
  );
  document.body.append(layer);
  markAll(layer, runs);
  // An intersection rectangle is cut by whatever clips the mark, unlike a bounding rectangle, so a
  // mark that exists but is clipped away has the width 0. The observer reports once soon after it
  // starts, hence the promise.
  const seen = new Promise((resolve) => {
    new IntersectionObserver(([entry]) => resolve(entry!.intersectionRect.width)).observe(
      layer.querySelector("mark")!,
    );
  });
  expect(await seen).toBeGreaterThan(0);
});

test("text that stands on a line is marked above it", async () => {
  const runs: SlideTextRunReport[] = [];
  const body = textBody([paragraph("found")], { verticalAnchor: "b" });
  // The shape has no height and lies at 50, half way down. Text anchored to its bottom must
  // therefore have its middle above pixel 400.
  const slide = slideOf([shapeAt([10, 50, 80, 0], { textBody: body })]);
  const size = { width: side, dpr: 1 };
  await renderSlide(new OffscreenCanvas(1, 1), slide, slideSide, slideSide, size, (run) =>
    runs.push(run),
  );
  document.body.append(layer);
  markAll(layer, runs);
  const text = layer.querySelector("mark")!.parentElement!.getBoundingClientRect();
  expect((text.top + text.bottom) / 2).toBeLessThan(side / 2);
});

test("the browser lays out few of the accents that are heaped on one letter", async () => {
  const runs: SlideTextRunReport[] = [];
  const body = textBody([paragraph("", { runs: [textRun(heapOfMarks)] })]);
  const slide = slideOf([shapeAt([10, 10, 80, 80], { textBody: body })]);
  const size = { width: side, dpr: 1 };
  await renderSlide(new OffscreenCanvas(1, 1), slide, slideSide, slideSide, size, (run) =>
    runs.push(run),
  );
  expect(runs.map((run) => run.text).join("")).toBe(heapOfMarks);
  for (const build of [buildPptxTextLayer, markAll]) {
    build(layer, runs, side, side);
    // The run keeps the whole heap, but either layer holds one letter with 9 to 200 accents. The
    // single "e" also shows that the second build has replaced the first one's content.
    expect(layer.textContent).toMatch(/^e\u0301{9,200}$/);
  }
});

/**
 * Marks every run from end to end as one match: a lone run "found" gives the slice 0 to 5 of run
 * 0. The index is the run's place in the array, so the runs must be passed on unfiltered.
 */
function markAll(on: HTMLElement, runs: readonly SlideTextRunReport[]): void {
  const slices = runs.map(({ text }, runIndex) => ({ runIndex, start: 0, end: text.length }));
  buildPptxHighlightLayer(on, runs, [{ active: false, slices }], side, side, () => () => 0);
}
