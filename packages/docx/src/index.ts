// What pages that show documents work with.

export { DocxDocument } from "./document/docx-document.ts";
export { DocxScrollViewer } from "./viewer/docx-scroll-viewer.ts";
