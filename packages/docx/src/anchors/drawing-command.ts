// What a drawing, or a page's background, asks the painter to do, in order. Points.

import type { Affine } from "@orvane/core/canvas/affine";
import type { Edges, Fill } from "@orvane/core/drawingml/drawing-records";
import type { DrawingmlShape } from "@orvane/core/drawingml/shape-geometry";
import type { LayoutDiagnostic } from "../blocks/layout-diagnostic.ts";
import type { Rect } from "../text/float-records.ts";
import type { FontRoute } from "../text/shaping-records.ts";
import type { ResourceOrientation } from "../text/text-environment.ts";

export type DrawingCommand =
  ResourceCommand | ShapeCommand | ImageFillCommand | WatermarkTextCommand;

export interface ResourceCommand {
  readonly kind: "resource";
  readonly resourceKind: "image" | "chart";
  readonly resourceKey: string;
  readonly rect: Rect;
  readonly orientation?: ResourceOrientation;
}

export interface ShapeCommand {
  readonly kind: "drawingml-shape";
  readonly plan: DrawingmlShape;
  readonly opacity?: number;
  readonly shadowPass?: true;
  /** Takes the place of the plan's own fill. */
  readonly concentricFill?: ConcentricFill;
  /** The pen stays inside the outline. */
  readonly insetStroke?: true;
}

/** Draws the image in the shape's silhouette, then the plan over it. */
export interface ImageFillCommand extends ImageTurn {
  readonly kind: "drawingml-image-fill";
  readonly plan: DrawingmlShape;
  readonly resourceKey: string;
  readonly fillRect?: Edges;
  /** The image shows through the plan's stroke instead. */
  readonly strokeMask?: true;
  readonly insetStroke?: true;
  readonly maskBounds?: Rect;
}
interface ImageTurn {
  readonly imageRotationDeg?: number;
  readonly imageFlipH?: boolean;
  readonly imageFlipV?: boolean;
}

/** The shape's path, scaled towards the focus, in one colour after the other. */
export interface ConcentricFill {
  readonly bounds?: Rect;
  readonly focus: {
    readonly l: number;
    readonly t: number;
    readonly width: number;
    readonly height: number;
  };
  readonly rings: readonly {
    readonly outside: number;
    readonly inside: number;
    readonly color: string;
  }[];
  readonly centerColor: string;
}

export interface WatermarkTextCommand extends ImageTurn {
  readonly kind: "watermark-text";
  readonly rect: Rect;
  readonly text: string;
  /** Absent paints nothing. */
  readonly fill?: Fill;
  /** An image that is seen through the text. */
  readonly imageResourceKey?: string;
  readonly opacity: number;
  readonly rotationDeg: number;
  readonly flipH: boolean;
  readonly flipV: boolean;
  readonly glyphTransform?: Affine;
  readonly fitShape: boolean;
  readonly fontSizePt: number;
  /** Of the text as shaped: from the pen's start and the baseline. */
  readonly sourceBounds: Rect;
  readonly spans: readonly {
    readonly text: string;
    readonly advancePt: number;
    readonly fontRoute: FontRoute;
    readonly fontWeight: number;
    readonly fontStyle: string;
  }[];
  /** Strips of the text, each laid along its part of a path. */
  readonly pathSlices?: readonly PathSlice[];
  readonly maskBounds?: Rect;
}
export interface PathSlice extends Omit<Affine, "e" | "f"> {
  readonly xPt: number;
  readonly yPt: number;
  readonly sourceX: number;
  readonly sourceWidth: number;
}

/** How a shape is painted; without commands it cannot be, and the diagnostics say why. */
export interface ShapePaintPlan {
  /** Shadows and other passes first, the shape itself last. */
  readonly commands: readonly DrawingCommand[];
  readonly diagnostics: readonly LayoutDiagnostic[];
}
