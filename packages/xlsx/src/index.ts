// What pages that show spreadsheets work with.

export {
  type FontSourceDescriptor,
  fontCss,
  fontCssApi,
  fontFiles,
  fontResolver,
  googleFonts,
  googleFontsSubstitutions,
  officeFontSubstitutions,
} from "@orvane/core/fonts/sources/font-sources";
export { XlsxViewer } from "./viewer/xlsx-viewer.ts";
export { workbookWorker, XlsxWorkbook } from "./workbook/xlsx-workbook.ts";
