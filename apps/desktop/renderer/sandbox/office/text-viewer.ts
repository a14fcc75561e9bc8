/*
 * Makes the scrolling viewer for text documents from the shared paged options, with tracked
 * changes shown from the start. Page changes reach the page as onVisibleUnit.
 */
import { legacyDoc } from "@orvane/docx/document/legacy-doc";
import { DocxScrollViewer } from "@orvane/docx/viewer/docx-scroll-viewer";
import { pagedOptions } from "./viewer-options.ts";
import type { CreateViewer } from "./viewers.ts";

export const createTextViewer: CreateViewer = (host, { onVisibleUnit, ...notices }, request) =>
  new DocxScrollViewer(host, {
    ...pagedOptions("docx", "page", request),
    legacyDoc,
    // Nobody shall agree to what they never noticed.
    showTrackedChanges: true,
    onVisiblePageChange: onVisibleUnit,
    ...notices,
  });
