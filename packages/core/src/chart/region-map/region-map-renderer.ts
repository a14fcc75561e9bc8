// Maps whose regions are coloured by their values. The renderer comes with the shapes of the
// regions, and is fetched with the first map.

import { type GeoPath, geoEqualEarth, geoIdentity, geoPath } from "d3-geo";
import { clipToRect } from "../../canvas/context-2d.ts";
import { colorToCss, parseColor } from "../../drawingml/colours.ts";
import type { Rect } from "../../drawingml/drawing-records.ts";
import type { ChartModel } from "../chart-model.ts";
import { formatAxisValue } from "../classic/axes/value-axis.ts";
import { statedFont } from "../classic/chart-fonts.ts";
import type { ChartPainting } from "../classic/chart-painting.ts";
import { fontSizeToUnits } from "../classic/chart-units.ts";
import { measureLabel, paintLabel } from "../classic/labels/label-block.ts";
import { resolvePointLabel } from "../classic/labels/point-label.ts";
import { paintRadialChart } from "../classic/radial/radial-chart.ts";
import type { CustomChartRenderer } from "../classic/render-chart.ts";
import { paletteColor } from "../classic/styles/series-colors.ts";
import { atlasFor, mainlandOf, type RegionShape, regionKey } from "./region-shapes.ts";

/**
 * A row of the chart whose region has a shape in the atlas. The whole `shape` is what gets
 * coloured, while `mainland` decides how the map is fitted and where the label goes.
 */
interface ShownRegion {
  readonly shape: RegionShape;
  readonly mainland: RegionShape;
  /** The place of the region's row in the chart. */
  readonly index: number;
  readonly region: string;
  /**
   * Null is a row without a value: the region stays in ground colour but still counts when the map
   * is fitted.
   */
  readonly value: number | null;
}

/**
 * `low` and `high` span the values of the shown rows. Without any value they are Infinity and
 * -Infinity, which `paintColorScale` checks for.
 */
interface ValueColors {
  readonly low: number;
  readonly high: number;
  readonly colorOf: (value: number | null) => string;
}

/**
 * For regions that no row names as well as for rows without a value.
 */
const groundColor = "#E7E6E6";
/** The lowest value has this share of the full colour. */
const LIGHTEST = 0.25;

/**
 * Returns false before anything is painted when no region is known, so that another renderer can
 * take the chart.
 */
export const regionMapRenderer: CustomChartRenderer = {
  render(context, chart, rect, scale, rotation) {
    const rows = chart.chartexRegionMap?.rows ?? [];
    const atlas = atlasFor(rows.map(({ region }) => region));
    if (!atlas) return false;
    // Rows without a shape drop out here, but `index` still counts them: if the second of three
    // rows is unknown, the others keep 0 and 2, by which their labels are looked up.
    const shown = rows.flatMap(({ region, value }, index): ShownRegion[] => {
      const place = atlas.placeOf.get(regionKey(region));
      const shape = place === undefined ? undefined : atlas.shapes[place];
      return shape ? [{ shape, mainland: mainlandOf(shape), index, region, value }] : [];
    });
    const colors = valueColors(chart, shown);
    const painting = { context, chart, rect, scale, rotation };
    // The colour scale takes the legend's place, so the chart handed on has none. `painting` keeps
    // the chart as it was.
    const withoutLegend = { ...chart, showLegend: false };
    paintRadialChart({ ...painting, chart: withoutLegend }, ({ rect: room }) => {
      const plot = chart.showLegend ? paintColorScale(painting, colors, room) : room;
      // Only the mainlands of named regions are fitted, so the map closes in on them and the rest
      // of the atlas may reach beyond the plot, where the clip cuts it off.
      const target = {
        type: "FeatureCollection",
        features: shown.map(({ mainland }) => mainland),
      } as const;
      const corners: [[number, number], [number, number]] = [
        [plot.x, plot.y],
        [plot.x + plot.w, plot.y + plot.h],
      ];
      // Turned a little, so that no country is cut at the edge of the world.
      const projection =
        atlas.kind === "states"
          ? geoIdentity().fitExtent(corners, target)
          : geoEqualEarth().rotate([-11, 0]).fitExtent(corners, target);
      // Given a context, `path` draws into it instead of returning a string. Its bounds and
      // centroids are in canvas units too.
      const path = geoPath(projection, context);
      context.save();
      clipToRect(context, plot.x, plot.y, plot.w, plot.h);
      context.strokeStyle = "#FFFFFF";
      context.lineWidth = 0.5 * scale;
      const fill = (shape: RegionShape, color: string) => {
        // `path` only adds to the current path; without a new one, each fill would repaint all
        // earlier shapes in its own colour.
        context.beginPath();
        path(shape);
        context.fillStyle = color;
        context.fill();
        context.stroke();
      };
      // Order matters: the ground first, coloured regions over it, and labels last, so that no
      // neighbour covers them. Where two rows name one region, the later colour stays.
      for (const shape of atlas.shapes) fill(shape, groundColor);
      for (const { shape, value } of shown) fill(shape, colors.colorOf(value));
      paintRegionLabels(painting, shown, path);
      context.restore();
    });
    return true;
  },
};

function valueColors(chart: ChartModel, shown: readonly ShownRegion[]): ValueColors {
  const values = shown.flatMap(({ value }) => value ?? []);
  const [low, high] = [Math.min(...values), Math.max(...values)];
  const { r, g, b } = parseColor(chart.series[0]?.color ?? paletteColor(0));
  const colorOf = (value: number | null) => {
    if (value === null) return groundColor;
    // With values from 10 to 30, 10 gets a share of 0.25, 20 gets 0.625 and 30 gets 1. A single
    // value, or equal ones, would divide by zero and gets the full colour.
    const share = high > low ? LIGHTEST + (1 - LIGHTEST) * ((value - low) / (high - low)) : 1;
    // Mixes with white: at a share of 0.25 a channel of 0 becomes 191, and one of 255 stays.
    const channels = [r, g, b].map((channel) => Math.round(255 - (255 - channel) * share));
    return `rgb(${channels.join(" ")})`;
  };
  return { low, high, colorOf };
}

/** The legend of a map: a strip from its lowest to its highest colour. Returns what it leaves. */
function paintColorScale(
  { context, chart, scale }: ChartPainting,
  { low, high, colorOf }: ValueColors,
  room: Rect,
): Rect {
  if (!Number.isFinite(low)) return room;
  const { fontSizeHpt = 900, fontFace, color = "595959" } = chart.legendTextStyle ?? {};
  const size = fontSizeToUnits(fontSizeHpt, scale);
  // The highest comes first because the strip runs downwards: text 0 stands at its top, text 1 at
  // its bottom.
  const texts = [high, low].map((value) =>
    formatAxisValue(chart, valueFormat(chart), value, false),
  );
  context.save();
  context.font = statedFont(chart, size, { fontFace });
  const widest = Math.max(...texts.map((text) => context.measureText(text).width));
  const gap = size / 2;
  const isLeft = chart.legendPos === "l";
  // Strip, gap, text and one more gap towards the map. With a size of 10 and a text of 30 that is
  // 50: on the right the strip starts 45 before the edge and the text ends on it.
  const band = size + widest + 2 * gap;
  const strip = {
    x: isLeft ? room.x : room.x + room.w - band + gap,
    y: room.y + (chart.legendPos === "tr" ? size : room.h * 0.3),
    w: size,
    h: room.h * 0.4,
  };
  // Two stops are enough, since `colorOf` is linear between the lowest and the highest value.
  const gradient = context.createLinearGradient(0, strip.y, 0, strip.y + strip.h);
  gradient.addColorStop(0, colorOf(high));
  gradient.addColorStop(1, colorOf(low));
  context.fillStyle = gradient;
  context.fillRect(strip.x, strip.y, strip.w, strip.h);
  context.fillStyle = colorToCss(color);
  context.textBaseline = "middle";
  context.textAlign = "left";
  for (const [index, text] of texts.entries())
    context.fillText(text, strip.x + strip.w + gap, strip.y + index * strip.h);
  context.restore();
  // At least 1 wide, because the map is fitted into what is left, however narrow the room.
  return { ...room, x: isLeft ? room.x + band : room.x, w: Math.max(1, room.w - band) };
}

function valueFormat({ series: [series] }: ChartModel) {
  return { formatCode: series?.valFormatCode };
}

/** Where they fit into their region. */
function paintRegionLabels(
  painting: ChartPainting,
  shown: readonly ShownRegion[],
  path: GeoPath,
): void {
  const { chart, scale } = painting;
  const [series] = chart.series;
  const defaults = { visible: false };
  const style = { fontSize: 8 * scale, color: "#404040" };
  for (const { mainland, index, region, value } of shown) {
    const label = resolvePointLabel(chart, series, index, region, value ?? undefined, defaults);
    if (!label) continue;
    // Measured on the mainland, as distant islands would stretch the box and pull the centroid out
    // to sea.
    const [[left, top], [right, bottom]] = path.bounds(mainland);
    const block = measureLabel(painting, label, style, right - left);
    const { width: w, height: h } = block;
    // Compared with the bounding box, not the outline: a box of 40 by 20 takes a label of 30 by 12
    // but drops one 45 wide.
    if (w > right - left || h > bottom - top) continue;
    const [x, y] = path.centroid(mainland);
    paintLabel(painting, block, { x: x - w / 2, y: y - h / 2, w, h });
  }
}
