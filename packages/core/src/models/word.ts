// Word-processing documents as the parsers deliver them: styles, lists and themes
// are resolved. Lengths are points unless a name says otherwise. Members that begin
// with two underscores are side data, which the layout consumes.

import type { ChartModel } from "../chart/chart-model.ts";
import type {
  Crop,
  Duotone,
  Fill,
  GradientFill,
  Line,
  LineEnd,
  PatternFill,
  Subpath,
  SubpathPaint,
} from "../drawingml/drawing-records.ts";
import type { PictureEffect } from "../drawingml/effect-records.ts";
import type { MathNode } from "./equation.ts";

/**
 * The body is one flat list of blocks, and its sections aren't nested. A section inside it ends at
 * a SectionBreak block, which carries that section's properties, while the last section has no
 * such block and is described by `section`.
 */
export interface DocModel {
  readonly body: readonly Block[];
  readonly section: FinalSection;
  readonly settings?: DocSettings;
  readonly headers?: StorySet;
  readonly footers?: StorySet;
  readonly footnotes?: readonly Note[];
  readonly endnotes?: readonly Note[];
  readonly comments?: readonly Comment[];
  /**
   * The theme's fonts for headings and for body text. Null and absent both leave the caller
   * without a name, so test for both.
   */
  readonly majorFont?: string | null;
  readonly minorFont?: string | null;
  readonly fontFamilyClasses?: Record<string, string>;
  readonly fontFamilyPitches?: Record<string, string>;
  readonly fontFamilyCharsets?: Record<string, string>;
  readonly embeddedFonts?: readonly EmbeddedFont[];
  readonly normalStyleFontSize?: number;
  readonly defaultBodyFontSize?: number;
  readonly cjkLanguage?: "sc" | "tc" | "hk" | "jp" | "kr";
  /**
   * A model with an error still has `body` and `section`, because the type requires them. Check
   * this before taking an empty body for an empty document.
   */
  readonly parseError?: string;
  readonly diagnostics?: readonly ParserDiagnostic[];
  readonly __noteLayoutSettings?: NoteLayoutSettings;
  readonly __pageBackground?: PageBackground;
  readonly __pageObjects?: { readonly page: number; readonly body: readonly Block[] }[];
}

/**
 * All three keys have to be there, and null says that there is no such story. In Word, `first`
 * counts where the section has `titlePage`, and `even` where `evenAndOddHeaders` is set.
 */
export interface StorySet {
  readonly default: Story | null;
  readonly first: Story | null;
  readonly even: Story | null;
}
export interface Story {
  readonly body: readonly Block[];
}
/**
 * A run refers to a note by `noteRef`. Its `kind` selects the list and its `id` the note, so the
 * same id may stand in both `footnotes` and `endnotes`.
 */
export interface Note {
  readonly id: string;
  readonly content: readonly Block[];
}
/**
 * The text is held as plain strings, without runs. The place in the document is told by the
 * `commentMarks` of paragraphs that have the same id, and `parentId` ties an answer to its
 * comment.
 */
export interface Comment {
  readonly id: string;
  readonly parentId?: string;
  readonly author?: string;
  readonly date?: string;
  readonly paragraphs?: readonly string[];
  readonly text?: string;
  readonly resolved?: boolean;
}
export interface EmbeddedFont {
  readonly family: string;
  /**
   * Regular and bold. Together with `style` this gives a family up to four faces.
   */
  readonly weight: 400 | 700;
  readonly style: "normal" | "italic";
  readonly partPath: string;
  readonly fontKey?: string;
}
export interface ParserDiagnostic {
  readonly code: string;
  readonly severity: "info" | "warning" | "error";
  readonly message: string;
  readonly bodyIndex?: number;
}
export interface PageBackground {
  readonly color?: string;
  readonly fills?: readonly Fill[];
  readonly body?: readonly Block[];
}

/**
 * Switches for the whole document, many of them Word's compatibility options under their own
 * names. Every member is optional, so whoever reads one has to decide what absence means and must
 * not expect false.
 */
export interface DocSettings {
  readonly compatibilityMode?: number;
  /**
   * The distance between the automatic tab stops, which go on behind the last stop that a
   * paragraph sets itself. With 36 they stand at 36, 72, 108 and so on.
   */
  readonly defaultTabStop?: number;
  readonly characterSpacingControl?:
    | "doNotCompress"
    | "compressPunctuation"
    | "compressPunctuationAndJapaneseKana";
  readonly kinsoku?: boolean;
  /**
   * These characters may not begin a line, and those of the next member may not end one. They
   * matter where kinsoku is in force.
   */
  readonly noLineBreaksBefore?: string;
  readonly noLineBreaksAfter?: string;
  /**
   * Used for a formula on its own line that has no `jc`. With "centerGroup" the formulas are
   * centred as one block and keep their common left edge.
   */
  readonly mathDefJc?: "left" | "right" | "center" | "centerGroup";
  readonly bookFoldPrinting?: boolean;
  readonly bookFoldRevPrinting?: boolean;
  readonly printTwoOnOne?: boolean;
  /**
   * The room for the binding is added to the top margin and not to a side.
   */
  readonly gutterAtTop?: boolean;
  readonly enableOpenTypeFeatures?: boolean;
  readonly lineWrapLikeWord6?: boolean;
  readonly doNotSuppressIndentation?: boolean;
  readonly ww11IndentRules?: boolean;
  /**
   * Without this, Word lets the tab behind a list label stop at the hanging indent, even if no tab
   * stop is set there.
   */
  readonly doNotUseIndentAsNumberingTabStop?: boolean;
  readonly noTabHangInd?: boolean;
  readonly footnoteLayoutLikeWW8?: boolean;
  /**
   * Concerns paragraphs with `beforeAutospacing` or `afterAutospacing`. They get a fixed space,
   * where otherwise the spaces of two neighbours collapse into the larger one as in HTML.
   */
  readonly doNotUseHtmlParagraphAutoSpacing?: boolean;
  readonly adjustLineHeightInTable?: boolean;
  readonly useFeLayout?: boolean;
  readonly balanceSingleByteDoubleByteWidth?: boolean;
  /**
   * Spaces at the end of a line are underlined as well.
   */
  readonly ulTrailSpace?: boolean;
  /**
   * A justified line that ends with a manual line break isn't stretched to the full width.
   */
  readonly doNotExpandShiftReturn?: boolean;
}

/**
 * The margins lie inside the page size. A page of 612 by 792 with margins of 72 on all sides
 * leaves 468 by 648 for the text.
 */
export interface PageGeometry {
  readonly pageWidth: number;
  readonly pageHeight: number;
  readonly marginTop: number;
  readonly marginRight: number;
  readonly marginBottom: number;
  readonly marginLeft: number;
  /**
   * Measured from the edge of the paper and not from the margin. The footer's distance is measured
   * from the lower edge in the same way.
   */
  readonly headerDistance: number;
  readonly footerDistance: number;
}

/**
 * The whole geometry is required here, whereas a SectionBreak may give just a part of it.
 */
export interface FinalSection extends PageGeometry {
  readonly sectionStart?: SectionStart;
  readonly columns?: Columns;
  readonly textDirection?: TextDirection;
  readonly pageNumType?: { readonly start?: number; readonly fmt?: string };
  readonly titlePage?: boolean;
  readonly evenAndOddHeaders?: boolean;
  /**
   * With "both" the paragraphs are spread over the height of the page, as words are over a
   * justified line.
   */
  readonly vAlign?: "top" | "center" | "both" | "bottom";
  readonly lineNumbering?: LineNumbering;
  /**
   * "lines" sets a grid for lines alone. The two kinds that name characters divide the line as
   * well, and "snapToChars" puts East Asian characters into the cells of that grid.
   */
  readonly docGridType?: "default" | "lines" | "linesAndChars" | "snapToChars";
  /**
   * The height of one grid line. A pitch of 18 divides a text area of 648 into 36 lines.
   */
  readonly docGridLinePitch?: number;
  readonly docGridCharSpace?: number;
  readonly pageBorders?: PageBorders;
  readonly __sectionPlacement?: SectionPlacement;
}
/**
 * "evenPage" and "oddPage" can leave a blank page in between. If the text before ends on page 3,
 * an "oddPage" section begins on page 5.
 */
export type SectionStart = "continuous" | "nextPage" | "nextColumn" | "evenPage" | "oddPage";
/**
 * The first two letters give the direction along a line and the next two the direction in which
 * lines follow each other. In "tbRl" a line runs downwards, and the next line stands to its left.
 */
export type TextDirection = "lrTb" | "tbRl" | "btLr" | "lrTbV" | "tbRlV" | "tbLrV";

/**
 * A block of the body without text of its own. It has no members for grid, line numbers, page
 * borders or vertical alignment. For this section they stand in `__sectionPlacement`.
 */
export interface SectionBreak {
  readonly type: "sectionBreak";
  readonly kind?: SectionStart;
  /**
   * Each length may be missing by itself, so check them one by one and not just `geom`.
   */
  readonly geom?: Partial<PageGeometry>;
  readonly columns?: Columns;
  readonly textDirection?: TextDirection;
  readonly pageNumType?: { readonly start?: number; readonly fmt?: string };
  readonly titlePage?: boolean;
  readonly headers?: StorySet;
  readonly footers?: StorySet;
  readonly __sectionPlacement?: SectionPlacement;
}

/**
 * With equal columns, `count` and `spacePt` decide. Three columns with gaps of 36 in a width of
 * 468 are (468 - 2 * 36) / 3 = 132 wide. Otherwise `cols` gives the widths singly.
 */
export interface Columns {
  readonly count?: number;
  readonly spacePt?: number;
  readonly equalWidth?: boolean;
  readonly cols?: { readonly widthPt: number; readonly spacePt?: number }[];
  readonly sep?: boolean;
}
export interface LineNumbering {
  /**
   * The lines are all counted, but the number is shown at multiples of this one. With 5 the
   * numbers 5, 10 and 15 appear.
   */
  readonly countBy: number;
  readonly start?: number;
  readonly restart?: "newPage" | "newSection" | "continuous";
  readonly distancePt?: number;
}
export interface PageBorders {
  /**
   * Decides where the `space` of the four borders is measured from: the edge of the paper, or the
   * text.
   */
  readonly offsetFrom?: "page" | "text";
  readonly zOrder?: "front" | "back";
  readonly display?: "allPages" | "firstPage" | "notFirstPage";
  readonly top?: Border | null;
  readonly bottom?: Border | null;
  readonly left?: Border | null;
  readonly right?: Border | null;
}

/**
 * Side data that FinalSection and SectionBreak share. FinalSection also has vertical alignment,
 * line numbering, grid and page borders as members of its own, so a change of these has two places
 * to reach.
 */
export interface SectionPlacement {
  readonly sectionId?: string;
  readonly sectionBidi?: boolean;
  readonly vAlign?: FinalSection["vAlign"];
  readonly lineNumbering?: LineNumbering;
  readonly docGridType?: FinalSection["docGridType"];
  readonly docGridLinePitch?: number;
  readonly docGridCharSpace?: number;
  /**
   * Extra room for the binding, which comes on top of a margin. `rtlGutter` puts it on the right
   * side.
   */
  readonly gutterPt?: number;
  readonly rtlGutter?: boolean;
  readonly pageBordersAuthored?: boolean;
  readonly pageBorders?: PageBorders;
  readonly pageGeometry?: Partial<PageGeometry>;
  readonly pageOrient?: "portrait" | "landscape";
  readonly sectionFlow?: "bottomToTop";
}

/**
 * Test `type` to tell the blocks apart. Blocks nest, since table cells and text boxes hold lists
 * of them again, so code that has to see the whole text must descend into both.
 */
export type Block = Paragraph | Table | SectionBreak | ColumnBreak | PageBreak | UnsupportedBlock;

/**
 * Page and column breaks come in two forms: as blocks between paragraphs, as here, and as a
 * BreakRun within one. Code that looks for breaks has to handle both.
 */
export interface ColumnBreak {
  readonly type: "columnBreak";
  readonly __leadingLine?: Paragraph;
}
export interface PageBreak {
  readonly type: "pageBreak";
  readonly origin?: "authored";
  readonly sameSourceParagraphAsPrevious?: true;
}
/**
 * Stands in for an element by its name and the path to it. There is no content to lay out.
 */
export interface UnsupportedBlock {
  readonly type: "unsupportedTextBoxBlock";
  readonly qName: string;
  readonly sourcePath: readonly number[];
}

/**
 * `commentMarks` and `__complexFieldBoundaries` refer to `runs` by index. Whoever inserts, splits
 * or drops a run has to shift these indexes too, or comments and fields move to other text.
 */
export interface Paragraph {
  readonly type: "paragraph";
  readonly runs: readonly Run[];
  readonly paragraphId?: string;
  readonly styleId?: string;
  readonly bookmarkStarts?: readonly string[];
  readonly defaultFontSize?: number;
  readonly defaultFontFamily?: string | null;
  readonly defaultFontFamilyEastAsia?: string | null;
  /**
   * The end of a paragraph has a font of its own in Word. It gives an empty paragraph its height,
   * since there are no runs to measure.
   */
  readonly paragraphMarkFontFacts?: FontFacts;
  readonly paragraphMarkColor?: string | null;
  readonly markVanish?: boolean;
  /**
   * "both" is Word's name for justified text, whose last line isn't stretched, while "distribute"
   * stretches that one too. "start" and "end" change sides when `bidi` is set. The kashida kinds
   * lengthen the joins between Arabic letters.
   */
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
  /**
   * Added to the indent of the first line alone, and negative for a hanging one. With `indentLeft`
   * 36 and -18 here, the first line begins at 18 and the others at 36.
   */
  readonly indentFirst?: number;
  readonly spaceBefore?: number;
  readonly spaceAfter?: number;
  readonly beforeAutospacing?: boolean;
  readonly afterAutospacing?: boolean;
  /**
   * Compare `styleId` with the neighbour's before adding the space between two paragraphs.
   */
  readonly contextualSpacing?: boolean;
  readonly lineSpacing?: {
    readonly rule: "auto" | "exact" | "atLeast";
    /**
     * The unit depends on `rule`. With "auto", 1.5 makes a line that is 14 high take 21. With
     * "exact", 14 means 14 points even if a letter is taller, and "atLeast" lets the line grow.
     */
    readonly value: number;
    readonly explicit?: boolean;
  };
  readonly pageBreakBefore?: boolean;
  /**
   * Keeps the paragraph on one page with the next one. `keepLines` concerns the lines within the
   * paragraph.
   */
  readonly keepNext?: boolean;
  readonly keepLines?: boolean;
  /**
   * No first or last line stands alone on a page. A paragraph of three lines therefore can't be
   * divided, since one side would get a single line.
   */
  readonly widowControl?: boolean;
  /**
   * Matters for justified text, where the last line would otherwise be left unstretched.
   */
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
    /**
     * The start and end of a range can lie in different paragraphs, so pair them by `id` over the
     * whole story and not within one paragraph.
     */
    readonly kind: "rangeStart" | "rangeEnd" | "reference";
    readonly runIndex: number;
  }[];

  /**
   * A field may contain another, and it may end in a later paragraph. Match boundaries by
   * `occurrenceId` and not by their order.
   */
  readonly __complexFieldBoundaries?: readonly FieldBoundary[];
  /**
   * A null holds the place of a run that has no revision.
   */
  readonly __runRevisions?: (Revision | null)[];
  readonly __carriedAnchorRuns?: readonly Run[];
  readonly __paragraphTypographyAcquisition?: { readonly borders?: ParagraphBorders };
  readonly __justifiedCompression?: boolean;
  readonly __lineExtraAbove?: boolean;
}

export interface TabStop {
  readonly pos: number;
  /**
   * "decimal" lines numbers up at their decimal separator. "bar" draws a vertical line at its
   * position, and no text is moved there.
   */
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
  /**
   * Word draws neighbouring paragraphs with the same borders as one box. This line then separates
   * them inside of it.
   */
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
  /**
   * Moved text is in the document twice, as "moveFrom" at its old place and "moveTo" at its new
   * one. A view that shows both without marking them repeats the text.
   */
  readonly kind: "insertion" | "deletion" | "moveFrom" | "moveTo";
  readonly author?: string;
  readonly date?: string;
}

export interface FramePr {
  readonly framed: "frame" | "dropCap";
  /**
   * "drop" sets the letter into the paragraph, whose lines give way to it. "margin" sets it beside
   * them.
   */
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
  /**
   * "exact" holds `h` fixed, "atLeast" lets the frame grow beyond it, and "auto" follows the
   * content.
   */
  readonly hRule?: "auto" | "atLeast" | "exact";
  readonly wrap?: "around" | "auto" | "none" | "notBeside" | "through" | "tight";
  readonly hSpace?: number;
  readonly vSpace?: number;
}

/**
 * The label is ready to draw and isn't part of the paragraph's `runs`. Text that is gathered from
 * the runs alone lacks it.
 */
export interface Numbering {
  readonly text: string;
  readonly fontFacts?: FontFacts;
  readonly fontFamily?: string | null;
  readonly fontFamilyEastAsia?: string | null;
  readonly color?: string;
  readonly colorAuto?: boolean;
  readonly jc?: "left" | "center" | "right";
  readonly suff?: "tab" | "space" | "nothing";
  /**
   * A picture that serves as the bullet. Its size is given apart from the font's.
   */
  readonly picBulletImagePath?: string;
  readonly picBulletMimeType?: string;
  readonly picBulletWidthPt?: number;
  readonly picBulletHeightPt?: number;
}

/**
 * The members that end in `Cs` hold for complex scripts such as Arabic and Hebrew. With `fontSize`
 * 12 and `fontSizeCs` 14, Latin letters are set at 12 and Arabic ones at 14 in the same run.
 */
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
  /**
   * A threshold and not a distance. With 14, a run of 12 points isn't kerned, and one of 16 is.
   */
  readonly kerning?: number;
}
/**
 * In Word a reference to the theme wins over a font that is named directly for the same script.
 * `themePresent` tells a missing reference from one that leads to no font, as `theme` may be null
 * in both cases.
 */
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
  /**
   * With `customMarkFollows` the text brings its own mark, so no number is drawn for this note.
   */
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
  /**
   * Offsets into `text`. They have to be worked out anew if the text is split or changed.
   */
  readonly __noBreakHyphenOffsets?: readonly number[];
  readonly __noBreakBefore?: true;
  readonly __noBreakAfter?: true;
  readonly __rubyBaseContinuation?: true;
  readonly __noteSeparatorMarker?: true;
  readonly __spaceAdvancePt?: number;
  /**
   * The run is the label of a list item, aligned in this way. Image runs and anchor hosts have the
   * member as well.
   */
  readonly __listLabel?: "left" | "center" | "right";
}

export interface FieldRun extends FontFacts, RunFormat {
  readonly type: "field";
  readonly fieldType: string;
  readonly instruction: string;
  /**
   * The text to show when the field's value can't be worked out, for instance because its type
   * isn't known.
   */
  readonly fallbackText: string;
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
  /**
   * Makes the letters smaller and moves them. `position` moves them at their full size, so the two
   * are not interchangeable.
   */
  readonly vertAlign?: "superscript" | "subscript" | null;
  readonly position?: number;
  readonly charSpacing?: number;
  readonly charScale?: number;
  readonly snapToGrid?: boolean;
  readonly emphasisMark?: "dot" | "comma" | "circle" | "underDot";
  readonly border?: Border & { readonly shadow?: boolean; readonly frame?: boolean };
  /**
   * A target outside of the document. `hyperlinkAnchor` names a bookmark to jump to.
   */
  readonly hyperlink?: string | null;
  readonly hyperlinkAnchor?: string | null;
  readonly isLink?: boolean;
}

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

/**
 * Test `type` before reading `text`, since breaks, formulas and drawings have none.
 */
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
  readonly revision?: Revision;
}

/**
 * A tab that goes to the left, centre or right of the line's room, without regard to the
 * paragraph's `tabStops`.
 */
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
  /**
   * Matches `occurrenceId` in the drawing's AnchorAcquisition, which tells where the object goes.
   * The host itself just marks the place in the text.
   */
  readonly __anchorOccurrenceId: string;
  readonly __listLabel?: TextRun["__listLabel"];
}

export interface DrawingBase {
  readonly widthPt: number;
  readonly heightPt: number;
  readonly rotation?: number;
  readonly flipH?: boolean;
  readonly flipV?: boolean;
  readonly revision?: Revision;
  /**
   * Room for effects beyond the drawing's own size, in the order left, top, right, bottom, which
   * isn't that of CSS. A width of 100 with 4 on the left and 6 on the right takes 110 in the line.
   */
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
  readonly colorReplaceFrom?: string;
  readonly duotone?: Duotone;
  readonly blipEffects?: readonly PictureEffect[];
  readonly vmlStrokePattern?: Duotone;
  readonly __listLabel?: TextRun["__listLabel"];
}
export interface ChartRun extends DrawingBase {
  readonly type: "chart";
  readonly chart: ChartModel;
  readonly anchor?: boolean;
}
/**
 * The size is still required, so the drawing can keep its room and the text around it stays in
 * place.
 */
export interface UnavailableRun extends DrawingBase {
  readonly type: "unavailableDrawing";
  readonly resourceKind: "image" | "chart";
}

/**
 * A flat form of the anchor for shapes. AnchorAcquisition tells about position and wrapping too,
 * but with a status beside many of the values.
 */
export interface PublicAnchor {
  readonly anchorXPt?: number;
  readonly anchorYPt?: number;
  readonly anchorXFromMargin?: boolean;
  readonly anchorYFromPara?: boolean;
  readonly anchorXRelativeFrom?: string | null;
  readonly anchorYRelativeFrom?: string | null;
  readonly anchorXAlign?: string | null;
  readonly anchorYAlign?: string | null;
  readonly distLeft?: number;
  readonly distRight?: number;
  readonly distTop?: number;
  readonly distBottom?: number;
  readonly wrapMode?: "none" | "square" | "tight" | "through" | "topAndBottom" | null;
  readonly pctPosH?: number;
  readonly pctPosV?: number;
  readonly widthPct?: number;
  readonly heightPct?: number;
  readonly widthRelativeFrom?: string;
  readonly heightRelativeFrom?: string;
  readonly groupWidthPt?: number;
  readonly groupHeightPt?: number;
}

/**
 * The numbers and flags that have a status beside them are required, so they hold something even
 * when the file gave nothing usable. Read the status first: 0 with "missing" isn't the same as a 0
 * that the file states.
 */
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
  readonly storyPagePosition?: boolean;
  readonly behavior: {
    readonly behindDoc: boolean;
    readonly behindDocStatus: Status;
    /**
     * The stacking order: an object with a higher number covers one with a lower number.
     * `behindDoc` decides first on which side of the text both stand.
     */
    readonly relativeHeight: number;
    readonly relativeHeightStatus: Status;
    readonly allowOverlap: boolean;
    readonly allowOverlapStatus: Status;
    readonly layoutInCell: boolean;
    readonly layoutInCellStatus: Status;
  };
  readonly horizontal: AnchorAxis;
  readonly vertical: AnchorAxis;
  /**
   * When enabled, this point on the page replaces what `horizontal` and `vertical` say.
   */
  readonly simplePosition: {
    readonly enabled: boolean;
    readonly xPt?: number;
    readonly yPt?: number;
  };
  readonly wrap: {
    /**
     * "tight" and "through" follow the outline of the object, and "through" also lets text into
     * its open parts. "square" goes by the box, and "topAndBottom" keeps both sides free.
     */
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
  /**
   * The size as a share of some area. A fraction of 0.5 of a width of 468 gives 234.
   */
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
  /**
   * Exactly one way to place the object, told by `kind`. A "percent" fraction of 0.1 on a page 612
   * wide is 61.2. The type serves both axes, so the compiler doesn't keep "top" out of the
   * horizontal one.
   */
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
  /**
   * Points are given on a square of 21600 units, whatever the shape's size, and have to be scaled
   * for each axis. An x of 10800 on an object 200 wide lies at 100.
   */
  readonly coordinateSpace: { readonly width: 21600; readonly height: 21600 };
  readonly points: { readonly x: number; readonly y: number }[];
}

export interface ShapeRun extends DrawingBase, PublicAnchor, ShapeText {
  readonly type: "shape";
  readonly inline?: boolean;
  readonly inlineOffsetXPt?: number;
  readonly inlineOffsetYPt?: number;
  readonly behindDoc?: boolean;
  readonly zOrder?: number;

  readonly presetGeometry?: string | null;
  /**
   * Positions count here, so a null has to stay in the list to keep the later values in their
   * places.
   */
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
  readonly strokeFill?: GradientFill | PatternFill;
  /**
   * "ctr" lays half of the stroke outside of the edge, and "in" lays it wholly inside. A stroke of
   * 6 makes a shape of 100 look 106 wide with the first, and 100 with the second.
   */
  readonly strokeAlignment?: "ctr" | "in";
  readonly headEnd?: LineEnd;
  readonly tailEnd?: LineEnd;

  readonly vmlSkew?: {
    readonly matrix: Six;
    readonly origin: [number, number];
    readonly offset: VmlOffset;
  };
  readonly vmlShadow?: {
    readonly kind: "single" | "double" | "emboss" | "perspective";
    readonly opacity: number;
    readonly color: string;
    readonly offset: VmlOffset;
    readonly color2?: string;
    readonly offset2?: VmlOffset;
    readonly obscured?: boolean;
    readonly matrix?: Six;
    readonly origin?: [number, number];
    readonly absolutePerspective?: boolean;
  };
  readonly vmlPicture?: { readonly imagePath: string; readonly mimeType?: string };
  readonly vmlStrokeFill?: {
    readonly imagePath: string;
    readonly mimeType?: string;
    readonly vml?: { readonly alignShape?: boolean };
  };
  readonly vmlStrokePattern?: Duotone;
  readonly vmlInsetPen?: boolean;
  readonly vmlConcentricGradient?: boolean;
  readonly vmlEdgeStrokes?: {
    readonly edge: "left" | "top" | "right" | "bottom" | "column";
    readonly color: string;
    readonly widthPt: number;
    readonly dash?: string;
    readonly cap?: string;
    readonly join?: string;
    readonly miterLimit?: number;
    readonly compound?: string;
    readonly image?: ShapeRun["vmlStrokeFill"];
    readonly pattern?: Duotone;
  }[];
  readonly vmlGroupTransform?: Six;
  /**
   * Text that is drawn along the shape's path, as WordArt does in VML. `fitShape` stretches it to
   * the shape, so the letters needn't have the size in `fontSizePt`.
   */
  readonly textPath?: {
    readonly string: string;
    readonly textPathOk?: boolean;
    readonly on?: boolean;
    readonly fitShape?: boolean;
    readonly fitPath?: boolean;
    readonly trim?: boolean;
    readonly xScale?: boolean;
    readonly fontSizePt?: number;
    readonly fontFamily?: string;
    readonly bold?: boolean;
    readonly italic?: boolean;
  };
}
export type Six = [number, number, number, number, number, number];
/**
 * VML allows an offset to be a length or a share of a size, so both forms have a member for each
 * axis.
 */
export interface VmlOffset {
  readonly xPt: number;
  readonly xFraction: number;
  readonly yPt: number;
  readonly yFraction: number;
}

/**
 * A shape's text has two forms. `textBoxContent` holds full blocks, tables included, while
 * `textBlocks` is a simple list of paragraphs with few properties.
 */
export interface ShapeText {
  readonly textBoxContent?: readonly Block[];
  readonly textBlocks?: readonly TextBlock[];
  /**
   * "vert" turns the text by 90 degrees clockwise and "vert270" by 270. "eaVert" keeps East Asian
   * characters upright in vertical lines.
   */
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
  /**
   * "sp" fits the height of the shape to its text. With "none" the shape keeps its size, and long
   * text may run out of it.
   */
  readonly textAutofit?: "sp" | "none";
  readonly textWrap?: "square" | "none";
  readonly textUpright?: boolean;
  readonly defaultTextColor?: string;
  readonly vmlTextBox?: boolean;
  readonly vmlTextRects?: [left: number, top: number, right: number, bottom: number][];
}

export interface TextBlock {
  readonly runs?: readonly TextBlockRun[];
  /**
   * Required even if `runs` is there, so take one or the other. Whoever draws both shows the text
   * twice.
   */
  readonly text: string;
  readonly fontSizePt: number;
  readonly color?: string;
  readonly fontFamily?: string;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly paragraphMarkColor?: string | null;
  readonly numbering?: Numbering;
  readonly spaceBefore?: number;
  readonly spaceAfter?: number;
  readonly beforeAutospacing?: boolean;
  readonly afterAutospacing?: boolean;
  readonly alignment?: Paragraph["alignment"];
  readonly indentLeft?: number;
  readonly indentRight?: number;
  readonly indentFirst?: number;
  readonly lineSpacingVal?: number;
  readonly lineSpacingRule?: "auto" | "exact" | "atLeast";
  readonly tabStops?: readonly TabStop[];
  readonly bidi?: boolean;
  readonly contextualSpacing?: boolean;
  readonly styleId?: string;
  readonly imagePath?: string;
  readonly mimeType?: string;
  readonly svgImagePath?: string;
  readonly imageWidthPt?: number;
  readonly imageHeightPt?: number;
}
export interface TextBlockRun {
  readonly text: string;
  readonly fontSizePt: number;
  readonly color?: string;
  readonly fontFamily?: string;
  readonly fontFamilyEastAsia?: string;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly rtl?: boolean;
  readonly cs?: boolean;
  readonly fontFamilyCs?: string;
  readonly fontSizeCsPt?: number;
  readonly boldCs?: boolean;
  readonly italicCs?: boolean;
  readonly ruby?: Ruby;
}

export interface Table {
  readonly type: "table";
  readonly rows: readonly TableRow[];
  /**
   * The grid that cells are laid on. In a grid of 72, 72 and 144, a row with `gridBefore` 1 whose
   * first cell has `colSpan` 2 begins at 72, and that cell is 72 + 144 = 216 wide.
   */
  readonly colWidths: readonly number[];
  readonly layout?: "fixed" | "autofit";
  readonly widthPt?: number;
  readonly widthPct?: number;
  readonly jc?: "left" | "start" | "center" | "right" | "end" | "both";
  readonly tblInd: number;
  readonly tblIndInherited?: boolean;
  readonly bidiVisual?: boolean;
  readonly borders?: TableBorders;
  /**
   * These four hold for cells that leave their own margins open. A margin of 0 in a cell is a
   * value, so test for undefined and not for falsehood.
   */
  readonly cellMarginTop: number;
  readonly cellMarginBottom: number;
  readonly cellMarginLeft: number;
  readonly cellMarginRight: number;
  readonly styleId?: string;
  readonly tblpPr?: TablePosition;
  readonly overlap?: "never" | "overlap";
  readonly acquisition?: TableFacts;
}
export interface TablePosition {
  readonly horzAnchor?: "text" | "margin" | "page";
  readonly vertAnchor?: "text" | "margin" | "page";
  readonly horzSpecified?: boolean;
  readonly xPt?: number;
  readonly yPt?: number;
  /**
   * Word takes an alignment before a distance, so `xPt` counts when this is absent. `yAlign` and
   * `yPt` go together in the same way.
   */
  readonly xAlign?: "left" | "center" | "right" | "inside" | "outside";
  readonly yAlign?: "inline" | "top" | "center" | "bottom" | "inside" | "outside";
  readonly leftFromTextPt?: number;
  readonly rightFromTextPt?: number;
  readonly topFromTextPt?: number;
  readonly bottomFromTextPt?: number;
}
export interface TableBorders {
  readonly top?: Border | null;
  readonly right?: Border | null;
  readonly bottom?: Border | null;
  readonly left?: Border | null;
  /**
   * Drawn between rows, while the outer edges of the table have `top` and `bottom`. Which of them
   * a cell gets depends on its place in the grid.
   */
  readonly insideH?: Border | null;
  readonly insideV?: Border | null;
}

export interface TableRow {
  readonly cells: readonly TableCell[];
  readonly gridBefore?: number;
  readonly gridAfter?: number;
  readonly height?: number;
  /**
   * "exact" cuts off what is higher than `height`, and "atLeast" lets the row grow with its
   * content.
   */
  readonly heightRule?: "auto" | "atLeast" | "exact";
  readonly cantSplit?: boolean;
  /**
   * Word repeats header rows when they form an unbroken series from the first row on. A marked row
   * further down isn't repeated.
   */
  readonly isHeader?: boolean;
  readonly __cutsInPlace?: boolean;
}

export interface TableCell {
  readonly content: readonly Block[];
  readonly colSpan?: number;
  /**
   * Has three states. In a column with true, false, false and undefined, the first cell reaches
   * over three rows and the fourth stands alone. Treating undefined as false would draw separate
   * cells into the merged one.
   */
  readonly vMerge?: boolean;
  readonly widthPt?: number;
  readonly widthPct?: number;
  readonly noWrap?: boolean;
  readonly vAlign?: "top" | "center" | "bottom";
  readonly background?: string | null;
  readonly borders?: TableBorders;
  readonly tl2br?: Border | null;
  readonly tr2bl?: Border | null;
  readonly marginTop?: number;
  readonly marginBottom?: number;
  readonly marginLeft?: number;
  readonly marginRight?: number;
  readonly textDirection?: TextDirection;
  readonly hideMark?: boolean;
}

export interface TableFacts {
  readonly ordinaryFlow?: boolean;
  readonly cellFrame?: FramePr;
  readonly effectiveStyleId?: string | null;
  readonly outerEdgeIndent?: boolean;
  readonly cellSpacing?: Width;
  readonly cellMargins?: MarginSet;
  readonly logicalSequenceId?: string | null;
  readonly logicalRowOffset?: number;
  readonly logicalTotalRows?: number;
  readonly rows: {
    readonly row: {
      readonly height?: { readonly value: number; readonly rule: string };
      readonly cellSpacing?: Width;
      readonly styleCellSpacing?: Width;
      readonly justification?: Table["jc"];
      readonly styleCellMargins?: MarginSet;
      readonly gridSkipAuthored?: boolean;
      /**
       * What this row sets in place of the table's own properties. It holds for this row and not
       * for the ones after it.
       */
      readonly exception?: {
        readonly cellSpacing?: Width;
        readonly justification?: Table["jc"];
        readonly cellMargins?: MarginSet;
        readonly layout?: string;
        readonly indent?: Width;
        readonly preferredWidth?: Width;
        readonly borders?: TableBorders;
      };
    };
    readonly cells: { readonly margins?: MarginSet; readonly preferredWidth?: Width }[];
  }[];
}
/**
 * `value` means nothing without `type`. "dxa" is a length and "pct" a share, while "auto" and
 * "nil" give no size, whatever the number is.
 */
export interface Width {
  readonly type: "dxa" | "pct" | "auto" | "nil";
  readonly value: number;
}
/**
 * `left` and `right` are fixed sides, while `start` and `end` follow the direction of the table.
 * In one that runs from right to left, `start` is the right side.
 */
export interface MarginSet {
  readonly top?: Width;
  readonly bottom?: Width;
  readonly left?: Width;
  readonly right?: Width;
  readonly start?: Width;
  readonly end?: Width;
}

export interface NoteLayoutSettings {
  /**
   * "beneathText" puts the notes right below the last line of a short page, and "pageBottom" at
   * the foot of the page.
   */
  readonly footnotePosition?: "pageBottom" | "beneathText" | "sectEnd" | "docEnd";
  readonly endnotePosition?: "docEnd" | "sectEnd";
  readonly footnoteNumberFormat?: string;
  readonly footnoteNumberCustomFormat?: string;
  readonly footnoteNumberStart?: number;
  /**
   * With "eachPage" a number is known when the pages are, and a new number may be wider and move
   * the text. Endnotes have no such choice.
   */
  readonly footnoteNumberRestart?: "continuous" | "eachSect" | "eachPage";
  readonly endnoteNumberFormat?: string;
  readonly endnoteNumberCustomFormat?: string;
  readonly endnoteNumberStart?: number;
  readonly endnoteNumberRestart?: "continuous" | "eachSect";
  readonly sectionNoteNumbering?: {
    readonly footnote?: NoteNumbering;
    readonly endnote?: NoteNumbering;
    readonly footnotePosition?: NoteLayoutSettings["footnotePosition"];
    readonly footnoteColumns?: string;
  }[];
  readonly footnoteSeparator?: Mark;
  readonly footnoteContinuationSeparator?: Mark;
  readonly endnoteSeparator?: Mark;
  readonly endnoteContinuationSeparator?: Mark;
  readonly footnoteSeparatorStory?: readonly Paragraph[];
  readonly footnoteContinuationSeparatorStory?: readonly Paragraph[];
  readonly endnoteSeparatorStory?: readonly Paragraph[];
  readonly endnoteContinuationSeparatorStory?: readonly Paragraph[];
  readonly footnoteContinuationUsesSeparator?: true;
  readonly footnoteContinuationNoticeStory?: readonly Paragraph[];

  readonly reservedSeparators?: ReservedSeparators;
  readonly noteShapes?: {
    readonly kind: "footnote" | "endnote";
    readonly id: string;
    readonly runs: readonly Run[];
    readonly __runRevisions?: (Revision | null)[];
  }[];
  readonly noteShapeHostParagraph?: Partial<Paragraph>;
}
/**
 * The line above the notes: a short one, one over the full width, or none.
 */
export type Mark = "short" | "full" | "none";
export interface NoteNumbering {
  readonly format?: string;
  readonly customFormat?: string;
  readonly start?: number;
  readonly restart?: string;
}

export interface ReservedSeparators {
  readonly footnote?: ReservedKind;
  readonly endnote?: ReservedKind;
}
/**
 * The first stands above notes that begin on the page, the second above the rest of a note from
 * the page before, and the notice tells that a note goes on overleaf.
 */
export interface ReservedKind {
  readonly separator: ReservedStory;
  readonly continuationSeparator: ReservedStory;
  readonly continuationNotice: ReservedStory;
}
export interface ReservedStory {
  readonly rule?: { readonly mark: "short" | "full"; readonly control: MarkHolder };
  readonly paragraph?: {
    readonly paragraph: Partial<Paragraph>;
    readonly contentMark: MarkHolder;
    readonly numbered?: boolean;
    readonly framed?: boolean;
  };
}
export interface MarkHolder {
  readonly run?: TextRun;
  readonly insertion?: boolean;
}
