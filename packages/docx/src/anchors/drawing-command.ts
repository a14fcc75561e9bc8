// What a drawing, or a page's background, asks the painter to do, in order. Points.

import type { Affine } from "@orvane/core/canvas/affine";
import type { Fill, Line } from "@orvane/core/drawingml/drawing-records";
import type { ShapeEffects } from "@orvane/core/drawingml/effect-records";
import type { DrawingmlShape, ShapeTransform } from "@orvane/core/drawingml/shape-geometry";
import type { TextWarp } from "@orvane/core/drawingml/text-warp";
import type { VmlOffset } from "@orvane/core/models/word-drawings";
import type { TextAlignment } from "@orvane/core/text/body/body-geometry";
import type { RectPt } from "../text/rects.ts";
import type { FontRoute } from "../text/shaping/shaping-records.ts";

export type DrawingCommand =
  ResourceCommand | UnavailableCommand | ShapeCommand | WatermarkTextCommand;

interface ResourceCommand {
  readonly kind: "resource";
  readonly resourceKind: "image" | "chart";
  readonly resourceKey: string;
  readonly rect: RectPt;
  /** A picture in a group is turned like this, in place of its own turn. */
  readonly turn?: ShapeTransform;
}

/** The file lacks this picture or chart. */
interface UnavailableCommand {
  readonly kind: "unavailable";
  readonly resourceKind: "image" | "chart";
  readonly rect: RectPt;
}

export interface ShapeCommand {
  readonly kind: "drawingml-shape";
  readonly plan: DrawingmlShape;
  readonly opacity?: number;
  readonly effects?: ShapeEffects;
  readonly projection?: Projection;
}

/**
 * Shows what is painted skewed, or lying down as a shadow in perspective. A point at (x, y)
 * from the origin goes to linear(x, y) + offset, divided by 1 + vanishing · (x, y).
 */
export interface Projection {
  readonly linear: Pick<Affine, "a" | "b" | "c" | "d">;
  readonly vanishing: readonly [x: number, y: number];
  /** The vanishing is to an EMU, not to the size of the shape. */
  readonly absolutePerspective: boolean;
  /** The distance from the shape's middle, in fractions of its size. */
  readonly origin: readonly [x: number, y: number];
  readonly offset: VmlOffset;
}

export interface WatermarkTextCommand {
  readonly kind: "watermark-text";
  readonly rect: RectPt;
  readonly turn: ShapeTransform;
  readonly fill?: Fill;
  readonly outline?: Line;
  readonly opacity: number;
  readonly projection?: Projection;
  /** The shape into which the text is bent; without it the text runs straight. */
  readonly warp?: TextWarp;
  /** Along a path; in its middle by default. */
  readonly alignment?: TextAlignment;
  /** Along a path, letters grow until the text is as long as it. */
  readonly fitPath?: true;
  /** Stretched over the rectangle; else it stands in its top left corner. */
  readonly fitShape: boolean;
  readonly fontSizePt: number;
  /** The bounds of the text as it was shaped. They count from the pen's start and the baseline. */
  readonly sourceBounds: RectPt;
  readonly spans: readonly {
    readonly text: string;
    readonly advancePt: number;
    readonly fontRoute: FontRoute;
    readonly fontWeight: number;
    readonly fontStyle: "normal" | "italic";
  }[];
}
