// A word-processing document as the parsers deliver it: styles, lists and themes are
// resolved, lengths are points unless a name says otherwise. Members that begin with
// two underscores are side data, which the layout consumes.

import type { Fill } from "../drawingml/drawing-records.ts";
import type { NoteLayoutSettings } from "./word-notes.ts";
import type { FinalSection, SectionBreak } from "./word-section.ts";
import type { Table } from "./word-tables.ts";
import type { Paragraph } from "./word-text.ts";

export interface DocModel {
  readonly body: readonly Block[];
  /** The last section. The others end with a break in `body`. */
  readonly section: FinalSection;
  readonly settings?: DocSettings;
  readonly headers?: StorySet;
  readonly footers?: StorySet;
  readonly footnotes?: readonly Note[];
  readonly endnotes?: readonly Note[];
  readonly comments?: readonly Comment[];
  readonly majorFont?: string | null;
  readonly minorFont?: string | null;
  /** What the file says of its fonts, by family: it helps to find a stand-in for a missing one. */
  readonly fontFamilyClasses?: Record<string, string>;
  readonly fontFamilyPitches?: Record<string, string>;
  readonly fontFamilyCharsets?: Record<string, string>;
  /** Other names of a family, or those of fonts like it, with commas between them. */
  readonly fontFamilyAlternates?: Record<string, string>;
  readonly embeddedFonts?: readonly EmbeddedFont[];
  /** The pitch of character grids is counted from this size. */
  readonly normalStyleFontSize?: number;
  /** Text that no style sizes is this large, and so are line numbers. */
  readonly defaultBodyFontSize?: number;
  readonly cjkLanguage?: "sc" | "tc" | "hk" | "jp" | "kr";
  /** The document could not be read. It is empty then. */
  readonly parseError?: string;
  readonly diagnostics?: readonly ParserDiagnostic[];
  readonly __noteLayoutSettings?: NoteLayoutSettings;
  readonly __pageBackground?: PageBackground;
}

/** The first page and the even ones may have headers and footers of their own. */
export interface StorySet {
  readonly default: Story | null;
  readonly first: Story | null;
  readonly even: Story | null;
}

export interface Story {
  readonly body: readonly Block[];
}

export interface Note {
  readonly id: string;
  readonly content: readonly Block[];
}

/** What the text of a comment has in the place of a drawing. */
export const DRAWING_IN_COMMENT = "\ufffc";

export interface Comment {
  readonly id: string;
  /** An answer names the comment that it answers. */
  readonly parentId?: string;
  readonly author?: string;
  /** By the author's clock, and without a zone: everybody reads the same day. */
  readonly date?: string;
  readonly paragraphs?: readonly string[];
  readonly text?: string;
  readonly resolved?: boolean;
}

export interface EmbeddedFont {
  readonly family: string;
  readonly weight: 400 | 700;
  readonly style: "normal" | "italic";
  readonly partPath: string;
  readonly fontKey?: string;
}

export interface ParserDiagnostic {
  readonly code: string;
  readonly severity: "info" | "warning" | "error";
  readonly message: string;
}

export interface PageBackground {
  readonly color?: string;
  readonly fills?: readonly Fill[];
  readonly body?: readonly Block[];
}

/**
 * What the document asks for as a whole. Most members are named as files name them, and
 * switch on what an older word processor did.
 */
export interface DocSettings {
  /** The generation of word processors whose rules hold. 15 is the latest. */
  readonly compatibilityMode?: number;
  /** The distance between the tab stops behind a paragraph's own. */
  readonly defaultTabStop?: number;
  /** Tells whether East Asian punctuation may be narrowed. */
  readonly characterSpacingControl?:
    | "doNotCompress"
    | "compressPunctuation"
    | "compressPunctuationAndJapaneseKana";
  /** Some signs may not begin or end a line, as is usual in East Asian text. */
  readonly kinsoku?: boolean;
  /** No line begins with a small Japanese letter either. */
  readonly strictFirstAndLastChars?: boolean;
  /** The signs that may not begin a line. `noLineBreaksAfter` are those that may not end one. */
  readonly noLineBreaksBefore?: string;
  readonly noLineBreaksAfter?: string;
  /** Where equations stand that are lines of their own. */
  readonly mathDefJc?: "left" | "right" | "center" | "centerGroup";
  /** The pages become a booklet: two stand on each sheet, which is folded in the middle. */
  readonly bookFoldPrinting?: boolean;
  /** The pages become a booklet that is read from right to left. */
  readonly bookFoldRevPrinting?: boolean;
  /** Two pages are printed on one sheet. */
  readonly printTwoOnOne?: boolean;
  /** The pages are bound at the top, and not at a side. */
  readonly gutterAtTop?: boolean;
  /** The left and right margins of even pages are swapped, as in a book. */
  readonly mirrorMargins?: boolean;
  readonly enableOpenTypeFeatures?: boolean;
  readonly lineWrapLikeWord6?: boolean;
  readonly doNotSuppressIndentation?: boolean;
  readonly ww11IndentRules?: boolean;
  readonly doNotUseIndentAsNumberingTabStop?: boolean;
  readonly noTabHangInd?: boolean;
  readonly doNotUseHtmlParagraphAutoSpacing?: boolean;
  /** Of page borders that keep a distance from the text. */
  readonly bordersDoNotSurroundHeader?: boolean;
  readonly bordersDoNotSurroundFooter?: boolean;
  readonly adjustLineHeightInTable?: boolean;
  readonly useFeLayout?: boolean;
  readonly balanceSingleByteDoubleByteWidth?: boolean;
  readonly ulTrailSpace?: boolean;
  readonly doNotExpandShiftReturn?: boolean;
}

export type Block = Paragraph | Table | SectionBreak | ColumnBreak | PageBreak;

export interface ColumnBreak {
  readonly type: "columnBreak";
  /**
   * The empty line that the break stands in when no text comes before it. Newer documents
   * leave room for it.
   */
  readonly __leadingLine?: Paragraph;
}

export interface PageBreak {
  readonly type: "pageBreak";
  readonly origin?: "authored";
  /** Another page break comes before this one in the same paragraph. */
  readonly sameSourceParagraphAsPrevious?: true;
}
