/*
 * Checks which layer wins when a line is settled, from a single role up to a point laid over its
 * series. The table feeds one role and one element to resolveLineStyle; the two tests after it
 * cover separate roles for paint and geometry, and the merge of a point with its series. Expected
 * objects name only the fields that a case is about, and ABCDEF shows up only where no layer gave
 * a paint.
 */
import { describe, expect, test } from "vitest";
import type { ChartexStyle } from "../../look-model.ts";
import { resolveDataPointLineStyle } from "./data-point-line.ts";
import { type LineElement, resolveLineStyle, resolveRoleLineStyle } from "./line-style.ts";

const red: ChartexStyle = { lineColors: ["FF0000"], lineWidthEmu: 12_700, lineDash: "dot" };

describe("a line", () => {
  test.each<[string, ChartexStyle | undefined, LineElement, object]>([
    [
      "takes its own style first",
      red,
      { lineColor: "00FF00", chartexStyle: { lineColors: ["0000FF"] } },
      { color: "0000FF", widthEmu: 12_700 },
    ],
    [
      "takes its plain colour before its role's",
      red,
      { lineColor: "00FF00" },
      { color: "00FF00", dash: "dot" },
    ],
    [
      "stays hidden whatever its role says",
      red,
      { lineHidden: true },
      { visible: false, semanticFallback: false },
    ],
    [
      "takes its role's colour",
      red,
      {},
      { color: "FF0000", visible: true, semanticFallback: false },
    ],
    [
      "has the automatic colour when nobody says one",
      undefined,
      {},
      { color: "ABCDEF", visible: true, semanticFallback: true },
    ],
    [
      "has dashes of its own rather than a preset",
      red,
      { chartexStyle: { lineCustomDash: [2, 1], lineDash: "dash" } },
      { customDash: [2, 1], dash: undefined },
    ],
  ])("%s", (_name, role, element, expected) => {
    expect(resolveLineStyle(role, element, 0, "ABCDEF")).toMatchObject(expected);
  });

  test("takes paint and width from different roles", () => {
    const paint: ChartexStyle = { lineColors: [null, "112233"] };
    // The first paint role is undefined, so the search goes on to the second, where index 1 of two
    // colours gives 112233. The empty geometry role settles nothing and is passed over for `red`.
    expect(resolveRoleLineStyle({}, [undefined, paint], [{}, red], 1, "ABCDEF")).toMatchObject({
      color: "112233",
      widthEmu: 12_700,
      dash: "dot",
    });
  });
});

test("a point says what differs, and its series the rest", () => {
  const series: LineElement = {
    lineColor: "111111",
    lineWidthEmu: 100,
    chartexStyle: { lineDash: "dash" },
  };
  // The empty chart has no roles, so all that comes out stems from the series or the override.
  const resolve = (override: LineElement) =>
    resolveDataPointLineStyle({}, series, override, 0, "ABCDEF");
  expect(resolve({ lineWidthEmu: 300 })).toMatchObject({
    color: "111111",
    widthEmu: 300,
    dash: "dash",
  });
  expect(resolve({ lineColor: "222222" })).toMatchObject({
    color: "222222",
    widthEmu: 100,
    dash: "dash",
  });
  // The series' preset must not come back beside the point's own dashes: both kinds are taken from
  // one side.
  expect(resolve({ chartexStyle: { lineCustomDash: [1] } })).toMatchObject({
    color: "111111",
    customDash: [1],
    dash: undefined,
  });
});
