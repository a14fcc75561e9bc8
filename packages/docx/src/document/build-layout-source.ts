/*
 * Collects what a layout needs besides the document itself, in one walk over its paragraphs: the
 * fields whose text depends on the pages, and how many rooms come before the last box of each
 * linked text. Sections that number pages by chapter add fields of their own after the walk. The
 * body input and the options are built last, and everything goes out as one source. It works in
 * steps, so whoever calls it has to drive the generator to its end.
 */
import type { DocModel } from "@orvane/core/models/word-document";
import type { ChapterNumbering } from "@orvane/core/models/word-section";
import type { FieldRun } from "@orvane/core/models/word-text";
import type { Steps } from "../flow/steps.ts";
import type { LayoutSource, PageField } from "../layout/layout-source.ts";
import type { PaintResources } from "../layout/paint-resources.ts";
import { buildBodyLayoutInput } from "../prepare/body-sequence.ts";
import { buildDocumentLayoutOptions } from "../prepare/document-options.ts";
import { visitParagraphs } from "../prepare/walk-document.ts";
import type { LayoutServices } from "../text/shaping/layout-services.ts";

const pageFieldTypes: ReadonlySet<string> = new Set([
  "numPages",
  "sectionPages",
  "pageRef",
  "pageFormula",
]);

/**
 * A plain "page" field is not in the set, but counts as soon as it repeats a style.
 */
function asksForPages({ fieldType, repeatedStyle }: FieldRun): boolean {
  return pageFieldTypes.has(fieldType) || repeatedStyle !== undefined;
}

/**
 * The last section has no break block of its own, so its settings are added behind those of the
 * breaks. Sections without chapter numbers drop out.
 */
function chapterNumberings({ body, section }: DocModel): readonly ChapterNumbering[] {
  const breaks = body.filter((block) => block.type === "sectionBreak");
  return [...breaks, section].flatMap(({ pageNumType }) => pageNumType?.chapter ?? []);
}

/** The body of the document has to be prepared already. */
export function* buildLayoutSource(
  document: DocModel,
  resources: PaintResources,
  services: LayoutServices,
): Steps<LayoutSource> {
  // Equal fields share a key and are kept once.
  const pageFields = new Map<string, PageField>();
  const lastBoxes = new Map<string, number>();
  yield* visitParagraphs(document, ({ runs }) => {
    for (const run of runs)
      if (run.type === "field" && asksForPages(run))
        pageFields.set(`${run.instruction}:${run.fallbackText}`, run);
      else if (run.type === "shape" && run.linkedText !== undefined) {
        const { linkedText, earlierRooms = [] } = run;
        // The highest count wins, in whatever order the boxes come: with 0 and 2 earlier rooms it
        // is 2. A lone box gives 0.
        lastBoxes.set(linkedText, Math.max(lastBoxes.get(linkedText) ?? 0, earlierRooms.length));
      }
  });
  // Their pages repeat the numbers of headings, as running heads repeat texts.
  for (const { styleId } of chapterNumberings(document))
    pageFields.set(`chapter:${styleId}`, {
      fieldType: "page",
      fallbackText: "",
      repeatedStyle: styleId,
    });
  return {
    document,
    input: yield* buildBodyLayoutInput(document),
    options: buildDocumentLayoutOptions(document),
    services,
    resources,
    pageFields: [...pageFields.values()],
    lastBoxes,
  };
}
