import type { DocModel } from "@orvane/core/models/word-document";
import { buildBodyLayoutInput } from "../blocks/body-sequence.ts";
import { buildDocumentLayoutOptions } from "../blocks/document-options.ts";
import { prepareBody } from "../blocks/prepare-body.ts";
import { walkParagraphs } from "../blocks/walk-document.ts";
import type { LayoutSource } from "../layout/layout-source.ts";
import { collectPaintResources } from "../paint/collect-resources.ts";
import type { LayoutServices } from "../text/layout-services.ts";

export function buildLayoutSource(parsed: DocModel, services: LayoutServices): LayoutSource {
  const document = prepareBody(parsed);
  return {
    document,
    input: buildBodyLayoutInput(document),
    options: buildDocumentLayoutOptions(document),
    services,
    resources: collectPaintResources(document),
    showsTotalPages: [...walkParagraphs(document)].some(([{ runs }]) =>
      runs.some((run) => run.type === "field" && run.fieldType === "numPages"),
    ),
  };
}
