// A page while it is being filled. One function call owns it and changes it; when the
// page is full it becomes a `LaidOutPage`. Lengths run along the section's own axes.

import type { LaidOutStory } from "../anchors/text-box-node.ts";
import type { PlacedNode } from "../layout/early-floats.ts";
import type { PageScene } from "../layout/layout-session.ts";
import type { BodySectionOwner, ParagraphBlockInput } from "../prepare/body-layout-input.ts";
import type { SectionColumn } from "../prepare/section-layout.ts";
import type { PointPt } from "../text/rects.ts";
import type { EntryCursor, FlowPosition, PendingNote } from "./flow-position.ts";
import type { PageHints } from "./page-hints.ts";

export interface PageDraft {
  /** The place in the text at which the page begins. */
  readonly start: FlowPosition;
  /** What earlier tries of this page found out. */
  readonly hints: PageHints;
  /** The page as the layout sees it. It grows by the floats of each block that is placed. */
  scene: PageScene;
  readonly header?: PlacedStory;
  readonly footer?: PlacedStory;
  /** Headers and footers leave the page between these two heights to the text. */
  readonly contentTopPt: number;
  readonly contentBottomPt: number;
  /** The next page would offer this height if nothing stood on it. */
  readonly freshRoomPt: number;
  /** The parts of the page that belong to one section each. The last one is being filled. */
  readonly regions: PageRegion[];
  readonly nodes: PlacedNode[];
  previousParagraph: ParagraphBlockInput | undefined;
  /** Areas with footnotes, in the order in which they stand below each other or side by side. */
  readonly noteAreas: NoteArea[];
  /**
   * Footnotes that are still to come belong to later pages, and the lines that mention them
   * as well.
   */
  isClosedToNotes: boolean;
  /** Endnotes flow with the text, but are placed on the page by themselves. */
  readonly endnotes: PlacedStory[];
  nextLineNumber: number | undefined;
  /**
   * Headings stay with the text below them. For those before this index it is known that
   * both have room.
   */
  keptUntilIndex: number;
  /** Notes of a later column need this much more room, which an earlier column has taken. */
  missingNotesPt: number;
}

/** A part of the page that belongs to one section: all columns over the same height. */
export interface PageRegion {
  readonly section: BodySectionOwner;
  /** Columns stand in reading order. */
  readonly columns: readonly SectionColumn[];
  readonly topPt: number;
  /** The region ends here, above its notes. */
  readonly bottomPt: number;
  /** The column that is being filled. */
  columnIndex: number;
  /** Where the next block starts. */
  cursorPt: number;
  /** How far down each column is filled. */
  readonly endsPt: number[];
  /** The same, with the space below paragraphs, and the rest of a grid's line. */
  readonly spaceEndsPt: number[];
  columnHasContent: boolean;
  holdsEndnotes: boolean;
  /** How the text came to the top of the present column. */
  arrival: Arrival;
}
/** Text that is "moved" had no room further up. */
export type Arrival = "moved" | "authored-break" | "section";

export interface PlacedStory {
  readonly story: LaidOutStory;
  readonly origin: PointPt;
}

/** Footnotes below a column, or below all of them, in columns of their own. */
export interface NoteArea {
  readonly regionIndex: number;
  readonly columns: readonly SectionColumn[];
  /** The notes follow the text. Without this, they stand at the foot of the page. */
  readonly position?: "beneathText";
  readonly heightPt: number;
  /** The notes of this area, and from where on each of them stands here. */
  readonly notes: readonly PendingNote[];
  /** The notes and the lines above them as they are placed, from the area's top. */
  readonly parts: readonly PlacedStory[];
  /** What has no room here, and is owed by later pages. */
  readonly pending: readonly PendingNote[];
}

/**
 * What became of an entry of the body. If it was "moved", the entry or its rest begins the
 * next column or page.
 */
export type EntryResult =
  | { readonly kind: "placed" }
  /** The entry, or its rest, belongs there. */
  | {
      readonly kind: "moved";
      readonly to: "column" | "page";
      readonly cursor?: EntryCursor;
    };

/** A page can be filled in several ways. Each starts from a copy. */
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
  };
}
