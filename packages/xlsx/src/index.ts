// What pages that show spreadsheets work with.

export { XlsxViewer } from "./viewer/xlsx-viewer.ts";
export { XlsxWorkbook } from "./workbook/xlsx-workbook.ts";
