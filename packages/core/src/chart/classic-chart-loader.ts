// The way to the chart renderer, which is large and fetched with the first chart of
// a document. Painters await `ensureClassicChartRenderer` before they paint a page
// with charts, and call the rest as if it had always been there.

import { createLazyLoader } from "../lazy-module.ts";
import type { ChartImageFillLookup } from "./classic/pictures/fill-lookup.ts";

type ClassicChartModule = typeof import("./classic/classic-chart-module.ts");

const renderer = createLazyLoader<ClassicChartModule>(
  () => import("./classic/classic-chart-module.ts"),
);

/** Whoever needs the renderer later awaits it, and learns of a failure then. */
export function preloadClassicChartRenderer(): void {
  if (!renderer.loaded) renderer.load().catch(() => {});
}

/** Undefined when there is nothing to wait for. */
export function ensureClassicChartRenderer(): Promise<unknown> | undefined {
  return renderer.loaded ? undefined : renderer.load();
}

function loaded(): ClassicChartModule {
  if (renderer.loaded) return renderer.loaded;
  throw new Error(
    "[ooxml] classic chart renderer used before ensureClassicChartRenderer() resolved",
  );
}

function forward<Name extends keyof ClassicChartModule>(name: Name): ClassicChartModule[Name] {
  const call = (...values: never[]) =>
    (loaded()[name] as (...values: never[]) => unknown)(...values);
  return call as ClassicChartModule[Name];
}

export const renderChart = forward("renderChart");
export const collectChartImageFillUsages = forward("collectChartImageFillUsages");
export const chartImageFillUsageSize = forward("chartImageFillUsageSize");
export const chartImageFillNeedsRenderedSize = forward("chartImageFillNeedsRenderedSize");
export const collectChartFillRenderedSizes = forward("collectChartFillRenderedSizes");
export const chartImageFillPixelTransform = forward("chartImageFillPixelTransform");
export const chartImageFillKey = forward("chartImageFillKey");
export const chartImageFillHostKey = forward("chartImageFillHostKey");
export const chartFillRenderedSizeKey = forward("chartFillRenderedSizeKey");

// Documents without charts get their answers without the renderer.

export const collectChartImageFillUsagesForCharts: ClassicChartModule["collectChartImageFillUsagesForCharts"] =
  (charts, isWanted) =>
    charts.length === 0 ? [] : loaded().collectChartImageFillUsagesForCharts(charts, isWanted);

export function assertChartFillRenderedSizeCount(count: number): void {
  if (count > 0) loaded().assertChartFillRenderedSizeCount(count);
}

/** May be asked for before the renderer is there, but used only after. */
export function chartImageFillStoreLookup(
  ...parameters: Parameters<ClassicChartModule["chartImageFillStoreLookup"]>
): ChartImageFillLookup {
  let lookup: ChartImageFillLookup | undefined;
  return (fill, occurrence) => {
    lookup ??= loaded().chartImageFillStoreLookup(...parameters);
    return lookup(fill, occurrence);
  };
}
