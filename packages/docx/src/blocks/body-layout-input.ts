// The body as pagination walks it: one entry after the other, with every section's
// properties resolved. Made once for each document.

import type { PageBackground, StorySet } from "@orvane/core/models/word-document";
import type { FinalSection, PageBorders, PageGeometry } from "@orvane/core/models/word-section";
import type { Table } from "@orvane/core/models/word-tables";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { NoteKind, NoteLayoutSettingsInput } from "../notes/note-layout-settings.ts";
import type { CompatSwitches } from "../text/runs/compat-switches.ts";
import type { SectionLayout } from "./section-layout.ts";
import type { StorySource } from "./story-source.ts";

export interface BodyLayoutInput {
  readonly compat: CompatSwitches;
  readonly initialSection: BodySectionOwner;
  readonly sequence: readonly SequenceEntry[];
  readonly noteLayoutSettings: NoteLayoutSettingsInput;
  /** Footnotes go on below the next page only where a page can't hold them. */
  readonly keepsFootnotesWhole?: boolean;
  /** Of text that no style sizes, and of line numbers. */
  readonly defaultBodyFontSizePt: number;
  readonly pageBackground?: PageBackground;
}

export type SequenceEntry =
  | { readonly kind: "begin-section"; readonly section: BodySectionOwner }
  /** The flow passes here without content. */
  | { readonly kind: "consume-source"; readonly source: StorySource }
  | AuthoredBreak
  | { readonly kind: "body-block"; readonly block: ParagraphBlockInput | TableBlockInput }
  | FlowingNote;

/** An endnote, or a footnote that waits for the end of its section or of the document. */
export interface FlowingNote {
  readonly kind: "note";
  /** Its story is named after it. */
  readonly source: StorySource & { readonly story: NoteKind };
  /** The first below the text: a line parts them. */
  readonly isFirst: boolean;
}

export interface AuthoredBreak {
  readonly kind: "authored-break";
  readonly break: "page" | "column" | "pageBreakBefore";
  readonly source: StorySource;
  /** The line that leads a column break: measured, not painted. */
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
  readonly framed?: "frame" | "dropCap";
  readonly textFrameMember?: true;
  readonly spaceBeforePt: number;
  readonly spaceAfterPt: number;
  readonly contextualSpacing: boolean;
  readonly styleId?: string;
  /** Draws nothing. */
  readonly inkless: boolean;
  /** Nothing but text: no label, no border, no picture. */
  readonly isPlainText: boolean;
  readonly pageOwnedAnchorOccurrenceIds: readonly string[];
}
export interface TableBlockInput {
  readonly kind: "table";
  readonly source: StorySource;
  readonly table: Table;
}

export interface BodySectionOwner {
  readonly sectionOccurrenceId: string;
  /** Among the sections of the text. */
  readonly index: number;
  readonly startType: NonNullable<FinalSection["sectionStart"]>;
  readonly context: SectionLayout;
  readonly pageNumbering: { readonly start?: number; readonly format?: string };
  readonly titlePage: boolean;
  readonly evenAndOddHeaders: boolean;
  readonly headers: StorySources;
  readonly footers: StorySources;
  readonly pageBorders?: PageBorders;
  /** Where headers and footers have margins of their own. */
  readonly bandSides?: SideMargins;
}
export type SideMargins = Pick<PageGeometry, "marginLeft" | "marginRight">;
export type StorySources = { readonly [Kind in keyof StorySet]: StorySource | undefined };
