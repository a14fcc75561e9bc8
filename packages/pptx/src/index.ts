// What pages outside of this system show slides with. The application imports the files behind.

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
export { renderSlide } from "@orvane/drawing/paint/render-slide";
export { PptxPresentation } from "./deck/pptx-presentation.ts";
export { PptxScrollViewer } from "./viewer/scroll-viewer.ts";
export { readPptxTextSelectionContext } from "./viewer/slide-context.ts";
export { buildPptxHighlightLayer } from "./viewer/slide-highlight-layer.ts";
export { buildPptxTextLayer } from "./viewer/slide-text-layer.ts";
export { PptxViewer } from "./viewer/slide-viewer.ts";
