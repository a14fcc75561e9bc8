import { DocxScrollViewer } from "@orvane/docx";
import { legacyDoc } from "@orvane/docx/document/legacy-doc";
import { pagedOptions } from "./viewer-options.ts";
import type { CreateViewer } from "./viewers.ts";

export const createViewer: CreateViewer = (host, { onVisibleUnit, ...notices }, request) =>
  new DocxScrollViewer(host, {
    ...pagedOptions("docx", "page", request),
    legacyDoc,
    // Nobody shall agree to what they never noticed.
    showTrackedChanges: true,
    onVisiblePageChange: onVisibleUnit,
    ...notices,
  });
