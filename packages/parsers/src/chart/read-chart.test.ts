/*
 * Checks what the chart reader makes of small pieces of chart markup. The helpers build groups and
 * axes as strings, readPlot wraps a plot area and readPart takes a whole part, with linked parts
 * where a test needs them. The resulting model is mostly compared by toMatchObject, which looks
 * only at the members that a test names; where a member must be missing, the test asks for it
 * directly. Two tests on titles also pass the model on to chartInWords, to see which texts change
 * with the language.
 */
import { chartInWords } from "@orvane/core/chart/chart-words";
import { englishWords } from "@orvane/core/painted-words";
import { describe, expect, test } from "vitest";
import { element, numbers, readPart, readPlot, series, texts } from "./chart.fixture.ts";

/**
 * Series and axis references both go into the content. The axes themselves belong beside the
 * group, not inside it.
 */
const bars = (content: string, rest = "") => `<c:barChart>${rest}${content}</c:barChart>`;
const lines = (content: string) => `<c:lineChart>${content}</c:lineChart>`;
/**
 * The id must be one that a group names through axes(), or else the group doesn't find this axis.
 */
const axis = (kind: string, id: number, rest = "") =>
  `<c:${kind}><c:axId val="${id}"/>${rest}</c:${kind}>`;
/**
 * Writes only the references inside a group. For a scatter chart their order matters: the first
 * value axis is x.
 */
const axes = (...ids: number[]) => ids.map((id) => `<c:axId val="${id}"/>`).join("");

// The first group sets the chart type and the primary axes; the other two share axes 3 and 4 and
// so land on the secondary ones.
test("combined charts keep their groups and axes", () => {
  const chart = readPlot(
    `<c:barChart><c:grouping val="stacked"/>${series(0, [1])}${series(1, [2])}${axes(1, 2)}</c:barChart>
     <c:barChart>${series(2, [3])}${axes(3, 4)}</c:barChart>
     <c:lineChart>${series(4, [4])}${series(3, [5])}${axes(3, 4)}</c:lineChart>
     ${axis("catAx", 1)}${axis("valAx", 2)}${axis("catAx", 3, '<c:delete val="1"/>')}
     ${axis("valAx", 4, '<c:numFmt formatCode="0.0,"/>')}`,
  );
  // The line series are written as 4 and 3 but come out as 3 and 4, because a group is sorted by
  // c:order. The groups point into this one list: the lines start at 3, behind two series and one.
  expect(chart).toMatchObject({
    chartType: "stackedBar",
    series: [
      { values: [1], seriesType: "bar", barGroupIndex: 0, barGroupGrouping: "stacked" },
      { values: [2], barGroupIndex: 0 },
      { values: [3], barGroupIndex: 1, barGroupGrouping: "clustered", useSecondaryAxis: true },
      { values: [5], seriesType: "line", useSecondaryAxis: true },
      { values: [4], seriesType: "line", useSecondaryAxis: true },
    ],
    plotGroups: [
      { kind: "bar", seriesStart: 0, seriesCount: 2, valueAxis: "primary" },
      { kind: "bar", seriesStart: 2, seriesCount: 1, valueAxis: "secondary" },
      { kind: "line", seriesStart: 3, seriesCount: 2, valueAxis: "secondary" },
    ],
    secondaryValAxis: { formatCode: "0.0," },
  });
  // Axis 3 is marked as deleted, and no secondary category axis is reported for it.
  expect(chart.secondaryCatAxis).toBeUndefined();
});

// A unit of 0 would divide by nothing, so it is treated as no unit at all.
test.each([
  [0, undefined],
  [25, 25],
])("an axis in units of %i counts in %j", (unit, expected) => {
  const units = `<c:dispUnits><c:custUnit val="${unit}"/></c:dispUnits>`;
  const plot = bars(series(0, [1]) + axes(1, 2)) + axis("catAx", 1) + axis("valAx", 2, units);
  expect(readPlot(plot).valAxis?.displayUnits).toBe(expected);
});

// Ends of 0 and 0 enclose no days and are dropped, but the axis is still one of dates.
test.each([
  [0, 0, {}],
  [5, 9, { min: 5, max: 9 }],
])("the ends %i and %i of a date axis count if dates lie between them", (min, max, expected) => {
  const scaling = `<c:scaling><c:max val="${max}"/><c:min val="${min}"/></c:scaling>`;
  const plot = bars(series(0, [1]) + axes(1, 2)) + axis("dateAx", 1, scaling) + axis("valAx", 2);
  // toEqual overlooks members that are undefined, yet an undefined dateAxis would fail against the
  // empty object. So this also proves that the axis was taken for one of dates.
  expect(readPlot(plot).catAxis?.dateAxis).toEqual(expected);
});

// Colours depend on how many series there are. With seven, the six accents need a second round,
// and then even the first series changes, from 4F81BD to 4572A8.
test("series without a colour take the accents, and further rounds of them lighter ones", () => {
  const colorsOf = (count: number, file = {}) => {
    const all = Array.from({ length: count }, (_, index) => series(index, [1]));
    return readPlot(bars(all.join("")), "", file).series.map(({ color }) => color);
  };
  expect(colorsOf(2)).toEqual(["4F81BD", "ED7D31"]);
  // The holes skip five series. The seventh is the first accent again, in its lighter form.
  const [first, , , , , , seventh] = colorsOf(7);
  expect([first, seventh]).toEqual(["4572A8", "93AACF"]);

  // One accent with two variations: the first round leaves it alone, the second halves its
  // luminance. ED7D31 goes from about 56% to 28%, which is 843C0B.
  const list = `<a:schemeClr val="accent2"/><cs:variation/>
    <cs:variation><a:lumMod val="50000"/></cs:variation>`;
  // The link leads to the part by its file name, so the two must agree for the colours to be
  // found.
  const own = {
    links: ["c chartColorStyle colors1.xml"],
    parts: { "ppt/charts/colors1.xml": element("cs:colorStyle", list, 'meth="cycle"') },
  };
  expect(colorsOf(2, own)).toEqual(["ED7D31", "843C0B"]);
});

// The six points have the indexes 0 to 5. Index 6 belongs to the slice that sums up the small
// ones, so it needs a seventh colour and may carry an override although no value stands there.
test("the slice for the small points of a pie has a colour and a look of its own", () => {
  const look = `<c:dPt><c:idx val="6"/><c:explosion val="9"/></c:dPt>`;
  const small = series(0, [1, 2, 3, 4, 5, 6], look);
  const { dataPointColors: colors, dataPointOverrides } = readPlot(
    `<c:ofPieChart><c:varyColors val="1"/>${small}</c:ofPieChart>`,
  ).series[0]!;
  expect(new Set(colors).size).toBe(7);
  expect(dataPointOverrides).toMatchObject([{ idx: 6, explosion: 9 }]);
});

describe("categories", () => {
  const cat = (content: string) => `<c:cat>${content}</c:cat>`;

  // The series below has two values, so a list with the single category "a" is filled up with an
  // empty text. Day 45292 is 1 January 2024, and the format with the id 14 is the short date whose
  // order depends on the reader's region. In the grouped case the outer level names only its first
  // place, and the other stays empty.
  test.each([
    ["are numbered where there are none", "", { categories: ["1", "2"], categoriesNumeric: true }],
    [
      "are texts even when they read as numbers",
      cat(texts(["01", "1.10"])),
      { categories: ["01", "1.10"], categoriesNumeric: false },
    ],
    ["leave no value without a place", cat(texts(["a"])), { categories: ["a", ""] }],
    [
      "may be dates in the reader's own order",
      cat(numbers([45_292, 45_293], "m/d/yyyy")),
      { categoriesNumeric: true, series: [{ catFormatBuiltinId: 14 }] },
    ],
    [
      "stand in groups, the innermost first",
      cat(`<c:multiLvlStrRef><c:multiLvlStrCache><c:ptCount val="2"/>
        <c:lvl><c:pt idx="0"><c:v>a</c:v></c:pt><c:pt idx="1"><c:v>b</c:v></c:pt></c:lvl>
        <c:lvl><c:pt idx="0"><c:v>x</c:v></c:pt></c:lvl></c:multiLvlStrCache></c:multiLvlStrRef>`),
      {
        categoryLevels: [
          ["a", "b"],
          ["x", ""],
        ],
      },
    ],
  ])("%s", (_name, markup, expected) => {
    expect(readPlot(bars(series(0, [1, 2], markup)))).toMatchObject(expected);
  });

  // Whole numbers are days. The .25 and .5 are six in the morning and noon of one day, which an
  // axis counting in days couldn't tell apart.
  test.each([
    ["days", [45_292, 45_293], "d/m/yyyy", true],
    ["hours of a day", [45_292.25, 45_292.5], "d/m/yyyy h:mm", false],
  ])("that are %s make an axis of dates: %s", (_name, moments, format, areDates) => {
    const group = `<c:lineChart>${series(0, [1, 2], cat(numbers(moments, format)))}${axes(1, 2)}</c:lineChart>`;
    // The axis is written as a category axis with c:auto on, which leaves it to the data whether
    // it becomes one of dates.
    const chart = readPlot(group + axis("catAx", 1, '<c:auto val="1"/>') + axis("valAx", 2));
    expect(chart.catAxis?.dateAxis !== undefined).toBe(areDates);
  });

  test("are repeated only for series that have others, or an x of their own", () => {
    const named = (index: number, names: string[]) => series(index, [1, 2], cat(texts(names)));
    // The first two series agree with the categories of the chart and so carry none. The third
    // differs in one name and gets its full list.
    const shared = bars(named(0, ["a", "b"]) + named(1, ["a", "b"]) + named(2, ["a", "c"]));
    expect(readPlot(shared).series.map(({ categories }) => categories)).toEqual([
      undefined,
      undefined,
      ["a", "c"],
    ]);
    // The x values end up as category texts, "3" and "5", even though they are numbers in the
    // file.
    const points = `<c:ser><c:xVal>${numbers([3, 5])}</c:xVal><c:yVal>${numbers([1, 2])}</c:yVal></c:ser>`;
    const [only] = readPlot(`<c:scatterChart>${points}</c:scatterChart>`).series;
    expect(only).toMatchObject({ categories: ["3", "5"], values: [1, 2], seriesType: "scatter" });
  });
});

// Each number stays with the axis that it was written on; the two aren't swapped. Axis 1 is the x
// axis, as it is referred to first, and so it is found under catAxis.
test("each axis of a scatter chart says where it stands on the other", () => {
  const across = axis("valAx", 1, '<c:crossesAt val="-90"/>');
  const upright = axis("valAx", 2, '<c:crossesAt val="-180"/>');
  const points = `<c:scatterChart>${series(0, [1])}${axes(1, 2)}</c:scatterChart>`;
  expect(readPlot(points + across + upright)).toMatchObject({
    catAxis: { crossesAt: -90 },
    valAxis: { crossesAt: -180 },
  });
});

// The axis is linked to its source, so its own "General" doesn't count and the format of the x
// values takes its place.
test("days along a scatter chart are shown as days", () => {
  const across = axis("valAx", 1, '<c:numFmt formatCode="General" sourceLinked="1"/>');
  const days = `<c:ser><c:xVal>${numbers([45_292, 45_299], "d/m/yyyy")}</c:xVal></c:ser>`;
  const chart = `<c:scatterChart>${days}${axes(1, 2)}</c:scatterChart>${across}${axis("valAx", 2)}`;
  expect(readPlot(chart).catAxis?.formatCode).toBe("d/m/yyyy");
});

// Neither the count nor the indexes of a file can be relied on: a list of four thousand million
// places would use up the memory.
test("damaged points make lists neither long nor wrong", () => {
  const points = `<c:numRef><c:numCache><c:ptCount val="4000000000"/>
    <c:pt idx="1"><c:v>7</c:v></c:pt><c:pt idx="2"><c:v>#N/A</c:v></c:pt>
    <c:pt idx="3000000000"><c:v>1</c:v></c:pt><c:pt idx="-1"><c:v>1</c:v></c:pt></c:numCache></c:numRef>`;
  const long = `<c:ser><c:val>${points}</c:val></c:ser>`;
  const [first, ...others] = readPlot(bars(long.repeat(50))).series;
  // Places 0 and 3 have no point and place 2 holds an error text; each of them gives null. The
  // points at 3000000000 and -1 are left out.
  expect(first?.values.slice(0, 4)).toEqual([null, 7, null, null]);
  // One more than any chart that is painted, and nothing for those behind it.
  expect(first?.values).toHaveLength(200_001);
  // The limit holds for the series of a chart together: fifty long ones would otherwise add up to
  // ten million places.
  expect(others.every(({ values }) => values.length === 0)).toBe(true);
});

// The count is that of the rows in a full worksheet column. The highest index present is 2, so the
// lists end after three places. Gaps are null among values but empty texts among categories.
test("a chart of a whole column has the points that are there, not those that it claims", () => {
  const points = `<c:numRef><c:numCache><c:ptCount val="1048576"/><c:pt idx="2"><c:v>7</c:v></c:pt></c:numCache></c:numRef>`;
  const chart = readPlot(bars(`<c:ser><c:cat>${points}</c:cat><c:val>${points}</c:val></c:ser>`));
  expect(chart.series[0]?.values).toEqual([null, null, 7]);
  expect(chart.categories).toEqual(["", "", "7"]);
});

// The series has no c:smooth. With the version given, that means smooth; without one, the member
// isn't set.
test("switches that are left out are on, except in files of the first edition", () => {
  const chart = lines(series(0, [1]) + axes(1, 2)) + axis("catAx", 1) + axis("valAx", 2);
  expect(readPlot(chart, "", { version: "16.0300" })).toMatchObject({
    series: [{ smooth: true }],
  });
  expect(readPlot(chart).series[0]?.smooth).toBeUndefined();
});

// The colour for negative bars lies in an extension, apart from the usual fill of the series. It
// has to be read together with the switch, which alone gives no colour.
test("bars below zero may have a colour of their own", () => {
  const fill = '<c14:spPr><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></c14:spPr>';
  const markup = `<c:invertIfNegative val="1"/><c:extLst><c:ext uri="{6F2FDCE9-48DA-4B69-8628-5D25D57E5C99}"
    xmlns:c14="http://schemas.microsoft.com/office/drawing/2007/8/2/chart">
    <c14:invertSolidFillFmt>${fill}</c14:invertSolidFillFmt></c:ext></c:extLst>`;
  expect(readPlot(bars(series(0, [-1], markup))).series).toMatchObject([
    { invertIfNegative: true, invertedFill: { color: "FF0000" } },
  ]);
});

// The exceptions to the rule that a missing switch is on. With the same version as in the test of
// that rule, a missing c:delete must not hide an axis, nor a missing c:overlay put the legend over
// the plot.
test("what scripts leave out takes no axis, name, colour or room away", () => {
  const chart = bars(series(0, [1, -1]) + axes(1, 2)) + axis("catAx", 1) + axis("valAx", 2);
  const written = readPlot(chart, "<c:legend/>", { version: "16.0300" });
  expect(written).toMatchObject({
    catAxis: { hidden: false, noMultiLevelLabels: false },
    valAxis: { hidden: false },
    legendOverlay: false,
    varyColors: false,
  });
  expect(written.series[0]?.invertIfNegative).toBeUndefined();
});

// Angles are written in 60000ths of a degree, so -2700000 is -45. The value -60000000 would be
// -1000 degrees and counts as no angle, which lets the direction of the text decide: vert270 gives
// -90. Stacked directions that no angle can express keep their names.
test.each([
  ['rot="-2700000"', -45],
  ['rot="0"', 0],
  ['rot="-60000000"', undefined],
  ['rot="-60000000" vert="vert270"', -90],
  ['vert="wordArtVertRtl"', "wordArtVertRtl"],
])("the labels and the title of a chart with %s are turned: %s", (body, expected) => {
  const look = `<c:txPr><a:bodyPr ${body}/></c:txPr>`;
  const labels = `<c:dLbls>${look}<c:showVal val="1"/></c:dLbls>`;
  // The labels stand in the group, behind the series, so this also checks that they are handed
  // down to the series.
  const plot = bars(series(0, [1]) + labels + axes(1, 2));
  const chart = readPlot(plot + axis("catAx", 1, look) + axis("valAx", 2, look));
  expect([chart.catAxis?.labelRotation, chart.valAxis?.labelRotation]).toEqual([
    expected,
    expected,
  ]);
  expect(chart.series[0]?.seriesDataLabels?.rotation).toBe(expected);
  const { titleRotation } = readPlot(plot, `<c:title>${look}</c:title>`);
  // A title with a turn of 0 has no rotation in the model, whereas labels keep the 0, as there it
  // differs from leaving the choice open.
  expect(titleRotation).toBe(expected || undefined);
});

// Both groups refer to category axis 1 but to different value axes. Only the value axis may appear
// a second time, or the names would be painted twice.
test("two groups of series on one category axis have its names once", () => {
  const plot = `${bars(series(0, [1]) + axes(1, 2))}${lines(series(1, [1]) + axes(1, 3))}
    ${axis("catAx", 1)}${axis("valAx", 2)}${axis("valAx", 3)}`;
  const chart = readPlot(plot);
  expect(chart.secondaryValAxis).toBeDefined();
  expect(chart.secondaryCatAxis).toBeUndefined();
});

// The third value of the lines must not add an empty place to the categories of the bars. That
// filling up is only for series on the same category axis.
test("a longer series with a category axis of its own takes no room on the first", () => {
  const names = (letters: string) => `<c:cat>${texts([...letters])}</c:cat>`;
  const first = bars(series(0, [1, 2], names("ab")) + axes(1, 2));
  const second = lines(series(1, [1, 2, 3], names("xyz")) + axes(3, 4));
  const all = [axis("catAx", 1), axis("valAx", 2), axis("catAx", 3), axis("valAx", 4)];
  const chart = readPlot(first + second + all.join(""));
  expect([chart.categories, chart.series[1]?.categories]).toEqual([
    ["a", "b"],
    ["x", "y", "z"],
  ]);
});

describe("formats", () => {
  // The link is written as 1 or 0, which Number makes of the boolean.
  const format = (code: string, isLinked: boolean) =>
    `<c:numFmt formatCode="${code}" sourceLinked="${Number(isLinked)}"/>`;
  // The data have the format 0.00, so an expected 0.00 can only come from them and not from the
  // axis or the label.
  const chartWith = (valueAxis: string, grouping = "clustered") =>
    readPlot(
      `<c:barChart><c:grouping val="${grouping}"/><c:ser><c:val>${numbers([1], "0.00")}</c:val>
         <c:dLbls>${format("General", true)}<c:showVal val="1"/><c:showPercent val="1"/></c:dLbls></c:ser>
       ${axes(1, 2)}</c:barChart>${axis("catAx", 1)}${axis("valAx", 2, valueAxis)}`,
    );

  // On a chart stacked to 100% the axis counts shares, so a linked axis keeps its 0% there.
  // Following the data would write a share with the format 0.00.
  test.each([
    ["of their own", format("0,,", false), "clustered", "0,,"],
    ["of the data that they follow", format("General", true), "clustered", "0.00"],
    ["of shares, whatever the data have", format("0%", true), "percentStacked", "0%"],
  ])("axes have the one %s", (_name, markup, grouping, expected) => {
    expect(chartWith(markup, grouping).valAxis?.formatCode).toBe(expected);
  });

  // A label may show a value and its share at once. The two need separate formats, since one code
  // can't suit both.
  test("labels that follow the data have none, and beside values shares have theirs", () => {
    const labels = chartWith("").series[0]?.seriesDataLabels;
    expect(labels?.formatCode).toBeUndefined();
    expect(labels).toMatchObject({ showVal: true, showPercent: true, percentFormatCode: "0%" });
  });
});

// The values are -4, none and 8. Half of each size gives 2 and 4. The mean is 2 and the deviations
// are 6 each way, so the squares sum to 72; divided by one less than the two values, the deviation
// is the root of 72. The standard error divides that by the root of 2, which is 6. Offsets lead
// from a value to the mean: 2 - (-4) is 6, and 2 - 8 is -6.
test.each([
  ["fixedVal", '<c:val val="2"/>', { plus: [2, null, 2], minus: [2, null, 2] }],
  ["percentage", '<c:val val="50"/>', { plus: [2, null, 4], minus: [2, null, 4] }],
  // Only these stand around the mean.
  [
    "stdDev",
    '<c:val val="1"/>',
    { plus: [Math.sqrt(72), null, Math.sqrt(72)], offsets: [6, null, -6] },
  ],
  ["stdErr", "", { plus: [6, null, 6] }],
  ["cust", `<c:plus>${numbers([1, 2, 3])}</c:plus>`, { plus: [1, 2, 3], minus: [] }],
  [
    "fixedVal",
    '<c:errBarType val="plus"/><c:val val="2"/>',
    { plus: [2, null, 2], minus: [null, null, null] },
  ],
])("error bars of the kind %s have a length for every point", (kind, markup, expected) => {
  // Lengths of the kind "cust" are taken as the file lists them, even for the point without a
  // value. A side that isn't drawn has null for each point, while a custom side that isn't given
  // is an empty list.
  const errorBars = `<c:errBars><c:errValType val="${kind}"/>${markup}</c:errBars>`;
  const [only] = readPlot(bars(series(0, [-4, "", 8], errorBars))).series;
  expect(only?.errBars).toMatchObject([expected]);
});

describe("titles", () => {
  const name = `<c:tx>${texts(["Sales"])}</c:tx>`;
  // The paragraph turns bold off for its runs, which shows that they take over its defaults.
  const rich = (runs: string) =>
    `<c:title><c:tx><c:rich><a:p><a:pPr><a:defRPr b="0"/></a:pPr>${runs}</a:p></c:rich></c:tx></c:title>`;
  const run = (text: string, look = "") => `<a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r>`;

  // Sizes are in hundredths of a point, so 1800 is 18 points. A baseline of -25000 is a quarter of
  // the letter height downwards, as 100000 is the whole. Runs are kept only where they differ;
  // otherwise a plain text and one look are enough.
  test.each([
    ["is the name of the only series", "", { title: "Sales", titleFontSizeHpt: 1800 }],
    ["may be taken away", '<c:autoTitleDeleted val="1"/>', { title: undefined }],
    [
      "is plain where all of it looks alike",
      rich(`${run("One")}<a:br/>${run("two")}`),
      { title: "One\ntwo", titleRichRuns: undefined, titleFontBold: false },
    ],
    [
      "keeps the look of its parts",
      rich(run("One") + run("two", 'sz="900"')),
      { title: "Onetwo", titleRichRuns: [{ fontSizeHpt: 1800 }, { fontSizeHpt: 900 }] },
    ],
    [
      "raises and lowers letters",
      rich(run("CO") + run("2", 'baseline="-25000"')),
      { title: "CO2", titleRichRuns: [{ text: "CO" }, { text: "2", baseline: -0.25 }] },
    ],
  ])("the title %s", (_name, markup, expected) => {
    const chart = readPlot(bars(series(0, [1], name)), markup);
    // For a member expected as undefined, toMatchObject still wants the member to exist. The two
    // are therefore set first, and whatever the chart has replaces them.
    expect({ title: undefined, titleRichRuns: undefined, ...chart }).toMatchObject(expected);
  });

  // The name of the unit is added by the reader as a line below the author's title. It stays a run
  // of its own, so that it can be translated without touching the text above it.
  test("of an axis says in what it counts", () => {
    const units = '<c:dispUnits><c:builtInUnit val="millions"/><c:dispUnitsLbl/></c:dispUnits>';
    const chart = readPlot(
      bars(series(0, [1]) + axes(1, 2)) +
        axis("catAx", 1) +
        axis("valAx", 2, `${rich(run("Sales", 'sz="2400"'))}<c:axPos val="l"/>${units}`),
    );
    expect(chart).toMatchObject({
      valAxis: { title: "Sales\nMillions", displayUnits: 1e6 },
    });
    const words = { ...englishWords, millions: "百万", thousands: "千" };
    const said = chartInWords(chart, words);
    expect(said.valAxis?.title).toBe("Sales\n百万");
    const [title, unit] = said.valAxis?.titleRichRuns ?? [];
    expect([title?.fontSizeHpt, unit?.text]).toEqual([2400, "\n百万"]);
    // The 24 points belong to the run of the author and must not spread to the unit.
    expect(unit?.fontSizeHpt).not.toBe(2400);
  });

  // The title happens to be the English name of a unit, and a translation for it is at hand. It
  // must still stay, because the axis has no display units and the word is the author's.
  test("that the author wrote stay as they are in all languages", () => {
    const thousands = axis("valAx", 2, rich(run("Thousands")));
    const chart = readPlot(bars(series(0, [1]) + axes(1, 2)) + axis("catAx", 1) + thousands);
    const words = { ...englishWords, thousands: "千" };
    expect(chartInWords(chart, words).valAxis?.title).toBe("Thousands");
  });
});

// Label 0 has no look of its own and takes FFFFFF from the shared settings. Label 1 has its own
// colour but doesn't say what it shows, so it takes showVal from them.
test("a label of its own shows the text of its cell, or what the others show, and as they do", () => {
  const linked = `<c:dLbl><c:idx val="0"/><c:tx>${texts(["first"])}</c:tx><c:showVal val="1"/></c:dLbl>`;
  const look = (color: string) =>
    `<c:txPr><a:p><a:pPr><a:defRPr><a:solidFill><a:srgbClr val="${color}"/></a:solidFill></a:defRPr></a:pPr></a:p></c:txPr>`;
  const labels = `<c:dLbls>${linked}<c:dLbl><c:idx val="1"/>${look("FF0000")}</c:dLbl>${look("FFFFFF")}<c:showVal val="1"/></c:dLbls>`;
  const [only] = readPlot(bars(series(0, [1, 3], labels))).series;
  expect(only?.dataLabelOverrides).toMatchObject([
    { idx: 0, text: "first", fontColor: "FFFFFF" },
    { idx: 1, showVal: true, fontColor: "FF0000" },
  ]);
});

test("labels show the facts that their fields stand for", () => {
  // The text in brackets is what the file keeps in place of the fact. If it turned up in a label,
  // the field wouldn't have been resolved.
  const field = (type: string) => `<a:fld type="${type}"><a:t>[${type}]</a:t></a:fld>`;
  const cells = `<c:extLst><c:ext><c15:datalabelsRange><c15:dlblRangeCache>
    <c:pt idx="0"><c:v>best</c:v></c:pt><c:pt idx="1"><c:v>worst</c:v></c:pt>
    </c15:dlblRangeCache></c15:datalabelsRange></c:ext></c:extLst>`;
  // Label 0 is built from fields, label 2 is deleted, and label 1 isn't mentioned at all.
  const labels = `<c:dLbls><c:dLbl><c:idx val="0"/><c:tx><c:rich><a:p>${field("CATEGORYNAME")}
      <a:r><a:t>: </a:t></a:r>${field("VALUE")}${field("PERCENTAGE")}</a:p></c:rich></c:tx></c:dLbl>
    <c:dLbl><c:idx val="2"/><c:delete val="1"/></c:dLbl><c:showVal val="1"/><c:separator>; </c:separator>
    <c:extLst><c:ext><c15:showDataLabelsRange val="1"/></c:ext></c:extLst></c:dLbls>`;
  const content = `<c:cat>${texts(["a", "b", "c"])}</c:cat>${labels}${cells}`;
  const [only] = readPlot(bars(series(0, [1, 3, 0], content))).series;
  // The text of label 0 is "a", ": ", "1" and "25%" in a row, since 1 of the sum 4 is a quarter.
  // Label 1 gets an override all the same, as the text from its cell has to be joined with the
  // value 3 by the separator.
  expect(only?.dataLabelOverrides).toMatchObject([
    { idx: 0, text: "a: 125%" },
    { idx: 1, text: "worst; 3" },
    { idx: 2, deleted: true },
  ]);
});

// An alpha of 50000 is one half, which becomes 80 as the last two digits of the fill. The plain
// colour stays without it, and so does the point, whose own fill is opaque.
test("fills and lines keep what shines through and what is hidden", () => {
  const look = (content: string) => `<c:spPr>${content}</c:spPr>`;
  const fill = (rest: string) =>
    `<a:solidFill><a:srgbClr val="112233">${rest}</a:srgbClr></a:solidFill>`;
  const point = `<c:dPt><c:idx val="0"/>${look(fill(""))}</c:dPt>`;
  const chart = readPlot(
    bars(
      series(0, [1], look(fill('<a:alpha val="50000"/>')) + point) +
        series(1, [1], look("<a:noFill/>")),
    ) + lines(series(2, [1], look('<a:ln><a:prstDash val="dash"/></a:ln>'))),
  );
  // The lines give only a dash. Their colour is filled in from the accents and their width is
  // 28575 EMU, or 2.25 points.
  expect(chart.series).toMatchObject([
    {
      color: "112233",
      fill: { fillType: "solid", color: "11223380" },
      dataPointOverrides: [{ idx: 0, color: "112233" }],
    },
    { fill: { fillType: "none" } },
    { lineColor: "A5A5A5", lineWidthEmu: 28_575, chartexStyle: { lineDash: "dash" } },
  ]);
});

// Series of stock charts have neither a line nor markers, so the strokes and bars of the group are
// what is seen.
test("stock charts join their points by strokes and bars in place of lines", () => {
  const fill = '<a:solidFill><a:srgbClr val="00FF00"/></a:solidFill>';
  // Only the up bars have a fill. The down bars are empty and show the default, which is the
  // colour of texts. The name hides the helper bars within this test.
  const bars = `<c:upDownBars><c:upBars><c:spPr>${fill}</c:spPr></c:upBars><c:downBars/></c:upDownBars>`;
  const content = [0, 1, 2].map((index) => series(index, [1])).join("");
  expect(readPlot(`<c:stockChart>${content}<c:hiLowLines/>${bars}</c:stockChart>`)).toMatchObject({
    chartType: "stock",
    series: [{ lineHidden: true, showMarker: false }, {}, {}],
    plotGroups: [
      {
        highLowLines: { color: "000000", widthEmu: 9525 },
        upDownBars: {
          up: { fillPaint: { color: "00FF00" }, borderColor: "000000" },
          down: { fillPaint: { color: "000000" } },
        },
      },
    ],
  });
});

// Two things can move the axis to the right: crossing at the maximum, and categories that run
// backwards. Together they cancel each other out, as the maximum of a reversed axis lies on the
// left.
test("value axes stand where the categories begin, or at their end when told so", () => {
  const chart = (crosses: string, orientation: string) =>
    readPlot(
      bars(series(0, [1]) + axes(1, 2)) +
        axis("catAx", 1, `<c:scaling><c:orientation val="${orientation}"/></c:scaling>`) +
        axis("valAx", 2, `<c:crosses val="${crosses}"/>`),
    ).chartexPrimaryAxisRight ?? false;
  expect([
    chart("autoZero", "minMax"),
    chart("max", "minMax"),
    chart("autoZero", "maxMin"),
    chart("max", "maxMin"),
  ]).toEqual([false, true, true, false]);
});

// Style 18 picks the patterned third fill of the theme. Style 10 gives no fill, and neither does a
// plain colour set by the series, which needs no record beyond that colour.
test.each([
  [
    "areas are filled as the style of the chart says",
    18,
    "",
    { fillType: "pattern", fg: "ABCDEF" },
  ],
  ["plain styles leave them plain", 10, "", undefined],
  [
    "what a series says goes before",
    18,
    "<a:solidFill><a:srgbClr val='112233'/></a:solidFill>",
    undefined,
  ],
])("%s", (_name, style, own, fill) => {
  // phClr is filled in with the colour of the series, here ABCDEF from the first accent of the
  // theme.
  const plain = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
  const strong =
    '<a:pattFill prst="pct50"><a:fgClr><a:schemeClr val="phClr"/></a:fgClr></a:pattFill>';
  const theme = `<a:clrScheme name=""><a:accent1><a:srgbClr val="ABCDEF"/></a:accent1></a:clrScheme>
    <a:fmtScheme><a:fillStyleLst>${plain}${plain}${strong}</a:fillStyleLst></a:fmtScheme>`;
  const plot = bars(series(0, [1], `<c:spPr>${own}</c:spPr>`));
  const chart = readPart(
    element(
      "c:chartSpace",
      `<c:style val="${style}"/><c:chart><c:plotArea>${plot}</c:plotArea></c:chart>`,
    ),
    {
      links: ["t themeOverride theme.xml"],
      parts: { "ppt/charts/theme.xml": element("a:themeOverride", theme) },
    },
  );
  const read = chart?.series[0]?.fill;
  // toMatchObject can't check for a missing fill, so that case has an assertion of its own.
  if (fill) expect(read).toMatchObject(fill);
  else expect(read).toBeUndefined();
});

test("a chart may bring its own theme, and texts and lines that are drawn on it", () => {
  // Anchors are fractions of the chart's width and height, not lengths.
  const place = (name: string, x: number, y: number) =>
    `<cdr:${name}><cdr:x>${x}</cdr:x><cdr:y>${y}</cdr:y></cdr:${name}>`;
  // From 0.25 to 0.75 across and from 0.5 to 1 down, so both width and height are 0.5.
  const box = `<cdr:relSizeAnchor>${place("from", 0.25, 0.5)}${place("to", 0.75, 1)}<cdr:sp><cdr:txBody>
    <a:bodyPr anchor="ctr"/><a:p><a:pPr algn="r"/><a:r><a:t>Note</a:t></a:r></a:p></cdr:txBody></cdr:sp></cdr:relSizeAnchor>`;
  // Both ends lie at the height 0.5, so the box has no height and must still be kept. The 25400
  // EMU of the stroke are 2 points.
  const line = `<cdr:relSizeAnchor>${place("from", 0, 0.5)}${place("to", 1, 0.5)}<cdr:cxnSp><cdr:spPr>
    <a:prstGeom prst="line"/><a:ln w="25400"><a:solidFill><a:schemeClr val="accent1"/></a:solidFill></a:ln></cdr:spPr></cdr:cxnSp></cdr:relSizeAnchor>`;
  const half = `<a:xfrm><a:off x="10" y="0"/><a:ext cx="10" cy="20"/></a:xfrm>`;
  // The group is 20 units wide and covers the full width and upper half of the chart. Its shape
  // begins at 10 and is 10 wide, so it lands at x 0.5 with a width of 0.5, and keeps the height of
  // the group.
  const group = `<cdr:relSizeAnchor>${place("from", 0, 0)}${place("to", 1, 0.5)}<cdr:grpSp><cdr:grpSpPr><a:xfrm><a:off x="0" y="0"/>
    <a:ext cx="20" cy="20"/></a:xfrm></cdr:grpSpPr><cdr:sp><cdr:spPr>${half}<a:solidFill><a:schemeClr val="accent1"/></a:solidFill></cdr:spPr></cdr:sp></cdr:grpSp></cdr:relSizeAnchor>`;
  const scheme = `<a:clrScheme name=""><a:accent1><a:srgbClr val="ABCDEF"/></a:accent1></a:clrScheme>`;
  // The id "d" ties c:userShapes to its drawing. The theme is found by the type of its link, as
  // nothing in the markup names it.
  const chart = readPart(
    element(
      "c:chartSpace",
      `<c:chart><c:plotArea>${bars(series(0, [1]))}</c:plotArea></c:chart><c:userShapes r:id="d"/>`,
    ),
    {
      links: ["t themeOverride theme.xml", "d chartUserShapes drawing.xml"],
      parts: {
        "ppt/charts/theme.xml": element("a:themeOverride", scheme),
        "ppt/charts/drawing.xml": element("c:userShapes", box + line + group),
      },
    },
  );
  expect(chart).toMatchObject({
    series: [{ color: "ABCDEF" }],
    chartTextBoxes: [
      {
        x: 0.25,
        y: 0.5,
        w: 0.5,
        h: 0.5,
        verticalAnchor: "ctr",
        paragraphs: [{ align: "r", runs: [{ text: "Note", fontFace: "Body" }] }],
      },
      { w: 1, h: 0, shape: { geometry: { name: "line" }, stroke: { width: 2, color: "ABCDEF" } } },
      { x: 0.5, y: 0, w: 0.5, h: 0.5, shape: { fill: { color: "ABCDEF" } } },
    ],
  });
});

// The folder of the part tells the two apart, for the markup is the same in both readings.
test("charts of worksheets stand on white, others on whatever lies below", () => {
  const chart = bars(series(0, [1]));
  expect(readPlot(chart).chartFill).toBeUndefined();
  expect(readPlot(chart, "", { folder: "xl/charts" }).chartFill).toMatchObject({ color: "FFFFFF" });
});

// The part is well formed but has another root element. That must give undefined, not an error.
test("parts that hold no chart give none", () => {
  expect(readPart(element("a:theme", ""))).toBeUndefined();
});

// The shape of the chart is written behind the series, so it can't be settled while going through
// them in order without looking ahead.
test("bars have the shape of their chart unless they name one", () => {
  const cone = series(1, [2], '<c:shape val="cone"/>');
  const chart = readPlot(
    `<c:bar3DChart>${series(0, [1])}${cone}<c:shape val="cylinder"/></c:bar3DChart>`,
  );
  expect(chart.series.map(({ barShape }) => barShape)).toEqual(["cylinder", "cone"]);
});

// On a flat line the stroke is the line itself. Here the fill gives the colour of the series and
// a:ln only that of its border.
test("lines with a depth are filled, and have a border", () => {
  const paint = (color: string) => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`;
  const look = `<c:spPr>${paint("00FF00")}<a:ln>${paint("0000FF")}</a:ln></c:spPr>`;
  const chart = readPlot(`<c:line3DChart>${series(0, [1], look)}</c:line3DChart>`);
  expect(chart.series[0]).toMatchObject({ color: "00FF00", lineColor: "0000FF" });
});

// The dots are a default for a trendline without a look. As soon as there is an a:ln, a missing
// dash means an unbroken line.
test.each([
  ["dotted by itself", "", "sysDot"],
  ["a line without gaps where its author drew one", '<c:spPr><a:ln w="9525"/></c:spPr>', undefined],
])("a trendline is %s", (_name, look, dash) => {
  const chart = readPlot(bars(series(0, [1, 2], `<c:trendline>${look}</c:trendline>`)));
  expect(chart.series[0]?.trendLines?.[0]?.line?.dash).toBe(dash);
});
