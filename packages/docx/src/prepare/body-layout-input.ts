// The body as pagination walks it: one entry after the other, with every section's
// properties resolved. Made once for each document.

import type { PageBackground, StorySet } from "@orvane/core/models/word-document";
import type {
  ChapterNumbering,
  FinalSection,
  PageBorders,
  PageGeometry,
} from "@orvane/core/models/word-section";
import type { Table } from "@orvane/core/models/word-tables";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { NoteKind, NoteLayoutSettingsInput } from "../footnotes/note-layout-settings.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import type { CompatSwitches } from "../text/runs/compat-switches.ts";
import type { SectionLayout } from "./section-layout.ts";

export interface BodyLayoutInput {
  readonly compat: CompatSwitches;
  readonly initialSection: BodySectionOwner;
  /** All that the flow comes past, in order. */
  readonly sequence: readonly SequenceEntry[];
  readonly noteLayoutSettings: NoteLayoutSettingsInput;
  /** A footnote is continued on the next page only if no page could hold it. */
  readonly keepsFootnotesWhole?: boolean;
  /** Text that no style sizes is this large, and so are line numbers. */
  readonly defaultBodyFontSizePt: number;
  /** Page borders around the text stand between it and these. */
  readonly outsideBorders?: readonly ("header" | "footer")[];
  readonly pageBackground?: PageBackground;
}

export type SequenceEntry =
  | { readonly kind: "begin-section"; readonly section: BodySectionOwner }
  /** The flow passes here without content. */
  | { readonly kind: "consume-source"; readonly source: StorySource }
  | AuthoredBreak
  | { readonly kind: "body-block"; readonly block: ParagraphBlockInput | TableBlockInput }
  | NoteAtEnd;

/**
 * A note that stands in the flow: an endnote, or a footnote that waits for the end of its
 * section or document.
 */
export interface NoteAtEnd {
  readonly kind: "note";
  /** The story of a note is named after its kind. */
  readonly source: StorySource & { readonly story: NoteKind };
  /** A line parts the first of these notes from the text. */
  readonly isFirst: boolean;
}

export interface AuthoredBreak {
  readonly kind: "authored-break";
  readonly break: "page" | "column" | "pageBreakBefore";
  readonly source: StorySource;
  /** Another page break comes before this one in the same paragraph. */
  readonly sameSourceParagraphAsPrevious?: true;
  /** The empty line before a column break. It is measured, but not painted. */
  readonly leadingLine?: ParagraphBlockInput;
}

export interface ParagraphBlockInput {
  readonly kind: "paragraph";
  readonly source: StorySource;
  readonly paragraph: Paragraph;
  readonly pageBreakBefore: boolean;
  readonly keepLines: boolean;
  readonly keepNext: boolean;
  readonly widowControl: boolean;
  /** The paragraph stands in a frame, around which the other text flows. */
  readonly framed?: "frame" | "dropCap";
  readonly textFrameMember?: true;
  readonly spaceBeforePt: number;
  readonly spaceAfterPt: number;
  readonly contextualSpacing: boolean;
  readonly styleId?: string;
  /** Nothing of the paragraph can be seen. */
  readonly inkless: boolean;
  /** Objects that are anchored here and placed by the page, and not by the text. */
  readonly pageOwnedAnchorOccurrenceIds: readonly string[];
}
export interface TableBlockInput {
  readonly kind: "table";
  readonly source: StorySource;
  readonly table: Table;
}

export interface BodySectionOwner {
  readonly sectionOccurrenceId: string;
  /** The place among the sections of the text, from 0. */
  readonly index: number;
  /** Whether the section begins on a new page, in a new column, or right below the one before. */
  readonly startType: NonNullable<FinalSection["sectionStart"]>;
  readonly context: SectionLayout;
  readonly pageNumbering: {
    readonly start?: number;
    readonly format?: string;
    readonly chapter?: ChapterNumbering;
  };
  readonly titlePage: boolean;
  readonly evenAndOddHeaders: boolean;
  readonly headers: StorySources;
  readonly footers: StorySources;
  readonly pageBorders?: PageBorders;
  /** Headers and footers may have margins of their own. */
  readonly bandSides?: SideMargins;
}
export type SideMargins = Pick<PageGeometry, "marginLeft" | "marginRight">;
export type StorySources = { readonly [Kind in keyof StorySet]: StorySource | undefined };
