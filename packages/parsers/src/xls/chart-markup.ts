// A chart, told in the markup of newer charts, whose readers then show it. Series are
// listed by themselves here, and name the group that draws them.

import { element, valueElement } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type AxisPair, axesMarkup, axisIds } from "./chart-axes.ts";
import {
  type ChartSurroundings,
  chartLookMarkup,
  paragraphsMarkup,
  storedText,
  textLookMarkup,
  turnedBody,
} from "./chart-looks.ts";
import { readStoredPoints } from "./chart-points.ts";
import {
  type ChartNode,
  chartType,
  nodeOf,
  nodesOf,
  numberAt,
  UNITS_OF_CHART,
} from "./chart-records.ts";
import { seriesMarkup } from "./chart-series.ts";
import type { ListedSeries, SeriesSurroundings } from "./chart-sources.ts";

/** No program writes more axis pairs, groups and series than these. */
const MOST_PAIRS = 2;
/**
 * This holds for one axis pair, so a chart with two pairs can have 20 groups at most.
 */
const MOST_GROUPS = 10;
/**
 * The cut comes before trend lines and error bars are told apart, so they count towards the 255 as
 * well.
 */
const MOST_SERIES = 255;
/** Names the drawing that lies over the chart, if there is one. */
export const drawingLink = "drawing";
/** What titles are linked to, beside the axes. */
const WHOLE_CHART = 1;

/**
 * The chart's record leads to axis pairs, and these to groups, each of which picks its own series
 * by number from one list for the whole chart. Records that are missing or too short read as
 * undefined or 0, so a part may fall away or take the choice that 0 stands for. Without a chart
 * record there is no markup at all.
 */
export function chartMarkup(
  nodes: readonly ChartNode[],
  surroundings: ChartSurroundings,
): XmlElement | undefined {
  const chart = nodes.find(({ record }) => record.type === chartType.chart);
  if (!chart) return undefined;
  const pairs = nodesOf(chart, chartType.axisGroup)
    .slice(0, MOST_PAIRS)
    .map((node): AxisPair => {
      // The first group alone is asked whether bars lie down or points are scattered. The pair's
      // axes are shared, so its further groups have no say in this.
      const group = nodeOf(node, chartType.group);
      return {
        node,
        isSecondary: numberAt(node, 0) === 1,
        isHorizontal: (numberAt(nodeOf(group, chartType.bars), 4) & 0x1) !== 0,
        isScatter: nodeOf(group, chartType.scatter) !== undefined,
      };
    });
  // The box is sought in `parent`, but the usual font in the chart itself. The axes get this
  // function, too, and ask for their titles by link.
  const titleOf = (parent: ChartNode, link: number) =>
    titleMarkup(inUsualFont(textBoxOf(parent, link), chart), surroundings);
  // The index is given before any series is sorted out. Stored points are looked up by it, so
  // numbering after a filter would give a series the points of another.
  const all = nodesOf(chart, chartType.series)
    .slice(0, MOST_SERIES)
    .map((node, index) => ({ node, index }));
  // Stored points stand beside the chart's record and not below it, so they are read from `nodes`.
  const withPoints = {
    ...surroundings,
    points: readStoredPoints(nodes, surroundings.edition),
    textBoxes: nodesOf(chart, chartType.textBox),
  };
  const settings = nodeOf(chart, chartType.sheetSettings);
  const groups = pairs.flatMap(groupsOf);
  const legend = groups.map((group) => nodeOf(group, chartType.legend)).find(Boolean);
  // A title with a text of its own goes first, and the name of a single series is tried only
  // without one. If both are missing, `c:autoTitleDeleted` becomes true, which keeps readers from
  // adding a title themselves.
  const title = titleOf(chart, WHOLE_CHART) ?? automaticTitle(chart, surroundings);
  const plot = pairs.map(({ node }) => plotGround(node)).find(Boolean);
  const depth = groups.map((group) => nodeOf(group, chartType.depth)).find(Boolean);
  // The schema of chart markup fixes the order of these elements, so a new part has to go in its
  // proper place and not simply at the end.
  return element("c:chartSpace", {}, [
    valueElement("c:date1904", surroundings.date1904),
    valueElement("c:roundedCorners", false),
    element("c:chart", {}, [
      title,
      valueElement("c:autoTitleDeleted", title === undefined),
      depth && viewMarkup(depth),
      element("c:plotArea", {}, [
        plotPlace(settings, pairs),
        ...pairs.flatMap((pair) =>
          groupsOf(pair).map((group) => groupMarkup(group, pair, all, withPoints)),
        ),
        ...pairs.flatMap((pair) => axesMarkup(pair, titleOf, surroundings)),
        tableMarkup(nodeOf(chart, chartType.dataTable), surroundings),
        chartLookMarkup(plot, surroundings),
      ]),
      legend && legendMarkup(legend, surroundings),
      valueElement("c:plotVisOnly", (numberAt(settings, 0) & 0x2) !== 0),
      valueElement("c:dispBlanksAs", ["gap", "zero", "span"][numberAt(settings, 2) & 0xff]),
    ]),
    chartLookMarkup(nodeOf(chart, chartType.frame), surroundings),
    element("c:userShapes", { "r:id": drawingLink }),
  ]);
}

function groupsOf({ node }: AxisPair): readonly ChartNode[] {
  return nodesOf(node, chartType.group).slice(0, MOST_GROUPS);
}

/** The frame behind the record that marks the plot. */
function plotGround(pair: ChartNode): ChartNode | undefined {
  // The mark and its frame are siblings, and a frame counts only directly behind the mark. Without
  // the check for -1, a pair that has no mark would have its first child looked at.
  const at = pair.children.findIndex(({ record }) => record.type === chartType.plotArea);
  const frame = at < 0 ? undefined : pair.children[at + 1];
  return frame?.record.type === chartType.frame ? frame : undefined;
}

function textBoxOf(parent: ChartNode, link: number): ChartNode | undefined {
  // A box without a linked object reads as 0 here, so it isn't taken for the chart's title, whose
  // link is 1.
  return nodesOf(parent, chartType.textBox).find(
    (box) => numberAt(nodeOf(box, chartType.linkedObject), 0) === link,
  );
}

/** Texts without a font have that of the one text that belongs to nothing. */
function inUsualFont(box: ChartNode | undefined, chart: ChartNode): ChartNode | undefined {
  if (!box || nodeOf(box, chartType.font)) return box;
  const usual = nodesOf(chart, chartType.textBox).find(
    (one) => !nodeOf(one, chartType.linkedObject),
  );
  const font = nodeOf(usual, chartType.font);
  // The font goes into a copy of the box, so the tree that other lookups read stays as it was.
  return font ? { ...box, children: [...box.children, font] } : box;
}

function titleMarkup(
  box: ChartNode | undefined,
  surroundings: ChartSurroundings,
): XmlElement | undefined {
  // An empty text counts as none. For the whole chart, `chartMarkup` then goes on to
  // `automaticTitle`.
  const text = box && storedText(box, surroundings);
  if (!box || !text) return undefined;
  return element("c:title", {}, [
    element("c:tx", {}, [
      element("c:rich", {}, [
        turnedBody(numberAt(box, 30)),
        ...paragraphsMarkup(text, box, surroundings),
      ]),
    ]),
    movedMarkup(box),
    valueElement("c:overlay", false),
    chartLookMarkup(nodeOf(box, chartType.frame), surroundings),
  ]);
}

/** Counted from where the text would stand by itself. */
const FROM_USUAL_PLACE = 2;

function movedMarkup(box: ChartNode): XmlElement | undefined {
  const place = nodeOf(box, chartType.position);
  // Shifts may be negative, but `numberAt` reads without a sign, which the two bit shifts bring
  // back. For example, 0xff38 is read as 65336, becomes -200 and, divided by 4000, gives -0.05: a
  // twentieth of the chart to the left or upwards.
  const [x = 0, y = 0] = [4, 8].map((at) => ((numberAt(place, at) << 16) >> 16) / UNITS_OF_CHART);
  if (numberAt(place, 0) !== FROM_USUAL_PLACE || (x === 0 && y === 0)) return undefined;
  if (numberAt(nodeOf(box, chartType.linkedObject), 0) !== WHOLE_CHART) {
    // These count along their axis. The text's own box is where that has led.
    const sides = [8, 12, 16, 20].map((at) => (numberAt(box, at) << 16) >> 16);
    // A box that begins beyond the left or top edge is put at that edge. A negative width or
    // height becomes 0, for which `placeMarkup` gives no layout.
    return placeMarkup(sides.map((side) => Math.max(0, side)));
  }
  // Without `c:xMode` and `c:yMode` the standard's "factor" mode holds, which counts from the
  // usual place, as these shifts do. `placeMarkup` has to write "edge", because its numbers count
  // from the corner of the chart.
  const moved = element("c:manualLayout", {}, [valueElement("c:x", x), valueElement("c:y", y)]);
  return element("c:layout", {}, [moved]);
}

/** This is one of the text box's flags. */
const IS_DELETED = 0x40;

/** A single series lends the chart its name, which is not stored again as a title. */
function automaticTitle(chart: ChartNode, surroundings: ChartSurroundings): XmlElement | undefined {
  // The box is needed even without a text: it has the flag for deleted titles, the frame and the
  // font.
  const box = inUsualFont(textBoxOf(chart, WHOLE_CHART), chart);
  // Trend lines and error bars have a parent series and are left out, so a series with a trend
  // line still counts as single.
  const [only, ...others] = nodesOf(chart, chartType.series).filter(
    (series) => !nodeOf(series, chartType.seriesParent),
  );
  const isShown = box && (numberAt(box, 24) & IS_DELETED) === 0;
  if (!isShown || !only || others.length > 0 || !storedText(only, surroundings)) return undefined;
  // There is no `c:tx` in this title, which leaves it to the reader to fill in the name of the
  // series.
  return element("c:title", {}, [
    valueElement("c:overlay", false),
    chartLookMarkup(nodeOf(box, chartType.frame), surroundings),
    textLookMarkup(box, surroundings),
  ]);
}

/**
 * The place in this list is the stored number, so 3 means "r". A number beyond the list, such as
 * 7, finds nothing, and `legendMarkup` takes "r" for it.
 */
const legendSides = ["b", "tr", "t", "r", "l"];

/**
 * These are handed on only for a legend that has no frame record.
 */
const usualLegend = { fill: "FFFFFF", line: "000000" };

function legendMarkup(legend: ChartNode, colors: ChartSurroundings): XmlElement {
  const frame = nodeOf(legend, chartType.frame);
  return element("c:legend", {}, [
    valueElement("c:legendPos", legendSides[numberAt(legend, 16) & 0xff] ?? "r"),
    legendPlace(legend),
    valueElement("c:overlay", false),
    chartLookMarkup(frame, colors, frame ? undefined : usualLegend),
    textLookMarkup(nodeOf(legend, chartType.textBox), colors),
  ]);
}

const STANDS_BY_ITSELF = 0x1;

/** Where the author put the legend, if it doesn't stand by itself. */
function legendPlace(legend: ChartNode): XmlElement | undefined {
  // The stored numbers don't count then, and `c:legendPos` alone says where the legend goes.
  if (numberAt(legend, 18) & STANDS_BY_ITSELF) return undefined;
  return placeMarkup([0, 4, 8, 12].map((at) => numberAt(legend, at)));
}

const HAS_OWN_PLACE = 0x10;

/** The plot's place holds its axes, too, but not the labels of a pie. */
function plotPlace(
  settings: ChartNode | undefined,
  pairs: readonly AxisPair[],
): XmlElement | undefined {
  const [first] = pairs;
  const place = nodeOf(first?.node, chartType.position);
  if (!first || !place || (numberAt(settings, 0) & HAS_OWN_PLACE) === 0) return undefined;
  const isPie = groupsOf(first).some((group) => nodeOf(group, chartType.pie));
  const sides = [4, 8, 12, 16].map((at) => numberAt(place, at));
  return placeMarkup(sides, valueElement("c:layoutTarget", isPie ? "inner" : "outer"));
}

/** Left, top, width and height. Some programs store more than the chart has room for. */
function placeMarkup(sides: readonly number[], target?: XmlElement): XmlElement | undefined {
  // Each side becomes a share of the chart, 1 at most. A left of 1000 gives 0.25 and a width of
  // 3500 gives 0.875, which is cut to 0.75 below so that the right edge stays within the chart.
  const [x = 0, y = 0, w = 0, h = 0] = sides.map((side) => Math.min(1, side / UNITS_OF_CHART));
  // Missing numbers read as 0, too, so a place without a size is left to the reader.
  if (w === 0 || h === 0) return undefined;
  return element("c:layout", {}, [
    element("c:manualLayout", {}, [
      target,
      valueElement("c:xMode", "edge"),
      valueElement("c:yMode", "edge"),
      valueElement("c:x", x),
      valueElement("c:y", y),
      valueElement("c:w", Math.min(w, 1 - x)),
      valueElement("c:h", Math.min(h, 1 - y)),
    ]),
  ]);
}

/**
 * The place in this list is the number of the flag's bit. Flags of 9 have bits 0 and 3, which show
 * horizontal borders and keys.
 */
const partsOfTable = ["c:showHorzBorder", "c:showVertBorder", "c:showOutline", "c:showKeys"];

/** The table of the chart's numbers is stored with a legend, which has its font. */
function tableMarkup(
  table: ChartNode | undefined,
  surroundings: ChartSurroundings,
): XmlElement | undefined {
  if (!table) return undefined;
  const names = nodeOf(table, chartType.legend);
  return element("c:dTable", {}, [
    ...partsOfTable.map((part, bit) => valueElement(part, (numberAt(table, 0) & (1 << bit)) !== 0)),
    textLookMarkup(nodeOf(names, chartType.textBox), surroundings),
  ]);
}

function viewMarkup(depth: ChartNode): XmlElement {
  // The turn is stored before the height, while the markup has `c:rotX`, the height, first. Both
  // can be negative: 0xfff1 becomes -15, a view from below.
  const [turn, height, distance] = [0, 2, 4].map((at) => (numberAt(depth, at) << 16) >> 16);
  return element("c:view3D", {}, [
    valueElement("c:rotX", height),
    valueElement("c:rotY", turn),
    valueElement("c:rAngAx", (numberAt(depth, 12) & 0x1) === 0),
    valueElement("c:perspective", distance),
  ]);
}

interface GroupKind {
  readonly name: string;
  readonly settings: readonly (XmlElement | undefined)[];
}

/**
 * The bit for shares is the next one above `stacked`: for bars 0x4 above 0x2. Flags of 0x6 have
 * both, so shares must be asked for first, or such a chart would come out as plainly stacked.
 */
function stacking(flags: number, stacked: number, usual: string): XmlElement {
  const isShare = (flags & (stacked << 1)) !== 0;
  const isStacked = (flags & stacked) !== 0;
  return valueElement("c:grouping", isShare ? "percentStacked" : isStacked ? "stacked" : usual);
}

/**
 * The first child that names a kind decides, and other children match no case. `seriesMarkup`
 * tests the returned name with patterns to tell lines, pies and scattered points apart, so a new
 * name has to be checked against those.
 */
function kindOf(group: ChartNode): GroupKind {
  const isDeep = nodeOf(group, chartType.depth) !== undefined;
  const depth = isDeep ? "3D" : "";
  for (const node of group.children) {
    const first = numberAt(node, 0);
    switch (node.record.type) {
      case chartType.bars: {
        const flags = numberAt(node, 4);
        return {
          name: `c:bar${depth}Chart`,
          settings: [
            valueElement("c:barDir", flags & 0x1 ? "bar" : "col"),
            stacking(flags, 0x2, "clustered"),
            valueElement("c:gapWidth", numberAt(node, 2)),
            // Stored as a gap within the group.
            valueElement("c:overlap", -((first << 16) >> 16)),
          ],
        };
      }
      case chartType.lines:
        return {
          name: `c:line${depth}Chart`,
          settings: [stacking(first, 0x1, "standard"), valueElement("c:marker", true)],
        };
      case chartType.areas:
        return { name: `c:area${depth}Chart`, settings: [stacking(first, 0x1, "standard")] };
      case chartType.pie: {
        // A ring is stored as a pie with a hole: 50 gives a doughnut with that `c:holeSize`, and 0
        // a usual pie. Rings have no 3D element, so `depth` is left out of their name.
        const hole = numberAt(node, 2);
        return {
          name: hole > 0 ? "c:doughnutChart" : `c:pie${depth}Chart`,
          settings: [
            valueElement("c:firstSliceAng", first),
            hole > 0 ? valueElement("c:holeSize", hole) : undefined,
          ],
        };
      }
      case chartType.secondPie:
        return {
          name: "c:ofPieChart",
          settings: [valueElement("c:ofPieType", (first & 0xff) === 2 ? "bar" : "pie")],
        };
      case chartType.scatter: {
        const isBubble = (numberAt(node, 4) & 0x1) !== 0;
        return isBubble
          ? { name: "c:bubbleChart", settings: [valueElement("c:bubbleScale", first)] }
          : { name: "c:scatterChart", settings: [valueElement("c:scatterStyle", "lineMarker")] };
      }
      case chartType.radar:
        return { name: "c:radarChart", settings: [valueElement("c:radarStyle", "marker")] };
      case chartType.filledRadar:
        return { name: "c:radarChart", settings: [valueElement("c:radarStyle", "filled")] };
      case chartType.surface:
        return { name: `c:surface${depth}Chart`, settings: [] };
    }
  }
  // A group of no known kind still has series to show, so it becomes a bar chart.
  return { name: "c:barChart", settings: [] };
}

/** Lines that join the points of several series. */
const joiningLines = ["c:dropLines", "c:hiLowLines", "c:serLines"];

function groupMarkup(
  group: ChartNode,
  pair: AxisPair,
  all: readonly ListedSeries[],
  surroundings: SeriesSurroundings,
): XmlElement {
  const { name, settings } = kindOf(group);
  // Series name their group by this number, not by its position. A series that names none reads as
  // 0 and goes to the group with the number 0.
  const place = numberAt(group, 18);
  const series = all.filter(
    ({ node }) =>
      numberAt(nodeOf(node, chartType.seriesGroup), 0) === place &&
      // Trend lines and error bars are series of their own.
      !nodeOf(node, chartType.seriesParent),
  );
  // The look of such a line is in the record behind it, a sibling, so a node is built here that
  // has it as a child. Kinds beyond the list, such as 3, are dropped.
  const lines = group.children.flatMap((child, index) => {
    const line = group.children[index + 1];
    const kind = joiningLines[numberAt(child, 0)];
    if (child.record.type !== chartType.groupLine || !kind) return [];
    const children = line?.record.type === chartType.line ? [line] : [];
    return [element(kind, {}, [chartLookMarkup({ ...child, children }, surroundings)])];
  });
  return element(name, {}, [
    ...settings,
    valueElement("c:varyColors", (numberAt(group, 16) & 0x1) !== 0),
    ...series.map((listed) => seriesMarkup(listed, { name, group, all }, surroundings)),
    ...lines,
    upDownBars(group, surroundings),
    ...axisIds(pair).map((id) => valueElement("c:axId", id)),
  ]);
}

/** The bars reach from the first series to the last. Those that go up come first. */
function upDownBars(group: ChartNode, surroundings: ChartSurroundings): XmlElement | undefined {
  // Only their order tells the two apart, so one alone is of no use. The gap is taken from the
  // first.
  const [up, down] = nodesOf(group, chartType.upDownBar);
  if (!up || !down) return undefined;
  return element("c:upDownBars", {}, [
    valueElement("c:gapWidth", numberAt(up, 0)),
    element("c:upBars", {}, [chartLookMarkup(up, surroundings)]),
    element("c:downBars", {}, [chartLookMarkup(down, surroundings)]),
  ]);
}
