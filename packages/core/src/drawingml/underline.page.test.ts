/*
 * Paints one decoration on a small canvas and reads back which pixel rows got ink, so the first
 * table compares real pixels with distances from the baseline. The second table needs no canvas
 * and checks only how far a line is moved.
 */
import { expect, test } from "vitest";
import { alignLineToPixels, type DecorationMetrics, paintTextDecoration } from "./underline.ts";

const baseline = 10;

/** The rows below the baseline with ink under the middle of a text, darkest 1. */
function rowsOf(
  style: string | undefined,
  { ratio = 1, width, metrics }: { ratio?: number; width?: number; metrics?: DecorationMetrics },
): Record<number, number> {
  const context = new OffscreenCanvas(20, 40).getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No 2D context");
  // A context ignores a width of 0 and keeps the one it had. With 9 set beforehand, the case
  // without width would show a broad band if painting didn't stop early.
  context.lineWidth = 9;
  context.scale(ratio, ratio);
  const text = { x: 0, baseline, width: 20, size: 20 };
  const pen = { brush: "#000", style, devicePixelRatio: ratio, lineWidth: width, metrics };
  paintTextDecoration(context, text, pen);
  const rows: Record<number, number> = {};
  for (let row = 0; row < 40; row++) {
    const alpha = context.getImageData(0, row, 1, 1).data[3] ?? 0;
    // Keys are device rows, hence the scaled baseline. A line lying across two rows would show up
    // as two shares below 1.
    if (alpha > 0) rows[row - baseline * ratio] = Number((alpha / 255).toFixed(1));
  }
  return rows;
}

const metrics = { topPx: 2, thicknessPx: 1 };

// For "dbl", the middle is 10 + 2 + 0.5 = 12.5 and each line lies 1 from it, at 11.5 and 13.5:
// rows 1 and 3.
test.each<[string, string | undefined, Parameters<typeof rowsOf>[1], Record<number, number>]>([
  ["one without a style is a single line", undefined, {}, { 2: 1 }],
  ["the font says where it lies", "sng", { metrics: { topPx: 4, thicknessPx: 2 } }, { 4: 1, 5: 1 }],
  [
    "it is crisp on a fine device",
    "sng",
    { ratio: 2, metrics: { topPx: 2.2, thicknessPx: 1 } },
    { 4: 1, 5: 1 },
  ],
  ["two lines leave room between them", "dbl", { metrics }, { 1: 1, 3: 1 }],
  ["a heavy one without metrics is twice as thick", "dashHeavy", {}, { 1: 1, 2: 1 }],
  ["its line may have a width of its own", "dash", { metrics, width: 3 }, { 2: 1, 3: 1, 4: 1 }],
  ["a line without width shows nothing", "sng", { metrics, width: 0 }, {}],
])("underlines: %s", (_name, style, options, rows) => {
  expect(rowsOf(style, options)).toEqual(rows);
});

// The last line is thinner than a device pixel and counts as one: its edge goes to round(20.4 -
// 0.5) = 20, its middle to 20.5 / 2 = 10.25.
test.each<[position: number, width: number, ratio: number, aligned: number]>([
  [10.2, 1, 1, 10.5],
  [10.2, 2, 1, 10],
  [10.2, 0.1, 2, 10.25],
])("a line at %s, %s wide, at ratio %s moves to %s", (position, width, ratio, aligned) => {
  expect(position + alignLineToPixels(position, width, ratio)).toBeCloseTo(aligned);
});
