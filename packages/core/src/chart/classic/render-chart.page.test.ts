/*
 * Paints whole charts in a browser's canvas and checks which words are written, where they stand
 * and which colours the pixels have. Most tests hand `paint` just the fields that matter and read
 * back its `words`, `texts` or `pixel`; the one on the chart area's shadow calls `renderChart`
 * itself, on a canvas larger than the chart. Expected places are worked out for a chart of 400 by
 * 300, so a fraction of 0.5 is 200 across or 150 down. Words are compared in the order of
 * painting, which several tests rely on to tell a title from what follows it.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import type { ChartModel } from "../chart-model.ts";
import type { ChartTextBox } from "../look-model.ts";
import { paint } from "./paint-chart.fixture.ts";
import { renderChart } from "./render-chart.ts";
import { testChart, testSeries } from "./test-chart.fixture.ts";

afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * On a chart of 400 by 300 this box begins at (200, 150) and is 100 wide and 60 high.
 */
const note: ChartTextBox = {
  x: 0.5,
  y: 0.5,
  w: 0.25,
  h: 0.2,
  paragraphs: [{ runs: [{ text: "note" }] }],
};

describe("a chart that has nothing to show", () => {
  // Each row has a name, the chart's fields and the exact words in order. The note comes last in
  // each, which shows that text boxes are painted even if the chart has no data.
  test.each<[string, Partial<ChartModel>, string[]]>([
    ["says so", {}, ["(no data)", "note"]],
    ["stays empty when its author left it so", { authoredWithoutSeries: true }, ["note"]],
    [
      "keeps its title and axes",
      {
        authoredWithoutSeries: true,
        title: "Sales",
        valAxis: { hidden: false, max: 1, majorUnit: 1 },
        catAxis: { hidden: true },
      },
      ["Sales", "0", "1", "note"],
    ],
    [
      "says so beneath its title when its series have no points",
      { title: "Sales", categories: [], series: [testSeries([])] },
      ["Sales", "(no data)", "note"],
    ],
    [
      "keeps its title alone where it has no axes",
      { authoredWithoutSeries: true, chartType: "pie", title: "Sales" },
      ["Sales", "note"],
    ],
    [
      "of an unknown kind says so",
      { chartType: "surface", series: [testSeries([1])] },
      ["Unsupported chart", "note"],
    ],
  ])("%s", (_name, fields, expected) => {
    expect(paint({ chartTextBoxes: [note], ...fields }).words).toEqual(expected);
  });

  test("with too many points says so on its area, beneath its title", () => {
    // One value more than ten thousand is already too many. The exact list of words below also
    // shows that the note is left out here, unlike on an empty chart.
    const series = [testSeries(Array<number>(10_001).fill(1))];
    const chartFill = { fillType: "solid", color: "FF0000" } as const;
    const chart = { series, chartFill, title: "Sales", chartTextBoxes: [note] };
    const { words, pixel } = paint(chart);
    expect(words).toEqual(["Sales", expect.stringContaining("too many")]);
    // A corner pixel, away from title and message, shows that the chart's own fill is still
    // painted.
    expect(pixel(5, 5)).toEqual([255, 0, 0, 255]);
  });
});

test("three-dimensional charts are offered to the page's renderer first", () => {
  // The renderer's answer decides: true means that it has painted the chart, so no words come from
  // the flat painter; false hands the chart back. The legend is on to give the flat pie a word to
  // be known by.
  const threeD = { render: vi.fn(() => true) };
  const fields = {
    chartType: "pie",
    series: [testSeries([1])],
    categories: ["a"],
    showLegend: true,
  } as const;
  expect(paint({ ...fields, view3D: {} }, 1, 0, threeD).words).toEqual([]);
  threeD.render.mockReturnValue(false);
  expect(paint({ ...fields, view3D: {} }, 1, 0, threeD).words).toEqual(["a"]);
});

test("slices are as large as their shares, and pulled out ones leave the middle", () => {
  // The plot is 300 by 300 and begins at x = 50, so the middle of the disc is (200, 150). The
  // pixels below are taken close around that point.
  const pie = {
    chartType: "pie",
    plotAreaManualLayout: {
      layoutTarget: "inner",
      xMode: "edge",
      yMode: "edge",
      x: 0.125,
      y: 0,
      w: 0.75,
      h: 1,
    },
  } as const;
  // The whole is 4, as the blank adds nothing. The first slice is a quarter, from the top to the
  // right, so only the pixel up and right of the middle is red; the other three quarters are
  // green.
  const series = testSeries([1, 3, null], { dataPointColors: ["FF0000", "00FF00"] });
  const { pixel } = paint({ ...pie, series: [series] });
  expect([pixel(210, 140), pixel(210, 160), pixel(190, 140)]).toEqual([
    [255, 0, 0, 255],
    [0, 255, 0, 255],
    [0, 255, 0, 255],
  ]);
  const pulled = { ...series, dataPointOverrides: [{ idx: 0, explosion: 50 }] };
  // Pulled out by half a radius, the quarter leaves this place, and nothing at all is painted
  // there: the pixel is transparent.
  expect(paint({ ...pie, series: [pulled] }).pixel(210, 140)).toEqual([0, 0, 0, 0]);

  const seriesDataLabels = { showVal: true, showLeaderLines: true, position: "outEnd" } as const;
  const dataLabelOverrides = [{ idx: 0, manualLayout: { x: 0.1, y: 0 } }];
  const led = paint({ ...pie, series: [{ ...pulled, seriesDataLabels, dataLabelOverrides }] });
  // The line to its label begins at its rim.
  const colors = new Set<string>();
  // These pixels lie within the pulled slice, on the way to its label, which was moved 0.1 of the
  // width. A line in another colour that started further in would add a second entry to the set.
  for (let x = 265; x < 300; x++) {
    for (let y = 55; y < 85; y++) colors.add(led.pixel(x, y).join());
  }
  expect([...colors]).toEqual(["255,0,0,255"]);
});

test.each<[string, Partial<ChartModel>]>([
  ["bars", { series: [testSeries([1, 2])] }],
  ["slices", { chartType: "pie", series: [testSeries([1, 2])] }],
  ["lines", { series: [testSeries([1, 2], { seriesType: "line", showMarker: false })] }],
])("%s cast a shadow, which stays on the plot", (_name, fields) => {
  // With `dir` 0 the shadow falls to the right. The series are made blue below, so that red can
  // come only from a shadow.
  const effects = { shadow: { color: "FF0000", alpha: 1, blur: 0, dist: 12_700 * 9, dir: 0 } };
  const series = fields.series!.map((one) => ({ ...one, color: "0000FF", effects }));
  const { pixel } = paint({ categories: ["a", "b"], varyColors: false, ...fields, series });
  // The columns of the chart in which some pixel is clearly red. The bounds are loose because
  // edges are blended. More than eight such columns prove that there is a shadow, and the last
  // must end before the chart's right edge.
  const reds = Array.from({ length: 400 }, (_, x) => x).filter((x) =>
    Array.from({ length: 300 }, (_, y) => pixel(x, y)).some(([r, , b]) => r! > 200 && b! < 60),
  );
  expect(reds.length).toBeGreaterThan(8);
  expect(reds.at(-1)).toBeLessThan(399);
});

// The shadow falls to the right. The pie's pixel is just right of the cut between its halves,
// where the left half's shadow would land; the doughnut's is on its left side, where an outer
// ring's shadow would fall inwards. Both must stay pure blue.
test.each([
  ["slice", "pie", 205, 100],
  ["ring", "doughnut", 104, 150],
] as const)("no %s throws its shadow on another", (_name, chartType, x, y) => {
  const effects = { shadow: { color: "FF0000", alpha: 1, blur: 0, dist: 12_700 * 9, dir: 0 } };
  const one = testSeries([1, 1], { color: "0000FF", effects });
  const look = { categories: ["a", "b"], varyColors: false };
  const { pixel } = paint({ ...look, chartType, series: [one, one] });
  expect(pixel(x, y)).toEqual([0, 0, 255, 255]);
});

test("a shadow falls behind the chart area, not onto it", () => {
  const shadow = { color: "000000", alpha: 1, blur: 0, dist: 12_700 * 20, dir: 0 };
  const context = new OffscreenCanvas(400, 300).getContext("2d", { willReadFrequently: true })!;
  const chart = testChart({
    chartFill: { fillType: "solid", color: "FFFFFF" },
    authoredWithoutSeries: true,
    chartAreaStyle: { effects: { shadow } },
  });
  // The chart covers x from 50 to 250 and its shadow reaches 20 further, to 270. So 245 is still
  // white, 260 is black and 275 is empty. Were the shadow painted over the area, 245 would be
  // dark.
  renderChart(context, chart, { x: 50, y: 50, w: 200, h: 200 }, 1);
  const pixel = (x: number) => [...context.getImageData(x, 100, 1, 1).data];
  expect([pixel(245), pixel(260), pixel(275)]).toEqual([
    [255, 255, 255, 255],
    [0, 0, 0, 255],
    [0, 0, 0, 0],
  ]);
});

test("titles keep their raised and lowered letters", () => {
  // The same runs serve the chart's title and both axis titles, so each letter is expected three
  // times. A positive baseline raises a letter, a negative one lowers it.
  const runs = [{ text: "m" }, { text: "e", baseline: 0.3 }, { text: "i", baseline: -0.25 }];
  const { texts } = paint({
    title: "mei",
    titleRichRuns: runs,
    catAxis: { title: "mei", titleRichRuns: runs },
    valAxis: { title: "mei", titleRichRuns: runs },
    series: [testSeries([5])],
    categories: ["a"],
  });
  const heightOf = (letter: string) =>
    texts.filter(({ text }) => text === letter).map(({ y }) => y);
  const [usual, raised, lowered] = ["m", "e", "i"].map(heightOf);
  // Without this check the loop below would pass on an empty list.
  expect(usual).toHaveLength(3);
  for (const [index, y] of usual!.entries()) {
    // Canvas heights grow downwards, so a raised letter has the smaller `y`.
    expect(raised![index]).toBeLessThan(y - 1);
    expect(lowered![index]).toBeGreaterThan(y + 1);
  }
});

test("titles and text boxes of several runs read from the right in Hebrew", () => {
  const runs = [{ text: "ראשון " }, { text: "שני ", color: "FF0000" }, { text: "שלישי" }];
  const title = runs.map(({ text }) => text).join("");
  const box = { ...note, x: 0, w: 1, paragraphs: [{ runs }] };
  const { texts: all } = paint({
    title,
    titleRichRuns: runs,
    series: [testSeries([1])],
    categories: ["a"],
    chartTextBoxes: [box],
  });
  // Leaves out the category and the axis values. Three runs of the title remain, then the same
  // three of the text box.
  const texts = all.filter(({ text }) => title.includes(text));
  const fromLeft = ["שלישי", "שני ", "ראשון "];
  expect(texts.map(({ text }) => text)).toEqual([...fromLeft, ...fromLeft]);
  // The order of painting alone proves little, so the places are compared too: the last run stands
  // left of the first.
  expect(texts[0]!.x).toBeLessThan(texts[2]!.x);
});

describe("a text box", () => {
  // The chart has no series, so the words that come back are those of the box. `fields` is spread
  // last and may replace any part of it.
  const textBox = (fields: Partial<ChartTextBox>, text = "note") =>
    paint({
      authoredWithoutSeries: true,
      chartTextBoxes: [{ ...note, paragraphs: [{ runs: [{ text }] }], ...fields }],
    }).texts;

  test("stands where its fractions and insets put it", () => {
    // The insets are 7.2 at the left and 3.6 at the top, and text is placed 9 below the top of its
    // line.
    expect(textBox({})).toMatchObject([{ text: "note", x: 207.2, y: 150 + 3.6 + 9 }]);
    const [bottom] = textBox({ verticalAnchor: "b" });
    expect(bottom?.y).toBeCloseTo(210 - 3.6 - 12 + 9);
  });

  test("has the shape behind it that its author drew", () => {
    const shape = {
      geometry: { kind: "preset", name: "rect", adjustments: [] },
      fill: { fillType: "solid", color: "FF0000" },
    } as const;
    // Without paragraphs the shape must still be painted. It begins at x = 200, so 210 is red and
    // 190 is empty.
    const box = { ...note, shape, paragraphs: [] };
    const { pixel } = paint({ authoredWithoutSeries: true, chartTextBoxes: [box] });
    expect([pixel(210, 160), pixel(190, 160)]).toEqual([
      [255, 0, 0, 255],
      [0, 0, 0, 0],
    ]);
  });

  test.each([
    ["turns with its shape", {}, [300 - 3.6 - 9, 150 + 7.2]],
    ["stays upright where its author said so", { isTextUpright: true }, [207.2, 150 + 3.6 + 9]],
  ])("%s", (_name, fields, place) => {
    // What the box covers is 100 by 60 pixels; it is 60 wide itself.
    const [text] = textBox({ rotation: 90, ...fields }, "n");
    // Before its turn the box is 60 by 100 around (250, 180), so its text stands at (227.2,
    // 142.6), which is 22.8 left of the centre and 37.4 above it. A quarter turn clockwise makes
    // that 37.4 to the right and 22.8 above: (287.4, 157.2). Upright text has the place that it
    // has in a box without a turn.
    expect([text!.canvasX, text!.canvasY].map(Math.round)).toEqual(place.map(Math.round));
  });

  test("keeps empty lines as high as the text around them", () => {
    // Each of the two characters breaks the line, which leaves an empty one between the letters.
    // It yields no text of its own but takes its 12, so the letters are 24 apart.
    const [first, last] = textBox({}, "a\n\rb");
    expect(last!.y - first!.y).toBe(24);
  });

  test("breaks between words and leaves a long word whole", () => {
    const words = "one two incomprehensibilities six";
    // The bars show where one text ends and the next begins, so the word must come back uncut and
    // by itself, though the box is just 60 wide.
    expect(
      textBox({ w: 0.15 }, words)
        .map(({ text }) => text)
        .join("|"),
    ).toContain("|incomprehensibilities|");
  });

  test("without room inside its insets is not painted", () => {
    // The box is 12 wide, which its insets use up.
    expect(textBox({ w: 0.03 })).toEqual([]);
  });
});

describe("a legend", () => {
  const series = ["North", "South", "East"].map((name) => testSeries([1], { name }));
  // A radar without categories and with both axes hidden writes nothing itself, so the words that
  // come back are the legend's, after a title if there is one.
  const legend = {
    chartType: "radar",
    categories: [],
    catAxis: { hidden: true },
    valAxis: { hidden: true },
    showLegend: true,
    series,
  } as const;

  test("runs along the bottom, and down the side", () => {
    // One height for all names means a row, one `x` for all means a column.
    const bottom = paint({ ...legend, legendPos: "b" }).texts;
    expect(new Set(bottom.map(({ y }) => y)).size).toBe(1);
    const right = paint({ ...legend, legendPos: "r" }).texts;
    expect(new Set(right.map(({ x }) => x)).size).toBe(1);
    expect(right.map(({ text }) => text)).toEqual(["North", "South", "East"]);
  });

  test.each(["", "Title"])("begins at the top in the corner, below a title (%j)", (title) => {
    const { texts } = paint({ ...legend, title, legendPos: "tr" });
    // The last three texts are the names, as the title is painted before them. Without a title the
    // top of the chart, 0, is the bound.
    const [first = 0, second = 0, last = 0] = texts.slice(-3).map(({ y }) => y);
    const above = title ? texts[0]!.y : 0;
    expect(first).toBeGreaterThan(above);
    expect(first).toBeLessThan(above + 40);
    expect(last - second).toBe(second - first);
  });

  test("that was made wide runs along, whatever its side", () => {
    // A box of 400 by 30 has the shape of a row, which outweighs the right side that `legendPos`
    // asks for.
    const legendManualLayout = { xMode: "edge", yMode: "edge", x: 0, y: 0, w: 1, h: 0.1 } as const;
    const { texts } = paint({ ...legend, legendPos: "r", legendManualLayout });
    expect(new Set(texts.map(({ y }) => y)).size).toBe(1);
  });

  // The boxes are 400 by 15, 140 by 36 and 40 by 45, small for the larger letters set below. Every
  // name must still be written, and in order.
  test.each([
    ["one row", { w: 1, h: 0.05 }],
    ["two rows", { w: 0.35, h: 0.12 }],
    ["a column", { w: 0.1, h: 0.15 }],
  ])("moves together where its author left little room for %s", (_name, size) => {
    const { words } = paint({
      ...legend,
      series: ["A", "B", "C"].map((name) => testSeries([1], { name })),
      legendManualLayout: { xMode: "edge", yMode: "edge", x: 0, y: 0, ...size },
      legendTextStyle: { fontSizeHpt: 1400 },
    });
    expect(words).toEqual(["A", "B", "C"]);
  });

  test("leaves out what its author deleted", () => {
    // Entries count from 0, so 1 is the second series.
    expect(paint({ ...legend, legendEntries: [{ idx: 1, deleted: true }] }).words).toEqual([
      "North",
      "East",
    ]);
  });
});

test("a long title takes further lines", () => {
  const pie = { chartType: "pie", series: [testSeries([1])], titleFontSizeHpt: 2000 } as const;
  const { texts } = paint({
    ...pie,
    title: "A title that is far too long to stand on one line of a small chart",
  });
  expect(new Set(texts.map(({ y }) => y)).size).toBeGreaterThan(1);
});

test("a branch has its colour of the theme, and what grows from it too unless it has its own", () => {
  const { pixel } = paint({
    chartType: "treemap",
    chartexTreemap: {
      rows: [
        { path: ["Fruit", "Pears"], value: 2 },
        { path: ["Fruit", "Apples"], value: 1 },
        { path: ["Sold out"], value: null },
        { path: ["Milk"], value: 3 },
      ],
      branchColors: ["FF0000", "FFFF00", "00FF00"],
    },
    series: [testSeries([2, 1, null, 3], { dataPointOverrides: [{ idx: 2, color: "0000FF" }] })],
  });
  // One pixel in every ten is enough to meet each large area. Other colours may turn up as well;
  // yellow is not asked for, since its branch has no value.
  const colors = new Set<string>();
  for (let x = 0; x < 400; x += 10) {
    for (let y = 0; y < 300; y += 10) colors.add(pixel(x, y).slice(0, 3).join());
  }
  expect([...colors]).toEqual(expect.arrayContaining(["255,0,0", "0,255,0", "0,0,255"]));
});

test("a data table keeps long names and numbers whole", () => {
  const { words } = paint({
    categories: ["a", "b", "c"],
    dataTable: {},
    series: [testSeries([123_456_789_012, 2, 3], { name: "The sales of all the shops together" })],
  });
  expect(words).toContain("123456789012");
  // A long name may be broken into lines, so the words are joined before the search.
  expect(words.join(" ")).toContain("The sales of all the shops together");
});

test.each([
  ["too many rows", 30, 1, {}],
  ["no room beside title and legend", 6, 2, { title: "T", showLegend: true, legendPos: "b" }],
] as const)("a data table with %s makes way for the plot", (_name, rows, scale, fields) => {
  const series = Array.from({ length: rows }, () => testSeries([1, 2]));
  const chart = { ...fields, categories: ["first", "second"], dataTable: {}, series };
  const { words } = paint(chart, scale);
  // Categories and a value must be written even though the table gives way; title and legend may
  // add words of their own.
  expect(words).toEqual(expect.arrayContaining(["first", "second", "2"]));
});

test("long names in a data table leave the plot its room, and stay on the chart", () => {
  const name = "The sales of all the shops in the northern provinces together";
  const { texts, pixel } = paint({
    categories: ["a", "b"],
    dataTable: { showKeys: true, fontSizeHpt: 1800 },
    series: [1, 2].map((value) => testSeries([value, value], { name, color: "FF0000" })),
  });
  expect(Math.max(...texts.map(({ canvasY }) => canvasY))).toBeLessThan(300);
  // One column of pixels through the plot. More than 20 red ones mean that the bars kept some
  // height beside a table with two long names.
  const column = Array.from({ length: 300 }, (_, y) => pixel(180, y).join());
  expect(column.filter((color) => color === "255,0,0,255").length).toBeGreaterThan(20);
});

test("labels around a pie of two parts stay below its title", () => {
  const values = Array.from({ length: 60 }, () => 1);
  const { texts } = paint({
    chartType: "ofPie",
    title: "Title",
    ofPie: { ofPieType: "pie", splitType: "pos", splitPos: 56 },
    series: [testSeries(values, { seriesDataLabels: { showVal: true, position: "outEnd" } })],
  });
  // The title is painted first, so the first height is its own and the rest belong to the labels.
  const [title = 0, ...labels] = texts.map(({ canvasY }) => canvasY);
  expect(Math.min(...labels)).toBeGreaterThan(title + 10);
});

test("a title that was turned and moved beside the plot has one line, and takes no room above", () => {
  const title = "Tons for each year since then";
  const plain = { categories: ["a"], series: [testSeries([1])], title, titleFontSizeHpt: 1200 };
  const highest = (fields: Partial<ChartModel>) => {
    const { texts, words } = paint({ ...plain, titleRotation: -90, ...fields });
    // Drops the pieces of the title, however it was broken, and with them the category, whose
    // letter occurs in the title. The axis values remain, and the highest of them tells where the
    // plot begins.
    const labels = texts.filter(({ text }) => !title.includes(text));
    return { words, top: Math.min(...labels.map(({ canvasY }) => canvasY)) };
  };
  const titleManualLayout = { xMode: "edge", yMode: "edge", x: 0, y: 0.1 } as const;
  const [above, beside] = [highest({}), highest({ titleManualLayout })];
  // Above the plot the turned title is broken into lines, so its full text is never written at
  // once; beside the plot it is.
  expect(above.words).not.toContain(title);
  expect(beside.words).toContain(title);
  expect(beside.top).toBeLessThan(above.top - 50);
});

test("a long title keeps clear of the chart's border, also where its author moved it", () => {
  const plain = { categories: ["a"], series: [testSeries([1])], titleFontSizeHpt: 1200 };
  const title = "i ".repeat(300).trim();
  const moved = { xMode: "edge", yMode: "edge", x: 0.3, y: 0 } as const;
  for (const titleManualLayout of [undefined, moved]) {
    const { texts } = paint({ ...plain, title, titleManualLayout });
    // Picks the title's lines and skips the category, the axis values and a last line of a single
    // letter.
    const lines = texts.filter(({ text }) => text.startsWith("i i"));
    expect(lines.length).toBeGreaterThan(2);
    expect(Math.min(...lines.map(({ canvasX }) => canvasX))).toBeGreaterThanOrEqual(5);
  }
});

test("the titles of main axes keep their place and box, and a title that would leave the chart moves back", () => {
  const layout = { xMode: "edge", yMode: "edge", x: 0.6, y: 0.05 } as const;
  const { texts, pixel } = paint({
    categories: ["a", "b"],
    series: [testSeries([1, 2])],
    title: "A long title that its author has moved",
    titleManualLayout: layout,
    valAxis: {
      title: "Tons",
      titleRotation: 0,
      titleManualLayout: { ...layout, x: 0, y: 0.5 },
      titleStyle: { fill: "FFFF00" },
    },
  });
  const placeOf = (words: string) => texts.find(({ text }) => text.startsWith(words));
  // The title asks for x = 240, where it would run out of the chart, so it has to move left.
  expect(placeOf("A long title")?.canvasX).toBeLessThan(200);
  // A precision of -1 allows a difference of less than 5, so the height must lie between 150 and
  // 160, just below the stated half of the chart.
  expect(placeOf("Tons")?.canvasY).toBeCloseTo(155, -1);
  expect(pixel(2, 153)).toEqual([255, 255, 0, 255]);
});
