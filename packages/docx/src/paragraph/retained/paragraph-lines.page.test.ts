/*
 * Breaks and places a paragraph with the fonts of a real canvas, paints each line and reads back
 * which pixel columns have ink. The edges of that ink are then compared with the paragraph's edges
 * at 0 and 200 points. This catches errors in offsets and letter spacing that numbers from the
 * layout alone would not show.
 */
import { expect, test } from "vitest";
import type { RetainedLine } from "../../text/placement/placement-records.ts";
import type { ParagraphRun } from "../../text/runs/paragraph-run.ts";
import { textRun } from "../../text/segments/segments-of.fixture.ts";
import { createLayoutServices } from "../../text/shaping/create-layout-services.ts";
import { routeCanvasFont } from "../../text/shaping/font-routes.ts";
import { type ParagraphSettings, retainedLinesOf } from "./retained-lines.fixture.ts";

const prose =
  "However little known the feelings or views of such a man may be on his first entering a " +
  "neighbourhood, this truth is so well fixed in the minds of the surrounding families.";

/**
 * The environment is replaced as a whole, so nothing but the layout services of this canvas gets
 * into it.
 */
function drawnLines(runs: readonly ParagraphRun[], settings: ParagraphSettings) {
  const context = new OffscreenCanvas(1, 1).getContext("2d")!;
  const layoutServices = createLayoutServices({}, { context });
  return retainedLinesOf(runs, { ...settings, environment: { layoutServices } });
}

/** The ink of one line on a page of its own: its left and right edge. */
function inkOf({ placements }: RetainedLine): { left: number; right: number } {
  // The 200 points of the line start at x 20, which leaves 20 free on the left and 40 on the right
  // for ink that sticks out.
  const canvas = new OffscreenCanvas(260, 200);
  const context = canvas.getContext("2d", { willReadFrequently: true })!;
  context.textRendering = "geometricPrecision";
  for (const placement of placements) {
    if (placement.kind !== "text") continue;
    const { fontRoute, fontSizePt, fontWeight, fontStyle, origin } = placement;
    context.font = routeCanvasFont(
      fontRoute,
      fontSizePt,
      fontWeight,
      fontStyle === "italic" ? "italic" : "normal",
    );
    for (const { text, offset, letterSpacingPt, kerning } of placement.paintOps) {
      context.fontKerning = kerning;
      context.letterSpacing = `${letterSpacingPt}px`;
      context.fillText(text, 20 + origin.xPt + offset.xPt, 100);
    }
  }
  const { data, width } = context.getImageData(0, 0, canvas.width, canvas.height);
  const columns = new Set<number>();
  // Each pixel has four bytes, with alpha as the last. Faint edges up to 64 do not count as ink.
  for (let at = 3; at < data.length; at += 4) {
    if (data[at]! > 64) columns.add(((at - 3) / 4) % width);
  }
  // Both edges lose the 20 of the drawing offset, and the right one gains 1 because it is the far
  // side of its column: column 219 gives 200. A line without ink gives infinities and fails the
  // test.
  return { left: Math.min(...columns) - 20, right: Math.max(...columns) - 19 };
}

test.each([
  ["left", { left: 0 }],
  ["right", { right: 200 }],
  ["both", { left: 0, right: 200 }],
] as const)("the ink of a paragraph aligned to %s meets the edges", (alignment, edges) => {
  const runs = [textRun(prose, { fontFamily: "serif", fontSize: 11 })];
  const lines = drawnLines(runs, { alignment });
  expect(lines.length).toBeGreaterThan(3);
  // The last line is left out, as justified text does not stretch it.
  for (const line of lines.slice(0, -1)) {
    const ink = inkOf(line);
    if ("left" in edges) expect(Math.abs(ink.left - edges.left)).toBeLessThan(2);
    if ("right" in edges) expect(Math.abs(ink.right - edges.right)).toBeLessThan(2);
  }
});
