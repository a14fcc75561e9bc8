/*
 * Measures how long one ordinary slide of texts, shapes, a picture with a shadow and a table takes
 * to paint, again and again on the same canvas. The two benches differ only in the loader they
 * hand over: a new function for each painting, or the same one every time.
 */
import type { SlideCell } from "@orvane/core/models/slide";
import { bench } from "vitest";
import { paragraph, textBody } from "../text/text-canvas.fixture.ts";
import { renderSlide } from "./render-slide.ts";
import {
  pictureAt,
  shapeAt,
  slideOf,
  slideSide,
  tableOf,
  twoColourPicture,
} from "./slide.fixture.ts";

const sentence = "Revenue grew by a tenth, mostly with customers that we won last year.";
/**
 * `run` is declared further down, which works because `body` is first called when the slide is
 * built.
 */
const body = (count: number) =>
  textBody(Array.from({ length: count }, () => ({ ...paragraph(""), runs: [run] })));
const run = { type: "text", text: sentence, fontSize: 2 } as const;
const border = { width: 2000, color: "7F7F7F" };
const cell: SlideCell = { textBody: textBody([paragraph("1,024")]), borderB: border };

const shadow = { color: "000000", alpha: 0.4, blur: 10_000, dist: 10_000, dir: 45 };
/**
 * `Array.fill` repeats one object, so the 30 cells of the table share a single cell and its text
 * body.
 */
const slide = slideOf([
  shapeAt([5, 5, 90, 10], { textBody: body(1) }),
  shapeAt([5, 18, 50, 40], { textBody: body(6) }),
  shapeAt([60, 60, 35, 10], {
    geometry: "roundRect",
    fill: { fillType: "solid", color: "DDE6F4" },
  }),
  pictureAt([60, 18, 35, 35], { shadow }),
  tableOf(
    [5, 60, 50, 35],
    [10, 10, 10, 10, 10],
    Array(6).fill({ height: 5, cells: Array(5).fill(cell) }),
  ),
]);
const canvas = document.createElement("canvas");

async function paint(fetchImage: typeof twoColourPicture): Promise<void> {
  await renderSlide(canvas, slide, slideSide, slideSide, { width: 960, dpr: 1, fetchImage });
  // Reading a pixel back waits until everything is drawn.
  canvas.getContext("2d")?.getImageData(0, 0, 1, 1);
}

bench("an ordinary slide with a picture that is decoded first", () =>
  paint(() => twoColourPicture()),
);
bench("the same slide, painted again", () => paint(twoColourPicture));
