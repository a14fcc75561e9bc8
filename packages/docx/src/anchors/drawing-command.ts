// What a drawing, or a page's background, asks the painter to do, in order. Points.

import type { Fill, ImageFill } from "@orvane/core/drawingml/drawing-records";
import type { DrawingmlShape, ShapeTransform } from "@orvane/core/drawingml/shape-geometry";
import type { Rect } from "../text/rects.ts";
import type { FontRoute } from "../text/shaping/shaping-records.ts";

export type DrawingCommand =
  ResourceCommand | ShapeCommand | ImageFillCommand | WatermarkTextCommand;

export interface ResourceCommand {
  readonly kind: "resource";
  readonly resourceKind: "image" | "chart";
  readonly resourceKey: string;
  readonly rect: Rect;
  /** Of a picture in a group: in place of its own. */
  readonly turn?: ShapeTransform;
}

export interface ShapeCommand {
  readonly kind: "drawingml-shape";
  readonly plan: DrawingmlShape;
  readonly opacity?: number;
}

/** Draws the image in the shape's silhouette, then the plan over it. */
export interface ImageFillCommand {
  readonly kind: "drawingml-image-fill";
  readonly plan: DrawingmlShape;
  readonly resourceKey: string;
}

export interface WatermarkTextCommand {
  readonly kind: "watermark-text";
  readonly rect: Rect;
  readonly turn: ShapeTransform;
  readonly fill?: Exclude<Fill, ImageFill>;
  readonly outline?: { readonly color: string; readonly widthPt: number } | undefined;
  readonly opacity: number;
  /** Stretched over the rectangle; else it stands in its top left corner. */
  readonly fitShape: boolean;
  readonly fontSizePt: number;
  /** Of the text as shaped: from the pen's start and the baseline. */
  readonly sourceBounds: Rect;
  readonly spans: readonly {
    readonly text: string;
    readonly advancePt: number;
    readonly fontRoute: FontRoute;
    readonly fontWeight: number;
    readonly fontStyle: "normal" | "italic";
  }[];
}
