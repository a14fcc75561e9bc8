// Paragraphs and the runs in them, with every property resolved. Lengths are points.

import type { Shadow } from "../drawingml/effect-records.ts";
import type { MathNode } from "./equation.ts";
import type { ChartRun, ImageRun, ShapeRun, UnavailableRun } from "./word-drawings.ts";
import type { TextDirection } from "./word-section.ts";

export interface Paragraph {
  readonly type: "paragraph";
  readonly runs: readonly Run[];
  readonly paragraphId?: string;
  readonly styleId?: string;
  /** Names of the bookmarks that begin in this paragraph. */
  readonly bookmarkStarts?: readonly string[];
  /** Each of these bookmarks stands before the run with this index. */
  readonly bookmarkRuns?: readonly number[];
  /** The `default` members hold for whatever the runs leave open. */
  readonly defaultFontSize?: number;
  readonly defaultFontFamily?: string | null;
  readonly defaultFontFamilyEastAsia?: string | null;
  /** How the end of the paragraph is set. A paragraph without text is as high as this. */
  readonly paragraphMarkFontFacts?: FontFacts;
  readonly paragraphMarkColor?: string | null;
  /** The end of the paragraph is hidden. If there is nothing else in it, it takes no room. */
  readonly markVanish?: boolean;
  /** Only headings have one. The highest level is 0. */
  readonly outlineLevel?: number;
  /**
   * A change of the paragraph's end. Once that is deleted, the text goes on in the next
   * paragraph.
   */
  readonly markRevision?: Revision;
  /** Somebody has changed how the paragraph looks. */
  readonly lookRevision?: Revision;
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
  /** The paragraph runs from right to left. */
  readonly bidi?: boolean;
  readonly indentLeft?: number;
  readonly indentRight?: number;
  readonly indentFirst?: number;
  readonly spaceBefore?: number;
  readonly spaceAfter?: number;
  /** The space is as large as a web page would leave it, whatever `spaceBefore` says. */
  readonly beforeAutospacing?: boolean;
  readonly afterAutospacing?: boolean;
  /** Neighbours of the same style have no space between them. */
  readonly contextualSpacing?: boolean;
  readonly lineSpacing?: {
    readonly rule: "auto" | "exact" | "atLeast";
    /** Points, or for "auto" a multiple of the single line. */
    readonly value: number;
    /** The paragraph or its style says it, and not only the document's defaults. */
    readonly explicit?: boolean;
  };
  readonly pageBreakBefore?: boolean;
  readonly keepNext?: boolean;
  readonly keepLines?: boolean;
  readonly widowControl?: boolean;
  /** The lines have no numbers beside them, and are not counted. */
  readonly suppressLineNumbers?: boolean;
  /**
   * The paragraph goes on behind a page break or column break, so that its last line here
   * is no last line.
   */
  readonly endsAtHardBreak?: boolean;
  readonly tabStops?: readonly TabStop[];
  readonly snapToGrid?: boolean;
  /**
   * False keeps the right edge where it is. Otherwise it moves to the next whole cell of a
   * character grid.
   */
  readonly adjustRightInd?: boolean;
  /** False keeps punctuation from hanging over the end of a line. */
  readonly overflowPunct?: boolean;
  /** False allows a break inside of Latin words. */
  readonly wordWrap?: boolean;
  /** False allows any East Asian character to begin or end a line. */
  readonly kinsoku?: boolean;
  /**
   * East Asian text stands a little apart from Latin text, and by `autoSpaceDN` from
   * digits, unless this is false.
   */
  readonly autoSpaceDE?: boolean;
  readonly autoSpaceDN?: boolean;

  readonly numbering?: Numbering | null;
  /** The paragraph stands in a frame of its own, around which the other text flows. */
  readonly framePr?: FramePr;
  readonly shading?: string | null;
  readonly borders?: ParagraphBorders | null;

  readonly commentMarks?: {
    readonly id: string;
    readonly kind: "rangeStart" | "rangeEnd" | "reference";
    readonly runIndex: number;
  }[];

  /** Where fields begin and end whose result is made of several runs. */
  readonly __complexFieldBoundaries?: readonly FieldBoundary[];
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
  /** The three boundaries of one field share this id. */
  readonly occurrenceId: string | number;
  readonly boundary: "begin" | "separate" | "end";
  /** The run that the boundary stands before. */
  readonly runIndex: number;
  readonly fieldType: string;
  readonly instruction: string;
  readonly hyperlinkAnchor?: string;
}

export interface Revision {
  /** "formatting" leaves the text as it is. */
  readonly kind: "insertion" | "deletion" | "moveFrom" | "moveTo" | "formatting";
  readonly author?: string;
  readonly date?: string;
}

export interface FramePr {
  /** A "dropCap" is a large letter at the start of a paragraph, as high as several of its lines. */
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
  /** Only for a frame whose lines don't run across the page. */
  readonly textDirection?: TextDirection;
}

export interface Numbering {
  /** The number or bullet. */
  readonly text: string;
  /** The text is drawn in capitals. `smallCaps` draws its small letters as small ones. */
  readonly allCaps?: boolean;
  readonly smallCaps?: boolean;
  /** The label while changes are hidden, if it differs: deleted paragraphs don't count then. */
  readonly textWithoutDeleted?: string;
  /** The level in its list. The highest is 0, which is left out. */
  readonly level?: number;
  readonly fontFacts?: FontFacts;
  readonly fontFamily?: string | null;
  readonly fontFamilyEastAsia?: string | null;
  readonly color?: string;
  readonly colorAuto?: boolean;
  /** What the label has beside its font and colour. */
  readonly format?: LabelFormat;
  readonly jc?: "left" | "center" | "right";
  /** What stands between the label and the text. */
  readonly suff?: "tab" | "space" | "nothing";
  readonly picBulletImagePath?: string;
  readonly picBulletMimeType?: string;
  readonly picBulletWidthPt?: number;
  readonly picBulletHeightPt?: number;
}

export type LabelFormat = Pick<
  RunFormat,
  | "underline"
  | "underlineStyle"
  | "underlineColor"
  | "strikethrough"
  | "doubleStrikethrough"
  | "highlight"
  | "background"
  | "vertAlign"
  | "position"
  | "charSpacing"
  | "charScale"
>;

/**
 * Everything about a run that decides on its fonts. A letter's script selects the family,
 * and often the size and weight, too.
 */
export interface FontFacts {
  readonly fontSize?: number;
  readonly fontSizeCs?: number;
  /** Latin letters and digits have this font. The next three are for other characters. */
  readonly fontFamily?: string | null;
  readonly fontFamilyHighAnsi?: string | null;
  readonly fontFamilyEastAsia?: string | null;
  readonly fontFamilyCs?: string | null;
  /** The fonts that the file chooses for each script, kept only where they refer to the theme. */
  readonly fontSlots?: FontSlots;
  /** Characters that belong to several scripts, such as quotation marks, follow this one. */
  readonly fontHint?: "default" | "eastAsia" | "cs";
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly boldCs?: boolean;
  readonly italicCs?: boolean;
  readonly rtl?: boolean;
  /** The whole run counts as complex script, whatever its letters. */
  readonly cs?: boolean;
  readonly lang?: string;
  readonly langEastAsia?: string;
  readonly langBidi?: string;
  /** Letters are kerned from this font size on. */
  readonly kerning?: number;
}

export interface FontSlots {
  readonly direct: Slots<string | null>;
  readonly theme?: Slots<string | null>;
  /** Whether the run refers to the theme at all, even if the theme has no such font. */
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

  /**
   * The text is stretched or squeezed to this width. Neighbours with the same `fitTextId`
   * share it.
   */
  readonly fitTextVal?: number;
  readonly fitTextId?: number | string;

  /** In vertical lines the text stands upright, side by side, as the digits of a year may. */
  readonly eastAsianVert?: boolean;
  /** Neighbours with the same one stand side by side as one text. */
  readonly eastAsianVertId?: string;
  readonly eastAsianVertCompress?: boolean;
  readonly eastAsianCombine?: CombinedText;

  readonly __typographyAcquisition?: RunTypography;
  /** The run stands for a hyphen that shows only where a line ends with it. */
  readonly __optionalHyphen?: true;
  /** No line ends at these hyphens. */
  readonly __noBreakHyphenOffsets?: readonly number[];
  /** The guide text of the run before stands above this run as well. */
  readonly __rubyBaseContinuation?: true;
  /** The run stands for the line between the text and its notes. */
  readonly __noteSeparatorMarker?: true;
}

export interface FieldRun extends FontFacts, RunFormat {
  readonly type: "field";
  readonly fieldType: string;
  readonly instruction: string;
  /** What the field showed when the file was saved. */
  readonly fallbackText: string;
  /** Only in headers and footers: the paragraph style whose text on the page is shown. */
  readonly repeatedStyle?: string;
  readonly revision?: Revision;
  readonly __typographyAcquisition?: RunTypography;
}

export interface RunFormat {
  /** Null and `colorAuto` leave the choice between black and white to the ground. */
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
  /** The text is raised by so many points, or lowered when this is negative. */
  readonly position?: number;
  readonly charSpacing?: number;
  /** 1 is the usual width of letters. */
  readonly charScale?: number;
  readonly snapToGrid?: boolean;
  readonly emphasisMark?: "dot" | "comma" | "circle" | "underDot";
  readonly letterEdge?: LetterEdge;
  readonly border?: Border & { readonly shadow?: boolean; readonly frame?: boolean };
  readonly hyperlink?: string | null;
  readonly hyperlinkAnchor?: string | null;
}

/** What makes letters visible that are as white as their page. */
export type LetterEdge =
  | { readonly kind: "embossed" | "engraved" }
  | ({ readonly shadow?: Shadow } & (
      | { readonly kind: "plain" }
      | {
          readonly kind: "outline";
          readonly widthPt: number;
          readonly dashStyle?: string;
          /** The edge has the colour of the text when this is absent. */
          readonly color?: string;
          readonly isHollow?: true;
        }
    ));

/** The text stands in two small lines, one over the other, in the room of one. */
export interface CombinedText {
  /** Neighbouring runs of one id share the two lines. */
  readonly id?: string;
  readonly brackets?: "round" | "square" | "angle" | "curly";
}

/** A small guide text above other text, which tells how to read it. */
export interface Ruby {
  readonly text: string;
  readonly fontSizePt: number;
  /** How far above the base the guide stands. It is worked out where the file doesn't say it. */
  readonly hpsRaisePt?: number | null;
  readonly align?: string;
}

export interface RunTypography {
  readonly ruby?: { readonly guideRuns?: readonly RubyGuideRun[]; readonly align?: string };
  /** The ground behind the text is the page's own. */
  readonly autoFillShading?: boolean;
}

export interface RubyGuideRun
  extends Pick<FontFacts, "bold" | "italic" | "boldCs" | "italicCs" | "rtl" | "cs" | "fontHint"> {
  readonly text: string;
  readonly fonts?: Partial<Slots<string | null>>;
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
  /** The formula has a line to itself. */
  readonly display: boolean;
  readonly fontSize?: number;
  readonly color?: string | undefined;
  /** What it is marked with, or what lies behind it. */
  readonly background?: string | undefined;
  readonly jc?: "left" | "right" | "center" | "centerGroup";
  readonly revision?: Revision;
}

/** The place in the text that an object is anchored to. It takes no room itself. */
export interface AnchorHostRun {
  readonly type: "anchorHost";
  readonly fontFamily?: string | null;
  readonly fontFamilyEastAsia?: string | null;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly fontSize?: number;
  /** What the anchored drawing shows, for those who can't see it. */
  readonly description?: string;
  /** The object with this id belongs here. */
  readonly __anchorOccurrenceId: string;
}
