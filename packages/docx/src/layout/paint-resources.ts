// Pictures, charts and formulas of a document by the keys that laid out pages name them
// with. Collected once, when the document is loaded; nothing is decoded before it is seen.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import type { ImageFill } from "@orvane/core/drawingml/drawing-records";
import type { ImageRun } from "@orvane/core/models/word-drawings";
import type { MathRun } from "@orvane/core/models/word-text";

export type PaintResources = ReadonlyMap<string, PaintResource>;

export type PaintResource =
  | { readonly kind: "image"; readonly picture: ImageRun }
  | { readonly kind: "fill"; readonly picture: ImageFill }
  | { readonly kind: "bullet"; readonly imagePath: string; readonly mimeType: string }
  | { readonly kind: "chart"; readonly chart: ChartModel }
  | { readonly kind: "math"; readonly formula: MathRun };
