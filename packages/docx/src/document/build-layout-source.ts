import type { DocModel } from "@orvane/core/models/word-document";
import { buildBodyLayoutInput } from "../blocks/body-sequence.ts";
import { buildDocumentLayoutOptions } from "../blocks/document-options.ts";
import { visitParagraphs } from "../blocks/walk-document.ts";
import type { LayoutSource } from "../layout/layout-source.ts";
import type { PaintResources } from "../layout/paint-resources.ts";
import type { LayoutServices } from "../text/layout-services.ts";

/** Of a document whose body is prepared. */
export function buildLayoutSource(
  document: DocModel,
  resources: PaintResources,
  services: LayoutServices,
): LayoutSource {
  let showsTotalPages = false;
  visitParagraphs(document, ({ runs }) => {
    showsTotalPages ||= runs.some((run) => run.type === "field" && run.fieldType === "numPages");
  });
  return {
    document,
    input: buildBodyLayoutInput(document),
    options: buildDocumentLayoutOptions(document),
    services,
    resources,
    showsTotalPages,
  };
}
