// What a paragraph's text depends on beyond its runs: the document, the page it stands
// on, and the paragraph's own settings.

import type { DocSettings } from "@orvane/core/models/word-document";
import type { NumberOfNote } from "../../notes/note-numbers.ts";
import type { LayoutServices } from "../shaping/layout-services.ts";
import type { CompatSwitches } from "./compat-switches.ts";
import type { ParagraphTextRun } from "./paragraph-run.ts";

export interface TextEnvironment {
  readonly layoutServices: LayoutServices;
  readonly compat: CompatSwitches;
  readonly characterSpacingControl?: DocSettings["characterSpacingControl"];
  readonly documentHasEastAsianText: boolean;

  readonly showTrackedChanges: boolean;
  readonly revisionAuthorColor: (author: string | undefined) => string;

  /** By kind and id, joined by a colon; negative for a note without a mark. */
  readonly noteNumbers: NumberOfNote;
  /** Inside a note: its own number. */
  readonly noteReferenceNumber?: number;
  readonly noteNumbering?: NoteNumberings;

  /** For fields that show them. */
  readonly pageIndex: number;
  readonly totalPages: number;
  /** Of the section that the page belongs to. */
  readonly sectionPages?: number;
  readonly bookmarkPages?: ReadonlyMap<string, ShownPage>;
  readonly styledTexts?: StyledTexts;
  readonly displayPageNumber?: number;
  readonly pageNumberFormat?: string;
  readonly currentDateMs: number;

  readonly pageWritingMode: "horizontal-tb" | "vertical-rl" | "vertical-lr";
  readonly verticalCJK?: boolean;
  readonly verticalPageFrame?: boolean;
  readonly uprightResourceOrientation?: ResourceOrientation;
  readonly verticalFrameLines?: "upright" | "rotated";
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

/** By style: the paragraphs that running heads repeat, in their order. */
export type StyledTexts = ReadonlyMap<string, readonly StyledText[]>;

export interface StyledText {
  readonly pageIndex: number;
  readonly text: string;
  /** Of a paragraph in a list. */
  readonly label: string;
}

/** As page numbers show it. */
export interface ShownPage {
  readonly displayNumber: number;
  readonly format: string;
}

interface NoteNumberings {
  readonly footnote: NoteNumbering;
  readonly endnote: NoteNumbering;
  /** By kind and id, for notes whose section counts differently. */
  readonly formats?: ReadonlyMap<string, string>;
}
export interface NoteNumbering {
  readonly format: string;
  readonly start: number;
}

/** The environment of one paragraph, for cutting its runs into segments. */
export interface SegmentEnvironment extends TextEnvironment {
  /** How the paragraph's end is set; breaks and tabs of a paragraph without text take after it. */
  readonly paragraphMark: ParagraphTextRun;
  readonly lineSpacing?: LineSpacing;
  readonly lineGridActive: boolean;
  readonly characterGridActive: boolean;
  readonly paragraphRtl: boolean;
  /** Only false switches them off. */
  readonly autoSpaceDE?: boolean;
  readonly autoSpaceDN?: boolean;
  readonly positionExtendsLineBox?: boolean;
  readonly characterSpacingKeepsPunctuationCells: boolean;
  readonly closingPairAdvanceAdmitted: boolean;
}

/** How pictures stand in a page whose text runs vertically. */
export type ResourceOrientation = "upright-physical" | "upright-physical-counter-clockwise";

export interface LineSpacing {
  readonly rule: "auto" | "exact" | "atLeast";
  /** Points, or for "auto" a multiple of the single line. */
  readonly value: number;
  /** Set by the paragraph or its style, not by the document's defaults. */
  readonly explicit?: boolean;
}

/** The grid of a section, as far as it is active for a paragraph. */
export interface LineGrid {
  readonly type?: "lines" | "linesAndChars" | "snapToChars";
  readonly linePitchPt?: number;
  readonly characterPitchPt?: number;
  readonly charSpacePt?: number;
}
