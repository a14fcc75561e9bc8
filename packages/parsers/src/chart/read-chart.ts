// Reads the part that holds a chart into its record. There are two kinds of parts: that
// of the older charts, and the newer one for kinds such as histograms and waterfalls.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import type { DrawingContext } from "../drawing/drawing-context.ts";
import type { OfficeParts } from "../package/office-package.ts";
import { isDamage } from "../source/coded-failure.ts";
import { embeddedCells } from "../xlsx/embedded-cells.ts";
import type { CellReader } from "./cell-points.ts";
import { type ChartScope, openChart } from "./chart-scope.ts";
import { readClassicChart } from "./classic-chart.ts";
import { readExtendedChart } from "./extended-chart.ts";

/**
 * `part` is what the relationship of a `c:chart` or `cx:chart` leads to, `host` the context
 * of the page that shows it. Nothing for a part that is missing, damaged or no chart.
 */
export function readChart(
  file: OfficeParts,
  part: string | undefined,
  host: DrawingContext,
  /** Reads cells of the workbook around the chart. Elsewhere a chart has a workbook of its own. */
  cells?: CellReader,
): ChartModel | undefined {
  if (part === undefined) return undefined;
  try {
    const scope = openChart(file, part, host, cells ?? embeddedCells(file, part));
    const chart = readRoot(scope);
    const automaticTexts = [...scope.automaticTexts];
    return chart && automaticTexts.length > 0 ? { ...chart, automaticTexts } : chart;
  } catch (failure) {
    if (isDamage(failure)) return undefined;
    throw failure;
  }
}

function readRoot(scope: ChartScope): ChartModel | undefined {
  if (scope.root.name === "c:chartSpace") return readClassicChart(scope);
  return scope.root.name === "cx:chartSpace" ? readExtendedChart(scope) : undefined;
}
