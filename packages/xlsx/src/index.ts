// What pages outside of this system show spreadsheets with. The application imports the files behind.

export {
  isOoxmlDecodedImageLimitError,
  isTiffDecodeError,
  OoxmlDecodedImageLimitError,
  OoxmlError,
  OoxmlResourceLimitError,
  TiffDecodeError,
} from "@orvane/core/errors/coded-errors";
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
export { XlsxWorkbook } from "./workbook/xlsx-workbook.ts";
