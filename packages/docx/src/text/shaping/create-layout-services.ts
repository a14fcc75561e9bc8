// The bundle of services that all steps of one layout run share.

import {
  type CanvasTextOptions,
  createCanvasTextService,
  type MeasuredDocument,
} from "./canvas-text-configuration.ts";
import type { LayoutServices, MathMetrics } from "./layout-services.ts";
import { createVerticalGlyphMeasurement } from "./vertical-cells.ts";

export interface LayoutServicesOptions extends CanvasTextOptions {
  /** The measures of the formulas that have been drawn. The others are set as text. */
  readonly mathMetrics?: Pick<ReadonlyMap<string, MathMetrics>, "get">;
}

export function createLayoutServices(
  source: MeasuredDocument,
  { mathMetrics = new Map(), ...options }: LayoutServicesOptions = {},
): LayoutServices {
  return {
    text: createCanvasTextService(source, options),
    math: { resolve: (resourceKey) => mathMetrics.get(resourceKey) },
    verticalGlyphMeasurement: createVerticalGlyphMeasurement(options.context),
  };
}
