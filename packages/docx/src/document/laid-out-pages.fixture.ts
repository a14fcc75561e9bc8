// The pages of small documents, written as markup. Text is measured by estimate: half an
// em for each letter.

import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { prepareBody } from "../blocks/prepare-body.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { openLayoutSession } from "../layout/open-session.ts";
import { paginateDocument } from "../pagination/paginate-document.ts";
import { createLayoutServices } from "../text/create-layout-services.ts";
import { buildLayoutSource } from "./build-layout-source.ts";

export function pagesOf(...document: Parameters<typeof readDocument>): readonly LaidOutPage[] {
  const prepared = prepareBody(readDocument(...document));
  const source = buildLayoutSource(prepared, new Map(), createLayoutServices({}));
  const openPass = openLayoutSession(source, { currentDateMs: 0, showTrackedChanges: false });
  const walk = paginateDocument(openPass, source.showsTotalPages);
  let step = walk.next();
  while (!step.done) step = walk.next();
  return step.value.pages;
}
