// Lines as they stay: every item in its place, ready for painting, for the text layer
// and for pagination. Points; y grows downwards. Ranges count UTF-16 units of the
// paragraph's text, in which objects and tabs are one unit long.

import type { FaceDecoration } from "@orvane/core/fonts/font-metric-profile";
import type { TextChange } from "@orvane/core/models/deleted-revision";
import type { Border, PositionTabRun } from "@orvane/core/models/word-text";
import type { PointPt, RectPt } from "../rects.ts";
import type { ResourceOrientation } from "../runs/text-environment.ts";
import type { SegmentStyle } from "../segments/segment-records.ts";
import type {
  BaseDirection,
  FontBox,
  FontRoute,
  InkBounds,
  ShapedCluster,
  ShapeRequest,
  TextRange,
} from "../shaping/shaping-records.ts";
import type { BorderLine } from "./border-lines.ts";
import type { TextLine } from "./text-line.ts";

/** Most lines of text get their places when they are first read. */
export type RetainedLine = PlacedLine | TextLine;

/** The room that a line needs no longer where a page ends below it. */
export interface LineLeading {
  /** The grid's share below the line, which the end of a paragraph may give back. */
  readonly gridAfterLeadingPt?: number;
  /** What a multiple of the single line adds below it. */
  readonly pageEdgeOverhangPt?: number;
}

export interface PlacedLine extends LineLeading {
  /** The part of the paragraph's text that stands on the line. */
  readonly range: TextRange;
  readonly bounds: RectPt;
  readonly baselinePt: number;
  /** How much further down the next line begins. */
  readonly advancePt: number;
  /** The width that justification has added to the line. */
  readonly justificationExpansionPt?: number;
  /** What stands on the line, from left to right. */
  readonly placements: readonly RetainedPlacement[];
  /** The line ends because its author broke it, and not because it is full. */
  readonly endsWithBreak?: boolean;
  /**
   * The free space beside floats in which the line stands. A line on both sides of a float
   * has a rectangle for each part, too.
   */
  readonly wrapBounds?: RectPt;
  readonly wrapFragments?: readonly RectPt[];
  readonly barTabRules?: readonly DecorationLine[];
}

export type RetainedPlacement =
  TextPlacement | TabPlacement | ResourcePlacement | DrawingPlacement | AnchorHostPlacement;

interface PlacementBase {
  readonly range: TextRange;
  /** The place on the page that selections and searches mark. */
  readonly bounds: RectPt;
  readonly sourceRunIndex?: number;
}

export interface TabPlacement extends PlacementBase {
  readonly kind: "tab";
  readonly advancePt: number;
  readonly leader?: PositionTabRun["leader"];
  readonly leaderGlyphs?: readonly PositionedGlyph[];
  readonly decorations?: readonly DecorationLine[];
  readonly highlightFragments?: TextPlacement["highlightFragments"];
  readonly runBorder?: Border;
  readonly runBorderFragments?: TextPlacement["runBorderFragments"];
}

export interface ResourcePlacement extends PlacementBase, ClippedObject {
  readonly kind: "resource";
  /** The painter finds the picture, chart or formula by this key. */
  readonly resourceKey: string;
  readonly resourceKind: "image" | "chart" | "math" | "picture-bullet";
  readonly orientation?: ResourceOrientation;
  readonly rotationDeg?: number;
  readonly advancePt: number;
}
/** A shape in the line, or the place of something that could not be had. */
interface DrawingPlacement extends PlacementBase, ClippedObject {
  readonly kind: "drawing";
  readonly drawingId: string;
  readonly orientation?: ResourceOrientation;
  readonly unavailableResourceKind?: "image" | "chart";
  readonly advancePt: number;
}
interface ClippedObject {
  /** The part of the object that lies within the line, and alone is seen, from the object's top. */
  readonly lineClip?: { readonly topPt: number; readonly bottomPt: number };
  /** The object is seen where it reaches beyond its table cell. */
  readonly escapesCellClip?: true;
}

interface AnchorHostPlacement extends PlacementBase {
  readonly kind: "anchor-host";
  readonly baselinePt: number;
  readonly anchorOccurrenceId?: string;
  readonly noteReference?: NoteReference;
}
export interface NoteReference {
  readonly kind: "footnote" | "endnote";
  readonly id: string;
}

/** What text has in common before and after it is placed. */
export interface RetainedText {
  readonly kind: "text";
  readonly range: TextRange;
  readonly text: string;
  /** A number in front of a paragraph and the result of a field are not the author's own words. */
  readonly role: "content" | "numbering-marker" | "field-result";
  readonly sourceRunIndex?: number;
  /** The runs that the text was merged from, if there are several. */
  readonly sourceRuns?: readonly SourceRun[];
  readonly noteReference?: NoteReference;
  readonly hyperlink?: SegmentStyle["hyperlink"];
  /** What a tracked change did to the text, while changes are shown. */
  readonly change?: TextChange | "formatting";
  readonly fontRoute: FontRoute;
  readonly fontSizePt: number;
  readonly fontWeight: number;
  readonly fontStyle: string;
  readonly color: TextColor;
  readonly letterEdge?: SegmentStyle["letterEdge"];
  readonly highlight?: string;
  readonly background?: string;
  readonly runBorder?: Border;
  readonly clusters: readonly RetainedCluster[];
  readonly ruby?: RetainedRuby;
  /** The text stands below a guide. */
  readonly rubyBasePiece?: true;
  readonly tateChuYoko?: true;
  /** The text is a hyphen that shows only because the line ends here. */
  readonly optionalHyphenGlyph?: true;
  readonly trailingSpaceCompressionPt?: number;
}

/** The part of a text that came from one run. What a field shows depends on `dependency`. */
export interface SourceRun {
  readonly sourceRunIndex: number;
  readonly range: TextRange;
  readonly role?: "field-result";
  readonly dependency?: string;
}

export interface TextPlacement extends RetainedText {
  /** Where drawing starts. Text from right to left starts behind its trailing spaces. */
  readonly origin: PointPt;
  readonly bounds: RectPt;
  readonly highlightBounds: RectPt;
  readonly advancePt: number;
  readonly direction: BaseDirection;
  /** The calls that draw the text, in order. */
  readonly paintOps: readonly TextPaintOp[];
  readonly decorations: readonly DecorationLine[];
  readonly emphasisGlyphs?: readonly PositionedGlyph[];
  readonly highlightFragments?: readonly { readonly rect: RectPt; readonly color: string }[];
  readonly runBorderFragments?: readonly BorderLine[];
  /** Justification left this room behind the text. */
  readonly ownedTrailingSlackPt?: number;
}

/**
 * A grapheme, or several that are drawn as one. Ranges count from the text's start, offsets
 * from where its pen starts.
 */
export interface RetainedCluster extends ShapedCluster {
  /** The width of the glyph itself, where its cell is wider or narrower. */
  readonly glyphAdvancePt?: number;
}

/** One call that draws text. */
export interface TextPaintOp {
  readonly text: string;
  /** The part of the text that this call draws, counted from the text's start. */
  readonly range: TextRange;
  readonly offset: PointPt;
  readonly direction: BaseDirection;
  readonly letterSpacingPt: number;
  readonly kerning: "normal" | "none";
  /** Letters at the ends are joined to those of other calls, as in Arabic. */
  readonly joinsPrevious?: boolean;
  readonly joinsNext?: boolean;
  /** Letters are drawn so many times as wide as usual. */
  readonly scaleX: number;
  readonly scaleY?: number;
  readonly writingMode: "horizontal-tb" | "vertical-rl" | "vertical-lr";
  readonly glyphOrientation?: "upright" | "sideways" | "rotate";
  readonly glyphOffsetPt?: PointPt;
  readonly verticalFeature?: true;
  /** The text holds strokes that only stretch it. They are no part of what is copied. */
  readonly sourceMapping?: "kashida";
  readonly inkBounds?: InkBounds;
  readonly blockAxisInkBounds?: { readonly startPt: number; readonly endPt: number };
}

export interface RetainedRuby {
  readonly text: string;
  readonly paintOps: readonly RubyPaintOp[];
}
export interface RubyPaintOp extends Omit<TextPaintOp, "offset" | "letterSpacingPt"> {
  readonly origin: PointPt;
  readonly advancePt?: number;
  readonly fontRoute: FontRoute;
  readonly fontSizePt: number;
  readonly fontWeight: number;
  readonly fontStyle: string;
  readonly faceBoxPt?: FontBox;
}

export type TextColor =
  | { readonly kind: "explicit"; readonly color: string }
  /** Black or white, whichever can be read. */
  | { readonly kind: "auto" }
  | { readonly kind: "default" };

export interface DecorationLine {
  readonly kind: "underline" | "strikethrough" | "overline" | "border";
  readonly from: PointPt;
  readonly to: PointPt;
  /** Without a colour, the line has that of its text, which may depend on the ground. */
  readonly color?: string;
  readonly widthPt: number;
  readonly style: "solid" | "dotted" | "dashed" | "wavy";
  readonly authoredStyle?: string;
  /** That of raised or lowered letters goes on as the line beside it. */
  readonly yields?: boolean;
  readonly dashPatternPt?: readonly number[];
  /** The points of a wavy line. */
  readonly path?: readonly PointPt[];
}

export interface PositionedGlyph {
  readonly text: string;
  readonly origin: PointPt;
  readonly color: TextColor;
  readonly fontRoute: FontRoute;
  readonly fontSizePt: number;
  readonly fontWeight: number;
  readonly fontStyle: string;
  readonly glyphOrientation?: TextPaintOp["glyphOrientation"];
}

/** An item of a line that is about to be placed. */
export type RetainedSegment =
  | RetainedTextSegment
  | RetainedTabSegment
  | RetainedObjectSegment
  | (Omit<AnchorHostPlacement, "bounds" | "baselinePt"> & { readonly measuredWidthPt: 0 });

export interface RetainedTextSegment extends RetainedText {
  readonly measuredWidthPt: number;
  readonly rtl: boolean;
  readonly digitsAsAN: boolean;
  readonly textShapeRequest: ShapeRequest;
  readonly basePaintOps: readonly TextPaintOp[];
  /** How far the text stands below the line's baseline. */
  readonly baselineShiftPt: number;
  readonly selectedFaceFontBox?: FontBox;
  readonly retainedGeometry?: RetainedTypography;
  /** All pieces of text under one guide have the same object here. */
  readonly rubyCell?: object;
  /** Neither justification nor strokes between letters may widen the text. */
  readonly fixedPitch: boolean;
  readonly fitText?: { readonly regionIndex: number; readonly trailingPadPt: number };
  /** In the cells of a grid, the last glyph ends here, from where the pen starts. */
  readonly glyphEndPt?: number;
  readonly autoSpace?: { readonly appliedPt: number; readonly naturalPt: number };
  readonly leadingSeamPairPt?: number;
}

/** Lines under, through and beside the text are as thick and as far away as these glyphs say. */
export interface RetainedTypography {
  readonly base: TypographyProbe;
  readonly fontRule?: { readonly geometry: FaceDecoration; readonly sizePt: number };
  readonly underline?: {
    readonly probe: TypographyProbe;
    readonly color?: string;
    readonly authoredStyle?: string;
    readonly yields?: boolean;
  };
  readonly strike?: {
    readonly probe: TypographyProbe;
    readonly doubleProbe?: TypographyProbe;
    readonly color?: string;
  };
  readonly emphasis?: {
    readonly authored: NonNullable<SegmentStyle["emphasisMark"]>;
    readonly mark: Omit<PositionedGlyph, "origin"> & { readonly inkBounds: InkBounds };
    /** What each cluster covers. The emphasis mark of a cluster stands above it. */
    readonly clusterInk: readonly InkBounds[];
    /** High and deep letters of the font, which no mark stands nearer than. */
    readonly lineInk: InkBounds;
  };
}
export interface TypographyProbe extends FontBox {
  readonly inkBounds?: InkBounds;
}

export interface RetainedTabSegment {
  readonly kind: "tab";
  readonly range: TextRange;
  readonly sourceRunIndex?: number;
  readonly measuredWidthPt: number;
  readonly leader?: PositionTabRun["leader"];
  readonly alignedGapLimitPt?: number;
  readonly highlight?: string;
  readonly background?: string;
  readonly runBorder?: Border;
  /** How far the text around the tab stands below the line's baseline. */
  readonly baselineShiftPt: number;
  readonly retainedGeometry?: RetainedTypography;
  readonly leaderShape?: Omit<PositionedGlyph, "origin"> & { readonly advancePt: number };
}

export type RetainedObjectSegment = (
  | Omit<ResourcePlacement, "bounds" | "lineClip" | "advancePt">
  | Omit<DrawingPlacement, "bounds" | "lineClip" | "advancePt">
) & {
  readonly measuredWidthPt: number;
  readonly widthPt: number;
  readonly heightPt: number;
  /** Where the object begins, from the line's baseline. */
  readonly topOffsetPt: number;
  readonly leftOffsetPt?: number;
  readonly clipToLine?: true;
};

/** Where each run that is shown begins in the paragraph's text, by the index of the run. */
export type RunStarts = ReadonlyMap<number, number>;
