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
  readonly section: FinalSection;
  readonly settings?: DocSettings;
  readonly headers?: StorySet;
  readonly footers?: StorySet;
  readonly footnotes?: readonly Note[];
  readonly endnotes?: readonly Note[];
  readonly comments?: readonly Comment[];
  readonly majorFont?: string | null;
  readonly minorFont?: string | null;
  readonly fontFamilyClasses?: Record<string, string>;
  readonly fontFamilyPitches?: Record<string, string>;
  readonly fontFamilyCharsets?: Record<string, string>;
  readonly embeddedFonts?: readonly EmbeddedFont[];
  readonly normalStyleFontSize?: number;
  readonly defaultBodyFontSize?: number;
  readonly cjkLanguage?: "sc" | "tc" | "hk" | "jp" | "kr";
  readonly parseError?: string;
  readonly diagnostics?: readonly ParserDiagnostic[];
  readonly __noteLayoutSettings?: NoteLayoutSettings;
  readonly __pageBackground?: PageBackground;
}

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

export interface DocSettings {
  readonly compatibilityMode?: number;
  readonly defaultTabStop?: number;
  readonly characterSpacingControl?:
    | "doNotCompress"
    | "compressPunctuation"
    | "compressPunctuationAndJapaneseKana";
  readonly kinsoku?: boolean;
  readonly noLineBreaksBefore?: string;
  readonly noLineBreaksAfter?: string;
  readonly mathDefJc?: "left" | "right" | "center" | "centerGroup";
  readonly bookFoldPrinting?: boolean;
  readonly bookFoldRevPrinting?: boolean;
  readonly printTwoOnOne?: boolean;
  readonly gutterAtTop?: boolean;
  readonly mirrorMargins?: boolean;
  readonly enableOpenTypeFeatures?: boolean;
  readonly lineWrapLikeWord6?: boolean;
  readonly doNotSuppressIndentation?: boolean;
  readonly ww11IndentRules?: boolean;
  readonly doNotUseIndentAsNumberingTabStop?: boolean;
  readonly noTabHangInd?: boolean;
  readonly footnoteLayoutLikeWW8?: boolean;
  readonly doNotUseHtmlParagraphAutoSpacing?: boolean;
  readonly adjustLineHeightInTable?: boolean;
  readonly useFeLayout?: boolean;
  readonly balanceSingleByteDoubleByteWidth?: boolean;
  readonly ulTrailSpace?: boolean;
  readonly doNotExpandShiftReturn?: boolean;
}

export type Block = Paragraph | Table | SectionBreak | ColumnBreak | PageBreak;

export interface ColumnBreak {
  readonly type: "columnBreak";
  readonly __leadingLine?: Paragraph;
}

export interface PageBreak {
  readonly type: "pageBreak";
  readonly origin?: "authored";
  readonly sameSourceParagraphAsPrevious?: true;
}
