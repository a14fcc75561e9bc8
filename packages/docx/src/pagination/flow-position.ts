// Where the text stands between two pages. It is all that a page needs to know of those
// before it: laying out a page is a function from one position to the next.

import type { BodySectionOwner, ParagraphBlockInput } from "../blocks/body-layout-input.ts";
import type { ParagraphCursor } from "../layout/layout-session.ts";
import type { FloatRegistry } from "../tables/float-registry.ts";
import type { TableCursor } from "../tables/table-cursor.ts";
import type { TableFlowCursor } from "../tables/table-measurement.ts";

export interface FlowPosition {
  readonly pageIndex: number;
  readonly section: BodySectionOwner;
  /** That of the page before; absent on the first. */
  readonly previousDisplayNumber?: number;
  /** The section's first page has come. */
  readonly sectionHasPages: boolean;
  /** In the sequence of the body. */
  readonly entryIndex: number;
  readonly cursor?: EntryCursor;
  readonly reason: PageStart;
  /** For their spaces, where an entry goes on without a break. */
  readonly previousParagraph?: ParagraphBlockInput;
  readonly pendingNotes: readonly PendingNote[];
  /** Footnotes that stand on earlier pages, or at the end of the text. */
  readonly placedNoteIds: ReadonlySet<string>;
  readonly nextLineNumber: number;
}
export type PageStart = "document" | "overflow" | "authored-break" | "section";

export type EntryCursor =
  | { readonly kind: "paragraph"; readonly paragraph: ParagraphCursor }
  | { readonly kind: "table"; readonly table: TableFlowCursor }
  | { readonly kind: "note"; readonly note: NoteCursor };

/** A footnote that is owed to a later page, whole or from a cursor on. */
export interface PendingNote {
  readonly id: string;
  readonly cursor?: NoteCursor;
}
export interface NoteCursor {
  readonly blockIndex: number;
  readonly lineStart: number;
  readonly table?: TableCursor;
}

/**
 * What a try of the page taught: things that stand further down but shape what is above.
 * The page is laid out again with it until nothing is new.
 */
export interface PageHints {
  /** Objects that earlier text of the page has to avoid. */
  readonly earlyFloats: FloatRegistry;
  /** Their line moves to the next page: with them on this one, there is no room for it. */
  readonly deferredAnchorIds: ReadonlySet<string>;
  /** Of regions whose columns are balanced, by their place on the page. */
  readonly regionBottomsPt: ReadonlyMap<number, number>;
  /** The room for notes below all columns. */
  readonly noteAreaPt: number;
}
