/*
 * Checks the size and height of emphasis marks on a laid-out line. Each test supplies its own
 * measuring function, so the ink of letters and marks is known exactly and does not depend on an
 * installed font.
 */
import { expect, test } from "vitest";
import { retainedLinesOf } from "../../paragraph/retained/retained-lines.fixture.ts";
import { measuredBy, textRun } from "../segments/segments-of.fixture.ts";

test("commas that a font draws as large as letters do not reach the next line", () => {
  // The comma measures like any letter here: its ink is as wide and as high as the font size.
  const environment = measuredBy({
    measure: ({ fontSizePt: size }) => ({
      advancePt: size,
      ascentPt: size,
      descentPt: 0,
      inkBounds: { xMinPt: 0, xMaxPt: size, ascentPt: size, descentPt: 0 },
      horizontalInkBoundsAreTight: true,
    }),
  });
  const [line] = retainedLinesOf([textRun("強調", { emphasisMark: "comma" })], { environment });
  const [text] = line!.placements;
  const marks = text?.kind === "text" ? text.emphasisGlyphs! : [];
  expect(marks.map(({ fontSizePt }) => fontSizePt < 5)).toEqual([true, true]);
});

test.each(["dot", "underDot"] as const)("marks of all words stand at one height: %s", (mark) => {
  const environment = measuredBy({
    // Three letter shapes: b and d rise to 7, g and p reach down 2, the others do neither. Blank
    // text has ink of no width and so gets no mark.
    measure: ({ text }) => {
      const [ascentPt, descentPt] = [/[bd]/.test(text) ? 7 : 5, /[gp]/.test(text) ? 2 : 0];
      const inkBounds = { xMinPt: 0, xMaxPt: text.trim() ? 5 : 0, ascentPt, descentPt };
      const box = { advancePt: 5 * text.length, ascentPt: 8, descentPt: 2 };
      return { ...box, inkBounds, horizontalInkBoundsAreTight: true };
    },
  });
  const [line] = retainedLinesOf([textRun("ace bad gap", { emphasisMark: mark })], { environment });
  const marks = line!.placements.flatMap((it) => (it.kind === "text" ? it.emphasisGlyphs! : []));
  // Eleven characters less two spaces. The words differ in ink, yet all marks share one yPt, as
  // the ink of the line counts too.
  expect(marks).toHaveLength(9);
  expect(new Set(marks.map(({ origin }) => origin.yPt)).size).toBe(1);
});
