// The question that the body asks for each table, page after page, and the answer.

import type { FlowRegistryDelta } from "../anchors/float-registry.ts";
import type { TableCursor } from "../flow/flow-cursor.ts";
import type { TableBlockInput } from "../prepare/body-layout-input.ts";
import type { SectionLayout } from "../prepare/section-layout.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import type { TableNode } from "./table-node.ts";

/** The place that the body's flow has reached. */
export interface BodyAcquisitionLocation {
  readonly pageIndex: number;
  readonly flowDomainId: string;
  readonly columnIndex: number;
  readonly section: SectionLayout;
  readonly availableBounds: RectPt;
  readonly cursorPt: PointPt;
}

export interface TableMeasureRequest {
  readonly input: TableBlockInput;
  readonly location: BodyAcquisitionLocation;
  readonly availableBlockExtentPt: number;
  readonly freshPageBlockExtentPt: number;
  /** No float may reach below it; infinite on a page without notes. */
  readonly notesTopPt: number;
  readonly pageHasContent: boolean;
  /** The text above the table has to stand with its first row. */
  readonly followsKeepWithNext: boolean;
  /** The first row that belongs further on, whatever room is left. */
  readonly endRowIndex?: number | undefined;
  readonly cursor?: TableFlowCursor;
}

/** What is asked before, so that the answer takes no time. */
export type TablePreparation = Pick<TableMeasureRequest, "input" | "location" | "cursor">;

export interface TableFlowCursor extends TableCursor {
  /** A floating table goes on in the text, or tries its place again on an empty page. */
  readonly floatingContinuationFrame?: "fresh-text" | "authored";
}

export interface TableMeasurement {
  readonly layout: TableNode;
  /** The room that it takes, with what floats above it leave free. */
  readonly blockExtentPt: number;
  readonly nextCursor?: TableFlowCursor;
  readonly requiresFreshFlowRegion?: true;
  readonly requiresFreshPage?: true;
  /** The next row begins another page, not only another column. */
  readonly endsPhysicalPage?: true;
  readonly placement?: TablePlacement;
  /** How far the first row of a table that floats in the text reaches below the present place. */
  readonly framePt?: number;
  readonly flowRegistryDelta?: FlowRegistryDelta;
}
export interface TablePlacement extends PointPt {
  readonly sectionFlowOwnership: "host-flow" | "page";
}
