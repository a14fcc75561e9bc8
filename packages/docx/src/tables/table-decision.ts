// Where a table begins, how wide it may become, and by which rules its columns are found:
// decided once for each table and width, before anything is measured.

import type { Table } from "@orvane/core/models/word-tables";
import type { StoryKind } from "../blocks/story-source.ts";
import type { CompatSwitches } from "../text/compat-switches.ts";
import type { TableFormatInput } from "./table-format-input.ts";

export interface TableDecisionContext {
  readonly compat: CompatSwitches;
  readonly story: StoryKind;
  readonly topLevel: boolean;
  readonly singleColumn: boolean;
  readonly verticalText: boolean;
  readonly quarterTurnedStory: boolean;
  readonly uprightTable: boolean;
  /** How many cells are around the table. */
  readonly tableCellDepth: number;
  readonly contentX: number;
  readonly pageWidth: number;
  readonly hostCellRuleInsetPt?: RuleInsets;
}
/** What the borders of the cell around a nested table take beyond its margins. */
export interface RuleInsets {
  readonly leftPt: number;
  readonly rightPt: number;
}

export interface DecidedTable {
  readonly dropsUnusedLeadingGrid: boolean;
  readonly table: Table;
  readonly format: TableFormatInput;
  readonly tableIndentPt: number;
  readonly effectiveLayout: "fixed" | "autofit";
  /** One for each row. */
  readonly rowTranslationsPt: readonly number[];
  readonly maximumTableWidthPt: number;
  readonly isFixedNestedTable: boolean;
  readonly usesLeadingIndentBand: boolean;
  readonly contentGrowth: "band" | "nonbinding" | "none";
  /** Cell margins that may hang out of the column when the table has to fit. */
  readonly forcedFitOuterMarginsPt: number;
  readonly percentWidthBasePt: number;
  readonly spacingGeometry?: SpacingGeometry;
  readonly contentResolution: boolean;
  readonly contentResolutionInset: boolean;
}

export interface SpacingGeometry {
  readonly spacingPt: number;
  readonly borderPt: number;
  readonly hostRuleInsetPt?: number;
}
