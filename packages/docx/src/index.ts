// What pages outside of this system show documents with. The application imports the files behind.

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
export { autoResize } from "@orvane/core/viewer/auto-resize";
export { openExternalHyperlink } from "@orvane/core/viewer/external-link";
export { DocxDocument } from "./document/docx-document.ts";
export { noteText } from "./footnotes/note-text.ts";
export {
  resolveCommentAnchorRuns,
  resolveDocxCommentThreads,
  resolveRevisionAnchorRuns,
} from "./viewer/anchor-runs.ts";
export { DocxScrollViewer } from "./viewer/docx-scroll-viewer.ts";
export { DocxViewer } from "./viewer/docx-viewer.ts";
export { readDocxTextSelectionContext } from "./viewer/page-context.ts";
export { buildDocxHighlightLayer, buildDocxTextLayer } from "./viewer/page-layers.ts";
