// The background of a document's pages, and what one page paints of it.

import type { Fill, ImageFill } from "@orvane/core/drawingml/drawing-records";
import type { DrawingCommand } from "../anchors/drawing-command.ts";
import type { StorySource } from "./story-source.ts";

export interface PageBackgroundPlan {
  /** RRGGBB */
  readonly color?: string;
  /** Drawings that belong to the background. */
  readonly story?: StorySource;
  readonly fills: readonly BackgroundFill[];
}
export type BackgroundFill =
  | { readonly kind: "paint"; readonly fill: Exclude<Fill, ImageFill> }
  | { readonly kind: "image"; readonly fill: ImageFill; readonly resources: readonly PageImage[] };

/** An image is kept once for each size of page. */
export interface PageImage {
  readonly widthPt: number;
  readonly heightPt: number;
  readonly resourceKey: string;
}

export interface PageBackgroundPaint {
  /** With its "#". */
  readonly color?: string;
  readonly commands: readonly DrawingCommand[];
}
