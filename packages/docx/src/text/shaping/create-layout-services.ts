// The bundle of services that all steps of one layout run share.

import {
  type CanvasTextOptions,
  createCanvasTextService,
  type MeasuredDocument,
} from "./canvas-text-configuration.ts";
import type { LayoutServices, MathMetrics } from "./layout-services.ts";
import { createVerticalGlyphMeasurement } from "./vertical-cells.ts";

export function createLayoutServices(
  source: MeasuredDocument,
  options: CanvasTextOptions = {},
): LayoutServices {
  return {
    text: createCanvasTextService(source, options),
    math: { resolve: () => undefined },
    verticalGlyphMeasurement: createVerticalGlyphMeasurement(options.context),
  };
}

/** The same with the measures of the formulas that have been drawn. The others are set as text. */
export function withFormulas(
  services: LayoutServices,
  formulas: Pick<ReadonlyMap<string, MathMetrics>, "get">,
): LayoutServices {
  return { ...services, math: { resolve: (resourceKey) => formulas.get(resourceKey) } };
}
