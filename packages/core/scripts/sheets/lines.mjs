// The lines of the sheets: every end in every size, every dash, connectors, and
// outlines that a document draws itself. Lengths are inches, line widths points.

import { page } from "./layout.mjs";

/**
 * @typedef {import("../../src/drawingml/drawing-records.ts").Line} Line
 * @typedef {import("../../src/drawingml/drawing-records.ts").LineEnd} LineEnd
 * @typedef {import("../../src/drawingml/drawing-records.ts").Subpath} Subpath
 * @typedef {import("./layout.mjs").Rect} Rect
 * @typedef {{ name: string, frame: Rect, line: Line, outline?: Subpath, flipV?: boolean }} LinePlace
 */

const column = page.w / 5;
const WIDTH = 6;
const LOW = 1.2;
const HIGH = 4.4;
/** @type {readonly ("sm" | "med" | "lg")[]} */
const sizes = ["sm", "med", "lg"];
/** @type {readonly LineEnd["type"][]} */
const ends = ["triangle", "stealth", "arrow", "diamond", "oval"];
const dashes = [
  ["sysDot", "dot", "sysDash", "dash", "lgDash"],
  ["dashDot", "sysDashDot", "lgDashDot", "sysDashDotDot", "lgDashDotDot"],
];
/** @type {Subpath} */
const wave = [
  { cmd: "moveTo", x: 0, y: 0.5 },
  { cmd: "cubicTo", x1: 0.2, y1: -0.5, x2: 0.4, y2: 1.5, x: 0.6, y: 0.5 },
  { cmd: "quadTo", x1: 0.8, y1: 0, x: 1, y: 1 },
];

/** @type {LinePlace[]} */
export const linePlaces = [];
let top = 0;

/** @param {number} height @param {readonly Omit<LinePlace, "frame">[]} places */
function addRow(height, places) {
  const h = height === LOW ? 0 : 2.4;
  for (const [index, place] of places.entries()) {
    const [x, y] = [index * column + 1.2, top + (height - h) / 2];
    linePlaces.push({ ...place, frame: { x, y, w: column - 2.4, h } });
  }
  top += height;
}

for (const w of sizes) {
  for (const len of sizes) {
    addRow(
      LOW,
      ends.map((type) => ({
        name: "line",
        line: { width: WIDTH, headEnd: { type, w, len }, tailEnd: { type, w, len } },
      })),
    );
  }
}
for (const row of dashes) {
  addRow(
    LOW,
    row.map((dashStyle) => ({ name: "line", line: { width: WIDTH, dashStyle } })),
  );
}
/** @type {Line} */
const arrow = { width: WIDTH, headEnd: { type: "oval" }, tailEnd: { type: "triangle" } };
addRow(HIGH, [
  { name: "bentConnector3", line: arrow },
  { name: "curvedConnector3", line: arrow },
  { name: "straightConnector1", line: { ...arrow, width: 1 }, flipV: true },
  { name: "borderCallout1", line: { ...arrow, width: 2 } },
  { name: "accentCallout2", line: { ...arrow, width: 2 } },
]);
addRow(HIGH, [
  { name: "open", outline: wave, line: { ...arrow, headEnd: { type: "stealth" } } },
  { name: "closed", outline: [...wave, { cmd: "close" }], line: { ...arrow, dashStyle: "dash" } },
]);
