// Paragraphs and the runs in them, with every property resolved. Lengths are points.

import type { Shadow } from "../drawingml/effect-records.ts";
import type { MathNode } from "./equation.ts";
import type { ChartRun, ImageRun, ShapeRun, UnavailableRun } from "./word-drawings.ts";

export interface Paragraph {
  readonly type: "paragraph";
  readonly runs: readonly Run[];
  readonly paragraphId?: string;
  readonly styleId?: string;
  readonly bookmarkStarts?: readonly string[];
  /** The runs that they stand before. */
  readonly bookmarkRuns?: readonly number[];
  readonly defaultFontSize?: number;
  readonly defaultFontFamily?: string | null;
  readonly defaultFontFamilyEastAsia?: string | null;
  readonly paragraphMarkFontFacts?: FontFacts;
  readonly paragraphMarkColor?: string | null;
  readonly markVanish?: boolean;
  /** Of a heading, from 0. */
  readonly outlineLevel?: number;
  /** Of the end of the paragraph: once it is deleted, the text goes on in the next one. */
  readonly markRevision?: Revision;
  readonly alignment?:
    | "left"
    | "start"
    | "center"
    | "right"
    | "end"
    | "both"
    | "justify"
    | "distribute"
    | "lowKashida"
    | "mediumKashida"
    | "highKashida"
    | "thaiDistribute";
  readonly bidi?: boolean;
  readonly indentLeft?: number;
  readonly indentRight?: number;
  readonly indentFirst?: number;
  readonly spaceBefore?: number;
  readonly spaceAfter?: number;
  readonly beforeAutospacing?: boolean;
  readonly afterAutospacing?: boolean;
  readonly contextualSpacing?: boolean;
  readonly lineSpacing?: {
    readonly rule: "auto" | "exact" | "atLeast";
    readonly value: number;
    readonly explicit?: boolean;
  };
  readonly pageBreakBefore?: boolean;
  readonly keepNext?: boolean;
  readonly keepLines?: boolean;
  readonly widowControl?: boolean;
  /** Its lines have no numbers beside them, and are not counted. */
  readonly suppressLineNumbers?: boolean;
  readonly endsAtHardBreak?: boolean;
  readonly tabStops?: readonly TabStop[];
  readonly snapToGrid?: boolean;
  readonly adjustRightInd?: boolean;
  readonly overflowPunct?: boolean;
  readonly wordWrap?: boolean;
  readonly kinsoku?: boolean;
  readonly autoSpaceDE?: boolean;
  readonly autoSpaceDN?: boolean;

  readonly numbering?: Numbering | null;
  readonly framePr?: FramePr;
  readonly shading?: string | null;
  readonly borders?: ParagraphBorders | null;

  readonly commentMarks?: {
    readonly id: string;
    readonly kind: "rangeStart" | "rangeEnd" | "reference";
    readonly runIndex: number;
  }[];

  readonly __complexFieldBoundaries?: readonly FieldBoundary[];
  readonly __runRevisions?: (Revision | null)[];
}

export interface TabStop {
  readonly pos: number;
  readonly alignment: "left" | "start" | "center" | "right" | "end" | "decimal" | "bar" | "num";
  readonly leader?: "none" | "dot" | "hyphen" | "underscore" | "heavy" | "middleDot";
}

export interface Border {
  readonly style: string;
  readonly width: number;
  readonly space?: number;
  readonly color?: string;
}

export interface ParagraphBorders {
  readonly top?: Border | null;
  readonly bottom?: Border | null;
  readonly left?: Border | null;
  readonly right?: Border | null;
  readonly between?: Border | null;
  readonly bar?: Border | null;
}

export interface FieldBoundary {
  readonly occurrenceId: string | number;
  readonly boundary: "begin" | "separate" | "end";
  readonly runIndex: number;
  readonly fieldType: string;
  readonly instruction: string;
  readonly hyperlinkAnchor?: string;
}

export interface Revision {
  readonly kind: "insertion" | "deletion" | "moveFrom" | "moveTo";
  readonly author?: string;
  readonly date?: string;
}

export interface FramePr {
  readonly framed: "frame" | "dropCap";
  readonly dropCap: "none" | "drop" | "margin";
  readonly lines?: number;
  readonly hAnchor: "text" | "margin" | "page";
  readonly vAnchor: "text" | "margin" | "page";
  readonly x?: number;
  readonly y?: number;
  readonly xAlign?: "left" | "center" | "right" | "inside" | "outside";
  readonly yAlign?: "inline" | "top" | "center" | "bottom" | "inside" | "outside";
  readonly w?: number;
  readonly h?: number;
  readonly hRule?: "auto" | "atLeast" | "exact";
  readonly wrap?: "around" | "auto" | "none" | "notBeside" | "through" | "tight";
  readonly hSpace?: number;
  readonly vSpace?: number;
}

export interface Numbering {
  readonly text: string;
  /** The label while changes are hidden, if it differs: what was deleted doesn't count then. */
  readonly textWithoutDeleted?: string;
  /** From 0, which is left out. */
  readonly level?: number;
  readonly fontFacts?: FontFacts;
  readonly fontFamily?: string | null;
  readonly fontFamilyEastAsia?: string | null;
  readonly color?: string;
  readonly colorAuto?: boolean;
  readonly jc?: "left" | "center" | "right";
  readonly suff?: "tab" | "space" | "nothing";
  readonly picBulletImagePath?: string;
  readonly picBulletMimeType?: string;
  readonly picBulletWidthPt?: number;
  readonly picBulletHeightPt?: number;
}

export interface FontFacts {
  readonly fontSize?: number;
  readonly fontSizeCs?: number;
  readonly fontFamily?: string | null;
  readonly fontFamilyHighAnsi?: string | null;
  readonly fontFamilyEastAsia?: string | null;
  readonly fontFamilyCs?: string | null;
  readonly fontSlots?: FontSlots;
  readonly fontHint?: "default" | "eastAsia" | "cs";
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly boldCs?: boolean;
  readonly italicCs?: boolean;
  readonly rtl?: boolean;
  readonly cs?: boolean;
  readonly lang?: string;
  readonly langEastAsia?: string;
  readonly langBidi?: string;
  readonly langScriptClass?: string;
  readonly langEastAsiaAutomatic?: boolean;
  readonly langBidiAutomatic?: boolean;
  readonly kerning?: number;
}

export interface FontSlots {
  readonly direct: Slots<string | null>;
  readonly theme?: Slots<string | null>;
  readonly themePresent?: Slots<boolean>;
}

export interface Slots<T> {
  readonly ascii: T;
  readonly highAnsi: T;
  readonly eastAsia: T;
  readonly complexScript: T;
}

export interface TextRun extends FontFacts, RunFormat {
  readonly type: "text";
  readonly text: string;
  readonly revision?: Revision;

  readonly ruby?: Ruby;
  readonly noteRef?: {
    readonly kind: "footnote" | "endnote";
    readonly id: string;
    readonly customMarkFollows?: boolean;
  };

  readonly fitTextVal?: number;
  readonly fitTextId?: number | string;

  readonly eastAsianVert?: boolean;
  readonly eastAsianVertCompress?: boolean;
  readonly eastAsianCombine?: boolean;

  readonly __typographyAcquisition?: RunTypography;
  readonly __optionalHyphen?: true;
  readonly __noBreakHyphenOffsets?: readonly number[];
  readonly __noBreakBefore?: true;
  readonly __noBreakAfter?: true;
  readonly __rubyBaseContinuation?: true;
  readonly __noteSeparatorMarker?: true;
  readonly __listLabel?: "left" | "center" | "right";
}

export interface FieldRun extends FontFacts, RunFormat {
  readonly type: "field";
  readonly fieldType: string;
  readonly instruction: string;
  readonly fallbackText: string;
  /** Only in headers and footers: the paragraph style whose text on the page is shown. */
  readonly repeatedStyle?: string;
  readonly revision?: Revision;
  readonly __typographyAcquisition?: RunTypography;
  readonly __noBreakBefore?: true;
  readonly __noBreakAfter?: true;
}

export interface RunFormat {
  readonly color?: string | null;
  readonly colorAuto?: boolean;
  readonly background?: string | null;
  readonly highlight?: string | null;
  readonly underline?: boolean;
  readonly underlineStyle?: string;
  readonly underlineColor?: string | "auto";
  readonly strikethrough?: boolean;
  readonly doubleStrikethrough?: boolean;
  readonly allCaps?: boolean;
  readonly smallCaps?: boolean;
  readonly vertAlign?: "superscript" | "subscript" | null;
  readonly position?: number;
  readonly charSpacing?: number;
  readonly charScale?: number;
  readonly snapToGrid?: boolean;
  readonly emphasisMark?: "dot" | "comma" | "circle" | "underDot";
  readonly letterEdge?: LetterEdge;
  readonly border?: Border & { readonly shadow?: boolean; readonly frame?: boolean };
  readonly hyperlink?: string | null;
  readonly hyperlinkAnchor?: string | null;
  readonly isLink?: boolean;
}

/** It shows letters that are as white as their page. */
export type LetterEdge =
  | { readonly kind: "embossed" | "engraved" }
  | ({ readonly shadow?: Shadow } & (
      | { readonly kind: "plain" }
      | {
          readonly kind: "outline";
          readonly widthPt: number;
          /** Absent for that of the text. */
          readonly color?: string;
          readonly isHollow?: true;
        }
    ));

export interface Ruby {
  readonly text: string;
  readonly fontSizePt: number;
  readonly hpsRaisePt?: number | null;
  readonly align?: string;
}

export interface RunTypography {
  readonly ruby?: { readonly guideRuns?: readonly RubyGuideRun[]; readonly align?: string };
  readonly autoFillShading?: boolean;
}

export interface RubyGuideRun {
  readonly text: string;
  readonly fonts?: Partial<Slots<string | null>>;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly boldCs?: boolean;
  readonly italicCs?: boolean;
  readonly rtl?: boolean;
  readonly cs?: boolean;
  readonly fontHint?: FontFacts["fontHint"];
}

export type Run =
  | TextRun
  | FieldRun
  | BreakRun
  | PositionTabRun
  | MathRun
  | AnchorHostRun
  | ImageRun
  | ChartRun
  | ShapeRun
  | UnavailableRun;

export interface BreakRun {
  readonly type: "break";
  readonly breakType: "line" | "page" | "column";
  /** The next line begins below the objects that the text flows around. */
  readonly clearsObjects?: boolean;
  readonly revision?: Revision;
}

export interface PositionTabRun {
  readonly type: "ptab";
  readonly alignment: "left" | "center" | "right";
  readonly relativeTo: "margin" | "indent";
  readonly leader?: TabStop["leader"];
  readonly fontSize?: number;
  readonly revision?: Revision;
}

export interface MathRun {
  readonly type: "math";
  readonly nodes: readonly MathNode[];
  readonly display: boolean;
  readonly fontSize?: number;
  readonly color?: string | undefined;
  readonly jc?: "left" | "right" | "center" | "centerGroup";
  readonly revision?: Revision;
}

export interface AnchorHostRun {
  readonly type: "anchorHost";
  readonly fontFamily?: string | null;
  readonly fontFamilyEastAsia?: string | null;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly fontSize?: number;
  /** Of the drawing that is attached here. */
  readonly description?: string;
  readonly __anchorOccurrenceId: string;
  readonly __listLabel?: TextRun["__listLabel"];
}
