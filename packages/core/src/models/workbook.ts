// Workbooks and their sheets as the parsers deliver them. Rows and columns count
// from 1 unless a name says otherwise.

import type { ChartModel } from "../chart/chart-model.ts";
import type { GradientFill } from "../drawingml/drawing-records.ts";
import type { ShapeElement, SlideRun, TextBody } from "./slide.ts";

export interface WorkbookModel {
  readonly workbook: {
    readonly sheets: readonly SheetRef[];
    readonly date1904?: boolean;
    readonly activeSheet?: number;
    readonly definedNames?: {
      readonly name: string;
      readonly refersTo: string;
      readonly sheetIndex?: number;
    }[];
  };
  readonly styles: WorkbookStyles;
  readonly sharedStrings: readonly SharedString[];
  readonly theme?: {
    readonly colors?: readonly string[];
    readonly majorFont?: string;
    readonly minorFont?: string;
  };
}
export interface SheetRef {
  readonly name: string;
  readonly sheetId: number;
  readonly rId: string;
  readonly state?: "visible" | "hidden" | "veryHidden";
}
export interface WorkbookStyles {
  readonly fonts: {
    readonly bold: boolean;
    readonly italic: boolean;
    readonly underline: boolean;
    readonly strike: boolean;
    readonly size: number;
    readonly color: string | null;
    readonly name: string;
    readonly scheme?: "major" | "minor";
    readonly vertAlign?: string;
  }[];
  readonly fills: {
    readonly patternType: string;
    readonly fgColor: string | null;
    readonly bgColor: string | null;
    readonly gradient?: GradientFill;
  }[];
  readonly borders: {
    readonly left: CellBorder | null;
    readonly right: CellBorder | null;
    readonly top: CellBorder | null;
    readonly bottom: CellBorder | null;
    readonly diagonal?: CellBorder | null;
    readonly diagonalUp?: boolean;
    readonly diagonalDown?: boolean;
  }[];
  readonly cellXfs: {
    readonly fontId: number;
    readonly fillId: number;
    readonly borderId: number;
    readonly numFmtId: number;
    readonly alignH: string | null;
    readonly alignV: string | null;
    readonly wrapText: boolean;
    readonly textRotation?: number;
    readonly indent?: number;
    readonly shrinkToFit?: boolean;
    readonly readingOrder?: number;
  }[];
  readonly numFmts: { readonly numFmtId: number; readonly formatCode: string }[];
  readonly dxfs: {
    readonly font?: Partial<WorkbookStyles["fonts"][0]>;
    readonly fill?: Partial<WorkbookStyles["fills"][0]>;
    readonly border?: Partial<WorkbookStyles["borders"][0]>;
    readonly numFmt?: { readonly numFmtId: number; readonly formatCode: string };
  }[];
}
export interface CellBorder {
  readonly style: string;
  readonly color: string | null;
}

export interface RichText {
  readonly text: string;
  readonly runs?: {
    readonly text: string;
    readonly font?: {
      readonly name?: string;
      readonly size?: number;
      readonly bold?: boolean;
      readonly italic?: boolean;
      readonly color?: string;
    };
  }[];
  readonly phoneticRuns?: {
    readonly text: string;
    readonly start?: number;
    readonly end?: number;
  }[];
  readonly phoneticPr?: { readonly fontId: number };
}
export type SharedString = RichText;

export type WorksheetUnit =
  | { readonly kind: "rows"; readonly rows: readonly SheetRow[] }
  | {
      readonly kind: "preview";
      readonly maxRow: number;
      readonly maxCol: number;
      readonly worksheet: Worksheet | null;
      readonly reason: PreviewReason | null;
    }
  | { readonly kind: "finished"; readonly worksheet: Worksheet };
export type PreviewReason =
  | "outline"
  | "merge"
  | "conditional-format"
  | "ancillary-content"
  | "metadata-unavailable"
  | "unordered-rows";

export interface SheetRow {
  readonly index: number;
  readonly height: number | null;
  readonly cells: readonly SheetCell[];
  readonly hidden?: boolean;
  readonly outlineLevel?: number;
  readonly styleIndex?: number;
}
export interface SheetCell {
  readonly row: number;
  readonly col: number;
  readonly value: CellValue;
  readonly formula?: string;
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
  readonly rows: readonly SheetRow[];
  readonly parseError?: string;
  readonly colWidths: Record<number, number>;
  readonly rowHeights: Record<number, number>;
  readonly defaultColWidth: number;
  readonly defaultRowHeight: number;
  readonly mergeCells: {
    readonly startRow: number;
    readonly startCol: number;
    readonly endRow: number;
    readonly endCol: number;
  }[];
  readonly freezeRows: number;
  readonly freezeCols: number;
  readonly conditionalFormats: unknown[];
  readonly images: {
    readonly imagePath: string;
    readonly mimeType: string;
    readonly anchor: SheetAnchor;
  }[];
  readonly charts: { readonly chart: ChartModel; readonly anchor: SheetAnchor }[];
  readonly shapeGroups?: { readonly shapes: readonly SheetShape[]; readonly anchor: SheetAnchor }[];
  readonly slicers?: {
    readonly caption: string;
    readonly items: readonly string[];
    readonly headerStyle?: { readonly fontFamily?: string };
    readonly itemStyle?: { readonly fontFamily?: string };
    readonly wholeStyle?: { readonly fontFamily?: string };
  }[];
  readonly defaultFontFamily: string;
  readonly defaultFontSize: number;
  readonly themeJapaneseMajorFont?: string;
  readonly themeJapaneseMinorFont?: string;
}
export interface SheetAnchor {
  readonly from: {
    readonly col: number;
    readonly colOff: number;
    readonly row: number;
    readonly rowOff: number;
  };
  readonly to?: SheetAnchor["from"];
  readonly width?: number;
  readonly height?: number;
}
export interface SheetShape {
  readonly vert?: TextBody["vert"];
  readonly runs: readonly SlideRun[];
  readonly element: ShapeElement;
}
