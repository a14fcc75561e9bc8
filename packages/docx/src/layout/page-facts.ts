// What fields can tell of the pages of a document once all of them are laid out.

import type { BlockNode, ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import { lineTopPt } from "../text/placement/text-line.ts";
import { fieldDisplayText } from "../text/runs/field-text.ts";
import type { ParagraphFieldRun } from "../text/runs/paragraph-run.ts";
import type { AllPages, BookmarkPage, StyledText } from "../text/runs/text-environment.ts";
import type { LaidOutPage, PageBookmark } from "./laid-out-page.ts";
import type { PassFacts } from "./layout-session.ts";
import type { PageField } from "./layout-source.ts";

/** The number of pages as the file has it is the best guess at first. */
export function storedFacts(fields: readonly PageField[]): PageFacts {
  const stored = fields.find(({ fieldType }) => fieldType === "numPages");
  const facts = new PageFacts(fields);
  // A stored "12" gives 12. A missing field, a text that is no number and a zero all end as 1.
  facts.totalPages = Math.trunc(Number(stored?.fallbackText)) || 1;
  return facts;
}

/** What a single page adds to the facts about all of them. */
export interface PageReport extends Pick<LaidOutPage, "sectionOccurrenceId" | "pageNumber"> {
  readonly bookmarks: readonly PageBookmark[];
  readonly styledTexts: readonly StyledParagraph[];
}
interface StyledParagraph extends Pick<StyledText, "text" | "label"> {
  readonly styleId: string;
}

/**
 * Gathers the facts page by page. Pages must be added once each and in order, because the count so
 * far serves as the index of the next page. Facts that start from a stored total would go on
 * counting from there.
 */
export class PageFacts implements PassFacts {
  readonly sectionPages = new Map<string, number>();
  readonly bookmarkPages = new Map<string, BookmarkPage>();
  readonly styledTexts: ReadonlyMap<string, StyledText[]>;
  totalPages = 0;

  constructor(fields: readonly PageField[]) {
    // Only styles that some field repeats get a list. Texts of other styles are passed over, both
    // when a page is reported and when it is added.
    const styles = fields.flatMap(({ repeatedStyle }) => repeatedStyle ?? []);
    this.styledTexts = new Map(styles.map((style) => [style, []]));
  }

  add({ sectionOccurrenceId: section, pageNumber, bookmarks, styledTexts }: PageReport): void {
    // Taken before the count goes up, so the first page gets index 0.
    const pageIndex = this.totalPages;
    for (const { styleId, ...text } of styledTexts)
      this.styledTexts.get(styleId)?.push({ pageIndex, ...text });
    this.totalPages += 1;
    this.sectionPages.set(section, (this.sectionPages.get(section) ?? 0) + 1);
    // A name that turns up again keeps the page where it was met first.
    for (const { name } of bookmarks)
      if (!this.bookmarkPages.has(name)) this.bookmarkPages.set(name, { ...pageNumber, pageIndex });
  }

  /**
   * Only reads the page and changes no facts, so a page can be reported before it is certain to
   * stay. Without repeated styles the search for texts is spared.
   */
  reportOf(page: LaidOutPage): PageReport {
    const { sectionOccurrenceId, pageNumber } = page;
    const styledTexts = this.styledTexts.size > 0 ? this.#styledTextsOn(page) : [];
    return { sectionOccurrenceId, pageNumber, bookmarks: bookmarksOf(page), styledTexts };
  }

  #styledTextsOn({ roots }: LaidOutPage): readonly StyledParagraph[] {
    const body = roots.filter(({ layer }) => layer === "body");
    return body
      .flatMap(({ node }) => paragraphsIn(node))
      .flatMap((paragraph) => {
        const { styleId = "", continuation, label = "" } = paragraph;
        // A paragraph that runs over several pages counts only where it begins. Otherwise its
        // later part would pass for another heading.
        if (!this.styledTexts.has(styleId) || continuation.continuesFromPrevious) return [];
        const { typedText = textOf(paragraph) } = paragraph;
        const text = typedText.replace(/\s+/g, " ").trim();
        return text === "" ? [] : [{ styleId, text, label: label.trim() }];
      });
  }
}

/**
 * The section's own count is undefined as long as no page of it has been added, as with facts that
 * were only stored.
 */
export function allPagesOf(
  { totalPages, sectionPages, bookmarkPages, styledTexts }: PassFacts,
  sectionOccurrenceId: string,
): AllPages {
  const ownPages = sectionPages.get(sectionOccurrenceId);
  return { totalPages, sectionPages: ownPages, bookmarkPages, styledTexts };
}

/** Whether a field of a page would show the same text if these had been the facts. */
export function showsSameFact(
  field: ParagraphFieldRun,
  page: Pick<LaidOutPage, "pageIndex" | "sectionOccurrenceId" | "pageNumber">,
  shown: PassFacts,
  facts: PassFacts,
): boolean {
  const { pageIndex, sectionOccurrenceId, pageNumber } = page;
  const { chapter } = pageNumber;
  // Both texts are made with the same date, page and chapter, so they can differ only through the
  // facts.
  const textWith = (known: PassFacts) => {
    const allPages = () => allPagesOf(known, sectionOccurrenceId);
    return fieldDisplayText(field, { pageIndex, pageChapter: chapter, allPages, currentDateMs: 0 });
  };
  return textWith(shown) === textWith(facts);
}

/**
 * Looks at all layers of the page, whereas the repeated styles are searched for in the body alone.
 */
export function bookmarksOf({ roots }: LaidOutPage): readonly PageBookmark[] {
  return roots.flatMap(({ node }) => bookmarksAt(node));
}

/** The captions of pictures often stand in boxes. */
function bookmarksAt(node: BlockNode): readonly PageBookmark[] {
  return paragraphsIn(node).flatMap((paragraph) => {
    const boxed = paragraph.textBoxes.flatMap(({ story }) => story.blocks.flatMap(bookmarksAt));
    return [...bookmarksIn(paragraph), ...boxed];
  });
}

/**
 * Goes through tables row by row and cell by cell, to any depth. Text boxes are not entered here;
 * the search for bookmarks does that itself.
 */
function paragraphsIn(node: BlockNode): readonly ParagraphNode[] {
  if (node.kind === "paragraph") return [node];
  return node.rows.flatMap(({ cells }) =>
    cells.flatMap(({ blocks }) => blocks.flatMap(({ layout }) => paragraphsIn(layout))),
  );
}

/**
 * Tabs and line breaks become spaces, so that words on both sides stay apart. The number of a
 * heading is left out because the label carries it separately.
 */
function textOf({ lines }: ParagraphNode): string {
  const parts = lines.flatMap(({ placements, endsWithBreak }) => [
    ...placements.map((placement) => {
      if (placement.kind !== "text") return placement.kind === "tab" ? " " : "";
      // A header can't have the notes of a heading.
      if (placement.noteReference || placement.optionalHyphenGlyph) return "";
      return placement.role === "numbering-marker" ? "" : placement.text;
    }),
    endsWithBreak ? " " : "",
  ]);
  return parts.join("");
}

function bookmarksIn(paragraph: ParagraphNode): readonly PageBookmark[] {
  const { bookmarkStarts = [], bookmarkRuns, continuation, lines } = paragraph;
  // Where the paragraph goes on, the others stand on a later page.
  const reach =
    bookmarkRuns && continuation.continuesOnNext ? lastRun(lines) : Number.POSITIVE_INFINITY;
  // With bookmarks at runs 0 and 7 and a page that ends at run 5, only the first is reported here.
  // Without known runs every bookmark counts as standing at run 0, the top of the paragraph.
  return bookmarkStarts.flatMap((name, index) => {
    const run = bookmarkRuns?.[index] ?? 0;
    return run <= reach ? { name, topPt: topOfRun(lines, run) } : [];
  });
}

/**
 * The first line that reaches the run holds it: if lines end at runs 2, 5 and 9, run 4 is on the
 * second. Run 0 takes the first line without a search, and a run that isn't found gives 0.
 */
function topOfRun(lines: readonly RetainedLine[], run: number): number {
  const line = run > 0 ? lines.find((one) => lastRun([one]) >= run) : lines[0];
  return line ? lineTopPt(line) : 0;
}

/**
 * Takes the highest index, so the order of the placements in a line doesn't matter. A text made of
 * several runs counts with its last one. Without placements the result is minus infinity, which
 * reaches no run at all.
 */
function lastRun(lines: readonly RetainedLine[]): number {
  const placements = lines.flatMap((line) => line.placements);
  return Math.max(
    ...placements.map((placement) => {
      const parts = placement.kind === "text" ? placement.sourceRuns : undefined;
      return parts?.at(-1)?.sourceRunIndex ?? placement.sourceRunIndex ?? -1;
    }),
  );
}
