// Charts take much code: their own, and that for the formulas of the workbooks behind them. It is
// fetched for the files that have some before they are read, so that readers needn't wait for it.

import { createLazyLoader } from "@orvane/core/lazy-module";
import type { OfficeParts } from "../package/office-package.ts";

const reader = createLazyLoader(() => import("./read-chart.ts"));

/** Called before a file is read. */
export async function prepareCharts({
  partNames,
  contentTypes,
}: Partial<OfficeParts>): Promise<void> {
  if (!contentTypes || hasCharts(partNames) || hasCharts(contentTypes)) await reader.load();
}

/** Another document inside of the file may have its own. */
function hasCharts(names: Iterable<string> = []): boolean {
  return Array.from(names).some((name) => /chart|\.do[ct][mx]?$/i.test(name));
}

export const readChart: typeof import("./read-chart.ts").readChart = (...input) => {
  if (!reader.loaded) throw new Error("The file was read before its charts were prepared");
  return reader.loaded.readChart(...input);
};
