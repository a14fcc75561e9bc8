// Paints each series as what it is. Its labels are painted later, over everything; what
// comes back are the painters that do so.

import { spreadLabelPlace } from "../bars/spread-box.ts";
import { visibleBarBodies } from "../bars/visible-bodies.ts";
import { barLabelPlace, type LabelPlace, paintXyDataLabels } from "../labels/xy-labels.ts";
import { paintArea } from "./area-series.ts";
import { paintBarGroup } from "./bar-series.ts";
import type { CartesianData } from "./cartesian-data.ts";
import { paintErrorBars } from "./error-bars.ts";
import { paintLineDecorations } from "./line-decorations.ts";
import { markerAt, paintLine, paintMarkers } from "./line-series.ts";
import { isInSight, isOnAxis, type PlotSpace, type Point, type SpaceOf } from "./plot-space.ts";
import { spaceOfPoints } from "./points-among-bars.ts";
import { seriesGroups } from "./series-roles.ts";
import type { PlottedSeries } from "./stacking.ts";
import { paintTrendLines } from "./trendlines.ts";
import { paintXySeries, xyLabelPlace } from "./xy-series.ts";

/**
 * Calling it paints the labels of one series, with the space and series it was made for.
 */
type PaintLabels = () => void;

/** What fills a part of the plot: areas, and bars in front of them. */
export function paintBodies(data: CartesianData, spaceOf: SpaceOf): PaintLabels[] {
  // Areas are left out when bars lie on their side, whereas bars are painted either way.
  const areas = data.series.filter(({ kind }) => kind === "area" && !data.roles.isHorizontal);
  const areaLabels = areas.map((area) => {
    const space = spaceOf(area);
    paintArea(space, area);
    paintErrorBars(space, area, (index) => pointOf(space, area, index));
    paintTrendLines(space, area);
    return labelPainter(data, space, area, (index) => areaLabelPlace(space, area, index));
  });
  const bars = data.series.filter(({ kind }) => kind === "bar");
  // The first bar's space serves its whole group, so a group must not mix series of different
  // axes. `bodies` runs parallel to the group: `bodies[at]` belongs to `group[at]`.
  const barLabels = seriesGroups(bars).flatMap((group) => {
    const space = spaceOf(group[0]!);
    const bodies = visibleBarBodies(space, group);
    paintBarGroup(space, group, bodies);
    return group.map((bar, at) => {
      // Bodies are looked up by point index, because a point without a body would shift their
      // positions in the list. With no body for point 0, the first entry may be point 1.
      const byIndex = new Map(bodies[at]?.map((body) => [body.index, body]));
      const headOf = (index: number) => {
        const body = byIndex.get(index);
        return body && barLabelPlace(body, "outEnd");
      };
      if (bar.errorBars.length > 0) paintErrorBars(space, bar, headOf);
      paintTrendLines(space, bar);
      // A point without a body gets no label. Otherwise the spread place wins, and the bar's own
      // place is used when there is none.
      return labelPainter(data, space, bar, (index, position, value = 0) => {
        const body = byIndex.get(index);
        return body && (spreadLabelPlace(space, body, value) ?? barLabelPlace(body, position));
      });
    });
  });
  return [...areaLabels, ...barLabels];
}

/** Bars that lie on their side have no lines among them. */
export function paintLines(data: CartesianData, spaceOf: SpaceOf): PaintLabels[] {
  if (data.roles.isHorizontal) return [];
  // Decorations go first, so that lines and markers lie over them.
  paintLineDecorations(data, spaceOf);
  const points = data.series.filter(({ kind }) => kind === "scatter");
  // Points that share a space are judged together, since one of them in sight among the categories
  // keeps all of them there. Grouping and the lookup below compare spaces by identity, so
  // `spaceOf` must return the same object for series on the same axes.
  const ofPoints = new Map(
    Array.from(Map.groupBy(points, spaceOf), ([space, own]) => [space, spaceOfPoints(space, own)]),
  );
  return data.series.flatMap((series): PaintLabels[] => {
    const shared = spaceOf(series);
    const space = (series.kind === "scatter" && ofPoints.get(shared)) || shared;
    if (series.kind === "scatter") {
      paintXySeries(space, series);
      return [
        labelPainter(data, space, series, (index, position) =>
          xyLabelPlace(space, series, index, position),
        ),
      ];
    }
    if (series.kind !== "line") return [];
    // Markers follow the line and the error bars, so both end up beneath them.
    paintLine(space, series);
    paintErrorBars(space, series, (index) => pointOf(space, series, index));
    paintMarkers(space, series);
    paintTrendLines(space, series);
    return [
      labelPainter(data, space, series, (index, position = "r") => {
        // Returning undefined leaves the point without a label, here when its x is out of sight
        // and next when its end is off the value axis.
        if (!isInSight(space, space.categories.xOf(index))) return undefined;
        if (!isOnAxis(space, series.ends[index]!)) return undefined;
        // A point without a marker counts as size 0. Size 8 at scale 1.5 gives a radius of 6.
        const size = markerAt(space, series, index)?.size ?? 0;
        return {
          ...pointOf(space, series, index),
          position,
          markerRadius: (size * space.scale) / 2,
        };
      }),
    ];
  });
}

/**
 * Picks the value axis at once but paints only when the returned function is called. A secondary
 * series falls back on the primary axis's display units if there are no secondary values.
 */
function labelPainter(
  { values, secondaryValues }: CartesianData,
  space: PlotSpace,
  series: PlottedSeries,
  placeOf: Parameters<typeof paintXyDataLabels>[3],
): PaintLabels {
  const { axis } = (series.isSecondary && secondaryValues) || values;
  return () => paintXyDataLabels(space, series, axis.displayUnits, placeOf);
}

/**
 * Uses the end of the series' layer, not its raw value: in a stack, a layer from 10 to 25 has its
 * point at 25.
 */
function pointOf(space: PlotSpace, { ends }: PlottedSeries, index: number): Point {
  return space.pointAt(space.categories.xOf(index), ends[index]!);
}

/**
 * The label stands in the middle of its layer. At the layer's ends it moves inwards, to
 * stay on it.
 */
function areaLabelPlace(
  space: PlotSpace,
  area: PlottedSeries,
  index: number,
): LabelPlace | undefined {
  const x = space.categories.xOf(index);
  if (!isInSight(space, x)) return undefined;
  // The first label goes to the right of its point and the last to the left. A lone point is both,
  // and the first test wins, so it gets "r".
  const inward = index === 0 ? "r" : index === area.ends.length - 1 ? "l" : "ctr";
  const start = space.pointAt(x, area.starts[index]!);
  const end = space.pointAt(x, area.ends[index]!);
  return { x: end.x, y: (start.y + end.y) / 2, position: inward, background: area.color };
}
