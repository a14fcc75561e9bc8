// Has LibreOffice draw the sheets, from a deck of the same shapes and lines.

import { execFileSync } from "node:child_process";
import { mkdtempSync, readdirSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import pptxgen from "pptxgenjs";
import { DOTS_PER_INCH, fillColor, lightColor, page, placeShapes } from "./layout.mjs";
import { linePlaces } from "./lines.mjs";

/** @returns {Promise<{ shapes: string[], lines: string }>} pictures as base64 */
export async function drawElsewhere() {
  const table = new URL("../../src/drawingml/preset-shapes.json", import.meta.url);
  const names = Object.keys(JSON.parse(readFileSync(table, "utf8")));
  const deck = new pptxgen();
  deck.defineLayout({ name: "sheet", width: page.w, height: page.h });
  deck.layout = "sheet";
  for (const places of placeShapes(names)) {
    const slide = deck.addSlide();
    for (const { name, frame } of places) {
      slide.addShape(/** @type {pptxgen.SHAPE_NAME} */ (name), {
        ...frame,
        fill: { color: fillColor },
      });
    }
  }
  const slide = deck.addSlide();
  for (const place of linePlaces) addLine(slide, place);

  const work = mkdtempSync(join(tmpdir(), "shape-deck-"));
  await deck.writeFile({ fileName: join(work, "deck.pptx") });
  execFileSync("soffice", [
    `-env:UserInstallation=file://${work}/profile`,
    "--headless",
    "--convert-to",
    "pdf",
    "--outdir",
    work,
    join(work, "deck.pptx"),
  ]);
  execFileSync("pdftoppm", [
    "-r",
    `${DOTS_PER_INCH}`,
    "-png",
    join(work, "deck.pdf"),
    join(work, "page"),
  ]);
  const pictures = readdirSync(work)
    .filter((name) => name.endsWith(".png"))
    .sort()
    .map((name) => readFileSync(join(work, name), "base64"));
  return { shapes: pictures.slice(0, -1), lines: pictures.at(-1) ?? "" };
}

/** @param {pptxgen.Slide} slide @param {import("./lines.mjs").LinePlace} place */
function addLine(slide, { name, frame, line, outline, flipV }) {
  const { width, dashStyle, headEnd, tailEnd } = line;
  /** @type {any} The library's types know neither sizes of ends nor all dashes. */
  const options = {
    ...frame,
    flipV,
    line: {
      color: fillColor,
      width,
      dashType: dashStyle,
      beginArrowType: endType(headEnd),
      endArrowType: endType(tailEnd),
    },
    fill: outline && { color: lightColor },
    points: outline?.map((command) => pointOf(command, frame)),
  };
  slide.addShape(/** @type {pptxgen.SHAPE_NAME} */ (outline ? "custGeom" : name), options);
}

/**
 * The library writes the type down as it is given, sizes and all.
 * @param {import("./lines.mjs").LineEnd | undefined} end
 */
function endType(end) {
  return end && `${end.type}" w="${end.w ?? "med"}" len="${end.len ?? "med"}`;
}

/** @param {import("./lines.mjs").Subpath[number]} command @param {import("./layout.mjs").Rect} frame */
function pointOf(command, { w, h }) {
  if (command.cmd === "close") return { close: true };
  const point = { x: command.x * w, y: command.y * h };
  switch (command.cmd) {
    case "moveTo":
      return { ...point, moveTo: true };
    case "lineTo":
      return point;
    case "quadTo":
      return { ...point, curve: { type: "quadratic", x1: command.x1 * w, y1: command.y1 * h } };
    case "cubicTo": {
      const [x1, y1, x2, y2] = [command.x1 * w, command.y1 * h, command.x2 * w, command.y2 * h];
      return { ...point, curve: { type: "cubic", x1, y1, x2, y2 } };
    }
  }
}
