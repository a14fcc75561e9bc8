/*
 * Counts how often painting reads the column of a glyph: the laid-out glyphs are copied with a
 * counting getter, then painted once without a report callback.
 */
import { expect, test } from "vitest";
import { paintStackedText } from "./paint-stacked.ts";
import { layOutStackedText } from "./stacked-text.ts";
import { paragraph, pointScale, textBody, textCanvas } from "./text-canvas.fixture.ts";
import { TextRuler } from "./text-ruler.ts";

test("each glyph of stacked text is looked at once, however many columns there are", () => {
  const { context, drawn } = textCanvas();
  const columns = Array.from({ length: 50 }, () => paragraph("x"));
  const body = textBody(columns, { vert: "wordArtVert" });
  const box = { x: 0, y: 0, w: 1000, h: 100 };
  const laidOut = layOutStackedText(body, box, "#000", {
    ...pointScale,
    ruler: new TextRuler(context),
  });
  let looks = 0;
  const glyphs = laidOut.glyphs.map((glyph) => ({
    ...glyph,
    // Stands after the spread, so it replaces the copied value. Searching all 50 glyphs for each
    // of 50 columns would make 2500 looks.
    get column() {
      looks += 1;
      return glyph.column;
    },
  }));
  paintStackedText({ ...laidOut, glyphs }, { context, scale: pointScale.scale, dpr: 1 });
  expect(drawn).toHaveLength(50);
  expect(looks).toBe(50);
});
