// All that a paragraph's lines depend on besides its runs and its place: the document's
// options, and the paragraph's own properties resolved against section and story.

import type { DocSettings } from "@orvane/core/models/word-document";
import type { TabStop } from "@orvane/core/models/word-text";
import type { KinsokuRules } from "@orvane/core/text/kinsoku";
import type { ClosingMarkHang } from "../text/lines/line-records.ts";
import type { CompatSwitches } from "../text/runs/compat-switches.ts";
import type { LineGrid, LineSpacing } from "../text/runs/text-environment.ts";
import type { NumberingMarkerGeometry } from "./numbering-marker-geometry.ts";

export interface DocumentLayoutOptions {
  readonly compat: CompatSwitches;
  readonly kinsoku: KinsokuRules;
  readonly defaultTabPt: number;
  readonly characterSpacingControl?: DocSettings["characterSpacingControl"];
  readonly mathDefJc?: DocSettings["mathDefJc"];
  readonly documentHasEastAsianText: boolean;
  readonly normalStyleFontSizePt: number;
}

export interface ParagraphLineContext {
  /** A pitch stands here only where it is active for this paragraph. */
  readonly grid: LineGrid;
  /** Present when the right indent gives way to whole characters of the grid. */
  readonly rightIndentGridPitchPt?: number;
  readonly physicalIndentLeftPt: number;
  readonly physicalIndentRightPt: number;
  readonly firstIndentPt: number;
  readonly lineSpacing?: LineSpacing;
  readonly spaceBeforePt: number;
  readonly spaceAfterPt: number;
  readonly baseRtl: boolean;
  readonly inTable: boolean;
  readonly isJustified: boolean;
  readonly stretchLastLine: boolean;
  readonly tabStops: readonly TabStop[];
  readonly defaultTabPt: number;
  readonly hasRuby: boolean;
  readonly hasEastAsianText: boolean;
  readonly kinsoku: KinsokuRules;
  readonly overflowPunct: boolean;
  readonly wordWrap: boolean;
  /** In text boxes only the characters themselves say which way they run. */
  readonly runDirectionUnauthored: boolean;
  readonly cjkClosingMarkHang?: ClosingMarkHang;
  readonly endsAtHardBreak: boolean;
  readonly mathDefJc?: DocSettings["mathDefJc"];
  /** Set once the label is laid out; `firstIndentPt` then starts behind it. */
  readonly numberingMarkerGeometry?: NumberingMarkerGeometry;
}
