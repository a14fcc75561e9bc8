/*
 * Paints whole charts on a canvas of 400 by 300 pixels and checks what can be seen there: the
 * colours of single pixels, and the texts with their places and order. Tests of shapes start from
 * a plot that fills the canvas, so that a value or a category can be worked out as a pixel; many
 * of them boil the picture down to four rows of four letters. Tests of texts mostly leave the
 * layout to the chart and compare places with each other, since exact ones depend on the measured
 * text.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import type { ValueAxis } from "../../axis-model.ts";
import type { ChartModel } from "../../chart-model.ts";
import { paint } from "../paint-chart.fixture.ts";
import { testSeries } from "../test-chart.fixture.ts";

// Puts back whatever was spied on while a chart was painted, so that nothing of it reaches the
// next test.
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * Two categories halve the 400 pixels of the canvas. Without gaps, two series side by side then
 * have bars of 100 pixels, one for each column that quarters looks at.
 */
const categories = ["a", "b"];
/** The plot fills the canvas, so that fractions of it are easy to find. */
const whole = {
  categories,
  varyColors: false,
  plotAreaManualLayout: {
    layoutTarget: "inner",
    xMode: "edge",
    yMode: "edge",
    x: 0,
    y: 0,
    w: 1,
    h: 1,
  },
  valAxis: { hidden: true, max: 4 },
  catAxis: { hidden: true },
  barGapWidth: 0,
} as const satisfies Partial<ChartModel>;
/**
 * Full red and full green, as quarters tells series apart by which of the two parts is greater.
 */
const [red, green] = [{ color: "FF0000" }, { color: "00FF00" }];

/** The colours at the middle of each quarter of the canvas, from the left and the top. */
function quarters(fields: Partial<ChartModel>): string[] {
  // The axes are merged on their own, because a plain spread would replace them as a whole. With {
  // min: -4 } the axis stays hidden, keeps its highest value of 4 and so runs from -4 to 4.
  const valAxis = { ...whole.valAxis, ...fields.valAxis };
  const catAxis = { ...whole.catAxis, ...fields.catAxis };
  const { pixel } = paint({ ...whole, ...fields, valAxis, catAxis });
  // On an axis from 0 to 4 each row is one unit high, and these heights stand for about 3.5, 2.5,
  // 1.5 and 0.5. A bar of 3 therefore colours the lower three rows, and its top edge is half a row
  // away from the nearest sample.
  return [37, 112, 187, 262].map((y) =>
    [50, 150, 250, 350]
      .map((x) => pixel(x, y))
      .map(([r, g, , opacity]) => (opacity === 0 ? "." : r! > g! ? "r" : "g"))
      .join(""),
  );
}

describe("bars", () => {
  // Each string is a row from the top. With a lowest value of -4 a row counts two units and zero
  // is at the middle, so a bar of -2 fills just the third row. With the crossing at 2, a bar of 1
  // hangs from there and fills the third row too, while a value of 0 reaches down through both
  // lower rows and a missing one paints nothing.
  test.each<[string, Partial<ChartModel>, string[]]>([
    [
      "are as high as their values, side by side",
      { series: [testSeries([4, 1], red), testSeries([2, 3], green)] },
      ["r...", "r..g", "rg.g", "rgrg"],
    ],
    [
      "stand on each other",
      { chartType: "stackedBar", series: [testSeries([1, 2], red), testSeries([2, 2], green)] },
      ["..gg", "gggg", "ggrr", "rrrr"],
    ],
    [
      "lie on their side, the first at the bottom",
      { chartType: "clusteredBarH", series: [testSeries([4, 1], red), testSeries([2, 3], green)] },
      ["ggg.", "r...", "gg..", "rrrr"],
    ],
    [
      "hang from zero when they are below it",
      { valAxis: { min: -4 }, series: [testSeries([4, -2], red)] },
      ["rr..", "rr..", "..rr", "...."],
    ],
    [
      "stand on their axis wherever it crosses",
      { catAxis: { crossesAt: 2 }, series: [testSeries([4, 1], red)] },
      ["rr..", "rr..", "..rr", "...."],
    ],
    [
      "reach from such an axis to zero, but not to nothing",
      { catAxis: { crossesAt: 2 }, series: [testSeries([0, null], red)] },
      ["....", "....", "rr..", "rr.."],
    ],
    [
      "run from right to left when their axis does",
      { catAxis: { orientation: "maxMin" }, series: [testSeries([4, 1], red)] },
      ["..rr", "..rr", "..rr", "rrrr"],
    ],
  ])("%s", (_name, fields, expected) => {
    expect(quarters(fields)).toEqual(expected);
  });
});

test("bars keep their colour where there are many more of them than pixels", () => {
  // Makes 2000 names that are all alike and 2000 values of 4, the full height of the plot.
  const [categories, values] = ["", 4].map((one) => Array(2000).fill(one));
  const series = [testSeries(values!, red)];
  const { pixel } = paint({ ...whole, categories: categories!, barGapWidth: 300, series });
  // Five categories share a pixel, and a gap of 300 percent leaves each bar a quarter of its
  // fifth, 0.05 pixels. Painted at just that width they would cover about a quarter of the pixel,
  // so full opacity shows that they are not thinned out.
  expect(pixel(100, 100)[3]).toBe(255);
});

test("an area reaches from edge to edge when its points stand on the ticks", () => {
  const area = testSeries([2, 2], { ...red, seriesType: "area" });
  const chart = { chartType: "area", series: [area] } as const;
  // With "midCat" the two points stand on the left and right edges, so the area at half height
  // fills both lower rows from side to side.
  expect(quarters({ ...chart, valAxis: { crossBetween: "midCat" } })).toEqual([
    "....",
    "....",
    "rrrr",
    "rrrr",
  ]);
  // By default the points stand in the middle of their categories, at 100 and 300 pixels. Only the
  // samples at 150 and 250 lie between them.
  expect(quarters(chart)[3]).toBe(".rr.");
});

test.each([
  ["gap", ["....", "....", "rr..", "rr.r"]],
  ["span", [".r..", ".rr.", ".rrr", ".rrr"]],
] as const)("an area shows a point between two gaps: %s", (dispBlanksAs, expected) => {
  // The five points stand 100 pixels apart, from edge to edge. With "gap" the 4 at 100 falls to
  // zero at its empty neighbours, which leaves a height of 2 at 50 and at 150, and the last 2 has
  // a slope of its own that is 1 high at 350. With "span" one straight edge leads from 4 to 2 and
  // passes 3.67, 3 and 2.33 at the last three samples.
  const area = testSeries([null, 4, null, null, 2], { ...red, seriesType: "area" });
  const chart = { chartType: "area", categories: ["a", "b", "c", "d", "e"], dispBlanksAs } as const;
  expect(quarters({ ...chart, series: [area], valAxis: { crossBetween: "midCat" } })).toEqual(
    expected,
  );
});

// The axis may leave out zero only where nothing stands on it and the values are close together
// for their size: 1002 and 1004 are, 700 and 1004 are not. Bars need their foot, a level line has
// no spread to show, and a gap that counts as zero is a value of 0 itself.
test.each<[string, Partial<ChartModel>, string]>([
  ["a line near its points", { series: [{ seriesType: "line", values: [1002, 1004] }] }, "1002"],
  ["a scatter chart too", { chartType: "scatter", series: [testSeries([1002, 1004])] }, "1002"],
  ["bars at zero", { series: [testSeries([1002, 1004])] }, "0"],
  ["a level line at zero", { series: [{ seriesType: "line", values: [1002, 1002] }] }, "0"],
  [
    "a line at zero when a gap counts as that",
    { series: [{ seriesType: "line", values: [1002, null, 1004] }], dispBlanksAs: "zero" },
    "0",
  ],
  [
    "a line at zero when it is not far",
    { series: [{ seriesType: "line", values: [700, 1004] }] },
    "0",
  ],
])("the value axis begins for %s", (_name, fields, first) => {
  const { words } = paint({ chartType: "line", categories: ["a", "b", "c"], ...fields });
  // The values of the upright axis are painted before the names and from the lowest on, so the
  // first number is where the axis begins. Its comma is taken out, as "1,002" may be written for
  // 1002.
  expect(words.filter((word) => /^[\d,]+$/.test(word))[0]?.replace(",", "")).toBe(first);
});

test("a line never leaves its plot", () => {
  const line = testSeries([40, 40], { seriesType: "line", lineColor: "FF0000", showMarker: false });
  // The plot is the lower half of the canvas alone, and the value of 40 is ten times the highest
  // one on its axis.
  const plotAreaManualLayout = { ...whole.plotAreaManualLayout, y: 0.5, h: 0.5 };
  expect(
    quarters({ chartType: "line", series: [line], plotAreaManualLayout }).join(""),
  ).not.toContain("r");
});

describe("the texts of a chart", () => {
  const plain = { categories, varyColors: false, series: [testSeries([1, 2])] } as const;
  // Twelve names that are too long to stand side by side under a plot of this width.
  const months = Array.from({ length: 12 }, (_, month) => `The month number ${month + 1}`);

  // The expected texts are in the order of painting: values from the lowest on, those of a second
  // axis, then names. Two bins over 1 to 9 are 4 wide, and the last one is closed at both ends so
  // that the 9 belongs to it. Of 1, 8, 9 and 9 three fall into [5, 9] and one into [1, 5), which
  // is why the ranked histogram names the upper bin first.
  test.each<[string, Partial<ChartModel>, string[]]>([
    [
      "are its values and categories",
      { valAxis: { majorUnit: 1 } },
      ["0", "1", "2", "3", "a", "b"],
    ],
    [
      "are not those of hidden axes",
      { valAxis: { hidden: true, majorGridlines: true } },
      ["a", "b"],
    ],
    [
      "say what part of a hundred a stack is",
      { chartType: "stackedBarPct", valAxis: { majorUnit: 0.5 } },
      ["0%", "50%", "100%", "a", "b"],
    ],
    [
      "are values of two axes when a line has its own",
      {
        valAxis: { max: 1, majorUnit: 1 },
        series: [testSeries([1]), testSeries([9], { seriesType: "line", useSecondaryAxis: true })],
        secondaryValAxis: { min: 0, max: 50, majorUnit: 50, formatCode: '0"°"' },
      },
      ["0", "1", "0°", "50°", "a", "b"],
    ],
    [
      "name the bins of a histogram",
      {
        chartType: "histogram",
        series: [testSeries([1, 2, 2, 9])],
        chartexHistogramBinning: { binCount: 2 },
        catAxis: { formatCode: "0.0" },
        valAxis: { hidden: true },
      },
      ["[1.0, 5.0)", "[5.0, 9.0]"],
    ],
    [
      "rank the bins of a histogram that adds up their shares",
      {
        chartType: "histogram",
        series: [testSeries([1, 8, 9, 9]), testSeries([], { seriesType: "line" })],
        chartexHistogramBinning: { binCount: 2 },
        valAxis: { hidden: true },
        secondaryValAxis: { majorUnit: 0.5 },
      },
      ["0%", "50%", "100%", "[5, 9]", "[1, 5)"],
    ],
    [
      "count series without a name in the table of their values",
      { dataTable: {}, valAxis: { hidden: true } },
      ["a", "b", "1", "2", "Series1"],
    ],
    ["are missing altogether without categories", { categories: [], title: "Sales" }, []],
  ])("%s", (_name, fields, expected) => {
    expect(paint({ ...plain, ...fields }).words).toEqual(expected);
  });

  const years = Array.from({ length: 100 }, (_, year) => String(1900 + year));

  test.each<[string, Partial<ChartModel>]>([
    ["they are long", { categories: months }],
    [
      "none of the years may be left out",
      { categories: years.slice(0, 20), categoriesNumeric: true, catAxis: { tickLabelSkip: 1 } },
    ],
    ["their author turned them", { categories, catAxis: { labelRotation: 45 } }],
  ])("lean when %s", (_name, fields) => {
    // As many texts as names means that none was left out and none was broken into lines.
    const { texts } = paint({ ...plain, ...fields, valAxis: { hidden: true } });
    expect(texts).toHaveLength(fields.categories!.length);
    // Each is painted at the origin of a turned canvas.
    expect(new Set(texts.map(({ x, y }) => `${x} ${y}`))).toEqual(new Set(["0 0"]));
  });

  test("have their room at the left even when the second is the longest", () => {
    // Gives the first pixel from the left that is red at half height, which is the left edge of
    // the first bar and so tells how much room the names took.
    const startWith = (second: string) => {
      const series = [
        testSeries(
          months.map(() => 1),
          red,
        ),
      ];
      // The first name stays short in both charts. Only the second one changes, so a layout that
      // looks at the first name alone would give the same start twice.
      const named = months.with(0, "First").with(1, second);
      const { pixel } = paint({ ...plain, series, categories: named, valAxis: { hidden: true } });
      return Array.from({ length: 400 }, (_, x) => x).find((x) => pixel(x, 150)[0] === 255);
    };
    // A leaning name ends at its own category and reaches down to the left from there. A long
    // second name therefore passes the start of the first one, and the plot has to move right by
    // more than 10 pixels.
    expect(startWith("A name that is much longer than that of the others")).toBeGreaterThan(
      startWith("Short")! + 10,
    );
  });

  test("wrap where words are written without spaces", () => {
    // Lao is written without spaces between its words, so the places for a line break cannot be
    // found by looking for spaces.
    const name = "ຄຳທີ່ຍາວຫຼາຍໃນພາສາລາວເຊິ່ງບໍ່ມີຊ່ອງຫວ່າງ";
    const { words } = paint({
      ...plain,
      categories: [name, "ກ", "ຂ", "ຄ"],
      valAxis: { hidden: true },
    });
    // The joined pieces must give the names back, with no letter lost and no hyphen added. There
    // are four names, so more than four pieces prove that the long one was broken.
    expect(words.join("")).toBe(`${name}ກຂຄ`);
    expect(words.length).toBeGreaterThan(4);
  });

  test("leave out years for which there is no room", () => {
    const chart = {
      ...plain,
      categories: years,
      categoriesNumeric: true,
      valAxis: { hidden: true },
    };
    // Of the hundred years fewer than twenty are left, and the first of them is kept.
    const { words } = paint(chart);
    expect(words[0]).toBe("1900");
    expect(words.length).toBeLessThan(20);
  });
});

// The crossing of the value axis is a place along the other axis, which runs from -10 to 10 here.
// The share is counted from its left end: 5 is 15 of 20 units away from it, which makes 0.75, and
// zero is at 0.5.
test.each<[string, ValueAxis, number]>([
  ["at zero by itself", {}, 0.5],
  ["where the author put it", { crossesAt: 5 }, 0.75],
  ["at the edge when it crosses there", { crossesAt: -10 }, 0],
  ["at the edge when it crosses the least value", { crosses: "min" }, 0],
])("the upright axis of a scatter chart stands %s", (_name, crossing, share) => {
  const { texts } = paint({
    chartType: "scatter",
    categories: [],
    series: [testSeries([1, 2], { seriesType: "scatter", categories: ["-10", "10"] })],
    catAxis: { scale: { min: -10, max: 10, majorUnit: 10 } },
    valAxis: { ...crossing, formatCode: '0"°"' },
  });
  // The axis line itself is not among the texts, so its place is worked out from the labels "-10"
  // and "10", which stand below both ends of the plot.
  const placeOf = (word: string) => texts.find(({ text }) => text === word)!.x;
  const [start, end] = [placeOf("-10"), placeOf("10")];
  const axis = start + share * (end - start);
  // The degree sign marks the labels of the upright axis, as the other axis has numbers too. Each
  // distance counts to the left of the axis, so it must be positive, and small enough that the
  // labels stand beside the line.
  const labels = texts.filter(({ text }) => text.endsWith("°")).map(({ x }) => axis - x);
  expect(Math.min(...labels)).toBeGreaterThan(0);
  expect(Math.max(...labels)).toBeLessThan(20);
});

// On the categories, 1 and 2 are the middles of the two halves, 100 and 300. No category has the
// numbers -100 and -50, so these points get an axis from -120 to 0: 20 and 70 of its 120 units are
// 67 and 233 of 400 pixels.
test.each<[string, string[], [number, number], Partial<ChartModel>?]>([
  ["count along the categories", ["1", "2"], [100, 300]],
  ["have a hidden axis of their own where none would be seen", ["-100", "-50"], [67, 233]],
  [
    "are seen though their second value axis was deleted",
    ["-100", "-50"],
    [67, 233],
    {
      plotGroups: [
        { kind: "bar", seriesStart: 0, seriesCount: 1 },
        { kind: "scatter", seriesStart: 1, seriesCount: 1, categoryAxis: "secondary" },
      ],
      secondaryCatAxis: {},
    },
  ],
])("points among bars %s", (_name, places, wanted, axes) => {
  const points = testSeries([2, 2], { seriesType: "scatter", categories: places, ...red });
  // The bars are zero and leave the row at half height to the markers, whose value of 2 out of 4
  // puts them there.
  const { pixel } = paint({ ...whole, ...axes, series: [testSeries([0, 0]), points] });
  const across = Array.from({ length: 400 }, (_, x) => x).filter((x) => pixel(x, 150)[0]! > 200);
  // The first and last red pixels are the outer edges of the two markers, not their middles, hence
  // the 10 pixels of leeway.
  expect(Math.abs(across[0]! - wanted[0]!)).toBeLessThan(10);
  expect(Math.abs(across.at(-1)! - wanted[1]!)).toBeLessThan(10);
});

describe("an axis stands where it crosses the other", () => {
  type Place = Record<string, { readonly x: number; readonly y: number }>;
  const sideways = { chartType: "clusteredBarH" } as const;

  // Each check finds the labels by their text and compares their places: "a" and "b" are the
  // categories, "0" and "4" the ends of the value axis. In lying bars the categories go upwards,
  // so "b" has the smaller y.
  test.each<[string, Partial<ChartModel>, (place: Place) => boolean]>([
    ["at the highest value", { catAxis: { crosses: "max" } }, (at) => at.a!.y < at["4"]!.y],
    [
      "at the second name",
      { valAxis: { crossesAt: 2 } },
      (at) => at.a!.x < at["0"]!.x && at["0"]!.x < at.b!.x,
    ],
    [
      "with its values at the end",
      { valAxis: { tickLabelPos: "high" } },
      (at) => at.b!.x < at["0"]!.x,
    ],
    ["below lying bars", sideways, (at) => at.b!.y < at.a!.y && at.a!.y < at["0"]!.y],
    [
      "above them when the first is at the top",
      { ...sideways, catAxis: { orientation: "maxMin" } },
      (at) => at["0"]!.y < at.a!.y && at.a!.y < at.b!.y,
    ],
    [
      "right of them at the highest value",
      { ...sideways, catAxis: { crosses: "max" } },
      (at) => at["4"]!.x < at.a!.x,
    ],
  ])("%s", (_name, fields, isRight) => {
    const series = [testSeries([4, 2])];
    const scale = { valAxis: { min: 0, max: 4, majorUnit: 4 } };
    // The fields replace a whole axis and are not merged into it. A case with its own valAxis
    // gives up the fixed ends and the step of 4, and can rely on the label "0" only.
    const { texts } = paint({ categories, varyColors: false, series, ...scale, ...fields });
    // Labels with the same text would overwrite each other here. A step of 4 leaves just "0" and
    // "4" as values, apart from the names.
    expect(isRight(Object.fromEntries(texts.map((one) => [one.text, one])))).toBe(true);
  });
});

test.each([
  [2e-12, "0 1E-12 2E-12 3E-12 4E-12 5E-12 6E-12 7E-12", "y = 2E-12x"],
  [0.1, "0 0.05 0.1 0.15 0.2 0.25 0.3 0.35", "y = 0.1x"],
])("steps of %d can be told apart", (unit, axis, equation) => {
  const trendLines = [{ type: "linear", displayEquation: true }] as const;
  const series = [testSeries([unit, 2 * unit, 3 * unit], { trendLines })];
  const { words } = paint({ chartType: "line", categories: ["a", "b", "c"], series });
  expect(words).toEqual(expect.arrayContaining([...axis.split(" "), equation]));
});

// Two points and ten steps forward make twelve places. The trend is y = x and ends at 12, so both
// charts need that number on an axis.
test.each([
  ["line", "b"],
  ["scatter", "12"],
] as const)("the axes of a %s chart reach as far as its forecasts", (chartType, place) => {
  const trendLines = [{ type: "linear", forward: 10 }] as const;
  const names = chartType === "line" ? ["a", "b"] : ["1", "2"];
  const series = [testSeries([1, 2], { trendLines, categories: names })];
  const { texts, words } = paint({ chartType, categories: names, series });
  expect(words).toContain("12");
  // On the scatter chart a "12" far to the right shows that the x axis grew as well. On the line
  // chart the second of twelve places is far from the right edge, so "b" must not be found beyond
  // 300.
  expect(texts.filter(({ text }) => text === place).some(({ x }) => x > 300)).toBe(
    chartType === "scatter",
  );
});

// Forecasts count in days. The weekly values gain 1 in 7 days, so 14 days lead from 3 to 5. In the
// second case the rows run backwards in time: the latest day has the value 1, the trend loses 1 a
// day, and two days on it is at -1.
test.each([
  ["in weeks", [45_000, 45_007, 45_014], 14, [0, 6]],
  ["from the last on", [45_002, 45_001, 45_000], 2, [-1.5, 3.5]],
])("values reach as far as a forecast of dates %s", (_name, dates, forward, ends) => {
  const series = [testSeries([1, 2, 3], { trendLines: [{ type: "linear", forward }] })];
  const fields = {
    categories: dates.map(String),
    categoriesNumeric: true,
    catAxis: { dateAxis: {} },
  };
  const { words } = paint({ chartType: "line", ...fields, series });
  // Dates are far above 100 as numbers, and texts that are no numbers fail the comparison, so only
  // the labels of the value axis are left.
  const labels = words.map(Number).filter((value) => Math.abs(value) < 100);
  expect([Math.min(...labels), Math.max(...labels)]).toEqual(ends);
});

test.each([
  ["bar", "gap"],
  ["line", "zero"],
] as const)("a row without a date takes no room from a %s", (seriesType, dispBlanksAs) => {
  const dates = { categories: ["45000", "45001", "45002", ""], categoriesNumeric: true };
  // The last row has neither a date nor a value. If it counted as a fourth place or as a zero, the
  // bars would move or the line would bend down.
  const series = [testSeries([2, 2, 2, null], { ...red, seriesType, smooth: true })];
  const { pixel } = paint({
    ...whole,
    ...dates,
    catAxis: { ...whole.catAxis, dateAxis: {} },
    dispBlanksAs,
    series,
  });
  // Three days have their middles at about 67, 200 and 333 pixels. The outer samples lie just
  // inside of these, where both a bar and a line from the first to the last day are painted.
  expect([80, 200, 320].map((x) => pixel(x, 150)[0])).toEqual([255, 255, 255]);
});

test.each([
  ["a line", "line", 1, [255, 0]],
  ["an area", "area", 1, [255, 0]],
  ["a line with a gap", "line", null, [0, 0]],
] as const)("on an axis of dates, %s leads from day to day", (_name, seriesType, second, drawn) => {
  // The second day stands in the last row.
  const dates = { categories: ["45000", "45002", "45001"], categoriesNumeric: true };
  // The width is 20 points, as a point has 12700 EMU, which is broad enough for the line to be hit
  // by a single pixel.
  const look = { ...red, seriesType, lineWidthEmu: 254_000, showMarker: false };
  const series = [testSeries([3, 3, second], look)];
  const { pixel } = paint({
    ...whole,
    ...dates,
    catAxis: { ...whole.catAxis, dateAxis: {} },
    series,
  });
  // By date the values are 3, 1, 3, so the line falls from 75 to 225 pixels and passes 150 at x
  // 133. Led from row to row it would run level from the first day to the third and colour the
  // point at (200, 80). With a gap on the middle day neither place is painted.
  expect([pixel(133, 155)[3], pixel(200, 80)[3]]).toEqual(drawn);
});

test("a forecast ends where a logarithmic axis has no place for it", () => {
  // The trend through 4 and 2 is 6 - 2x. It reaches zero at the third of six places, and a
  // logarithmic axis has no place for zero or less.
  const trendLines = [{ type: "linear", forward: 4, line: { color: "FF0000", width: 4 } }] as const;
  const line = testSeries([4, 2], { seriesType: "line", showMarker: false, trendLines });
  const { pixel } = paint({ ...whole, valAxis: { ...whole.valAxis, logBase: 2 }, series: [line] });
  // At 350 the forecast would be far below zero. A line that was held at the bottom of the plot
  // instead of ending would colour this pixel.
  expect(pixel(350, 299)[3]).toBe(0);
});

test("bars below zero take the colour that their author chose", () => {
  const invertedFill = { fillType: "solid", color: "FF0000" } as const;
  const series = [testSeries([-4, 4], { ...green, invertIfNegative: true, invertedFill })];
  expect(quarters({ series, valAxis: { min: -4 } })).toEqual(["..gg", "..gg", "rr..", "rr.."]);
  // The same bars on an axis that grows downwards: the negative one now points up but stays red,
  // so the colour follows the sign and not the direction.
  const turned = { series, valAxis: { min: -4, orientation: "maxMin" } } as const;
  expect(quarters(turned)).toEqual(["rr..", "rr..", "..gg", "..gg"]);
});

test("a ring leaves room for the slice that is pulled out of it", () => {
  const dataPointOverrides = [{ idx: 0, explosion: 50 }];
  const fields = { ...whole, chartType: "doughnut", holeSize: 10, firstSliceAngle: 90 } as const;
  // The slices start at the right and go clockwise, so the first is the lower half. Pulled out by
  // 50 percent of the radius it needs 1.5 radii below the middle, and the 150 pixels there allow a
  // radius of 100. The upper half then ends at y 50, between the two samples.
  const { pixel } = paint({ ...fields, series: [testSeries([1, 1], { dataPointOverrides })] });
  // The other half reaches 100 pixels up from the middle.
  expect([55, 45].map((y) => pixel(200, y)[3])).toEqual([255, 0]);
});

test("a bar of zero has its label", () => {
  const seriesDataLabels = { showVal: true, formatCode: '0"°"' };
  const { words } = paint({ categories, series: [testSeries([0, 3, null], { seriesDataLabels })] });
  // The third value is missing, which is not the same as zero, and gets no label.
  expect(words.filter((word) => word.endsWith("°"))).toEqual(["0°", "3°"]);
});

test.each([
  ["line", "line", ["1°"]],
  ["scatter", "scatter", ["1°"]],
  ["bubble", "scatter", ["1°", "9°"]],
] as const)("a %s chart has no labels where nothing of a point is seen", (...args) => {
  const [chartType, seriesType, labels] = args;
  const seriesDataLabels = { showVal: true, formatCode: '0"°"' };
  const series = [testSeries([1, 9], { seriesType, seriesDataLabels, bubbleSizes: [1, 1] })];
  // The axis ends at 4, so the point of 9 lies beyond the plot. Lines and scatter charts drop its
  // label, while a bubble chart keeps it.
  const { words } = paint({ chartType, categories, series, valAxis: { max: 4 } });
  expect(words.filter((word) => word.endsWith("°"))).toEqual(labels);
});

test("numbers on axes and labels have the colours that their formats give them", () => {
  // The first part of the format holds for zero and above, the second for negative numbers. Its
  // colours must win over the green font of the axis.
  const formatCode = "[Blue]0;[Red]-0";
  const { texts } = paint({
    categories,
    series: [testSeries([-2, 3], { seriesDataLabels: { showVal: true, formatCode } })],
    valAxis: { formatCode, fontColor: "00FF00" },
    catAxis: { hidden: true },
  });
  // Labels of the axis and of the bars are collected together, so a set with a single colour shows
  // that both follow the format.
  const colorsOf = (sign: string) =>
    new Set(
      texts.filter(({ text }) => text.startsWith("-") === (sign === "-")).map((one) => one.color),
    );
  expect([[...colorsOf("-")], [...colorsOf("+")]]).toEqual([["#ff0000"], ["#0000ff"]]);
});

test("a box is labelled with what can be read off it", () => {
  // Quartiles are at the second, fourth and sixth of the seven values: 2, 4 and 6. The mean is 31
  // / 7, or 4.428571. The 10 is less than 1.5 times the box height of 4 above the box, so it is
  // the end of a whisker and not an outlier.
  const chartexBox = {
    categories: ["a"],
    series: [{ name: "s", valuesByCategory: [[1, 2, 3, 4, 5, 6, 10]] }],
  };
  const series = [testSeries([], { seriesDataLabels: { showVal: true } })];
  const { texts } = paint({
    chartType: "boxWhisker",
    valAxis: { hidden: true },
    chartexBox,
    series,
  });
  // The name of the category is no number and drops out in the comparison.
  const figures = texts.map(({ text }) => Number(text)).filter((figure) => figure > 0);
  expect(figures.sort((one, other) => one - other)).toEqual([1, 2, 4, 4.428571, 6, 10]);
});

test("two equations stand apart, each in its own format", () => {
  const trendLines = ["0.00", "0.0"].map(
    (formatCode) => ({ type: "linear", displayEquation: true, formatCode }) as const,
  );
  // The points lie exactly on y = 2x - 1, so the two equations differ in their number of decimals
  // alone.
  const series = [testSeries([1, 3, 5], { trendLines })];
  const { texts } = paint({ chartType: "line", categories: ["a", "b", "c"], series });
  const [one, other] = texts.filter(({ text }) => text.startsWith("y ="));
  expect([one?.text, other?.text]).toEqual(["y = 2.00x − 1.00", "y = 2.0x − 1.0"]);
  expect(Math.abs(one!.y - other!.y)).toBeGreaterThan(8);
});

test("an equation that is longer than its plot stays on the chart", () => {
  // Fourteen decimals in each term of a curve of the fourth order make a text that is wider than
  // the plot.
  const equation = { displayEquation: true, formatCode: "0.00000000000000E+00" } as const;
  const trendLines = [{ type: "poly", order: 4, ...equation }] as const;
  const names = ["a", "b", "c", "d", "e"];
  const series = [testSeries([1, 4, 2, 5, 3], { trendLines })];
  const { texts } = paint({ chartType: "line", categories: names, series });
  const end = texts.find(({ text }) => text.startsWith("y ="))?.x;
  // The equation is expected to end within the last 20 pixels of the canvas, which is 400 wide.
  expect(end).toBeGreaterThan(380);
  expect(end).toBeLessThan(400);
});

test("the equation of a curve raises its powers", () => {
  const trendLines = [{ type: "poly", order: 3, displayEquation: true }] as const;
  // These are the cubes of 1 to 5. The fit leaves tiny rests in the lower powers, which must not
  // be written, nor may a factor of 1.
  const series = [testSeries([1, 8, 27, 64, 125], { trendLines })];
  const { words } = paint({ chartType: "line", categories: [..."abcde"], series });
  expect(words).toContain("y = x³");
});

test.each([
  [false, ["0°", "50°"], ["0", "4"]],
  [true, ["0", "4"], ["0°", "50°"]],
])("bars on their side have both their axes (turned over: %s)", (isReversed, above, below) => {
  const { texts, pixel } = paint({
    chartType: "clusteredBarH",
    categories: ["a"],
    catAxis: { hidden: true, orientation: isReversed ? "maxMin" : "minMax" },
    varyColors: false,
    series: [
      testSeries([4], { color: "FF0000" }),
      testSeries([25], { color: "0000FF", useSecondaryAxis: true }),
    ],
    valAxis: { min: 0, max: 4, majorUnit: 4 },
    secondaryValAxis: { min: 0, max: 50, majorUnit: 50, formatCode: '0"°"' },
  });
  const middle = 150;
  expect(texts.filter(({ y }) => y < middle).map(({ text }) => text)).toEqual(above);
  expect(texts.filter(({ y }) => y > middle).map(({ text }) => text)).toEqual(below);
  // Each value axis has its bars in the full width of the category, so the two lie on top of each
  // other. The blue one covers the left half, and the red one shows beyond its end.
  expect([pixel(100, middle), pixel(300, middle)]).toEqual([
    [0, 0, 255, 255],
    [255, 0, 0, 255],
  ]);
});

/** Bars over "a" and "b", and a line over "x", "y" and "z". */
const overTwoAxes = {
  categories,
  series: [
    testSeries([1, 2]),
    testSeries([1, 2, 3], { seriesType: "line", categories: ["x", "y", "z"] }),
  ],
  plotGroups: [
    { kind: "bar", seriesStart: 0, seriesCount: 1 },
    { kind: "line", seriesStart: 1, seriesCount: 1, categoryAxis: "secondary" },
  ],
  valAxis: { hidden: true },
  secondaryValAxis: { hidden: true },
} as const satisfies Partial<ChartModel>;

test.each(["line", "bar", "area"] as const)(
  "a secondary category axis stands above the plot with the names of its %s",
  (kind) => {
    const [first, second] = overTwoAxes.series;
    // A crossing at "max" puts the second category axis at the highest value, the top of the plot.
    // Its three names must come from the second series and not from the two categories of the
    // chart.
    const { texts } = paint({
      ...overTwoAxes,
      series: [first, { ...second, seriesType: kind }],
      plotGroups: [overTwoAxes.plotGroups[0], { ...overTwoAxes.plotGroups[1], kind }],
      secondaryCatAxis: { crosses: "max" },
    });
    const middle = 150;
    expect(texts.filter(({ y }) => y < middle).map(({ text }) => text)).toEqual(["x", "y", "z"]);
    expect(texts.filter(({ y }) => y > middle).map(({ text }) => text)).toEqual(["a", "b"]);
  },
);

/**
 * Zero is in the middle of this axis, so a category axis that crosses there runs through the plot.
 */
const acrossPlot = { min: -3, max: 3, hidden: true };
test.each<[string, Partial<ChartModel>, -1 | 1]>([
  ["below the table of values", { dataTable: {}, secondaryCatAxis: {} }, 1],
  [
    "below the plot when both are at zero inside of it",
    { valAxis: { min: -3, max: 3 }, secondaryValAxis: acrossPlot, secondaryCatAxis: {} },
    1,
  ],
  ["above the first", { catAxis: { crosses: "max" }, secondaryCatAxis: { crosses: "max" } }, -1],
  ["above the first when values grow downwards", { valAxis: { orientation: "maxMin" } }, -1],
  [
    "above names that are up there",
    { catAxis: { tickLabelPos: "high" }, secondaryCatAxis: { crosses: "max" } },
    -1,
  ],
])("names of a second category axis stand %s", (_name, fields, side) => {
  const reversed = { orientation: "maxMin", hidden: true } as const;
  // Where the first values grow downwards, the second value axis is turned as well. The value axis
  // is hidden last, whatever the case says, so that its numbers do not mix with the names.
  const { texts } = paint({
    ...overTwoAxes,
    ...(fields.valAxis?.orientation && { secondaryValAxis: reversed, secondaryCatAxis: {} }),
    ...fields,
    valAxis: { ...fields.valAxis, hidden: true },
  });
  // Multiplied by the side, a place further out has the greater number both below and above the
  // plot. All texts but x, y and z count as the first group, so the contents of a data table
  // belong to it too.
  const heightsOf = (isSecond: boolean) =>
    texts
      .filter(({ text }) => /[xyz]/.test(text) === isSecond)
      .map(({ canvasY }) => side * canvasY);
  const [first, second] = [heightsOf(false), heightsOf(true)];
  expect(second).toHaveLength(3);
  // A line of these names is some ten pixels high.
  expect(Math.min(...second) - Math.max(...first)).toBeGreaterThan(9);
  // Rows of names outside of the plot need room of their own, and none may be pushed off the
  // canvas of 300 pixels.
  expect(Math.max(...texts.map(({ canvasY }) => canvasY))).toBeLessThan(300);
  expect(Math.min(...texts.map(({ canvasY }) => canvasY))).toBeGreaterThan(0);
});

test("the columns of a data table stand below the dates that they belong to", () => {
  // The days are unevenly spaced: the third comes 29 days after the second, so columns of equal
  // width would not stand below their bars.
  const dates = ["45000", "45001", "45030"];
  const { texts, pixel } = paint({
    categories: dates,
    categoriesNumeric: true,
    catAxis: { dateAxis: {} },
    series: [testSeries([7, 8, 9], { ...red, catFormatCodes: ["", "", '"last" d'] })],
    varyColors: false,
    dataTable: {},
  });
  // The grid is moved for each of its texts.
  const columns = texts.filter(({ text }) => /^[789]$/.test(text)).map(({ canvasX }) => canvasX);
  // The axis may have labels 7, 8 and 9 as well. The numbers of the table are painted after those,
  // so the last three are the ones wanted.
  const table = columns.slice(-3);
  expect(table.map((x) => pixel(Math.round(x), 200)[1])).toEqual([0, 0, 0]);
  // Only the third point has this format, and 45030 is the 14th day of its month. Each name has to
  // use the format of its own point.
  expect(texts.map(({ text }) => text)).toContain("last 14");
});

test("a picture stands on itself as often as the value counts", () => {
  // The picture is red above and green below, so its copies can be counted and their direction
  // seen.
  const picture = new OffscreenCanvas(2, 2);
  const brush = picture.getContext("2d")!;
  brush.fillStyle = "#f00";
  brush.fillRect(0, 0, 2, 1);
  brush.fillStyle = "#0f0";
  brush.fillRect(0, 1, 2, 1);
  const fill = { fillType: "image", imagePath: "a.png", mimeType: "image/png" } as const;
  // A copy stands for 2 units, which are 150 of the 300 pixels. The value 4 takes two copies and
  // the value 2 one, and each half of a copy fills one row of samples.
  const series = testSeries([4, 2], { fill, pictureMode: "stackScale", pictureStackUnit: 2 });
  const lookup = () => picture;
  const { pixel } = paint({ ...whole, series: [series] }, 1, 0, undefined, undefined, lookup);
  const colors = (x: number) =>
    [37, 112, 187, 262].map((y) => pixel(x, y)).map(([r, g]) => (r! > g! ? "r" : g ? "g" : "."));
  expect([colors(100), colors(300)]).toEqual([
    ["r", "g", "r", "g"],
    [".", ".", "r", "g"],
  ]);
});

test.each([
  ["below columns", "clusteredColumn", "canvasY"],
  ["left of lying bars", "clusteredBarH", "canvasX"],
] as const)("names of groups stand beyond those of their members: %s", (_name, chartType, axis) => {
  const [members, groups] = [
    ["Q1", "Q2", "Q1"],
    ["2023", "", "2024"],
  ];
  // The levels are listed from the inside out: the members next to the axis first, then their
  // groups.
  const { texts } = paint({
    chartType,
    categories: members,
    categoryLevels: [members, groups],
    series: [testSeries([1, 2, 3])],
  });
  const placeOf = (name: string) => texts.find(({ text }) => text === name)![axis];
  // Outwards means down below columns, where y grows, but left beside lying bars, where x shrinks.
  // The sign turns both into a positive distance.
  const outwards = axis === "canvasX" ? -1 : 1;
  for (const group of ["2023", "2024"]) {
    expect(outwards * (placeOf(group) - placeOf("Q1"))).toBeGreaterThan(0);
  }
});

test("values below lying bars keep apart from each other, however long they are", () => {
  const { texts } = paint({
    chartType: "clusteredBarH",
    categories: ["a"],
    valAxis: { logBase: 10 },
    series: [testSeries([1e12])],
  });
  // Takes the powers of ten from 1 on. Some may be left out for lack of room, but more than two
  // must remain.
  const places = texts.filter(({ text }) => /^10*$/.test(text)).map(({ x }) => x);
  expect(places.length).toBeGreaterThan(2);
  // The longest has 13 digits.
  for (const [index, x] of places.slice(1).entries())
    expect(x - places[index]!).toBeGreaterThan(50);
});

// The mode is handed to each case as a parameter so that it keeps its literal type, and each case
// sets it on another kind of text.
test.each<[string, (mode: "wordArtVert") => Partial<ChartModel>]>([
  ["names", (mode) => ({ categories: ["Tokyo", ""], catAxis: { labelRotation: mode } })],
  [
    "names beside bars",
    (mode) => ({
      chartType: "clusteredBarH",
      categories: ["Tokyo", ""],
      catAxis: { labelRotation: mode },
    }),
  ],
  [
    "labels",
    (mode) => {
      const seriesDataLabels = { showSerName: true, rotation: mode };
      return { series: [testSeries([1, null], { name: "Tokyo", seriesDataLabels })] };
    },
  ],
  ["the title of an axis", (mode) => ({ valAxis: { title: "Tokyo", titleVerticalMode: mode } })],
  ["the title", (mode) => ({ title: "Tokyo", titleRotation: mode })],
  [
    "a note",
    (mode) => {
      const paragraphs = [{ runs: [{ text: "Tokyo" }] }];
      return { chartTextBoxes: [{ x: 0, y: 0, w: 0.5, h: 1, textRotation: mode, paragraphs }] };
    },
  ],
])("letters stand below each other in %s", (_name, fieldsFor) => {
  const fields = fieldsFor("wordArtVert");
  const common = { categories: ["", ""], series: [testSeries([1, 2])] };
  const { texts } = paint({ ...common, ...fields, valAxis: { ...fields.valAxis, hidden: true } });
  const letters = texts.filter(({ text }) => text !== "");
  // Each letter is a text of its own, painted from the first to the last.
  expect(letters.map(({ text }) => text)).toEqual([..."Tokyo"]);
  const heights = letters.map(({ canvasY }) => canvasY);
  expect(heights).toEqual(heights.toSorted((one, other) => one - other));
  // Four steps of more than 10 pixels on average, with hardly any shift to the side, make one
  // upright column of letters.
  expect(heights[4]! - heights[0]!).toBeGreaterThan(40);
  expect(Math.abs(letters[4]!.canvasX - letters[0]!.canvasX)).toBeLessThan(8);
  expect(heights[0]).toBeGreaterThan(0);
  expect(heights[4]).toBeLessThan(300);
});

test("crowded names from top to bottom leave some out, and cut none", () => {
  const categories = Array.from({ length: 60 }, (_, index) => `n${index}`);
  const { words } = paint({
    categories,
    series: [testSeries(categories.map(() => 1))],
    catAxis: { labelRotation: "wordArtVert" },
    valAxis: { hidden: true },
  });
  // The names are painted in pieces, so they are joined first and then parted at the "n" that each
  // begins with. The piece before the first "n" is dropped.
  const names = words.join("").split("n").slice(1);
  expect(names.length).toBeLessThan(40);
  expect(names.every((name) => categories.includes(`n${name}`))).toBe(true);
});

// The names come to four million characters in all, the title and the label to 100,000 each. The
// text has to be cut before it is painted, or a chart would take very long.
test.each<[string, Partial<ChartModel>]>([
  ["names", { categories: Array(100).fill("a\n".repeat(20_000)), catAxis: { fontSizeHpt: 100 } }],
  ["titles", { title: "word ".repeat(20_000) }],
  [
    "labels",
    {
      series: [
        testSeries([1], { name: "a\n".repeat(50_000), seriesDataLabels: { showSerName: true } }),
      ],
    },
  ],
])("%s without an end are written as far as a chart has room", (_name, fields) => {
  const { words } = paint({ categories: ["a"], series: [testSeries([1])], ...fields });
  const letters = words.reduce((sum, word) => sum + word.length, 0);
  expect(letters).toBeGreaterThan(0);
  expect(letters).toBeLessThan(30_000);
});

test("the least value below lying bars stays on the chart", () => {
  const series = [testSeries([-4_000_000, 4_000_000])];
  const { texts } = paint({ chartType: "clusteredBarH", categories: ["a", "b"], series });
  // The lowest value stands at the left end of the axis, where half of its label reaches beyond
  // the plot.
  const least = texts.find(({ text }) => text.startsWith("-"))!;
  // Its middle stands there.
  expect(least.canvasX).toBeGreaterThan(2.5 * least.text.length);
});

test("long titles of axes wrap, and lose no word", () => {
  const words = Array.from({ length: 16 }, (_, index) => `word${index}`);
  // Without a rotation the title takes the default of its axis, and with 0 it lies flat. The room
  // that it wraps in differs between the two.
  for (const titleRotation of [undefined, 0]) {
    const { words: painted } = paint({
      categories,
      series: [testSeries([1, 2], { name: "series" })],
      valAxis: { title: words.join(" "), titleRotation, hidden: true },
      catAxis: { hidden: true },
    });
    expect(painted.length).toBeGreaterThan(1);
    // Joined with spaces the lines must give the title back, so no word is lost, cut or moved.
    expect(painted.join(" ")).toBe(words.join(" "));
  }
});

test.each([
  [undefined, true],
  [-90, false],
])("a label turned by %s degrees has a box that lies flat: %s", (rotation, isFlat) => {
  const labelBox = { fill: "FF0000" };
  const seriesDataLabels = { showVal: true, position: "ctr", rotation, labelBox } as const;
  const series = [testSeries([1_000_000], { color: "0000FF", seriesDataLabels })];
  const { pixel } = paint({ categories: ["a"], varyColors: false, series });
  // Collects the columns and the rows in which the red of the box is seen. Their numbers stand for
  // its width and height, even where the text covers part of it.
  const red = { x: new Set<number>(), y: new Set<number>() };
  for (let x = 0; x < 400; x += 2) {
    for (let y = 0; y < 300; y += 2) {
      if (pixel(x, y)[0] !== 255 || pixel(x, y)[1] !== 0) continue;
      red.x.add(x);
      red.y.add(y);
    }
  }
  // A number of seven digits is far longer than high, so its box is more than twice as long one
  // way as the other, and the direction tells whether it was turned.
  expect(red.x.size > 2 * red.y.size).toBe(isFlat);
  expect(red.y.size > 2 * red.x.size).toBe(!isFlat);
});

test("labels above narrow columns keep off the names of the value axis", () => {
  const months = Array.from({ length: 12 }, (_, at) => `${at}`);
  // "Sum 3,000,000" is much wider than a twelfth of the chart, so the label of the first column
  // reaches over both sides of it.
  const seriesDataLabels = { showVal: true, formatCode: '"Sum "#,##0' };
  const series = testSeries(
    months.map(() => 3_000_000),
    { seriesDataLabels },
  );
  const { texts } = paint({
    categories: months,
    series: [series],
  });
  const xs = texts.filter(({ text }) => text.startsWith("Sum")).map(({ x }) => x);
  // Numbers of seven characters or more are those of the value axis. The categories are too short
  // for that, and the labels begin with "Sum".
  const axis = texts.filter(({ text }) => /^[\d,]{7,}$/.test(text)).map(({ x }) => x);
  expect(Math.min(...xs)).toBeGreaterThan(Math.max(...axis));
});

test.each([
  ["the first below", false, true, ["Degrees", "bar", "Euros"]],
  ["the first above", true, true, ["Euros", "bar", "Degrees"]],
  ["one above", true, false, ["Euros", "bar"]],
])("titles of lying bars stand at their own value axes: %s", (_name, isReversed, hasTwo, order) => {
  // Turning the category axis over moves the first value axis from below the bars to above them,
  // and the second one across from it. Each title has to move along with its axis.
  const { texts } = paint({
    chartType: "clusteredBarH",
    categories: ["bar"],
    catAxis: { orientation: isReversed ? "maxMin" : "minMax" },
    series: [testSeries([4]), testSeries([25], { useSecondaryAxis: hasTwo })],
    valAxis: { title: "Euros" },
    secondaryValAxis: hasTwo ? { title: "Degrees" } : undefined,
  });
  const found = texts.filter(({ text }) => order.includes(text));
  // The name of the bar stands at its middle, so the order from top to bottom tells on which side
  // each title is.
  expect(found.sort((one, other) => one.canvasY - other.canvasY).map(({ text }) => text)).toEqual(
    order,
  );
});
