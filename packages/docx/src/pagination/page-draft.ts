// A page while it is being filled. One function call owns it and changes it; when the
// page is full it becomes a `LaidOutPage`. Lengths run along the section's own axes.

import type { LaidOutStory } from "../anchors/text-box-node.ts";
import type { BodySectionOwner, ParagraphBlockInput } from "../blocks/body-layout-input.ts";
import type { BorderLine } from "../blocks/border-lines.ts";
import type { BlockNode } from "../blocks/paragraph-node.ts";
import type { SectionColumn } from "../blocks/section-layout.ts";
import type { PageScene } from "../layout/layout-session.ts";
import type { FloatRegistry } from "../tables/float-registry.ts";
import type { TablePlacement } from "../tables/table-measurement.ts";
import type { Point } from "../text/rects.ts";
import type { EntryCursor, FlowPosition, PageHints, PendingNote } from "./flow-position.ts";

export interface PageDraft {
  readonly start: FlowPosition;
  readonly hints: PageHints;
  /** Grows by the floats of what is placed. */
  scene: PageScene;
  readonly header?: PlacedStory;
  readonly footer?: PlacedStory;
  /** The band that headers and footers leave. */
  readonly contentTopPt: number;
  readonly contentBottomPt: number;
  /** What the next page offers when it is empty. */
  readonly freshRoomPt: number;
  /** The last one is being filled. */
  readonly regions: PageRegion[];
  readonly nodes: PlacedNode[];
  previousParagraph: ParagraphBlockInput | undefined;
  /** In the order in which they stand below each other, or side by side. */
  readonly noteAreas: NoteArea[];
  /** Footnotes that are still to come belong to later pages, and their lines with them. */
  isClosedToNotes: boolean;
  /** Endnotes flow with the body; their places are the page's own. */
  readonly endnotes: PlacedStory[];
  readonly endnoteRules: BorderLine[];
  nextLineNumber: number;
  /** In the body's sequence: headings before it are known to have room with their text. */
  keptUntilIndex: number;
  /** Notes of a later column would need as much, but an earlier one is in their way. */
  missingNotesPt: number;
}

/** A part of the page that belongs to one section: all columns over the same height. */
export interface PageRegion {
  readonly section: BodySectionOwner;
  /** In reading order. */
  readonly columns: readonly SectionColumn[];
  readonly topPt: number;
  /** Without the notes. */
  readonly bottomPt: number;
  columnIndex: number;
  /** Where the next block starts. */
  cursorPt: number;
  /** The lowest end of each column so far. */
  readonly endsPt: number[];
  /** With the space below paragraphs, and the rest of a grid's line, that hang over its foot. */
  readonly spaceEndsPt: number[];
  columnHasContent: boolean;
  holdsEndnotes: boolean;
  /** How the text came to the top of this column. */
  arrival: Arrival;
}
/** "moved": it had no room further up. */
export type Arrival = "moved" | "authored-break" | "section";

export interface PlacedNode {
  readonly node: BlockNode;
  /** Absent for what stands in the flow. */
  readonly placement?: TablePlacement;
  /** What it anchors. */
  readonly floats: FloatRegistry;
}
export interface PlacedStory {
  readonly story: LaidOutStory;
  readonly origin: Point;
}

/** Footnotes below a column, or below all of them, in columns of their own. */
export interface NoteArea {
  readonly regionIndex: number;
  readonly columns: readonly SectionColumn[];
  /** Absent at the foot of the page. */
  readonly position?: "beneathText";
  readonly heightPt: number;
  /** From where on each note stands here. */
  readonly notes: readonly PendingNote[];
  /** Separators included; the origin counts from the area's top. */
  readonly parts: readonly PlacedStory[];
  readonly rules: readonly BorderLine[];
  /** What later pages owe. */
  readonly pending: readonly PendingNote[];
}

/** What became of an entry of the body. */
export type EntryResult =
  | { readonly kind: "placed" }
  /** The entry, or its rest, belongs there. */
  | {
      readonly kind: "moved";
      readonly to: "column" | "page";
      readonly cursor?: EntryCursor;
    };

/** The same page, to be filled in another way. */
export function copyPage(page: PageDraft): PageDraft {
  return {
    ...page,
    regions: page.regions.map((region) => ({
      ...region,
      endsPt: [...region.endsPt],
      spaceEndsPt: [...region.spaceEndsPt],
    })),
    nodes: [...page.nodes],
    noteAreas: [...page.noteAreas],
    endnotes: [...page.endnotes],
    endnoteRules: [...page.endnoteRules],
  };
}
