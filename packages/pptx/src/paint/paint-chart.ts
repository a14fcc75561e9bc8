// Paints a chart in the frame that its slide gives it.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { ChartPictureStore } from "@orvane/core/chart/chart-pictures";
import type { CustomChartRenderer } from "@orvane/core/chart/classic/render-chart";
import { chartImageFillStoreLookup, renderChart } from "@orvane/core/chart/classic-chart-loader";
import type { ChartElement } from "@orvane/core/models/slide";
import { emuPerPoint } from "../text/text-setting.ts";
import { enterElement, frameOf } from "./slide-painting.ts";

/**
 * Places one chart on the slide and leaves its drawing to the shared chart renderer. The element's
 * frame is worked out at the slide's scale, the context enters it with the element's rotation, and
 * the saved state is put back after the drawing. The optional renderers are passed through as they
 * come.
 */
export interface ChartRenderers {
  readonly threeD?: CustomChartRenderer | undefined;
  readonly regionMap?: CustomChartRenderer | undefined;
  readonly chartEx?: CustomChartRenderer | undefined;
  readonly regionalFormat?: string | undefined;
}

export function paintChart(
  context: Context2d,
  element: ChartElement,
  scale: number,
  { threeD, regionMap, chartEx, regionalFormat }: ChartRenderers,
  pictures: ChartPictureStore,
): void {
  const frame = frameOf(element, scale);
  context.save();
  enterElement(context, { rotation: element.rotation }, frame);
  // The fourth argument is pixels to a point. A slide 12192000 EMU wide shown at 960 pixels gives
  // 12700 * 960 / 12192000 = 1.
  renderChart(
    context,
    element.chart,
    frame,
    emuPerPoint * scale,
    element.rotation,
    threeD,
    regionMap,
    chartImageFillStoreLookup(pictures, element),
    chartEx,
    regionalFormat,
  );
  context.restore();
}
