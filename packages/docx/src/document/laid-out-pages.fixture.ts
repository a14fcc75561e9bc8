// The pages of small documents, written as markup. Text is measured by estimate: half an
// em for each letter.

import type { DocModel } from "@orvane/core/models/word-document";
import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { loadShapes } from "../anchors/late-shapes.ts";
import { finish } from "../flow/steps.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { LayoutSource } from "../layout/layout-source.ts";
import { openLayoutSession } from "../layout/open-session.ts";
import { paginateDocument } from "../pagination/paginate-document.ts";
import type { BlockNode } from "../paragraph/paragraph-node.ts";
import type { BodyLayoutInput } from "../prepare/body-layout-input.ts";
import { prepareBody } from "../prepare/prepare-body.ts";
import { createLayoutServices } from "../text/shaping/create-layout-services.ts";
import { buildLayoutSource } from "./build-layout-source.ts";

// Pages are laid out at once here.
await loadShapes();

/** Cells are parted by "|" and rows by ";". */
export function blockText(node: BlockNode): string {
  if (node.kind === "table")
    return `[${node.rows
      .map(({ cells }) =>
        cells
          .map(({ blocks }) => blocks.map(({ layout }) => blockText(layout)).join("/"))
          .join("|"),
      )
      .join(";")}]`;
  const lines = node.lines.map(({ placements }) =>
    placements.map((item) => (item.kind === "text" ? item.text : "")).join(""),
  );
  return lines.join("_");
}

/** The line that parts notes from the text is a little story, too. */
export function isSeparator({ source }: BlockNode): boolean {
  return source.storyInstance.startsWith("selected:");
}

export function pagesOf(...document: Parameters<typeof readDocument>): readonly LaidOutPage[] {
  return layoutPages(openDocument(readDocument(...document)));
}

/** Settings of a document that lays itself out as word processors of that version did. */
export function inMode(version: number): string {
  return `<w:compat><w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="${version}"/></w:compat>`;
}

export interface OpenedDocument {
  readonly openPass: ReturnType<typeof openLayoutSession>;
  readonly pageFields: LayoutSource["pageFields"];
}

export function openDocument(
  document: DocModel,
  settings?: Partial<BodyLayoutInput>,
  services = createLayoutServices({}),
): OpenedDocument {
  const prepared = finish(prepareBody(document, false));
  const built = finish(buildLayoutSource(prepared, new Map(), services));
  const source = { ...built, input: { ...built.input, ...settings } };
  const openPass = openLayoutSession(source, { currentDateMs: 0, showTrackedChanges: false });
  return { openPass, pageFields: source.pageFields };
}

export function layoutPages(document: OpenedDocument): readonly LaidOutPage[] {
  const pages: LaidOutPage[] = [];
  let pageCount = 0;
  for (const fresh of paginateDocument(document.openPass, document.pageFields)) {
    if (!fresh) continue;
    // A later pass begins again, and may let pages stay.
    const page = "page" in fresh ? fresh.page : fresh.layOutAgain?.();
    const pageIndex = "page" in fresh ? fresh.page.pageIndex : fresh.pageIndex;
    pageCount = pageIndex + 1;
    if (page) pages[pageIndex] = page;
  }
  return pages.slice(0, pageCount);
}
