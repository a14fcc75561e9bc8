/*
 * Paints charts through the three-dimensional renderer and judges them by what ends up on the
 * canvas. The tests build a partial chart model, hand it to the paint fixture, and read back
 * sampled pixels, the words drawn or the places of texts. Their numbers count on a canvas of 400
 * by 300 pixels that is transparent where nothing is painted. Views without any turn serve where
 * areas or columns of pixels are compared, since only the front of a solid is seen there. A few
 * tests also run without the custom renderer, to hold flat and solid charts to the same placement.
 */
import { describe, expect, test } from "vitest";
import type { ChartModel } from "../chart-model.ts";
import { paint } from "../classic/paint-chart.fixture.ts";
import { testSeries } from "../classic/test-chart.fixture.ts";
import type { ChartSeries, DataLabelOverride } from "../series-model.ts";
import { threeDRenderer } from "./three-d-renderer.ts";

/**
 * Tilted and turned a little, so that the front, a side and the top of a solid are in sight at
 * once.
 */
const view3D = { rotX: 15, rotY: 20, rightAngleAxes: true };
const red = { color: "FF0000" };

/** The colours that are painted, each as its strongest channels. */
function colours(fields: Partial<ChartModel>): Set<string> {
  const { pixel } = paint(fields, 1, 0, threeDRenderer);
  const found = new Set<string>();
  // Every fourth pixel in both directions is enough for faces of solids: 100 by 75 samples. A
  // strip thinner than four pixels can slip through.
  for (let x = 0; x < 400; x += 4) {
    for (let y = 0; y < 300; y += 4) {
      const [red = 0, green = 0, blue = 0, opacity] = pixel(x, y);
      // Greys, such as text and axis lines, have channels that are nearly equal and drop out, and
      // so do edges that cover a pixel only in part. The darkest red that is looked for still
      // passes: 191 is more than 0 + 50.
      if (opacity === 255 && (red > green + 50 || green > red + 50 || blue > red + 50))
        found.add([red, green, blue].join(" "));
    }
  }
  return found;
}

describe("a solid", () => {
  const flat = "255 0 0";
  // Three quarters of the full red: 255 × 0.75 = 191.25, which rounds to 191.
  const dark = "191 0 0";
  // A quarter of the way to white: the green and blue channels rise to 255 × 0.25 = 63.75, which
  // rounds to 64.
  const light = "255 64 64";
  const categories = ["a", "b"];
  test.each<[string, Partial<ChartModel>, string[]]>([
    [
      "column has a front, a side and a top",
      { series: [testSeries([1, 2], red)] },
      [flat, dark, light],
    ],
    [
      "area has them too",
      {
        chartType: "area",
        series: [testSeries([1, 1], { ...red, lineColor: "0000FF", seriesType: "area" })],
      },
      [flat, dark, light],
    ],
    ["pie shows its rim", { chartType: "pie", series: [testSeries([1], red)] }, [flat, dark]],
  ])("%s", (_name, fields, expected) => {
    // The fields of a row are spread last and so win over the defaults. Without varied colours the
    // column and the pie slice keep the red of their series, from which the three shades are
    // derived.
    const found = colours({ categories, varyColors: false, view3D, ...fields });
    // Further colours are allowed, such as the blue line of the area. Only a missing shade fails.
    expect([...found]).toEqual(expect.arrayContaining(expected));
  });
});

test.each(["clusteredColumn", "clusteredBarH"] as const)(
  "a %s chart names its groups",
  (chartType) => {
    // The quarters repeat, so a name alone does not tell which group it belongs to. The outer
    // level has 2010 at index 0 and 2011 at index 2, and each heads two quarters.
    const categories = ["Q1", "Q2", "Q1", "Q2"];
    const categoryLevels = [categories, ["2010", "", "2011", ""]];
    const series = [testSeries([1, 2, 3, 4])];
    const chart = { chartType, categories, categoryLevels, varyColors: false, view3D, series };
    const { words } = paint(chart, 1, 0, threeDRenderer);
    // The pattern drops the numbers of the value axis, and sorting makes the order of painting
    // irrelevant. Duplicates stay in the list, so a year that is written twice, or a quarter that
    // is left out, fails. Digits sort before letters, hence the years come first.
    expect(words.filter((word) => /^(?:Q|20)/.test(word)).sort()).toEqual([
      "2010",
      "2011",
      ...categories.toSorted(),
    ]);
  },
);

test("bars that stand one behind the other hide those behind", () => {
  // The first series is the taller one, 4 against 1. Where it stands in front, nothing of the
  // second can rise above it.
  const series = [testSeries([4], red), testSeries([1], { color: "00FF00" })];
  const fromFront = { rotX: 0, rotY: 0, rightAngleAxes: true };
  const chart = { categories: ["a"], varyColors: false, view3D: fromFront, series };
  const group = { kind: "bar", seriesStart: 0, seriesCount: 2 } as const;
  // Clustered bars stand side by side, so the green one is in sight.
  const side = colours({ ...chart, plotGroups: [{ ...group, grouping: "clustered" }] });
  // With standard grouping each series has a row of its own in depth. The green bar is hidden only
  // if the rows are painted from back to front with the first series foremost.
  const deep = colours({ ...chart, plotGroups: [{ ...group, grouping: "standard" }] });
  expect(side).toContain("0 255 0");
  expect(deep).not.toContain("0 255 0");
});

test("what is round or pointed leaves the corners of its room free", () => {
  const fromFront = { rotX: 0, rotY: 0, rightAngleAxes: true };
  // Counts the red samples of a chart as a measure of the area that its shapes cover, seen
  // straight from the front. Only ratios of two counts are used, so the size of the plot and the
  // step of the grid cancel out.
  const redAt = (barShape: ChartSeries["barShape"], seriesCount = 1) => {
    const series = Array.from({ length: seriesCount }, () => testSeries([4], { ...red, barShape }));
    // Several series are stacked to form one bar; a single one needs no stacking.
    const grouping = seriesCount > 1 ? "stacked" : "clustered";
    const plotGroups = [{ kind: "bar", seriesStart: 0, seriesCount, grouping }] as const;
    const chartType: ChartModel["chartType"] = seriesCount > 1 ? "stackedBar" : "clusteredColumn";
    const chart = { categories: ["a"], varyColors: false, view3D: fromFront, chartType };
    const { pixel } = paint({ ...chart, series, plotGroups }, 1, 0, threeDRenderer);
    let count = 0;
    for (let x = 0; x < 400; x += 2) {
      for (let y = 0; y < 300; y += 2) {
        const [redness = 0, green = 0] = pixel(x, y);
        // Shaded reds count as well, because a round or slanted face need not have the plain
        // colour. The transparent background reads as 0 and does not.
        if (redness > green + 50) count += 1;
      }
    }
    return count;
  };
  const box = redAt("box");
  // An upright cylinder has the outline of a box when seen from the front, so the ratio is 1. One
  // decimal means within 0.05, which leaves room for the coarse grid.
  expect(redAt("cylinder") / box).toBeCloseTo(1, 1);
  // From the front a cone is a triangle, which fills half of the rectangle with the same base and
  // height.
  expect(redAt("cone") / box).toBeCloseTo(0.5, 1);
  expect(redAt("pyramid") / box).toBeCloseTo(0.5, 1);
  // The lower of two cones carries on in the upper one.
  expect(redAt("cone", 2) / redAt("box", 2)).toBeCloseTo(0.5, 1);
});

test("a surface has the colours of the steps that it passes", () => {
  // Both rows hold 0 and 10, so the height changes along the categories only, and the colours
  // can't come from a difference between the series.
  const series = [testSeries([0, 10]), testSeries([0, 10])].map((row, index) => ({
    ...row,
    color: ["FF0000", "0000FF"][index]!,
  }));
  // No view is given here. The renderer sends surfaces on before it asks for one, while other
  // chart types without a view are turned down. A major unit of 5 up to 10 makes two steps, 0 to 5
  // and 5 to 10, one for each colour.
  const found = colours({
    chartType: "surface",
    categories: ["a", "b"],
    series,
    valAxis: { majorUnit: 5, max: 10 },
  });
  expect([...found]).toEqual(expect.arrayContaining(["255 0 0", "0 0 255"]));
});

test("a surface that is seen from above shows no values beside it", () => {
  const series = [testSeries([0, 10]), testSeries([0, 10])];
  const chart = { chartType: "surface", categories: ["a", "b"], series } as const;
  const wordsFrom = (rotX: number) =>
    paint({ ...chart, view3D: { rotX, rotY: 0 } }, 1, 0, threeDRenderer).words;
  // The lowest value of the axis stands for its labels. At a tilt of 15 degrees the axis has a
  // visible height.
  expect(wordsFrom(15)).toContain("0");
  // At 90 degrees the view runs along the value axis, which shrinks to a point and leaves no
  // length to write values along.
  expect(wordsFrom(90)).not.toContain("0");
});

test("the wires of a surface leave the room between them free", () => {
  const series = [testSeries([5, 5], red), testSeries([5, 5], red)];
  const fields = {
    chartType: "surface",
    categories: ["a", "b"],
    series,
    varyColors: false,
  } as const;
  // Opacity at the centre of the canvas. The surface is level, as its four values are 5, and the
  // centre falls between the wires. The 0 also proves that no wall or floor is painted behind that
  // spot.
  const middle = (isWireframe: boolean) =>
    paint({ ...fields, isWireframe }, 1, 0, threeDRenderer).pixel(200, 150)[3];
  expect([middle(false), middle(true)]).toEqual([255, 0]);
});

test("pictures stand on each other in a solid column", () => {
  const picture = new OffscreenCanvas(2, 2);
  const brush = picture.getContext("2d")!;
  // The index serves as the row: red fills the upper half of the picture, blue the lower. That
  // makes a picture's count and its upright stand readable from the order of colours.
  for (const [at, color] of ["#f00", "#00f"].entries()) {
    brush.fillStyle = color;
    brush.fillRect(0, at, 2, 1);
  }
  const fill = { fillType: "image", imagePath: "a.png", mimeType: "image/png" } as const;
  // Names the bands of colour along the middle column of the canvas, from top to bottom, with each
  // run of equal rows given once.
  const bandsOf = (pictureMode: ChartSeries["pictureMode"]) => {
    // A column of 4 with a unit of 2 holds 4 / 2 = 2 pictures when they are stacked to scale.
    // Stretching gives one picture whatever the unit.
    const series = testSeries([4], { fill, pictureMode, pictureStackUnit: 2 });
    const fromFront = { rotX: 0, rotY: 0, rightAngleAxes: true };
    const chart = { categories: ["a"], varyColors: false, view3D: fromFront, series: [series] };
    const { pixel } = paint(chart, 1, 0, threeDRenderer, undefined, () => picture);
    // Where the enlarged picture blends red into blue, the two channels come close and the row is
    // dropped. Otherwise the blend would be counted as a band of its own.
    const down = Array.from({ length: 300 }, (_, y) => pixel(200, y))
      .filter(([r = 0, , b = 0]) => Math.abs(r - b) > 150)
      .map(([r = 0, , b = 0]) => (r > b ? "red" : "blue"));
    // The first row is compared with index -1, which is undefined, and is therefore kept.
    return down.filter((color, at) => color !== down[at - 1]);
  };
  expect(bandsOf("stretch")).toEqual(["red", "blue"]);
  expect(bandsOf("stackScale")).toEqual(["red", "blue", "red", "blue"]);
});

test("a solid bar of zero has its label", () => {
  // The degree sign in the format sets the labels apart from the axis, which writes a 0 and
  // perhaps a 3 of its own.
  const series = [testSeries([0, 3], { seriesDataLabels: { showVal: true, formatCode: '0"°"' } })];
  const { words } = paint({ categories: ["a", "b"], view3D, series }, 1, 0, threeDRenderer);
  // A bar of zero has no height, yet its label must be there, and ahead of that of the second bar,
  // as the words are not sorted.
  expect(words.filter((word) => word.endsWith("°"))).toEqual(["0°", "3°"]);
});

test("labels of a pie stand where their author moved them", () => {
  // In edge mode the numbers are shares of the chart, counted from its upper left corner: 0.05 ×
  // 400 = 20 across, and 0.1 × 300 = 30 or 0.8 × 300 = 240 down.
  const moved = (idx: number, y: number) =>
    ({ idx, showVal: true, manualLayout: { xMode: "edge", yMode: "edge", x: 0.05, y } }) as const;
  const dataLabelOverrides = [moved(0, 0.1), moved(1, 0.8)];
  const series = [testSeries([1, 2], { dataLabelOverrides })];
  const pie: Partial<ChartModel> = { chartType: "pie", categories: ["a", "b"], view3D, series };
  const { texts } = paint(pie, 1, 0, threeDRenderer);
  const [one, two] = ["1", "2"].map((word) => texts.find(({ text }) => text === word)!);
  // The limits of 50 and 60 lie somewhat beyond 20 and 30, because the place of a text may be a
  // point inside its label rather than the label's corner.
  expect(one!.x).toBeLessThan(50);
  expect(one!.y).toBeLessThan(60);
  // Both labels are one line high, so whatever lies between corner and text cancels out in the
  // difference: 240 - 30 = 210.
  expect(two!.y - one!.y).toBeCloseTo(0.7 * 300);
});

test.each([
  ["flat", undefined],
  ["solid", threeDRenderer],
])("a label beside a %s pie is moved from there", (_name, renderer) => {
  // Finds the label of the second slice. Without a layout this is the place that the chart chooses
  // by itself.
  const placeOf = (manualLayout?: DataLabelOverride["manualLayout"]) => {
    const label = { idx: 1, showVal: true, position: "outEnd", manualLayout } as const;
    const series = [testSeries([3, 1], { dataLabelOverrides: [label] })];
    const pie: Partial<ChartModel> = { chartType: "pie", categories: ["a", "b"], view3D, series };
    return paint(pie, 1, 0, renderer).texts.find(({ text }) => text === "1")!;
  };
  // No mode is given, so the layout is an offset from the label's own place and not a place on the
  // chart.
  const [own, moved] = [placeOf(), placeOf({ x: -0.1, y: 0 })];
  // A tenth of the chart's width to the left: 0.1 × 400 = 40 pixels.
  expect(own.x - moved.x).toBeCloseTo(0.1 * 400);
  expect(own.y - moved.y).toBeCloseTo(0);
});

test("a line leads from below the rim of a solid pie to a label that was moved down", () => {
  // The middle slice holds 2 of 4, from one quarter to three quarters of the way round. Its middle
  // is thus opposite the start at the top, right at the bottom, and its label lies below the pie.
  // The layout then moves it down by 0.2 × 300 = 60 pixels, which leaves a gap for the line.
  const seriesDataLabels = { showVal: true, showLeaderLines: true, position: "outEnd" } as const;
  const dataLabelOverrides = [{ idx: 1, manualLayout: { x: 0, y: 0.2 } }];
  const labels = { seriesDataLabels, dataLabelOverrides };
  // One colour for the three slices lets the pie count as a single part below.
  const dataPointColors = ["FF0000", "FF0000", "FF0000"];
  const { pixel } = paint(
    {
      chartType: "pie",
      categories: ["a", "b", "c"],
      series: [testSeries([1, 2, 1], { ...labels, dataPointColors })],
      view3D: { rotX: 30, rotY: 0 },
      plotAreaManualLayout: { layoutTarget: "inner", x: 0.2, y: 0.1, w: 0.6, h: 0.4 },
    },
    1,
    0,
    threeDRenderer,
  );
  // Reads the column through the middle of the pie. The plot box ends at (0.1 + 0.4) × 300 = 150,
  // so there is free canvas under it.
  const down = Array.from({ length: 300 }, (_, y) => pixel(200, y))
    .filter(([, , , opacity = 0]) => opacity > 50)
    .map(([red = 0, green = 0]) => (red > green + 50 ? "pie" : "line"));
  // Anything that is not red counts as line. Exactly two parts mean that the line begins beneath
  // the rim: had it started at the upper face, it would show up within the red.
  expect(down.filter((part, at) => part !== down[at - 1])).toEqual(["pie", "line"]);
});

test("a label that has no room on a slice of a leaning pie stands beside it", () => {
  const seriesDataLabels = { showVal: true, showCatName: true, fontSizeHpt: 1200 } as const;
  // The box spans 100 to 300 across and 120 to 210 down. A lean of 15 degrees flattens the pie
  // further, so a name of several lines can't fit on a slice.
  const edge = { layoutTarget: "inner", xMode: "edge", yMode: "edge" } as const;
  const { texts } = paint(
    {
      chartType: "pie",
      categories: ["a name that takes up several lines of its own", "b"],
      series: [testSeries([1, 1], { seriesDataLabels })],
      view3D: { rotX: 15 },
      plotAreaManualLayout: { ...edge, x: 0.25, y: 0.4, w: 0.5, h: 0.3 },
    },
    1,
    0,
    threeDRenderer,
  );
  // The first of two equal slices is the right half, and beyond 300, where the box ends, is beside
  // the pie.
  expect(texts[0]!.canvasX).toBeGreaterThan(300);
});

test("labels that crowd around a solid pie stay below its title, and on the chart", () => {
  // Six slices of 20 out of 960 take 7.5 degrees each. They come last, so they crowd together just
  // before the top, where the title is.
  const values = [40, 300, 500, 20, 20, 20, 20, 20, 20];
  const seriesDataLabels = { showVal: true, showCatName: true, position: "outEnd" } as const;
  const { texts } = paint(
    {
      chartType: "pie",
      title: "Title",
      categories: values.map((_, index) => `category ${index}`),
      view3D: { rotX: 30 },
      series: [testSeries(values, { seriesDataLabels })],
    },
    1,
    0,
    threeDRenderer,
  );
  // The title is expected to be the first text painted; the rest are labels. In a different order
  // the comparison would be between the wrong texts.
  const [title = 0, ...labels] = texts.map(({ canvasY }) => canvasY);
  expect(Math.min(...labels)).toBeGreaterThan(title + 10);
  expect(Math.max(...labels)).toBeLessThan(300);
});

test("labels stand outside of solid columns whose author fixed their box", () => {
  const box = { xMode: "edge", yMode: "edge", x: 0.2, y: 0.2, w: 0.6, h: 0.6 } as const;
  // Tells for each category name whether it is below 240, the lower edge of the box: (0.2 + 0.6) ×
  // 300.
  const namesBelow = (layoutTarget: "inner" | "outer") => {
    const plotAreaManualLayout = { ...box, layoutTarget };
    const chart = { categories: ["a", "b"], series: [testSeries([1, 2])], view3D };
    const { texts } = paint({ ...chart, plotAreaManualLayout }, 1, 0, threeDRenderer);
    return texts.filter(({ text }) => /[ab]/.test(text)).map(({ canvasY }) => canvasY > 240);
  };
  // An inner box holds the plot alone, so the names fall outside. An outer box includes them. A
  // missing name would shorten its list and fail as well.
  expect([namesBelow("inner"), namesBelow("outer")]).toEqual([
    [true, true],
    [false, false],
  ]);
});

test("values below solid bars that lie keep apart, however long they are", () => {
  const front = { rotX: 0, rotY: 0, rightAngleAxes: true };
  // Powers of ten up to 1e12 give labels from one digit to 13, so spacing that is right for the
  // short ones would let the long ones run together.
  const logarithmic = { valAxis: { logBase: 10 }, series: [testSeries([1e12])] };
  const chart = { chartType: "clusteredBarH", categories: ["a"], view3D: front } as const;
  const { texts } = paint({ ...chart, ...logarithmic }, 1, 0, threeDRenderer);
  const places = texts.filter(({ text }) => /^10*$/.test(text)).map(({ x }) => x);
  // Without this the loop below would pass even if hardly any value were written.
  expect(places.length).toBeGreaterThan(2);
  // The longest has 13 digits.
  for (const [index, x] of places.slice(1).entries())
    expect(x - places[index]!).toBeGreaterThan(50);
});

test("a solid without a colour leaves no shade", () => {
  const series = [testSeries([1], { fill: { fillType: "none" } })];
  const pie: Partial<ChartModel> = { chartType: "pie", categories: ["a"], view3D, series };
  const { pixel } = paint({ ...pie, varyColors: false }, 1, 0, threeDRenderer);
  // Rows 5 to 294 through the middle of the pie. Leaving out the outermost rows keeps an edge of
  // the chart from counting.
  const down = Array.from({ length: 290 }, (_, y) => pixel(200, y + 5).join(" "));
  // One distinct value over the whole column means that neither the face nor a darkened rim was
  // painted.
  expect(new Set(down).size).toBe(1);
});

test.each([
  ["upright", "clusteredColumn", undefined],
  ["lying", "clusteredBarH", undefined],
  ["solid", "clusteredColumn", threeDRenderer],
  ["solid lying", "clusteredBarH", threeDRenderer],
] as const)(
  "the table of %s bars stays on a chart whose plot has a place of its own",
  (...args) => {
    const [, chartType, renderer] = args;
    // The box reaches the lower edge of the chart, 0.1 + 0.9 = 1. The table therefore has to find
    // its room inside the box, as anything added below would leave the canvas.
    const place = { xMode: "edge", yMode: "edge", x: 0, y: 0.1, w: 1, h: 0.9 } as const;
    const { texts } = paint(
      {
        chartType,
        categories: ["a", "b"],
        dataTable: { fontColor: "FFFFFF" },
        plotAreaManualLayout: { layoutTarget: "outer", ...place },
        series: [testSeries([1, 2], { name: "North" })],
        view3D,
      },
      1,
      0,
      renderer,
    );
    const name = texts.find(({ text }) => text === "North");
    // White is the font colour of the table alone, so this proves that the name found is the one
    // in the table. A name that is not painted gives undefined and fails.
    expect(name?.color).toBe("#ffffff");
    expect(name?.canvasY).toBeLessThan(295);
  },
);

test.each([
  ["once from the front", { view3D }, 1, 1],
  ["on their axis, too, from the side", { view3D: { rotX: 15, rotY: 80 } }, 2, 1],
  ["on their axis alone where the table has no room", { view3D, title: "Title" }, 1, 6],
])("the table below solid columns names their categories %s", (_name, fields, count, rows) => {
  // The number of series is the number of table rows, and six of them under a title are too tall
  // for the chart.
  const series = Array.from({ length: rows }, () => testSeries([1], { name: "North" }));
  const chart = { ...fields, categories: ["apples"], dataTable: {}, series };
  const { words } = paint(chart, rows > 1 ? 2 : 1, 0, threeDRenderer);
  // Seen from the front, the head of the table names the category in place of the axis. From the
  // side the columns no longer stand over the table's, so the axis names it too. Without a table
  // only the axis is left, which again makes one.
  expect(words.filter((word) => word === "apples")).toHaveLength(count);
  // The series name tells whether the table was painted at all; the count of categories alone
  // can't, being 1 in both cases.
  expect(words.includes("North")).toBe(rows === 1);
});
