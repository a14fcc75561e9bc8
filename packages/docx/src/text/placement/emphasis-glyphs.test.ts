import { expect, test } from "vitest";
import { retainedLinesOf } from "../../paragraph/retained/retained-lines.fixture.ts";
import { measuredBy, textRun } from "../segments/segments-of.fixture.ts";

test("commas that a font draws as large as letters do not reach the next line", () => {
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
