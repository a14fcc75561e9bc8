// Reads the part that holds a chart into its record. There are two kinds of parts: that
// of the older charts, and the newer one for kinds such as histograms and waterfalls.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import type { DrawingContext } from "../drawing/drawing-context.ts";
import type { OfficePackage } from "../package/office-package.ts";
import { openChart } from "./chart-scope.ts";
import { readClassicChart } from "./classic-chart.ts";

/**
 * `part` is what the relationship of a `c:chart` or `cx:chart` leads to, `host` the context
 * of the page that shows it. Nothing for a part that is missing or holds no chart.
 */
export function readChart(
  file: OfficePackage,
  part: string | undefined,
  host: DrawingContext,
): ChartModel | undefined {
  if (part === undefined) return undefined;
  const root = file.readXml(part);
  switch (root.name) {
    case "c:chartSpace":
      return readClassicChart(openChart(file, part, root, host));
    default:
      return undefined;
  }
}
