// What passes between those who want text measured and the text layout service.
// Offsets count UTF-16 units. Lengths are in the unit of the request's font size,
// which is points everywhere in the layout of a document.

import type { CjkLanguage } from "@orvane/core/fonts/cjk-language";
import type { FaceStyle } from "@orvane/core/fonts/font-metric-profile";
import type { FontFacts, Slots } from "@orvane/core/models/word-text";

/** Per em, downwards from the baseline. */
export interface FontDecoration {
  readonly underlineTopEm: number;
  readonly underlineThicknessEm: number;
  readonly strikeTopEm: number;
  readonly strikeThicknessEm: number;
}

/** A run names a font for each; its characters decide between them. */
export type FontSlot = keyof Slots<unknown>;
export type BaseDirection = "ltr" | "rtl";

export interface TextRange {
  readonly start: number;
  readonly end: number;
}

/** About the pen's start, upwards from the baseline. */
export interface InkBounds {
  readonly xMinPt: number;
  readonly xMaxPt: number;
  readonly ascentPt: number;
  readonly descentPt: number;
}
export interface FontBox {
  readonly ascentPt: number;
  readonly descentPt: number;
}

/** How a canvas is asked for a face. Equal fingerprints draw alike. */
export interface FontRoute {
  readonly familyList: string;
  readonly scope: "registered" | "native" | "generic";
  readonly fingerprint: string;
  /** The language that the text is drawn in, where its fonts know the difference. */
  readonly lang?: string;
}

export type FaceSource = "embedded" | "local" | "native" | "generic";

export interface ResolvedFace {
  readonly requestedFamily: string;
  readonly resolvedFamily: string;
  readonly route: FontRoute;
  readonly source: FaceSource;
  /** Begins with "office-local:" for faces that office applications installed. */
  readonly resourceIdentity?: string;
  /** As asked for; the canvas thickens or slants a face that has neither. */
  readonly weight: number;
  readonly style: FaceStyle;
  /** Those of the face itself, where it is registered. */
  readonly face?: { readonly weight: number; readonly style: FaceStyle };
  readonly genericFamily: string;
  /** A native route to a family that the machine is known to have. */
  readonly installedFamily?: true;
}

/** The font part of a run: all that decides about faces. */
export interface FontSelection {
  readonly fonts: Slots<string | null | undefined>;
  readonly themeFonts?: Slots<string | null | undefined>;
  readonly themeFontPresence?: Slots<boolean | undefined>;
  readonly weight: number;
  readonly style: FaceStyle;
  readonly complexScript?: boolean;
  readonly fontHint?: FontFacts["fontHint"];
  readonly eastAsiaLanguage?: string;
}

export interface FaceQuery extends FontSelection {
  readonly slot: FontSlot;
  readonly text?: string;
}

export interface ShapeRequest extends FontSelection {
  readonly text: string;
  readonly fontSizePt: number;
  readonly letterSpacingPt?: number;
  readonly kerning?: boolean;
  /** Of Latin text, and of complex scripts. */
  readonly language?: string;
  readonly complexScriptLanguage?: string;
  /** For drawing East Asian text; null where the run's own is only a guess. */
  readonly canvasEastAsiaLanguage?: string | null;
  /** The language of every slot, once set; "" for none. */
  readonly scriptClassLanguage?: string;
  /** Settled when the whole piece was shaped, so that its slices are drawn alike. */
  readonly canvasLanguagePin?: CanvasLanguagePin;
  /** Decides about East Asian fallback faces in place of a slice's own text. */
  readonly faceText?: string;
  /** The text stands in vertical lines. */
  readonly verticalForms?: boolean;
  /** The first or last letter is joined to one of another text. */
  readonly joinsPrevious?: boolean;
  readonly joinsNext?: boolean;
}

interface CanvasLanguagePin {
  readonly group: "latin" | "eastAsia" | "complexScript";
  /** The fingerprint of the route without a language. */
  readonly route: string;
  readonly lang: string | null;
}

export interface ShapedText extends FontBox {
  readonly advancePt: number;
  readonly inkBounds?: InkBounds;
  /** Measured, where it is not merely the advance. */
  readonly horizontalInkBoundsAreTight: boolean;
  /** In logical order, without gaps; none begins inside a grapheme. */
  readonly spans: readonly ShapedSpan[];
}

export interface ShapedSpan extends FontBox, TextRange {
  readonly text: string;
  readonly script: FontSlot;
  readonly advancePt: number;
  readonly inkBounds?: InkBounds;
  readonly horizontalInkBoundsAreTight: boolean;
  readonly font: ResolvedFace;
  /** The face's route, in the language that applies. */
  readonly fontRoute: FontRoute;
}

/** One grapheme. */
export interface ShapedCluster {
  readonly range: TextRange;
  readonly offsetPt: number;
  readonly advancePt: number;
}

export interface MeasureRequest {
  readonly text: string;
  readonly fontRoute: FontRoute;
  readonly fontSizePt: number;
  readonly weight: number;
  readonly style: FaceStyle;
  readonly letterSpacingPt: number;
  readonly kerning?: boolean;
}

export interface TextMeasurement extends FontBox {
  readonly advancePt: number;
  readonly inkBounds?: InkBounds;
  readonly horizontalInkBoundsAreTight: boolean;
}

/** Measures on a canvas; where there is none, by an estimate that is always the same. */
export interface TextMeasurer {
  readonly fingerprint: string;
  measure(request: MeasureRequest): TextMeasurement;
  /** Whether the route's own families draw the text, and no fallback does. */
  namedFamiliesDraw(
    request: Pick<MeasureRequest, "text" | "fontRoute" | "weight" | "style">,
  ): boolean;
  /** The single line, per em, in which the machine sets the text; if anybody can tell. */
  lineHeightRatio(
    request: Pick<MeasureRequest, "text" | "fontRoute" | "weight" | "style">,
  ): number | undefined;
}

export interface FontRouteRequest {
  readonly requestedFamily?: string;
  readonly genericFamily?: string;
  readonly weight?: number;
  readonly style?: FaceStyle;
  readonly language?: string;
  readonly cjkFallback?: CjkLanguage;
}

export interface FontRouteResolver {
  readonly fingerprint: string;
  resolve(request: FontRouteRequest): ResolvedFace;
}

/** One authority for a whole layout: one text in one format is always as wide. */
export interface TextLayoutService
  extends Pick<TextMeasurer, "namedFamiliesDraw" | "lineHeightRatio"> {
  /** Names everything that can change a result. */
  readonly fingerprint: string;
  readonly fontMetrics: FontMetrics;
  shape(request: ShapeRequest): ShapedText;
  /** The same text's graphemes; apart, because few callers need them. */
  clusters(request: ShapeRequest): readonly ShapedCluster[];
  /** Spans without any measuring. */
  spans(
    request: ShapeRequest,
  ): readonly Pick<ShapedSpan, "text" | "start" | "end" | "script" | "font" | "fontRoute">[];
  resolve(query: FaceQuery): ResolvedFace;
  /** The text with the characters of symbol fonts replaced; mapped pieces need no such font. */
  symbolText(request: ShapeRequest): readonly SymbolPiece[];
  /** Draws shapes out of text. */
  glyphContours(request: GlyphContourRequest): readonly GlyphContour[] | undefined;
}

export interface SymbolPiece {
  readonly text: string;
  readonly mapped: boolean;
}

export interface GlyphContourRequest {
  readonly spans: readonly Pick<ShapedSpan, "text" | "advancePt" | "font" | "fontRoute">[];
  readonly fontSizePt: number;
  readonly ink: InkBounds;
  readonly maximumScale: number;
  readonly maximumWork: number;
}
/** Closed by its first point; y grows downwards, outer contours run clockwise. */
export type GlyphContour = readonly { readonly x: number; readonly y: number }[];

/** By face; see `indexFontMetrics`. */
export type FontMetrics = ReadonlyMap<string, readonly FontMetricRecord[]>;

/** The vertical measures of one face, per em. */
export interface FontMetricRecord {
  readonly family: string;
  readonly weight: number;
  readonly style: FaceStyle;
  /** The `resourceIdentity` of the face that was read. */
  readonly sourceIdentity?: string;
  /** What the face draws; absent for everything. */
  readonly unicodeRanges?: readonly (readonly [first: number, last: number])[];
  /** Absent when nobody can tell. */
  readonly farEastCodePage?: boolean;
  readonly lineHeightRatio: number;
  readonly designAscentRatio: number;
  readonly designDescentRatio: number;
  /** Of East Asian text, when the face holds any. */
  readonly eastAsianLineHeightRatio?: number;
  readonly averageCharWidthRatio?: number;
}
