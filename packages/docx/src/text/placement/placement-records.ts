// Lines as they stay: every item in its place, ready for painting, for the text layer
// and for pagination. Points; y grows downwards. Ranges count UTF-16 units of the
// paragraph's text, in which objects and tabs are one unit long.

import type { Border, PositionTabRun } from "@orvane/core/models/word-text";
import type { BorderLine } from "../../blocks/border-lines.ts";
import type { Point, Rect } from "../rects.ts";
import type { ResourceOrientation } from "../runs/text-environment.ts";
import type { SegmentStyle } from "../segments/segment-records.ts";
import type {
  BaseDirection,
  FontBox,
  FontDecoration,
  FontRoute,
  InkBounds,
  ShapedCluster,
  ShapeRequest,
  TextRange,
} from "../shaping/shaping-records.ts";

export interface RetainedLine {
  readonly range: TextRange;
  readonly bounds: Rect;
  readonly baselinePt: number;
  readonly advancePt: number;
  /** What justification added. */
  readonly justificationExpansionPt?: number;
  /** From left to right. */
  readonly placements: readonly RetainedPlacement[];
  /** The author broke it, not its width. */
  readonly endsWithBreak?: boolean;
  /** The grid's share below the line, which the end of a paragraph may give back. */
  readonly gridAfterLeadingPt?: number;
  /** The window between floats, or the windows of both pieces of the line. */
  readonly wrapBounds?: Rect;
  readonly wrapFragments?: readonly Rect[];
  readonly barTabRules?: readonly DecorationLine[];
}

export type RetainedPlacement =
  TextPlacement | TabPlacement | ResourcePlacement | DrawingPlacement | AnchorHostPlacement;

interface PlacementBase {
  readonly range: TextRange;
  readonly bounds: Rect;
  readonly sourceRunIndex?: number;
}

export interface TabPlacement extends PlacementBase {
  readonly kind: "tab";
  readonly advancePt: number;
  readonly leader?: PositionTabRun["leader"];
  readonly leaderGlyphs?: readonly PositionedGlyph[];
  readonly decorations?: readonly DecorationLine[];
}

export interface ResourcePlacement extends PlacementBase, ClippedObject {
  readonly kind: "resource";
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
  readonly unavailableResourceKind?: "image" | "chart";
  readonly advancePt: number;
}
interface ClippedObject {
  /** The line's box, from the object's top. */
  readonly lineClip?: { readonly topPt: number; readonly bottomPt: number };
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
  readonly role: "content" | "numbering-marker" | "field-result";
  readonly sourceRunIndex?: number;
  readonly sourceRuns?: readonly SourceRun[];
  readonly noteReference?: NoteReference;
  readonly hyperlink?: SegmentStyle["hyperlink"];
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
  readonly rubyBasePiece?: true;
  readonly tateChuYoko?: true;
  readonly optionalHyphenGlyph?: true;
  readonly trailingSpaceCompressionPt?: number;
}

/** A piece of one run; a field's result depends on what the field shows. */
export interface SourceRun {
  readonly sourceRunIndex: number;
  readonly range: TextRange;
  readonly role?: "field-result";
  readonly dependency?: string;
}

export interface TextPlacement extends RetainedText {
  /** Where drawing starts: for text from right to left, behind its trailing spaces. */
  readonly origin: Point;
  readonly bounds: Rect;
  readonly highlightBounds: Rect;
  readonly advancePt: number;
  readonly direction: BaseDirection;
  readonly paintOps: readonly TextPaintOp[];
  readonly decorations: readonly DecorationLine[];
  readonly emphasisGlyphs?: readonly PositionedGlyph[];
  readonly highlightFragments?: readonly { readonly rect: Rect; readonly color: string }[];
  readonly runBorderFragments?: readonly BorderLine[];
  /** Room that justification left behind the text. */
  readonly ownedTrailingSlackPt?: number;
}

/** A grapheme, or what is drawn as one. Ranges count from the text's start, offsets from its pen. */
export interface RetainedCluster extends ShapedCluster {
  /** Of the glyph itself, where its cell is wider or narrower. */
  readonly glyphAdvancePt?: number;
}

/** One call that draws text. */
export interface TextPaintOp {
  readonly text: string;
  /** From the start of the text that it belongs to. */
  readonly range: TextRange;
  readonly offset: Point;
  readonly direction: BaseDirection;
  readonly letterSpacingPt: number;
  readonly kerning: "normal" | "none";
  /** See the text's shape request. */
  readonly joinsPrevious?: boolean;
  readonly joinsNext?: boolean;
  readonly scaleX: number;
  readonly scaleY?: number;
  readonly writingMode: "horizontal-tb" | "vertical-rl" | "vertical-lr";
  readonly glyphOrientation?: "upright" | "sideways" | "rotate";
  readonly glyphOffsetPt?: Point;
  readonly verticalFeature?: true;
  /** The text holds strokes that only stretch it. */
  readonly sourceMapping?: "kashida";
  readonly inkBounds?: InkBounds;
  readonly blockAxisInkBounds?: { readonly startPt: number; readonly endPt: number };
  readonly naturalAdvancePt?: number;
}

export interface RetainedRuby {
  readonly text: string;
  readonly paintOps: readonly RubyPaintOp[];
}
export interface RubyPaintOp extends Omit<TextPaintOp, "offset" | "letterSpacingPt"> {
  readonly origin: Point;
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
  readonly from: Point;
  readonly to: Point;
  /** Absent for that of the text, where its ground decides about it. */
  readonly color?: string;
  readonly widthPt: number;
  readonly style: "solid" | "dotted" | "dashed" | "wavy";
  readonly authoredStyle?: string;
  readonly dashPatternPt?: readonly number[];
  /** Of a wavy line. */
  readonly path?: readonly Point[];
}

export interface PositionedGlyph {
  readonly text: string;
  readonly origin: Point;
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
  /** From the line's baseline, downwards. */
  readonly baselineShiftPt: number;
  readonly selectedFaceFontBox?: FontBox;
  readonly retainedGeometry?: RetainedTypography;
  /** No line could end before it, so nothing opens there. */
  readonly joinsPrevious?: true;
  /** One for all pieces of a ruby's base. */
  readonly rubyCell?: object;
  /** Neither justification nor kashida may widen it. */
  readonly fixedPitch: boolean;
  readonly fitText?: { readonly regionIndex: number; readonly trailingPadPt: number };
  /** In the cells of a grid, where the last glyph ends, from the pen. */
  readonly glyphEndPt?: number;
  readonly autoSpace?: { readonly appliedPt: number; readonly naturalPt: number };
  readonly leadingSeamPairPt?: number;
}

/** The glyphs that lines under, through and beside the text are drawn by. */
export interface RetainedTypography {
  readonly base: TypographyProbe;
  readonly fontRule?: { readonly geometry: FontDecoration; readonly sizePt: number };
  readonly underline?: {
    readonly probe: TypographyProbe;
    readonly color?: string;
    readonly authoredStyle?: string;
  };
  readonly strike?: {
    readonly probe: TypographyProbe;
    readonly doubleProbe?: TypographyProbe;
    readonly color?: string;
  };
  readonly emphasis?: {
    readonly authored: NonNullable<SegmentStyle["emphasisMark"]>;
    readonly mark: Omit<PositionedGlyph, "origin"> & { readonly inkBounds: InkBounds };
    /** By cluster. */
    readonly clusterInk: readonly InkBounds[];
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
  /** From the line's baseline, downwards. */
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
  /** From the baseline. */
  readonly topOffsetPt: number;
  readonly leftOffsetPt?: number;
  readonly clipToLine?: true;
};

/** Where each run that is shown begins in the text, by its index. */
export type RunStarts = ReadonlyMap<number, number>;
