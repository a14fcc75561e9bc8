// The question that the body asks for each table, page after page, and the answer.

import type { TableBlockInput } from "../blocks/body-layout-input.ts";
import type { SectionLayout } from "../blocks/section-layout.ts";
import type { Rect } from "../text/float-records.ts";
import type { Point } from "../text/placement-records.ts";
import type { FlowRegistryDelta } from "./float-registry.ts";
import type { TableNode } from "./table-node.ts";
import type { TableCursor } from "./table-pagination-records.ts";

/** The place that the body's flow has reached. */
export interface BodyAcquisitionLocation {
  readonly pageIndex: number;
  readonly flowDomainId: string;
  readonly columnIndex: number;
  readonly section: SectionLayout;
  readonly availableBounds: Rect;
  readonly cursorPt: Point;
}

export interface TableMeasureRequest {
  readonly input: TableBlockInput;
  readonly location: BodyAcquisitionLocation;
  /** Before floats pushed the table down. */
  readonly unwrappedLocation: BodyAcquisitionLocation;
  readonly availableInlineExtentPt: number;
  readonly availableBlockExtentPt: number;
  readonly freshPageBlockExtentPt: number;
  readonly pageHasContent: boolean;
  readonly emptyBodyInterval?: true;
  readonly storyNarrowedPageStart?: "whole-row" | "clipped";
  readonly followsKeepWithNext?: true;
  readonly cursor?: TableFlowCursor;
}

export interface TableFlowCursor extends TableCursor {
  readonly floatingContinuationFrame?: "fresh-text" | "authored";
  /** Rows owned by another frame begin here, in the same column or in a new one. */
  readonly ownerSegmentEntry?: "same-region" | "fresh-region";
}

export interface TableMeasurement {
  readonly layout: TableNode;
  readonly blockExtentPt: number;
  readonly nextCursor?: TableFlowCursor;
  readonly requiresFreshFlowRegion?: true;
  readonly requiresFreshPage?: true;
  /** Ask again from there: a float is in the way. */
  readonly retryAtBlockStartPt?: number;
  readonly placement?: TablePlacement;
  readonly flowRegistryDelta?: FlowRegistryDelta;
  readonly endsPhysicalPage?: true;
  readonly unpaintedOverflowPt?: number;
  /** Charged in place of the extent when notes are admitted. */
  readonly relocationBlockExtentPt?: number;
}
export interface TablePlacement extends Point {
  readonly coordinateSpace: "logical-body" | "upright-physical";
  readonly sectionFlowOwnership: "host-flow" | "page";
}
