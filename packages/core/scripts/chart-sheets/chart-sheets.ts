// Draws the charts with the engine. Driven by chart-sheets.mjs.

import { prepareChart } from "../../src/chart/prepare-chart.ts";
import { cartesianCharts } from "./cartesian-charts.ts";
import { radialCharts } from "./radial-charts.ts";
import { solidCharts } from "./solid-charts.ts";

/**
 * Draws the sample charts whose titles match onto one canvas, in rows of three, and returns the
 * picture as base64 text. The function hangs on window, where a script that drives the page can
 * call it. Charts are prepared and painted one after another, each in its own cell.
 */
const [width, height] = [480, 320];
const COLUMNS = 3;
const MARGIN = 16;
/** CSS pixels to a point, and device pixels to those. */
const SCALE = 4 / 3;
const DENSITY = 1.5;

async function drawCharts(names: readonly string[]): Promise<string> {
  // No names at all select every chart; otherwise a title must contain one of them, in the same
  // case.
  const wanted = [...cartesianCharts, ...radialCharts, ...solidCharts].filter(
    ({ title = "" }) => names.length === 0 || names.some((name) => title.includes(name)),
  );
  // Two charts narrow the sheet to 2 * 496 + 16 = 1008 CSS pixels, or 1512 on the canvas.
  const across = Math.min(COLUMNS, wanted.length);
  const rows = Math.ceil(wanted.length / COLUMNS);
  const canvas = new OffscreenCanvas(
    (across * (width + MARGIN) + MARGIN) * DENSITY,
    (rows * (height + MARGIN) + MARGIN) * DENSITY,
  );
  const context = canvas.getContext("2d");
  if (!context) throw new Error("The page has no 2D context.");
  context.fillStyle = "#dfe3ea";
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.scale(DENSITY, DENSITY);
  for (const [index, chart] of wanted.entries()) {
    const x = MARGIN + (index % COLUMNS) * (width + MARGIN);
    const y = MARGIN + Math.floor(index / COLUMNS) * (height + MARGIN);
    const size = { widthPt: width / SCALE, heightPt: height / SCALE, unitsPerPt: SCALE };
    const sources = { fetchImage: undefined };
    const paint = await prepareChart(chart, { ...size, pixelsPerPt: SCALE * DENSITY }, sources);
    paint(context, { x, y, w: width, h: height });
  }
  const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
  // One character for each byte, as btoa rejects characters above 255.
  return btoa(bytes.reduce((text, byte) => text + String.fromCharCode(byte), ""));
}

declare global {
  interface Window {
    drawCharts: typeof drawCharts;
  }
}
window.drawCharts = drawCharts;
