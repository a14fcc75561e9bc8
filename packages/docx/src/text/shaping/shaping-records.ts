// What passes between those who want text measured and the text layout service.
// Offsets count UTF-16 units. Lengths are in the unit of the request's font size,
// which is points everywhere in the layout of a document.

import type { CjkLanguage } from "@orvane/core/fonts/cjk-language";
import type { FaceStyle } from "@orvane/core/fonts/font-metric-profile";
import type { FontFacts, Slots } from "@orvane/core/models/word-text";

/** A run names a font for each of these scripts. Its characters decide which of them counts. */
export type FontSlot = keyof Slots<unknown>;
export type BaseDirection = "ltr" | "rtl";

export interface TextRange {
  readonly start: number;
  readonly end: number;
}

/**
 * What the letters really cover, from the place where the pen starts. Both heights count
 * away from the baseline.
 */
export interface InkBounds {
  readonly xMinPt: number;
  readonly xMaxPt: number;
  readonly ascentPt: number;
  readonly descentPt: number;
}
/** How much room the font takes above and below the baseline, whatever the letters. */
export interface FontBox {
  readonly ascentPt: number;
  readonly descentPt: number;
}

/** How a canvas is asked for a font. Routes with equal fingerprints draw alike. */
export interface FontRoute {
  /** The families in the order in which they are tried, as a canvas takes them. */
  readonly familyList: string;
  readonly scope: "registered" | "native" | "generic";
  readonly fingerprint: string;
  /** The text is drawn in this language, where its fonts know the difference. */
  readonly lang?: string;
  /** The family is one of heavy letters, and what stands in for it is no lighter than this. */
  readonly leastWeight?: number;
}

export type FaceSource = "embedded" | "local" | "native" | "generic";

export interface ResolvedFace {
  readonly requestedFamily: string;
  readonly resolvedFamily: string;
  readonly route: FontRoute;
  readonly source: FaceSource;
  /** The face's identity. It begins with "office-local:" if an office application installed it. */
  readonly resourceIdentity?: string;
  /**
   * The weight that was asked for. The canvas thickens a face that doesn't have it, and
   * slants one that isn't slanted.
   */
  readonly weight: number;
  readonly style: FaceStyle;
  /** What the face really has, if it is registered. */
  readonly face?: { readonly weight: number; readonly style: FaceStyle };
  readonly genericFamily: string;
  /** The machine is known to have this family. */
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
  /** The language of Latin text. `complexScriptLanguage` is that of complex scripts. */
  readonly language?: string;
  readonly complexScriptLanguage?: string;
  /**
   * East Asian text is drawn in this language, if it is another than the one that chooses
   * the font. Null stands for none.
   */
  readonly canvasEastAsiaLanguage?: string | null;
  /** The language that was chosen for the whole piece, so that its slices are drawn alike. */
  readonly canvasLanguagePin?: CanvasLanguagePin;
  /** The whole text that a slice was cut from. It decides about East Asian stand-ins. */
  readonly faceText?: string;
  /** The text stands in vertical lines. */
  readonly verticalForms?: boolean;
  /**
   * The first letter is joined to the last one of another text, as in Arabic. `joinsNext`
   * says the same of the last letter.
   */
  readonly joinsPrevious?: boolean;
  readonly joinsNext?: boolean;
}

interface CanvasLanguagePin {
  readonly group: "latin" | "eastAsia" | "complexScript";
  /** The fingerprint that the route has without a language. */
  readonly route: string;
  readonly lang: string | null;
}

export interface ShapedText extends FontBox {
  /** How far the pen moves on. What is drawn may be wider or narrower. */
  readonly advancePt: number;
  readonly inkBounds?: InkBounds;
  /** The sides of `inkBounds` were measured. Otherwise they are merely those of the advance. */
  readonly horizontalInkBoundsAreTight: boolean;
  /**
   * The parts of the text that have one face each, in logical order and without gaps. None
   * begins inside of a grapheme.
   */
  readonly spans: readonly ShapedSpan[];
}

export interface ShapedSpan extends FontBox, TextRange {
  readonly text: string;
  readonly script: FontSlot;
  readonly advancePt: number;
  readonly inkBounds?: InkBounds;
  readonly horizontalInkBoundsAreTight: boolean;
  readonly font: ResolvedFace;
  /** The route of the face, in the language that applies to the span. */
  readonly fontRoute: FontRoute;
}

/** One grapheme: what a reader takes for one character. */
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

/**
 * Text is measured on a canvas. Where there is none, an estimate takes its place that is
 * always the same.
 */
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

/** A whole layout asks this one service, so that one text in one format is always as wide. */
export interface TextLayoutService
  extends Pick<TextMeasurer, "namedFamiliesDraw" | "lineHeightRatio"> {
  /** Everything that can change a result has a part in this text. */
  readonly fingerprint: string;
  readonly fontMetrics: FontMetrics;
  shape(request: ShapeRequest): ShapedText;
  /** The graphemes of the same text. They are apart because few callers need them. */
  clusters(request: ShapeRequest): readonly ShapedCluster[];
  /** The spans of `shape`, without any measuring. */
  spans(
    request: ShapeRequest,
  ): readonly Pick<ShapedSpan, "text" | "start" | "end" | "script" | "font" | "fontRoute">[];
  resolve(query: FaceQuery): ResolvedFace;
  /**
   * The text with the characters of symbol fonts replaced. Pieces that were mapped need no
   * such font.
   */
  symbolText(request: ShapeRequest): readonly SymbolPiece[];
}

export interface SymbolPiece {
  readonly text: string;
  readonly mapped: boolean;
}

/** The known faces, by the keys that `indexFontMetrics` gives them. */
export type FontMetrics = ReadonlyMap<string, readonly FontMetricRecord[]>;

/** The vertical measures of one face, as multiples of the font size. */
export interface FontMetricRecord {
  readonly family: string;
  readonly weight: number;
  readonly style: FaceStyle;
  /** The `resourceIdentity` of the face that was read. */
  readonly sourceIdentity?: string;
  /** The characters that the face draws. Without this it draws all. */
  readonly unicodeRanges?: readonly (readonly [first: number, last: number])[];
  /** Whether the font is made for East Asian text. It is absent when nobody can tell. */
  readonly farEastCodePage?: boolean;
  readonly lineHeightRatio: number;
  readonly designAscentRatio: number;
  readonly designDescentRatio: number;
  /** Lines of East Asian text have a height of their own, if the face holds any. */
  readonly eastAsianLineHeightRatio?: number;
  readonly averageCharWidthRatio?: number;
}
