// The pictures that charts are filled with: how each is to be decoded, and where it is kept.

import type { Duotone, ImageFill } from "../drawingml/drawing-records.ts";
import type { PictureEffect } from "../drawingml/effect-records.ts";
import type { ChartImageFillLookup } from "./classic/pictures/fill-lookup.ts";

export interface ChartFillUsage {
  readonly fill: ImageFill;
  /** Decoded as large as the picture is, not as it shows. */
  readonly preserveNaturalSize: boolean;
  readonly hasSourceCrop: boolean;
}

export interface ChartPictureSize {
  readonly widthPt: number;
  readonly heightPt: number;
  readonly targetWidthPx?: number;
  readonly targetHeightPx?: number;
}

/** How the slide element that holds a chart lies on its slide. */
export interface ChartHost {
  readonly rotation: number;
  readonly flipH: boolean;
  readonly flipV: boolean;
}

/** Null for pictures that could not be made ready. */
export type ChartPictureStore = ReadonlyMap<string, ReturnType<ChartImageFillLookup> | null>;

export interface ChartPictureRecipe {
  readonly effects: readonly PictureEffect[];
  readonly duotone?: Duotone;
  readonly emuPerPixelX: number;
  readonly emuPerPixelY: number;
  readonly hostRotation?: number;
  readonly hostFlipH?: boolean;
  readonly hostFlipV?: boolean;
}
