// Pictures, charts and shapes that stand in the text or are anchored to it, and the
// text boxes inside them. Lengths are points.

import type { ChartModel } from "../chart/chart-model.ts";
import type {
  Fill,
  GradientFill,
  ImageFill,
  Line,
  LineEnd,
  PatternFill,
  PictureRecord,
  Subpath,
  SubpathPaint,
  VerticalMode,
} from "../drawingml/drawing-records.ts";
import type { ShapeEffects } from "../drawingml/effect-records.ts";
import type { Block } from "./word-document.ts";
import type { FontFacts, Revision } from "./word-text.ts";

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
  /** How far shadows and the like reach beyond the object, in the line that it stands in. */
  readonly inlineEffectExtent?: [left: number, top: number, right: number, bottom: number];
  /** The object is raised with the text that it stands in, or lowered when this is negative. */
  readonly __inlinePosition?: number;
  /** The font of the run that holds the object. It can make the line higher. */
  readonly __inlineObjectFontFacts?: FontFacts;
  readonly __inlineObjectOrigin?: "drawingml" | "vmlStaticTextbox";
  /** Only objects have it that are anchored, instead of standing in a line. */
  readonly __anchorAcquisition?: AnchorAcquisition;
}

export interface ImageRun extends DrawingBase, PictureRecord {
  readonly type: "image";
  readonly anchor?: boolean;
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

/** Where an anchored object stands, and how text flows around it. */
export interface AnchorAcquisition {
  /** The place in the text that names this id is the one that the object moves with. */
  readonly occurrenceId: string;
  /** The object belongs to a group, whose place holds for all its members. */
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
    /** The whole group casts them. */
    readonly effects?: ShapeEffects;
  };
  readonly behavior: {
    readonly behindDoc: boolean;
    readonly relativeHeight: number;
    readonly allowOverlap: boolean;
    readonly layoutInCell: boolean;
  };
  readonly horizontal: AnchorAxis;
  readonly vertical: AnchorAxis;
  /**
   * When this is enabled, the object stands at this place on the page, and `horizontal` and
   * `vertical` don't count.
   */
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
  };
  /** The object is as large as this fraction of the page or of its margins. */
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
  /** The object was told in older markup, which has rules of its own. */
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

/**
 * Text flows along this outline, whose points lie on a grid of 21600 by 21600 that is
 * stretched over the object.
 */
export interface WrapPolygon {
  readonly invalidPointCount: number;
  readonly coordinateSpace: { readonly width: 21600; readonly height: 21600 };
  readonly points: { readonly x: number; readonly y: number }[];
}

export interface ShapeRun extends DrawingBase, ShapeText, ShapeEffects {
  readonly type: "shape";
  /** A picture with an outline, a shadow or a form of its own. */
  readonly isPicture?: true;
  readonly inline?: boolean;
  /** A rule across the text states no width, but its share of the room between the indents. */
  readonly lineShare?: number;
  /** The shape takes the room of the objects that are anchored right before it. */
  readonly holdsRoom?: true;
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

  /** The picture lies over the fill. */
  readonly picture?: ImageFill;
  /** These lines run along single sides, over the outline. */
  readonly edges?: readonly ShapeEdge[];

  readonly vmlShadow?: VmlProjection & {
    readonly kind: "single" | "double" | "emboss" | "perspective";
    readonly opacity: number;
    readonly color: string;
    readonly color2?: string;
    readonly offset2?: VmlOffset;
    /** A shape without a fill shows the shadow of its outline alone. */
    readonly obscured?: boolean;
  };
  /** The shape is distorted like this after it was turned and flipped. */
  readonly vmlSkew?: VmlProjection;
  /** The shape is drawn out of the letters of this text. */
  readonly textPath?: {
    readonly string: string;
    readonly textPathOk?: boolean;
    readonly on?: boolean;
    readonly fitShape?: boolean;
    readonly fitPath?: boolean;
    readonly trim?: boolean;
    /** Letters keep their width where the outline rises or falls. */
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

/** The offset is a length, and a fraction of the shape's size on top of it. */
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
  /**
   * A text can run through several boxes. These are the ones that it fills before it comes
   * to this one.
   */
  readonly earlierRooms?: readonly { readonly widthPt: number; readonly heightPt: number }[];
  /** The same for all boxes of such a text. */
  readonly linkedText?: string;
  readonly textVert?: VerticalMode;
  readonly textInsetT?: number;
  readonly textInsetR?: number;
  readonly textInsetB?: number;
  readonly textInsetL?: number;
  readonly textAnchor?: "t" | "ctr" | "b";
  /** Every text box says it. The text of diagrams was fitted when it was drawn. */
  readonly textAutofit?: "sp" | "none";
  readonly textWrap?: "square" | "none";
  readonly textUpright?: boolean;
  /** The shape into which the text is bent, as the file names it. */
  readonly textWarp?: { readonly preset: string; readonly adjust: readonly (number | undefined)[] };
  readonly defaultTextColor?: string;
  readonly vmlTextBox?: boolean;
  /** An outline that the author drew leaves this room for text. */
  readonly textRect?: TextRect;
  /** The text fills all these rectangles together, and shows nowhere else. */
  readonly vmlTextRects?: readonly TextRect[];
}
