// A paragraph's runs are cut into segments: the smallest pieces that a line is built
// of. Lengths are points. What never changes is shared between the segments of a run
// (`style`) and of a face (`face`); the rest belongs to the segment, and the line
// breaker writes to it. Offsets count UTF-16 units.

import type { MathRun, PositionTabRun, Ruby, RubyGuideRun } from "@orvane/core/models/word-text";
import type { ParagraphImageRun, ParagraphTextRun } from "../runs/paragraph-run.ts";
import type { MathMetrics } from "../shaping/layout-services.ts";
import type {
  FaceSource,
  FontBox,
  FontDecoration,
  FontRoute,
  FontSlot,
  InkBounds,
  ShapedCluster,
  ShapeRequest,
  TextRange,
} from "../shaping/shaping-records.ts";

export type MeasuredSegment =
  TextSegment | TabSegment | BreakSegment | PictureSegment | MathSegment;

interface SegmentBase {
  /** On its line, with all that widens or narrows it there. */
  measuredWidth: number;
  /** Of merged runs, the first. */
  readonly sourceRunIndex?: number;
  /** Where the segment begins among those of the paragraph; set once breaking starts. */
  src?: SourceBoundary;
}

/** Where a line ends and the next one goes on. */
export interface SourceBoundary {
  readonly segIndex: number;
  readonly charOffset: number;
  /** What is left is the empty line after a line break. */
  readonly trailingEmptyLine?: true;
}

/** All that a run says about how its text is set and painted. */
export interface SegmentStyle
  extends Pick<
    ParagraphTextRun,
    | "underline"
    | "underlineStyle"
    | "underlineColor"
    | "strikethrough"
    | "doubleStrikethrough"
    | "color"
    | "colorAuto"
    | "highlight"
    | "background"
    | "border"
    | "emphasisMark"
    | "letterEdge"
    | "vertAlign"
    | "snapToGrid"
    | "langEastAsia"
    | "langBidi"
    | "textBoxLineFloor"
    | "textBoxVertical"
  > {
  /** Of complex scripts where the piece is shaped as one. */
  readonly fontSize: number;
  readonly bold: boolean;
  readonly italic: boolean;
  readonly rtl?: boolean;
  /** Raised, or lowered when negative. */
  readonly position: number;
  readonly positionExtendsLineBox: boolean;
  readonly charSpacing: number;
  readonly charScale: number;
  /** The size from which on the run is kerned. */
  readonly kerning?: number;
  readonly trackChangesMarkup?: { readonly kind: string; readonly authorColor: string };
  readonly hyperlink?:
    | { readonly kind: "external"; readonly url: string }
    | { readonly kind: "internal"; readonly ref: string };
  /** Horizontal text inside a vertical line, and whether it is squeezed into it. */
  readonly tateChuYoko?: boolean;
  readonly tateChuYokoCompress?: boolean;
  /** A vertical line of East Asian text. */
  readonly verticalRun?: boolean;
  readonly verticalFrameRun?: "upright" | "rotated";
}

/** The font that a segment is set in, and what its line box owes to that font. */
export interface SegmentFace {
  readonly fontFamily?: string;
  readonly authoredFontFamily?: string;
  readonly fontSource: FaceSource;
  readonly fontRoute: FontRoute;
  readonly installedFamily?: true;
  readonly authoredReferenceMetricAllowed: boolean;
  /** Whose figures the ratios are: the face's own, or those of the built-in table. */
  readonly verticalMetric?: "resource" | "reference";
  readonly lineHeightRatio?: number;
  readonly eastAsianLineHeightRatio?: number;
  /** The single line that the machine gives the font, which has no ratio of its own. */
  readonly probedLineHeightRatio?: number;
  readonly designAscentRatio?: number;
  readonly designDescentRatio?: number;
  /** Absent when nobody can tell. */
  readonly farEastCodePage?: boolean;
  readonly referenceFontDecoration?: FontDecoration;
  /** The run's East Asian font, below whose line height no line of it falls. */
  readonly eaFloorFamily?: string;
  readonly eaFloorLineHeightRatio?: number;
  readonly eaFloorEastAsianLineHeightRatio?: number;
}

export interface TextSegment extends SegmentBase, MeasuredText {
  readonly kind: "text";
  /** After capitals and symbol fonts; empty where only the font matters. */
  readonly text: string;
  readonly script: FontSlot;
  readonly style: SegmentStyle;
  readonly face: SegmentFace;
  textShapeRequest: ShapeRequest;
  /** Gives a line its height and takes no room. */
  readonly metricOnly?: true;
  readonly metricProbeText?: string;
  /** For its line box the text counts as East Asian. */
  readonly metricEastAsian?: boolean;
  /** Capitals made of small letters. */
  readonly smallCaps?: boolean;
  readonly digitsAsAN?: boolean;

  /** The runs that were merged, and where this text begins in them. */
  readonly sourceTextSequence?: readonly SourcePiece[];
  readonly sourceTextOffset?: number;

  /** No line ends before the segment; nor may any later rule allow it. */
  joinPrev?: boolean;
  hardJoinPrev?: boolean;
  explicitBreakBefore?: boolean;
  /** Offsets strictly inside the text, ascending. */
  explicitBreaks?: readonly number[];
  seaBreaks?: readonly number[];
  noBreakRanges?: readonly TextRange[];

  /** The hyphen that this segment of no width stands for. */
  optionalHyphen?: TextSegment;
  optionalHyphenBreaks?: readonly OptionalHyphenBreak[];
  /** A part of a word with such hyphens. */
  optionalHyphenWord?: boolean;
  /** The hyphen itself, at the end of its line. */
  optionalHyphenGlyph?: true;

  /** Between East Asian and other text: as wanted, and as applied on the line. */
  autoSpaceBeforePt?: number;
  autoSpaceLeadingPt?: number;
  autoSpaceCompressible?: boolean;
  /** Each narrows the grapheme that ends there; ascending. */
  punctuationCompressions?: readonly WidthAdjustment[];
  spaceAdjustmentPt?: number;
  widthBalanceGridDeltaFactor?: 0.5 | 1;
  latinSpaceAverageWidthRatio?: number;
  mixedSpaceAverageWidthRatio?: number;

  fitText?: FitTextMember;
  ruby?: RubyText;
  rubyGroup?: RubyGroup;
  rubyPieceIndex?: number;
  /** Segments that are placed on one line or not at all. */
  placedUnit?: readonly TextSegment[];
  placedUnitIndex?: number;
  /** U+3000 at the paragraph's end, counted from here to the end. */
  finalIdeographicSpaces?: {
    readonly own: number;
    readonly toEnd: number;
    readonly isStart: boolean;
  };

  /** How far the text stands from the common raise of its line. */
  lineRelativePosition?: number;
}

/** Known once a segment is measured or stands on a line; a slice of it starts afresh. */
export interface MeasuredText {
  /** The kerning between the segment and the one before it. */
  leadingWordBoundaryPt?: number;
  shapedClusters?: readonly ShapedCluster[];
  selectedFaceInkBounds?: InkBounds;
  selectedFaceFontBox?: FontBox;
  snapGrid?: SnapGridPlace;
  /** What the spaces behind the word gave up for the line. */
  latinSpaceCompressionPt?: number;
}

/** Where a grid of characters has put the segment. */
export interface SnapGridPlace {
  readonly class: "eastAsia" | "complexScript" | "latin";
  readonly cellPitchPt: number;
  leadingPadPt: number;
  trailingPadPt: number;
  /** How many cells each grapheme fills. */
  readonly clusterCells?: readonly number[];
}

/** Some runs of a paragraph, of which the outer ones may be cut. */
export interface RunSpan {
  readonly firstRun: number;
  readonly endRun: number;
  /** How much of the first run's text comes before. */
  readonly firstOffset?: number;
  /** How much of the text of the run at the end belongs to them. */
  readonly endOffset?: number;
}

export interface SourcePiece extends TextRange {
  readonly runIndex: number;
}
export interface OptionalHyphenBreak {
  readonly offset: number;
  readonly glyph: TextSegment;
}
export interface WidthAdjustment {
  readonly end: number;
  readonly adjustmentPt: number;
}

/** Runs of one id are spread over a width that their author chose. */
export interface FitTextMember {
  readonly regionIndex: number;
  readonly widthPt: number;
  /** Planned when breaking starts; the scale goes on top of the run's own. */
  perGapPt: number;
  glyphScale: number;
  trailingPadPt: number;
  isStart: boolean;
  isEnd: boolean;
}

/** A guide text, set over the text it belongs to. */
export interface RubyText extends Ruby {
  readonly guideRuns?: readonly RubyGuideRun[];
}
export interface RubyGroup {
  readonly ruby: RubyText;
  readonly pieces: TextSegment[];
  readonly baseRtl: boolean;
  cell?: RubyCell;
}
/** What a guide makes of its base on the line. */
export interface RubyCell {
  readonly basePt: number;
  readonly guidePt: number;
  readonly advancePt: number;
  /** A base that is narrower than its guide stands somewhere inside. */
  readonly baseOffsetPt: number;
  /** Above the baseline; in vertical lines beside the middle of the base. */
  readonly raisePt: number;
  /** How far the guide reaches from there. */
  readonly headPt: number;
  /** In the order in which they are seen. */
  readonly units: readonly RubyUnit[];
  /** The pieces of the base that are seen first and last. */
  readonly firstPieceIndex: number;
  readonly lastPieceIndex: number;
}
/** A part of the guide that is drawn by itself. */
export interface RubyUnit extends TextRange {
  readonly text: string;
  readonly advancePt: number;
  /** From the start of the guide. */
  readonly penPt: number;
  readonly fontRoute: FontRoute;
  readonly fontWeight: number;
  readonly fontStyle: string;
  readonly kerning: "normal" | "none";
  readonly faceBoxPt?: FontBox;
  readonly orientation?: "upright" | "sideways" | "rotate";
  readonly verticalFeature?: true | undefined;
  readonly drawOffsetPt?: { readonly xPt: number; readonly yPt: number };
}

export interface TabSegment extends SegmentBase {
  readonly kind: "tab";
  readonly fontSize: number;
  readonly bold?: boolean;
  readonly italic?: boolean;
  /** Of the run that it stands in, for what is drawn along it. */
  readonly style?: SegmentStyle;
  readonly textShapeRequest?: ShapeRequest;
  readonly sourceTextSequence?: readonly SourcePiece[];
  readonly sourceTextOffset?: number;
  /** A letter of the font that it stands in, which gives the line its height. */
  readonly metricProbe?: TextSegment;
  /** To a fixed place instead of the next stop. */
  readonly ptab?: Pick<PositionTabRun, "alignment" | "relativeTo">;
  /** Beside a float the stops move along with the line. */
  readonly displacedFloatTabFrame?: boolean;
  leader?: PositionTabRun["leader"];
  resolvedAlignment?: string;
  /** How wide the tab may still grow when its text turns out to fit. */
  alignedGapLimit?: number;
  /** Settled in reading order, on lines from right to left. */
  readingGap?: number;
  /** Its text runs on over a float. */
  windowOverflow?: boolean;
  marginAllocation?: boolean;
  /** The text after the tab, which ends at the stop or pulls the tab back. */
  alignedCell?: {
    readonly width: number;
    readonly decimal?: number;
  };
}

export interface BreakSegment extends SegmentBase {
  readonly kind: "break";
  readonly fontSize: number;
  /** The font around the break, which gives an empty line its height. */
  readonly metricProbe?: TextSegment;
  readonly clearsObjects?: boolean;
}

export interface PictureSegment
  extends SegmentBase,
    Pick<ParagraphImageRun, "rotation" | "flipH" | "flipV"> {
  readonly kind: "picture";
  readonly content: "image" | "chart" | "shape" | "marker";
  readonly resourceKey?: string;
  /** What could not be had; a placeholder takes its room. */
  readonly unavailableResourceKind?: "image" | "chart";
  /** With effects and turned the way it stands. */
  readonly widthPt: number;
  readonly heightPt: number;
  readonly effectExtent?: readonly [left: number, top: number, right: number, bottom: number];
  readonly objectSizePt?: readonly [width: number, height: number];
  readonly anchor: boolean;
  readonly positionPt?: number;
  readonly clipToLine?: boolean;
  readonly inlineOffsetXPt?: number;
  readonly inlineOffsetYPt?: number;
  /** Written by the paragraph's layout, which knows the paragraph mark. */
  paragraphMarkSinglePt?: number;
  objectRunBaselineMinimumPt?: number;
  objectRunAdvanceMinimumPt?: number;
}

export interface MathSegment extends SegmentBase {
  readonly kind: "math";
  readonly mathResourceKey: string;
  readonly mathMetadata?: MathMetrics;
  readonly display: boolean;
  readonly fontSize: number;
  readonly fallbackText: string;
  readonly jc?: MathRun["jc"];
  mathAscent: number;
  mathDescent: number;
}
