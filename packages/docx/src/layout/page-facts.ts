// What fields can tell of the pages of a document once all of them are laid out.

import type { FieldRun } from "@orvane/core/models/word-text";
import type { BlockNode, ParagraphNode } from "../blocks/paragraph-node.ts";
import type { RetainedLine, RetainedText } from "../text/placement/placement-records.ts";
import { fieldDisplayText } from "../text/runs/field-text.ts";
import type { StyledText } from "../text/runs/text-environment.ts";
import type { LaidOutPage, PageNumber } from "./laid-out-page.ts";
import type { PassFacts } from "./layout-session.ts";

/** The number of pages as the file has it is the best guess at first. */
export function storedFacts(fields: readonly FieldRun[]): PassFacts {
  const stored = fields.find(({ fieldType }) => fieldType === "numPages");
  const totalPages = Math.trunc(Number(stored?.fallbackText)) || 1;
  return { totalPages, sectionPages: new Map(), bookmarkPages: new Map(), styledTexts: new Map() };
}

export class PageFacts implements PassFacts {
  readonly sectionPages = new Map<string, number>();
  readonly bookmarkPages = new Map<string, PageNumber>();
  readonly styledTexts: ReadonlyMap<string, StyledText[]>;
  totalPages = 0;

  constructor(fields: readonly FieldRun[]) {
    const styles = fields.flatMap(({ repeatedStyle }) => repeatedStyle ?? []);
    this.styledTexts = new Map(styles.map((style) => [style, []]));
  }

  add(page: LaidOutPage): void {
    if (this.styledTexts.size > 0) this.#addStyledTexts(page);
    const { sectionOccurrenceId: section, pageNumber } = page;
    this.totalPages += 1;
    this.sectionPages.set(section, (this.sectionPages.get(section) ?? 0) + 1);
    for (const name of bookmarksOf(page))
      if (!this.bookmarkPages.has(name)) this.bookmarkPages.set(name, pageNumber);
  }

  #addStyledTexts({ roots }: LaidOutPage): void {
    const body = roots.filter(({ layer }) => layer === "body");
    for (const paragraph of body.flatMap(({ node }) => paragraphsIn(node))) {
      const known = this.styledTexts.get(paragraph.styleId ?? "");
      if (!known || paragraph.continuation.continuesFromPrevious) continue;
      const text = textOf(paragraph, "content").trim();
      const label = textOf(paragraph, "numbering-marker").trim();
      if (text !== "") known.push({ pageIndex: this.totalPages, text, label });
    }
  }

  /** Whether the fields, those that it was made for, would show the same if they had known it. */
  agreesWith(shown: PassFacts, fields: readonly FieldRun[]): boolean {
    // Many fields may repeat one style, whose texts are as many as its paragraphs.
    const hasSameTexts = [...this.styledTexts].every(
      ([style, texts]) =>
        JSON.stringify(texts) === JSON.stringify(shown.styledTexts.get(style) ?? []),
    );
    if (!hasSameTexts) return false;
    return fields.every((field) => {
      if (field.repeatedStyle !== undefined) return true;
      if (field.fieldType === "sectionPages")
        return [...this.sectionPages].every(([id, count]) => shown.sectionPages.get(id) === count);
      const textWith = ({ totalPages, bookmarkPages }: PassFacts) =>
        fieldDisplayText(field, { totalPages, bookmarkPages, pageIndex: 0, currentDateMs: 0 });
      return textWith(this) === textWith(shown);
    });
  }
}

export function bookmarksOf({ roots }: LaidOutPage): readonly string[] {
  return roots.flatMap(({ node }) => paragraphsIn(node).flatMap(bookmarksIn));
}

function paragraphsIn(node: BlockNode): readonly ParagraphNode[] {
  if (node.kind === "paragraph") return [node];
  return node.rows.flatMap(({ cells }) =>
    cells.flatMap(({ blocks }) => blocks.flatMap(({ layout }) => paragraphsIn(layout))),
  );
}

function textOf({ lines }: ParagraphNode, wanted: RetainedText["role"]): string {
  const placements = lines.flatMap((line) => line.placements);
  const parts = placements.map((placement) => {
    if (placement.kind !== "text") return placement.kind === "tab" ? " " : "";
    const isMarker = placement.role === "numbering-marker";
    const isWanted = isMarker === (wanted === "numbering-marker") && !placement.optionalHyphenGlyph;
    return isWanted ? placement.text : "";
  });
  return parts.join("").replace(/\s+/g, " ");
}

function bookmarksIn(paragraph: ParagraphNode): readonly string[] {
  const { bookmarkStarts = [], bookmarkRuns, continuation, lines } = paragraph;
  // Where the paragraph goes on, the others stand on a later page.
  const reach =
    bookmarkRuns && continuation.continuesOnNext ? lastRun(lines) : Number.POSITIVE_INFINITY;
  return bookmarkStarts.filter((_, index) => (bookmarkRuns?.[index] ?? 0) <= reach);
}

function lastRun(lines: readonly RetainedLine[]): number {
  const placements = lines.flatMap((line) => line.placements);
  return Math.max(
    ...placements.map((placement) => {
      const parts = placement.kind === "text" ? placement.sourceRuns : undefined;
      return parts?.at(-1)?.sourceRunIndex ?? placement.sourceRunIndex ?? -1;
    }),
  );
}
