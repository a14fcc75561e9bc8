// What a paragraph's text depends on beyond its runs: the document, the page it stands
// on, and the paragraph's own settings.

import type { DocSettings } from "@orvane/core/models/word-document";
import type { ChapterNumbering } from "@orvane/core/models/word-section";
import type { NumberOfNote } from "../../footnotes/note-numbers.ts";
import type { LayoutServices } from "../shaping/layout-services.ts";
import type { CompatSwitches } from "./compat-switches.ts";
import type { ParagraphFieldRun, ParagraphTextRun } from "./paragraph-run.ts";

export interface TextEnvironment {
  readonly layoutServices: LayoutServices;
  readonly compat: CompatSwitches;
  readonly characterSpacingControl?: DocSettings["characterSpacingControl"];
  readonly documentHasEastAsianText: boolean;

  readonly showTrackedChanges: boolean;
  /** Each author's changes have a colour of their own. */
  readonly revisionAuthorColor: (author: string | undefined) => string;

  /**
   * The number of a note, by its kind and id with a colon between them. It is negative for
   * a note without a mark.
   */
  readonly noteNumbers: NumberOfNote;
  /** Inside a note, this is the note's own number. */
  readonly noteReferenceNumber?: number;
  readonly noteNumbering?: NoteNumberings;

  /** Fields show the number of their page, and what stands on others. */
  readonly pageIndex: number;
  /** Names the field that asks: what it shows can change once all pages are laid out. */
  readonly allPages: (field: ParagraphFieldRun) => AllPages;
  readonly displayPageNumber?: number;
  readonly pageNumberFormat?: string;
  readonly pageChapter?: ChapterNumbering;
  /** Only headers and footers are shown by several sections, and say which one it is. */
  readonly sectionNumber?: number;
  readonly currentDateMs: number;

  readonly pageWritingMode: "horizontal-tb" | "vertical-rl" | "vertical-lr";
  /** The lines run down the page, with East Asian characters upright in them. */
  readonly verticalCJK?: boolean;
  readonly verticalPageFrame?: boolean;
  readonly uprightResourceOrientation?: ResourceOrientation;
  /**
   * The text box around the text has vertical lines, in which East Asian characters stand
   * upright or lie.
   */
  readonly verticalFrameLines?: "upright" | "rotated";
  /** Letters are stacked in the text box, and formulas stand upright among them. */
  readonly formulasStand?: true;
  readonly nonHorizontalContainerFlow?: true;
  /** The paragraph stands in the body itself, in no table and no text box. */
  readonly closingPairRootSource?: true;
}

/** Lines that run down the page, in which East Asian characters stand upright. */
export function hasUprightLines({
  verticalCJK,
  verticalFrameLines,
}: Pick<TextEnvironment, "verticalCJK" | "verticalFrameLines">): boolean {
  return verticalCJK === true || verticalFrameLines === "upright";
}

/** What a field can show of the pages of its document. */
export interface AllPages {
  readonly totalPages: number;
  /**
   * How many pages the section has that the field's page belongs to. That is known once all
   * of them are laid out.
   */
  readonly sectionPages?: number | undefined;
  readonly bookmarkPages: ReadonlyMap<string, BookmarkPage>;
  readonly styledTexts: StyledTexts;
}

/** Paragraphs that running heads repeat, by their style and in their order. */
export type StyledTexts = ReadonlyMap<string, readonly StyledText[]>;

export interface StyledText {
  readonly pageIndex: number;
  readonly text: string;
  /** Paragraphs in a list have their number or bullet here. */
  readonly label: string;
}

/** A page's number and how it is written, which need not be its place in the document. */
export interface ShownPage {
  readonly displayNumber: number;
  readonly format: string;
  readonly chapter?: ChapterNumbering;
}

export interface BookmarkPage extends ShownPage {
  readonly pageIndex: number;
}

interface NoteNumberings {
  readonly footnote: NoteNumbering;
  readonly endnote: NoteNumbering;
  /** Notes of sections that count differently, by kind and id. */
  readonly formats?: ReadonlyMap<string, string>;
}
export interface NoteNumbering {
  readonly format: string;
  readonly start: number;
}

/** The environment of one paragraph, for cutting its runs into segments. */
export interface SegmentEnvironment extends TextEnvironment {
  /** How the paragraph's end is set. Breaks and tabs follow it if the paragraph has no text. */
  readonly paragraphMark: ParagraphTextRun;
  readonly lineSpacing?: LineSpacing;
  readonly lineGridActive: boolean;
  readonly characterGridActive: boolean;
  readonly paragraphRtl: boolean;
  /**
   * East Asian text stands apart from Latin text, and by the next from digits, unless this
   * is false.
   */
  readonly autoSpaceDE?: boolean;
  readonly autoSpaceDN?: boolean;
  readonly positionExtendsLineBox?: boolean;
  readonly characterSpacingKeepsPunctuationCells: boolean;
  /** Closing marks that follow each other may move together. */
  readonly closingPairAdvanceAdmitted: boolean;
}

/** How pictures stand in a page whose text runs vertically. */
export type ResourceOrientation = "upright-physical" | "upright-physical-counter-clockwise";

export interface LineSpacing {
  readonly rule: "auto" | "exact" | "atLeast";
  /** Points, or for "auto" a multiple of the single line. */
  readonly value: number;
  /** The paragraph or its style says it, and not only the document's defaults. */
  readonly explicit?: boolean;
}

/** The grid of a section, as far as it is active for a paragraph. */
export interface LineGrid {
  readonly type?: "lines" | "linesAndChars" | "snapToChars";
  readonly linePitchPt?: number;
  readonly characterPitchPt?: number;
  readonly charSpacePt?: number;
}
