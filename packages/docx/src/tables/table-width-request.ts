// What the search for column widths has to know: the authored widths, and how narrow and
// how wide the content of each cell can be.

import type { PreferredWidth } from "./table-format-input.ts";

export interface TableWidthRequest {
  readonly layout: "fixed" | "autofit";
  readonly separatedCellSpacingPt?: number;
  readonly separatedBorderPt?: number;
  readonly separatedHostInsetPt?: number;
  /** Absent: the table may take any width. */
  readonly availableWidthPt?: number;
  readonly gridWidthsPt: readonly number[];
  readonly tablePreferredWidthPt?: number;
  readonly tablePreferredWidthRelative?: true;
  readonly rows: readonly WidthRequestRow[];
  readonly outerMarginAllowancePt: number;
  readonly contentResolution: boolean;
  readonly contentResolutionCeilingInsetPt?: number;
  readonly contentResolutionAbsoluteWidthUnbounded?: true;
  readonly contentResolutionSpanOneLine?: true;
  readonly contentResolutionCeilingEstablished: boolean;
  readonly growUnpreferredColumns: boolean | "nonbinding";
  readonly contentBandPt: number;
}

export interface WidthRequestRow {
  readonly before?: SkippedColumns;
  readonly after?: SkippedColumns;
  readonly cells: readonly WidthRequestCell[];
}
export interface SkippedColumns {
  readonly columnSpan: number;
  readonly preferredWidth?: PreferredWidth;
}
export interface WidthRequestCell {
  readonly columnStart: number;
  readonly columnSpan: number;
  readonly preferredWidth?: PreferredWidth;
  readonly noWrap?: true;
  readonly horizontalMarginsPt: number;
  /** With margins and spacing. */
  readonly minContentWidthPt: number;
  readonly maxContentWidthPt: number;
}

export interface IntrinsicWidths {
  readonly minWidthPt: number;
  readonly maxWidthPt: number;
}
