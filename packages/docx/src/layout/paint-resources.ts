// Pictures, charts and formulas of a document by the keys that laid out pages name them
// with; pictures that fill shapes go by their fill. Collected once, when the document is loaded; nothing is decoded before it is seen.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import type { ImageRun } from "@orvane/core/models/word-drawings";
import type { MathRun } from "@orvane/core/models/word-text";

export type PaintResources = ReadonlyMap<string, PaintResource>;

export type PaintResource =
  /** The picture of a list's bullet has nothing but its file. */
  | {
      readonly kind: "image";
      readonly picture: Pick<ImageRun, "imagePath" | "mimeType"> & Partial<ImageRun>;
    }
  | { readonly kind: "chart"; readonly chart: ChartModel }
  | { readonly kind: "math"; readonly formula: MathRun };
