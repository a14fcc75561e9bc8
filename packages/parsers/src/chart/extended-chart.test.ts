/*
 * Checks what the reader makes of the newer charts, from markup written in place to the finished
 * chart record. Two helpers build that markup: one writes a level of points, the other wraps
 * levels, amounts and settings into a chart with one data block and sends it through `readPart`.
 * Tests that need other axes, legends, titles or a style part write their own `cx:chartSpace`.
 * Most expectations use `toMatchObject`, so members that they do not name may have whatever value
 * they like.
 */
import { expect, test } from "vitest";
import { element, readPart } from "./chart.fixture.ts";

/**
 * An empty string writes no point but still counts and keeps its place: "leaf", "", "other" give a
 * `ptCount` of 3 with points at 0 and 2. The hierarchy tests depend on such gaps.
 */
const level = (values: readonly (string | number)[], format = "") =>
  `<cx:lvl ptCount="${values.length}" formatCode="${format}">${values
    .map((value, idx) => (value === "" ? "" : `<cx:pt idx="${idx}">${value}</cx:pt>`))
    .join("")}</cx:lvl>`;

/**
 * Levels are given innermost first, as in the markup, and without them the list of names is left
 * out altogether. `settings` lands inside the series' `cx:layoutPr`, `rest` after that series. The
 * amounts have the format "$0" and the axis ends at 9, which some expectations below rely on.
 */
function readExtended(
  layout: string,
  levels: readonly (readonly string[])[],
  values: readonly (number | "")[],
  settings = "",
  rest = "",
) {
  const names =
    levels.length > 0
      ? `<cx:strDim type="cat">${levels.map((names) => level(names)).join("")}</cx:strDim>`
      : "";
  return readPart(
    element(
      "cx:chartSpace",
      `<cx:chartData><cx:data id="7">${names}<cx:numDim type="val">${level(values, "$0")}</cx:numDim></cx:data></cx:chartData>
       <cx:chart><cx:plotArea><cx:plotAreaRegion><cx:series layoutId="${layout}"><cx:dataId val="7"/>
         <cx:layoutPr>${settings}</cx:layoutPr></cx:series>${rest}</cx:plotAreaRegion>
         <cx:axis id="0"><cx:valScaling min="auto" max="9"/></cx:axis></cx:plotArea></cx:chart>`,
    ),
  );
}

test("the texts of newer charts run from top to bottom, too", () => {
  // The same text properties go into the title, the axis and the data labels, so that one chart
  // covers all three places where a rotation is read.
  const look = `<cx:txPr><a:bodyPr vert="wordArtVert"/></cx:txPr>`;
  const series = `<cx:series layoutId="waterfall"><cx:dataId val="0"/><cx:dataLabels>${look}</cx:dataLabels></cx:series>`;
  const chart = readPart(
    element(
      "cx:chartSpace",
      `<cx:chartData><cx:data id="0"><cx:numDim type="val">${level([1])}</cx:numDim></cx:data></cx:chartData>
       <cx:chart><cx:title>${look}</cx:title><cx:plotArea><cx:plotAreaRegion>${series}</cx:plotAreaRegion>
         <cx:axis id="0"><cx:valScaling/>${look}</cx:axis></cx:plotArea></cx:chart>`,
    ),
  );
  expect(chart).toMatchObject({
    titleRotation: "wordArtVert",
    valAxis: { labelRotation: "wordArtVert" },
    series: [{ seriesDataLabels: { rotation: "wordArtVert" } }],
  });
});

// The names that some languages give to "General" must count as that format. The axis then says
// "General", while the series drops the code and leaves `valFormatCode` undefined.
test.each(["Standard", "Основной", "G/標準"])("%s is the usual format in a newer chart", (code) => {
  const chart = readPart(
    element(
      "cx:chartSpace",
      `<cx:chartData><cx:data id="0"><cx:numDim type="val">${level([100], code)}</cx:numDim></cx:data></cx:chartData>
       <cx:chart><cx:plotArea><cx:plotAreaRegion><cx:series layoutId="waterfall"><cx:dataId val="0"/></cx:series></cx:plotAreaRegion>
         <cx:axis id="1"><cx:valScaling/><cx:numFmt formatCode="${code}"/></cx:axis></cx:plotArea></cx:chart>`,
    ),
  );
  expect(chart).toMatchObject({ valAxis: { formatCode: "General" } });
  expect(chart?.series[0]?.valFormatCode).toBeUndefined();
});

// The charts are read while this table is built, so an error thrown there stops the whole file and
// not just one case. In the pareto case, "a" has 1 and 4 and becomes 5, and a category without a
// value stays as null. In the treemap, the third row names only "other" and takes "y" from the row
// above. In the sunburst, "y" starts a new group, so its unnamed middle level stays empty and does
// not become "branch".
test.each([
  [
    "histograms have the bins that their author chose",
    readExtended(
      "clusteredColumn",
      [],
      [1, 2],
      '<cx:binning intervalClosed="r" underflow="auto" overflow="8"><cx:binSize val="2"/></cx:binning>',
    ),
    {
      chartType: "histogram",
      series: [{ values: [1, 2] }],
      chartexHistogramBinning: { binSize: 2, overflow: 8, intervalClosed: "r" },
      valAxis: { max: 9, tickLabelPos: "none" },
    },
  ],
  [
    "pareto charts add up the rows of each category",
    readExtended(
      "clusteredColumn",
      [["a", "b", "a", "without a value"]],
      [1, 2, 4, ""],
      "<cx:aggregation/>",
      '<cx:series layoutId="paretoLine" ownerIdx="0"/>',
    ),
    {
      chartType: "pareto",
      categories: ["a", "b", "without a value"],
      series: [{ values: [5, 2, null] }, { seriesType: "line", useSecondaryAxis: true }],
      plotGroups: [{ seriesCount: 1 }, { seriesStart: 1, seriesCount: 1 }],
    },
  ],
  [
    "treemaps name a group at its first row only",
    readExtended(
      "treemap",
      [
        ["leaf", "", "other"],
        ["x", "y", ""],
      ],
      [1, 2, 3],
    ),
    {
      chartexTreemap: {
        rows: [
          { path: ["x", "leaf"], value: 1 },
          { path: ["y"], value: 2 },
          { path: ["y", "other"], value: 3 },
        ],
        branchColors: ["4F81BD", "ED7D31"],
      },
    },
  ],
  [
    "a new group has no branch of the one before it",
    readExtended(
      "sunburst",
      [
        ["leaf", "other"],
        ["branch", ""],
        ["x", "y"],
      ],
      [1, 2],
    ),
    {
      chartexSunburst: { rows: [{ path: ["x", "branch", "leaf"] }, { path: ["y", "", "other"] }] },
    },
  ],
  [
    "steps without names are numbered",
    readExtended("waterfall", [], [5, 6]),
    { categories: ["1", "2"] },
  ],
  [
    "boxes gather the values of each category",
    readExtended("boxWhisker", [["a", "b", "a"]], [1, 2, 3]),
    { chartexBox: { categories: ["a", "b"], series: [{ valuesByCategory: [[1, 3], [2]] }] } },
  ],
  [
    "waterfalls know their totals",
    readExtended(
      "waterfall",
      [["a", "b"]],
      [1, 2],
      '<cx:subtotals><cx:idx val="1"/></cx:subtotals>',
    ),
    {
      chartType: "waterfall",
      subtotalIndices: [1],
      categories: ["a", "b"],
    },
  ],
])("%s", (_name, chart, expected) => {
  expect(chart).toMatchObject(expected);
});

test("the axes of newer charts have gridlines, names below the plot, and units that they name", () => {
  // Each axis has one kind of gridline only, which shows that major and minor ones are not mixed
  // up between axes. The empty `cx:unitsLabel` is enough for the title "Thousands".
  const axes = `<cx:axis id="0"><cx:catScaling/><cx:majorGridlines/><cx:tickLabels/></cx:axis>
    <cx:axis id="1"><cx:valScaling/><cx:units unit="thousands"><cx:unitsLabel/></cx:units><cx:minorGridlines/></cx:axis>`;
  const chart = element("cx:chartSpace", `<cx:chart><cx:plotArea>${axes}</cx:plotArea></cx:chart>`);
  expect(readPart(chart)).toMatchObject({
    catAxis: { majorGridlines: true, tickLabelPos: "low" },
    valAxis: {
      majorGridlines: false,
      minorGridlines: true,
      displayUnits: 1000,
      title: "Thousands",
    },
  });
});

test.each([
  ["amounts are written as such beside their steps", "waterfall", "", "$0"],
  ["a histogram counts its amounts", "clusteredColumn", "<cx:binning/>", undefined],
])("%s", (_name, layout, settings, format) => {
  // "$0" comes from the amounts that `readExtended` writes. The axis of a histogram shows counts,
  // so the format of the amounts must not reach it.
  expect(readExtended(layout, [], [1, 2], settings)?.valAxis?.formatCode).toBe(format);
});

// Only the right side with `align="min"` becomes a corner; the same alignment at the top changes
// nothing.
test.each([
  ['pos="r" align="min"', "tr"],
  ['pos="r" align="ctr"', "r"],
  ['pos="t" align="min"', "t"],
])("a legend with %s stands at %s", (place, legendPos) => {
  const legend = `<cx:chart><cx:plotArea/><cx:legend ${place}/></cx:chart>`;
  expect(readPart(element("cx:chartSpace", legend))).toMatchObject({ legendPos });
});

test("what says nothing about its look has that of the chart's style", () => {
  // The colour `phClr` stands for that of the series, whereas `accent1` is a colour of the theme.
  // One style part with both shows how each is kept.
  const line = (color: string, width: number) =>
    `<cs:spPr><a:ln w="${width}" cap="rnd"><a:solidFill><a:schemeClr val="${color}"/></a:solidFill></a:ln>
     <a:effectLst><a:glow rad="9"><a:srgbClr val="FF0000"/></a:glow></a:effectLst></cs:spPr>`;
  const style = element(
    "cs:chartStyle",
    `<cs:dataPoint>${line("accent1", 7)}</cs:dataPoint><cs:dataPointLine>${line("phClr", 8)}</cs:dataPointLine>`,
  );
  // The style is found through the chart's relationships, so the test needs both the link and the
  // part.
  const chart = readPart(
    element(
      "cx:chartSpace",
      '<cx:chart><cx:plotArea><cx:plotAreaRegion><cx:series layoutId="paretoLine"/></cx:plotAreaRegion></cx:plotArea></cx:chart>',
    ),
    { links: ["s chartStyle style1.xml"], parts: { "ppt/charts/style1.xml": style } },
  );
  expect(chart).toMatchObject({
    chartStyleRoles: { dataPointLine: { effects: { glow: { color: "FF0000" } } } },
    chartexDataPointStyle: { lineWidthEmu: 7, lineCap: "rnd", lineColors: ["4F81BD"] },
    chartexDataPointLineStyle: { lineWidthEmu: 8, lineCap: "rnd" },
  });
  // A line in the colour of its series must not name one, or all series would be painted alike.
  // The series has no width either, which leaves the style's to the painter.
  expect(chart?.chartexDataPointLineStyle?.lineColors).toBeUndefined();
  expect(chart?.series[0]).not.toHaveProperty("lineWidthEmu");
});
