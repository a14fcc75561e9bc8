// A paragraph's runs are cut into segments: the smallest pieces that a line is built
// of. Lengths are points. What never changes is shared between the segments of a run
// (`style`) and of a face (`face`); the rest belongs to the segment, and the line
// breaker writes to it. Offsets count UTF-16 units.

import type { FaceDecoration } from "@orvane/core/fonts/font-metric-profile";
import type {
  CombinedText,
  MathRun,
  PositionTabRun,
  Revision,
  Ruby,
  RubyGuideRun,
} from "@orvane/core/models/word-text";
import type { ParagraphImageRun, ParagraphTextRun } from "../runs/paragraph-run.ts";
import type {
  FaceSource,
  FontBox,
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
  /** The segment's width on its line, with all that widens or narrows it there. */
  measuredWidth: number;
  /** The run that the segment was cut from. Of merged runs it is the first. */
  readonly sourceRunIndex?: number;
  /**
   * Where the segment begins among those of the paragraph. The line breaker sets it when it
   * starts.
   */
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
  /** Text that is shaped as complex script has the size that its run sets for that. */
  readonly fontSize: number;
  readonly bold: boolean;
  readonly italic: boolean;
  readonly rtl?: boolean;
  /** The text is raised by so much, or lowered when this is negative. */
  readonly position: number;
  /** Raised text makes its line higher. */
  readonly positionExtendsLineBox: boolean;
  readonly charSpacing: number;
  readonly charScale: number;
  /** Letters are kerned from this font size on. */
  readonly kerning?: number;
  readonly trackChangesMarkup?: Pick<Revision, "kind"> & { readonly authorColor: string };
  readonly hyperlink?:
    | { readonly kind: "external"; readonly url: string }
    | { readonly kind: "internal"; readonly ref: string };
  /** The text stands upright inside a vertical line. It may be squeezed to fit into it. */
  readonly tateChuYoko?: boolean;
  readonly tateChuYokoCompress?: boolean;
  /** The text stands in two small lines. */
  readonly combined?: CombinedText;
  /** The run stands in a vertical line of East Asian text. */
  readonly verticalRun?: boolean;
  /**
   * The text box around it has vertical lines, in which East Asian characters stand upright
   * or lie.
   */
  readonly verticalFrameRun?: "upright" | "rotated";
}

/** The font that a segment is set in, and what its line box owes to that font. */
export interface SegmentFace {
  readonly fontFamily?: string;
  /** The family that the document asks for. `fontFamily` is the one that was found. */
  readonly authoredFontFamily?: string;
  readonly fontSource: FaceSource;
  /** How a canvas is asked for the font. */
  readonly fontRoute: FontRoute;
  readonly installedFamily?: true;
  /** The font is a genuine one of an office application, so that its known figures hold. */
  readonly authoredReferenceMetricAllowed: boolean;
  /** The ratios come from the face itself, or from the built-in table of well-known fonts. */
  readonly verticalMetric?: "resource" | "reference";
  /** A single line is this many times as high as the font size. */
  readonly lineHeightRatio?: number;
  readonly eastAsianLineHeightRatio?: number;
  /** The machine sets a font in lines of this height if nothing tells its own ratio. */
  readonly probedLineHeightRatio?: number;
  readonly designAscentRatio?: number;
  readonly designDescentRatio?: number;
  /** Whether the font is made for East Asian text. It is absent when nobody can tell. */
  readonly farEastCodePage?: boolean;
  readonly referenceFontDecoration?: FaceDecoration;
  /** The run's East Asian font. None of its lines is lower than a line of this font. */
  readonly eaFloorFamily?: string;
  readonly eaFloorLineHeightRatio?: number;
  readonly eaFloorEastAsianLineHeightRatio?: number;
}

export interface TextSegment extends SegmentBase, MeasuredText {
  readonly kind: "text";
  /**
   * The text as it is drawn: capitals are applied, and characters of symbol fonts replaced.
   * It is empty where only the font matters.
   */
  readonly text: string;
  readonly script: FontSlot;
  readonly style: SegmentStyle;
  readonly face: SegmentFace;
  /** What the text layout service is asked about this segment. */
  textShapeRequest: ShapeRequest;
  /** The segment gives its line a height and takes no room. */
  readonly metricOnly?: true;
  /** The letter that is measured for the height of a segment with `metricOnly`. */
  readonly metricProbeText?: string;
  /** The text counts as East Asian where its line gets a height. */
  readonly metricEastAsian?: boolean;
  /** The text's capitals are made of small letters. */
  readonly smallCaps?: boolean;
  /** Digits are ordered as Arabic ones, which matters where directions meet. */
  readonly digitsAsAN?: boolean;

  /** The runs that were merged into this text, and the offset in them at which it begins. */
  readonly sourceTextSequence?: readonly SourcePiece[];
  readonly sourceTextOffset?: number;

  /** No line ends before the segment. */
  joinPrev?: boolean;
  /** A hyphen of the author's holds the word together, which no later rule may undo. */
  hardJoinPrev?: boolean;
  /** A line may end before the segment, whatever the letters on both sides say. */
  explicitBreakBefore?: boolean;
  /**
   * Lines may end at these places, for instance inside of an address. All of them lie
   * inside the text, in order.
   */
  explicitBreaks?: readonly number[];
  /** Scripts without spaces, such as Thai, can be broken at these places. */
  seaBreaks?: readonly number[];
  noBreakRanges?: readonly TextRange[];

  /** An optional hyphen has no width. The segment turns into this one when a line ends with it. */
  optionalHyphen?: TextSegment;
  /** Places inside the text at which an optional hyphen may appear. */
  optionalHyphenBreaks?: readonly OptionalHyphenBreak[];
  /** The segment is a part of a word that holds optional hyphens. */
  optionalHyphenWord?: boolean;
  /** The segment is an optional hyphen that shows, at the end of its line. */
  optionalHyphenGlyph?: true;

  /**
   * The space between East Asian and other text that is wanted here. `autoSpaceLeadingPt`
   * is what the line has room for.
   */
  autoSpaceBeforePt?: number;
  autoSpaceLeadingPt?: number;
  autoSpaceCompressible?: boolean;
  /**
   * Each entry tells how much the mark that ends at its place can give up. The places are in
   * order.
   */
  punctuationCompressions?: readonly WidthAdjustment[];
  spaceAdjustmentPt?: number;
  widthBalanceGridDeltaFactor?: 0.5 | 1;
  /**
   * Spaces of a full line may shrink to half the average width of a letter, which is this
   * many times the font size.
   */
  latinSpaceAverageWidthRatio?: number;
  mixedSpaceAverageWidthRatio?: number;

  /** The text belongs to some that is stretched to a fixed width. */
  fitText?: FitTextMember;
  /** The guide text that stands above this segment and those that follow in its group. */
  ruby?: RubyText;
  rubyGroup?: RubyGroup;
  rubyPieceIndex?: number;
  /** These segments stand on one line together or not at all. */
  placedUnit?: readonly TextSegment[];
  placedUnitIndex?: number;
  /**
   * Wide spaces at the end of the paragraph: how many are in this segment, and how many
   * from here to the end.
   */
  finalIdeographicSpaces?: {
    readonly own: number;
    readonly toEnd: number;
    readonly isStart: boolean;
  };

  /** How far the text stands from the common raise of its line. */
  lineRelativePosition?: number;
}

/**
 * What is known once a segment is measured or stands on a line. A slice of the segment
 * starts without it.
 */
export interface MeasuredText {
  /** The kerning between the segment and the one before it. */
  leadingWordBoundaryPt?: number;
  shapedClusters?: readonly ShapedCluster[];
  selectedFaceInkBounds?: InkBounds;
  selectedFaceFontBox?: FontBox;
  snapGrid?: SnapGridPlace;
  /** So much did the spaces behind the word give up for the line. */
  latinSpaceCompressionPt?: number;
  /** The share of `punctuationCompressions` that the line needs. */
  punctuationShare?: number;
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
  /** So much of the first run's text lies before the span. */
  readonly firstOffset?: number;
  /** So much of the text of the run `endRun` still belongs to the span. */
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
  /** The mark is narrow on any line. Others give up only what their line needs. */
  readonly isSettled?: true;
}

/** Runs of one id are spread over a width that their author chose. */
export interface FitTextMember {
  readonly regionIndex: number;
  readonly widthPt: number;
  /** The room that is added between two letters. */
  perGapPt: number;
  /** Letters are this many times as wide as their run already makes them. */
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
  /** The widths of the text below, of the guide, and of both together on the line. */
  readonly basePt: number;
  readonly guidePt: number;
  readonly advancePt: number;
  /** A base that is narrower than its guide stands somewhere inside. */
  readonly baseOffsetPt: number;
  /**
   * The distance from the baseline up to the guide. In vertical lines it runs from the
   * middle of the base sideways.
   */
  readonly raisePt: number;
  /** How far the guide reaches beyond `raisePt`. */
  readonly headPt: number;
  /** Units stand in the order in which they are seen. */
  readonly units: readonly RubyUnit[];
  /** The pieces of the base that are seen first and last. */
  readonly firstPieceIndex: number;
  readonly lastPieceIndex: number;
}
/** A part of the guide that is drawn by itself. */
export interface RubyUnit extends TextRange {
  readonly text: string;
  readonly advancePt: number;
  /** Where the unit begins, from the start of the guide. */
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
  /** The run that the tab stands in says how lines along it are drawn. */
  readonly style?: SegmentStyle;
  readonly textShapeRequest?: ShapeRequest;
  readonly sourceTextSequence?: readonly SourcePiece[];
  readonly sourceTextOffset?: number;
  /** A letter of the tab's font, which gives the line its height. */
  readonly metricProbe?: TextSegment;
  /** The tab leads to a fixed place, and not to the next stop. */
  readonly ptab?: Pick<PositionTabRun, "alignment" | "relativeTo">;
  /** Beside a float, stops move along with the line. */
  readonly displacedFloatTabFrame?: boolean;
  /** What the gap is filled with, such as dots. */
  leader?: PositionTabRun["leader"];
  resolvedAlignment?: string;
  /** The tab may still grow to this width when its text turns out to fit. */
  alignedGapLimit?: number;
  /** The width that the tab has on a line from right to left, where it is known last. */
  readingGap?: number;
  /** The text behind the tab runs on over a float. */
  windowOverflow?: boolean;
  /** The text behind the tab reaches beyond the paragraph's far indent. */
  marginAllocation?: boolean;
  /** The text up to the next tab. It ends at the stop, or stands around it. */
  alignedCell?: {
    readonly width: number;
    readonly decimal?: number;
  };
}

export interface BreakSegment extends SegmentBase {
  readonly kind: "break";
  readonly fontSize: number;
  /** A letter of the font around the break, which gives an empty line its height. */
  readonly metricProbe?: TextSegment;
  /** The next line begins below the objects that text flows around. */
  readonly clearsObjects?: boolean;
}

export interface PictureSegment
  extends SegmentBase,
    Pick<ParagraphImageRun, "rotation" | "flipH" | "flipV"> {
  readonly kind: "picture";
  readonly content: "image" | "chart" | "shape" | "marker";
  readonly resourceKey?: string;
  /** The file lacks this picture or chart. A placeholder takes its room. */
  readonly unavailableResourceKind?: "image" | "chart";
  /** The room that the object takes, with its effects, and turned the way it stands. */
  readonly widthPt: number;
  readonly heightPt: number;
  readonly effectExtent?: readonly [left: number, top: number, right: number, bottom: number];
  /** The size of the object itself, without effects and before it is turned. */
  readonly objectSizePt?: readonly [width: number, height: number];
  /** It stays on one line with the place right before it, from which its content hangs. */
  readonly holdsRoom?: true;
  readonly positionPt?: number;
  /** Only the part is seen that lies within the line's height. */
  readonly clipToLine?: boolean;
  readonly inlineOffsetYPt?: number;
  /**
   * The single line of the paragraph's mark, or of the object's own font. The paragraph's
   * layout fills in all three, since they depend on the paragraph.
   */
  paragraphMarkSinglePt?: number;
  objectRunBaselineMinimumPt?: number;
  objectRunAdvanceMinimumPt?: number;
}

export interface MathSegment extends SegmentBase {
  readonly kind: "math";
  /** The painter finds the formula by this key. */
  readonly mathResourceKey: string;
  readonly display: boolean;
  readonly fontSize: number;
  readonly fallbackText: string;
  readonly jc?: MathRun["jc"];
  readonly mathAscent: number;
  readonly mathDescent: number;
  /** What the line keeps free above and below the formula. */
  readonly clearPt: number;
}
