// A workbook as the parsers deliver it: first what all its sheets share, then the sheets,
// each in pieces. Rows and columns count from 1; heights are points, widths characters of
// the default digit.

import type { GradientFill } from "../drawingml/drawing-records.ts";
import type { CjkLanguage } from "../fonts/cjk-language.ts";
import type { WorksheetMeasures } from "../worker/worksheet-measures.ts";
import type { DrawingLink, SlideElement } from "./slide.ts";

export interface WorkbookModel {
  readonly workbook: {
    readonly sheets: readonly SheetRef[];
    readonly date1904?: boolean;
    readonly activeSheet?: number;
    /** Formulas may use these names in place of cells or of other formulas. */
    readonly names?: readonly NamedFormula[];
  };
  readonly styles: WorkbookStyles;
  readonly sharedStrings: readonly RichText[];
}

export interface NamedFormula {
  readonly name: string;
  readonly formula: string;
  /** The only sheet that knows the name, counted from 0. All sheets know it when this is absent. */
  readonly sheet?: number;
}

export interface SheetRef {
  readonly name: string;
  readonly sheetId: number;
  readonly rId: string;
  readonly state?: "visible" | "hidden" | "veryHidden";
}

/** Each list has at least one entry; the first is the default. */
export interface WorkbookStyles {
  readonly fonts: readonly CellFont[];
  readonly fills: readonly CellFill[];
  readonly borders: readonly CellBorders[];
  readonly cellXfs: readonly CellFormat[];
  /** Formats that every workbook has are not among them. */
  readonly numFmts: readonly { readonly numFmtId: number; readonly formatCode: string }[];
  /** Conditional formats change cells by one of these. */
  readonly dxfs: readonly CellChange[];
}

export interface CellChange {
  readonly font?: Partial<CellFont>;
  readonly fill?: CellFill;
  readonly borders?: Partial<CellBorders>;
  readonly numberFormat?: string;
}

/** Colours are RRGGBB; null leaves the choice to the viewer. */
export interface CellFont {
  readonly bold: boolean;
  readonly italic: boolean;
  readonly underline: boolean;
  /** As under the totals of accounts. */
  readonly hasTwoUnderlines?: boolean;
  readonly strike: boolean;
  readonly size: number;
  readonly color: string | null;
  readonly name: string;
  /** The country in whose forms Chinese characters are written, unless the name tells another. */
  readonly cjkLanguage?: CjkLanguage | undefined;
  /** Raised and lowered letters are smaller than the others. */
  readonly vertAlign?: "superscript" | "subscript" | "baseline";
}
export interface CellFill {
  readonly patternType: string;
  readonly fgColor: string | null;
  readonly bgColor: string | null;
  /** A gradient wins over the pattern. `fgColor` is its first colour then. */
  readonly gradient?: GradientFill;
}
export interface CellBorder {
  readonly style: string;
  readonly color: string | null;
}
export type CellSide = "left" | "right" | "top" | "bottom";
export type CellBorders = { readonly [Side in CellSide]: CellBorder | null } & {
  /**
   * This line runs from the upper left corner to the lower right one; `rising` takes the
   * other two.
   */
  readonly falling?: CellBorder;
  readonly rising?: CellBorder;
};

export interface CellFormat {
  readonly fontId: number;
  readonly fillId: number;
  readonly borderId: number;
  readonly numFmtId: number;
  readonly alignH: string | null;
  readonly alignV: string | null;
  readonly wrapText: boolean;
  /** The angle as it is stored: up to 90 turns up, up to 180 down, and 255 stacks the letters. */
  readonly textRotation?: number;
  readonly indent?: number;
  readonly shrinkToFit?: boolean;
  /** The order as it is stored: 1 is left to right, 2 right to left. Otherwise the text decides. */
  readonly readingOrder?: number;
  /** Truths are boxes, ticked or empty. */
  readonly hasCheckBox?: boolean;
}

export interface RichText {
  readonly text: string;
  /** The pieces of the text, listed only when some of them look unlike the cell. */
  readonly runs?: readonly { readonly text: string; readonly font?: Partial<CellFont> }[];
}

export type WorksheetUnit =
  /** The first unit of a sheet holds all but its rows and the objects that lie over them. */
  | { readonly kind: "begun"; readonly worksheet: Worksheet }
  | { readonly kind: "rows"; readonly rows: readonly SheetRow[] }
  /** The last unit: what could be told only once all rows were read. */
  | { readonly kind: "finished"; readonly added: Partial<Worksheet>; readonly size: WorksheetSize };

/** How much the sheet holds, which is compared with what the reader may take. */
export type WorksheetSize = WorksheetMeasures;

export interface SheetRow {
  readonly index: number;
  readonly height: number | null;
  readonly cells: readonly SheetCell[];
  readonly hidden?: boolean;
  /** Cells that the row doesn't list look like this, as an index into the cell formats. */
  readonly styleIndex?: number;
}
export interface SheetCell {
  readonly row: number;
  readonly col: number;
  readonly value: CellValue;
  readonly formula?: string;
  /** Cells of the same group have the formula of its first one, moved to where they stand. */
  readonly formulaGroup?: number;
  /** One formula fills all these cells, of which the first one has it. */
  readonly arrayRange?: CellRange;
  /** The array has a single cell, but may take the free ones below and beside it. */
  readonly growsWithResult?: boolean;
  /** What newer programs show in place of an error goes by this number. */
  readonly richValue?: number;
  /** An index into the cell formats. */
  readonly styleIndex?: number;
}
export type CellValue =
  | ({ readonly type: "text" } & RichText)
  | { readonly type: "shared"; readonly si: number }
  | { readonly type: "number"; readonly number: number }
  | { readonly type: "boolean"; readonly boolean: boolean }
  | { readonly type: "error"; readonly error: string }
  | { readonly type: "empty" };

export interface Worksheet {
  readonly name: string;
  /** Worksheets that arrive in units have none here: their rows come by themselves. */
  readonly rows: readonly SheetRow[];
  /** The sheet could not be read, which is why it is empty. */
  readonly parseError?: string;
  /** Columns by number, where they are not as wide as usual. Hidden ones are 0 wide. */
  readonly colWidths: Readonly<Record<number, number>>;
  readonly colStyles?: Readonly<Record<number, number>>;
  readonly defaultColWidth: number;
  readonly defaultRowHeight: number;
  readonly mergeCells: readonly CellRange[];
  /** A filter hides rows of these. */
  readonly filteredRanges: readonly FilteredRange[];
  /** The last row that stays in sight while others are scrolled, or 0. */
  readonly freezeRows: number;
  readonly freezeCols: number;
  /** The first cell that can be seen: what was scrolled away before freezing stays out of sight. */
  readonly frozenFrom?: { readonly row: number; readonly col: number };
  /** The first column stands at the right. */
  readonly isRightToLeft?: boolean;
  readonly hidesGridLines?: boolean;
  /** Cells whose value is 0 look empty. */
  readonly hidesZeros?: boolean;
  /** A sheet without cells, which its one chart fills. */
  readonly isChart?: boolean;
  /** The sheet passes a limit, so that only its first rows are there. */
  readonly isCut?: boolean;
  /** The last row, as the file tells it. Not all files do. */
  readonly toldLastRow?: number;
  readonly links?: readonly CellLink[];
  readonly comments?: readonly CellComment[];
  /** Where several formats change the same, the first one counts. */
  readonly conditionalFormats: readonly ConditionalFormat[];
  readonly tables?: readonly SheetTable[];
  /** Where pivot tables stand. Some programs store nothing of what these work out. */
  readonly pivotRanges?: readonly CellRange[];
  readonly sparklines?: readonly SparklineGroup[];
  /** Cells of other sheets that formulas of this one ask for. */
  readonly borrowed?: readonly BorrowedCells[];
  /** What lies over the cells, from back to front. */
  readonly objects: readonly SheetObject[];
  /** What of the sheet could not be read, though the rest is shown. */
  readonly partFailures?: readonly { readonly partPath?: string; readonly message: string }[];
}
export interface CellLink {
  readonly range: CellRange;
  /** Within the workbook this is "Sheet 2!B3", a range, or the name of one. */
  readonly target: DrawingLink;
  /** A text of the author, shown while the pointer rests on the link. */
  readonly tip?: string;
}
/** A note, or a talk with its answers. */
export interface CellComment {
  readonly row: number;
  readonly col: number;
  readonly messages: readonly {
    readonly author?: string;
    /** ISO 8601. */
    readonly date?: string;
    readonly text: string;
  }[];
}
export interface CellRange {
  readonly startRow: number;
  readonly startCol: number;
  readonly endRow: number;
  readonly endCol: number;
}

/** The first row has headings, and is never hidden. */
export interface FilteredRange extends CellRange {
  /** Those by whose values rows are hidden, where that is known. */
  readonly columns?: readonly number[];
}

/** Small charts in cells that look alike. Colours are RRGGBB. */
export interface SparklineGroup {
  readonly kind: "line" | "column" | "winLoss";
  readonly color: string;
  /** Lines are this thick, in points. */
  readonly weight: number;
  /** Points that stand out have a colour here. */
  readonly marks: { readonly [Mark in SparklineMark]?: string };
  /** A line at zero, shown where numbers lie on both sides of it. */
  readonly axisColor?: string;
  readonly emptyCells: "gap" | "zero" | "span";
  readonly least: SparklineEnd;
  readonly most: SparklineEnd;
  readonly isFromRight?: boolean;
  readonly showsHidden?: boolean;
  readonly cells: readonly SparklineCell[];
}
export type SparklineMark = "markers" | "high" | "low" | "first" | "last" | "negative";
/**
 * An axis reaches as far as the numbers of its own chart, as those of the whole group, or
 * to a fixed value.
 */
export type SparklineEnd = "own" | "group" | number;
export interface SparklineCell {
  readonly row: number;
  readonly col: number;
  /** The formula names the cells that hold the numbers. */
  readonly formula: string;
}

/** What formulas of a sheet ask of another one. */
export interface BorrowedCells {
  readonly sheet: string;
  readonly rows: readonly SheetRow[];
}

/** Cells that look like a table as long as they have no look of their own. */
export interface SheetTable {
  readonly range: CellRange;
  readonly headerRows: number;
  readonly totalRows: number;
  /** Rows of the sheet, from above, that sum up a group of others. */
  readonly groupRows?: readonly number[];
  /** The parts that are shown. Later parts lie over earlier ones. */
  readonly parts: readonly TablePart[];
}
export type TablePartKind =
  | "wholeTable"
  | "firstColumnStripe"
  | "secondColumnStripe"
  | "firstRowStripe"
  | "secondRowStripe"
  | "lastColumn"
  | "firstColumn"
  | "headerRow"
  | "totalRow"
  | "firstHeaderCell"
  | "lastHeaderCell"
  | "firstTotalCell"
  | "lastTotalCell"
  | "firstRowSubheading";
export interface TablePart extends CellChange {
  readonly kind: TablePartKind;
  /** This line runs between the part's rows, and `vertical` between its columns. */
  readonly horizontal?: CellBorder;
  readonly vertical?: CellBorder;
  /** A stripe is this many rows or columns wide. */
  readonly size?: number;
}

/** A drawing, or all members of a group. Lengths are EMU, and count from the anchor's corner. */
export interface SheetObject {
  readonly anchor: SheetAnchor;
  readonly elements: readonly SlideElement[];
  /** What the elements were drawn on: the cells may stretch it. Without it they keep their size. */
  readonly width?: number;
  readonly height?: number;
}
/** Offsets and sizes are EMU. */
export interface SheetAnchor {
  readonly from: AnchorCorner;
  readonly to?: AnchorCorner;
  readonly width?: number;
  readonly height?: number;
}
/** Columns and rows count from 0, as they are stored. */
export interface AnchorCorner {
  readonly col: number;
  readonly colOff: number;
  readonly row: number;
  readonly rowOff: number;
}

export interface ConditionalFormat {
  readonly ranges: readonly CellRange[];
  readonly rule: ConditionalRule;
  /** Where this rule holds, the rules behind it are not asked. */
  readonly stopsIfTrue?: boolean;
}
export type ConditionalRule =
  | { readonly kind: "scale"; readonly stops: readonly (ScalePoint & { readonly color: string })[] }
  | BarRule
  | {
      readonly kind: "icons";
      /** The set goes by its name in files. */
      readonly set: string;
      /** Each icon begins at one of these values. The lowest comes first. */
      readonly points: readonly (ScalePoint & { readonly isBeyond?: boolean })[];
      readonly isReversed?: boolean;
      readonly hidesValue?: boolean;
      /** Icons that the author chose one by one, from any sets. Some values may have none. */
      readonly chosen?: readonly (ConditionIcon | undefined)[];
    }
  /**
   * A test of the cell, and the look that follows: `dxfId` names one of the workbook's, `change`
   * is the rule's own. A rule without a look only keeps the rules behind it away.
   */
  | ({ readonly dxfId?: number; readonly change?: CellChange } & CellTest);

export interface ConditionIcon {
  readonly set: string;
  /** Icons of a set count from 0, beginning with the one for the lowest values. */
  readonly place: number;
}

/** Lengths are shares of the cell. */
export interface BarRule {
  readonly kind: "bar";
  readonly from: ScalePoint;
  readonly to: ScalePoint;
  readonly shortest: number;
  readonly longest: number;
  readonly color: string;
  readonly border?: string;
  /** The bar has one colour all along. Without this it fades out towards its end. */
  readonly isPlain?: boolean;
  /** Where the rule doesn't say it, bars begin where the sheet's rows do. */
  readonly isFromRight?: boolean;
  /** Where the bars of negative numbers meet the others; without it all begin at one side. */
  readonly axis?: { readonly isInMiddle: boolean; readonly color: string | null };
  readonly negative?: { readonly color: string; readonly border?: string };
  readonly hidesValue?: boolean;
}
export interface ScalePoint {
  /** The automatic ends take zero in. */
  readonly type: "min" | "max" | "autoMin" | "autoMax" | "num" | "percent" | "percentile";
  readonly value: number;
  /** The value has to be worked out by this formula. */
  readonly formula?: string;
}
/**
 * Formulas read as they do in the first row and column of the rule's ranges, and move from
 * there to each other cell.
 */
export type CellTest =
  /** There is one formula to compare with, or two for what lies between. */
  | {
      readonly kind: "compare";
      readonly operator: string;
      readonly operands: readonly string[];
    }
  | { readonly kind: "formula"; readonly formula: string }
  | {
      readonly kind: "top";
      readonly rank: number;
      readonly percent: boolean;
      readonly bottom: boolean;
    }
  | {
      readonly kind: "average";
      readonly above: boolean;
      readonly equal: boolean;
      /** How many standard deviations farther away. */
      readonly deviations?: number;
    }
  | { readonly kind: "duplicates"; readonly unique: boolean };
