// The cutting of a table into pages. A cursor says where the next page goes on; it is all
// that survives from one page to the next.

import type { HostFlowTranslation, PageFrames } from "../anchors/anchor-records.ts";
import type { ParagraphNode } from "../blocks/paragraph-node.ts";
import type { Rect } from "../text/float-records.ts";
import type { LayoutServices } from "../text/layout-services.ts";
import type { Point } from "../text/placement-records.ts";
import type { FloatRegistry, FloatRegistryEntry } from "./float-registry.ts";
import type { FloatingTablePlacement } from "./floating-table.ts";
import type { CellVerticalText, TableRowInput } from "./table-layout-input.ts";
import type { TableNode } from "./table-node.ts";

export interface TableCursor {
  readonly rowIndex: number;
  /** How many pieces of the row are placed. */
  readonly rowFragmentIndex: number;
  /** One for each cell of a row that is cut; else empty. */
  readonly cells: readonly CellCursor[];
  /** Of merged cells that reach from earlier pages into this one. */
  readonly merges?: readonly MergeCursor[];
}
/** Row and cell are those in which the merge begins. */
export interface MergeCursor extends CellCursor {
  readonly rowIndex: number;
  readonly cellIndex: number;
}
export interface CellCursor {
  readonly blockIndex: number;
  readonly paragraphLineStart: number;
  readonly nestedCursor?: TableCursor;
  readonly nestedFragmentIndex: number;
}

export type ContentRange =
  | { readonly kind: "whole"; readonly blockIndex: number }
  | {
      readonly kind: "paragraph";
      readonly blockIndex: number;
      readonly lineStart: number;
      readonly lineEnd: number;
    }
  | {
      readonly kind: "nested-table";
      readonly blockIndex: number;
      readonly childFragmentIndex: number;
    };

/** Where a table is laid out. */
export interface TablePlacementBand {
  readonly flowDomainId: string;
  readonly cursor: Point;
  readonly availableBounds: Rect;
}

export interface TablePaginationContext {
  readonly services: LayoutServices;
  readonly placement: TablePlacementBand;
  readonly availableHeightPt: number;
  readonly freshPageHeightPt: number;
  /** Notes are cut by simpler rules. */
  readonly compatibility: "word" | "standard";
  readonly pageIndex: number;
  /** Names this placement in the ids of what it makes. */
  readonly occurrenceId: string;
  /** For loops that wait until places settle; nested tables get a quarter of it. */
  readonly passLimit: number;
  /** Places a row that is taller than a page whole. */
  readonly oversizedRowPolicy?: "atomic";
  readonly oversizedCellPolicy?: "overflow-first-unit";
  readonly pagePlacement?: TablePagePlacement;
  readonly bodyBand?: NarrowBodyBand;
  readonly paragraphAnchorReferenceDeltaPt?: number;
}

/** For content that depends on its place on the page. */
export interface TablePagePlacement {
  readonly frames: PageFrames;
  readonly column: Rect;
  /** From the fragment to the page. */
  readonly translationPt: Point;
  readonly floats: FloatRegistry;
  readonly reacquireParagraph: (request: BlockReacquisitionRequest) => ParagraphNode;
}
export interface BlockReacquisitionRequest {
  readonly acquired: ParagraphNode;
  readonly pageIndex: number;
  readonly verticalCellMode?: CellVerticalText["mode"];
  readonly anchorCellContentHeightPt?: number;
  readonly splitRowFragment?: true;
  readonly hostFlowPageTranslationPt?: HostFlowTranslation;
  readonly paragraphAnchorReferenceDeltaPt?: number;
  readonly floatingTableExclusions?: readonly Rect[];
}

/** A header or footer leaves the body little room, or none. */
export type NarrowBodyBand =
  | { readonly kind: "empty"; readonly wholeRowChargePt: number }
  | { readonly kind: "whole-row" | "clipped" };

export interface TablePaginationResult {
  readonly fragment?: TableNode;
  /** Absent when the table is complete. */
  readonly nextCursor?: TableCursor;
  /** Nothing was placed: the table begins on the next page. */
  readonly requiresFreshPage: boolean;
  readonly wholeSource: boolean;
  /** What the floating tables of the fragment add to the page's floats. */
  readonly floats: readonly FloatRegistryEntry[];
  readonly placedWholePastBand?: true;
}

/** A row, or a piece of one, that was chosen for the page. */
export interface RowSelection {
  readonly input: TableRowInput;
  readonly fragmentIndex: number;
  readonly ownership: "source" | "repeated-header";
  readonly wholeSource: boolean;
  /** One list for each cell. */
  readonly ranges: readonly (readonly ContentRange[])[];
  readonly clipAtPageEnd?: true;
  readonly resolvedFloatingTables: readonly FloatingTablePlacement[];
}
