// Pictures, charts and shapes that stand in the text or are anchored to it, and the
// text boxes inside them. Lengths are points.

import type { ChartModel } from "../chart/chart-model.ts";
import type {
  Crop,
  Duotone,
  Fill,
  GradientFill,
  ImageFill,
  Line,
  LineEnd,
  PatternFill,
  Subpath,
  SubpathPaint,
} from "../drawingml/drawing-records.ts";
import type { PictureEffect, ShapeEffects } from "../drawingml/effect-records.ts";
import type { Block } from "./word-document.ts";
import type { FontFacts, Revision, TextRun } from "./word-text.ts";

export interface DrawingBase {
  readonly widthPt: number;
  readonly heightPt: number;
  readonly rotation?: number;
  readonly flipH?: boolean;
  readonly flipV?: boolean;
  readonly revision?: Revision;
  /** What it shows, for those who can't see it. */
  readonly description?: string;
  /** Where a click on it leads: to an address, or else to a bookmark. */
  readonly hyperlink?: string;
  readonly hyperlinkAnchor?: string;
  readonly inlineEffectExtent?: [left: number, top: number, right: number, bottom: number];
  readonly __inlinePosition?: number;
  readonly __inlineObjectFontFacts?: FontFacts;
  readonly __inlineObjectOrigin?: "drawingml" | "vmlStaticTextbox";
  readonly __inlineGroupRotation?: number;
  readonly __anchorAcquisition?: AnchorAcquisition;
}

export interface ImageRun extends DrawingBase {
  readonly type: "image";
  readonly imagePath: string;
  readonly mimeType: string;
  readonly svgImagePath?: string;
  readonly anchor?: boolean;
  readonly srcRect?: Crop;
  readonly alpha?: number;
  readonly duotone?: Duotone;
  readonly blipEffects?: readonly PictureEffect[];
  readonly __listLabel?: TextRun["__listLabel"];
}

export interface ChartRun extends DrawingBase {
  readonly type: "chart";
  readonly chart: ChartModel;
  readonly anchor?: boolean;
}

export interface UnavailableRun extends DrawingBase {
  readonly type: "unavailableDrawing";
  /** What the file lacks; absent for a frame that was empty from the start. */
  readonly resourceKind?: "image" | "chart";
}

export interface AnchorAcquisition {
  readonly occurrenceId: string;
  readonly group: null | {
    readonly sourceIndex: number;
    readonly resolvedChildFrame: {
      readonly offsetXPt: number;
      readonly offsetYPt: number;
      readonly widthPt: number;
      readonly heightPt: number;
      readonly rotationDeg: number;
      readonly flipH: boolean;
      readonly flipV: boolean;
    };
  };
  readonly behavior: {
    readonly behindDoc: boolean;
    readonly behindDocStatus: Status;
    readonly relativeHeight: number;
    readonly relativeHeightStatus: Status;
    readonly allowOverlap: boolean;
    readonly allowOverlapStatus: Status;
    readonly layoutInCell: boolean;
    readonly layoutInCellStatus: Status;
  };
  readonly horizontal: AnchorAxis;
  readonly vertical: AnchorAxis;
  readonly simplePosition: {
    readonly enabled: boolean;
    readonly xPt?: number;
    readonly yPt?: number;
  };
  readonly wrap: {
    readonly kind: "none" | "square" | "tight" | "through" | "topAndBottom";
    readonly side?: "bothSides" | "left" | "right" | "largest";
    readonly distances: {
      readonly topPt: number;
      readonly rightPt: number;
      readonly bottomPt: number;
      readonly leftPt: number;
    };
    readonly polygon: null | WrapPolygon;
  };
  readonly extent: {
    readonly widthPt: number;
    readonly heightPt: number;
    readonly widthStatus: Status;
    readonly heightStatus: Status;
  };
  readonly relativeSize?: {
    readonly width?: { readonly relativeFrom: string; readonly fraction: number };
    readonly height?: { readonly relativeFrom: string; readonly fraction: number };
  };
  readonly parentEffectExtent: {
    readonly leftPt: number;
    readonly leftStatus: Status;
    readonly topPt: number;
    readonly topStatus: Status;
    readonly rightPt: number;
    readonly rightStatus: Status;
    readonly bottomPt: number;
    readonly bottomStatus: Status;
  };
  readonly vml?: boolean;
}

export type Status = "valid" | "missing" | "invalid";

export interface AnchorAxis {
  readonly relativeFrom: string | null;
  readonly relativeFromStatus: Status;
  readonly choice:
    | { readonly kind: "offset"; readonly valuePt: number }
    | { readonly kind: "percent"; readonly fraction: number }
    | {
        readonly kind: "align";
        readonly value: "left" | "center" | "right" | "top" | "bottom" | "inside" | "outside";
      }
    | { readonly kind: "missing" }
    | { readonly kind: "invalid" };
}

export interface WrapPolygon {
  readonly edited: boolean;
  readonly invalidPointCount: number;
  readonly coordinateSpace: { readonly width: 21600; readonly height: 21600 };
  readonly points: { readonly x: number; readonly y: number }[];
}

export interface ShapeRun extends DrawingBase, ShapeText, ShapeEffects {
  readonly type: "shape";
  readonly inline?: boolean;
  readonly inlineOffsetXPt?: number;
  readonly inlineOffsetYPt?: number;
  readonly behindDoc?: boolean;
  readonly zOrder?: number;

  readonly presetGeometry?: string | null;
  readonly adjValues?: (number | null)[];
  readonly subpaths?: readonly Subpath[];
  readonly subpathPaint?: readonly SubpathPaint[];

  readonly fill?: Fill | null;
  readonly fillOpacity?: number;

  readonly stroke?: string | null;
  readonly strokeWidth?: number;
  readonly strokeDash?: string;
  readonly strokeCustomDash?: readonly number[];
  readonly strokeCap?: "butt" | "round" | "square";
  readonly strokeJoin?: "round" | "bevel" | "miter";
  readonly strokeMiterLimit?: number;
  readonly strokeCompound?: Line["cmpd"];
  readonly strokeFill?: GradientFill | PatternFill | ImageFill;
  readonly strokeAlignment?: Line["align"];
  readonly headEnd?: LineEnd;
  readonly tailEnd?: LineEnd;

  /** Lies over the fill. */
  readonly picture?: ImageFill;
  /** Lines along single sides, over those of the whole outline. */
  readonly edges?: readonly ShapeEdge[];

  readonly vmlShadow?: VmlProjection & {
    readonly kind: "single" | "double" | "emboss" | "perspective";
    readonly opacity: number;
    readonly color: string;
    readonly color2?: string;
    readonly offset2?: VmlOffset;
    /** A shape without a fill shows only that of its outline. */
    readonly obscured?: boolean;
  };
  /** Of the shape as it is seen, turned and flipped. */
  readonly vmlSkew?: VmlProjection;
  readonly textPath?: {
    readonly string: string;
    readonly textPathOk?: boolean;
    readonly on?: boolean;
    readonly fitShape?: boolean;
    readonly fitPath?: boolean;
    readonly trim?: boolean;
    /** Letters are as wide where the outline rises or falls. */
    readonly xScale?: boolean;
    readonly fontSizePt?: number;
    readonly fontFamily?: string;
    readonly bold?: boolean;
    readonly italic?: boolean;
  };
}

export interface ShapeEdge
  extends Pick<
    ShapeRun,
    | "strokeWidth"
    | "strokeFill"
    | "strokeDash"
    | "strokeCustomDash"
    | "strokeCap"
    | "strokeJoin"
    | "strokeMiterLimit"
    | "strokeCompound"
  > {
  readonly side: "left" | "top" | "right" | "bottom";
  readonly stroke: string;
}

export interface VmlProjection {
  readonly offset: VmlOffset;
  readonly matrix?: Six;
  readonly origin?: [number, number];
  readonly absolutePerspective?: boolean;
}

export type Six = [number, number, number, number, number, number];

export interface VmlOffset {
  readonly xPt: number;
  readonly xFraction: number;
  readonly yPt: number;
  readonly yFraction: number;
}

/** Sides in fractions of a shape, from its left and upper edge. */
export interface TextRect {
  readonly l: number;
  readonly t: number;
  readonly r: number;
  readonly b: number;
}

export interface ShapeText {
  readonly textBoxContent?: readonly Block[];
  /** Of a text that runs through several boxes: those that it has filled before this one. */
  readonly earlierRooms?: readonly { readonly widthPt: number; readonly heightPt: number }[];
  readonly textVert?:
    | "horz"
    | "vert"
    | "vert270"
    | "eaVert"
    | "mongolianVert"
    | "wordArtVert"
    | "wordArtVertRtl";
  readonly textInsetT?: number;
  readonly textInsetR?: number;
  readonly textInsetB?: number;
  readonly textInsetL?: number;
  readonly textAnchor?: "t" | "ctr" | "b";
  readonly textAutofit?: "sp" | "none";
  readonly textWrap?: "square" | "none";
  readonly textUpright?: boolean;
  /** The shape into which the text is bent, as the file names it. */
  readonly textWarp?: { readonly preset: string; readonly adjust: readonly (number | undefined)[] };
  readonly defaultTextColor?: string;
  readonly vmlTextBox?: boolean;
  /** Where an outline of its own leaves room for text. */
  readonly textRect?: TextRect;
  /** The text stands in all of them together, and shows in none but them. */
  readonly vmlTextRects?: readonly TextRect[];
}
