// The text of a page as it is painted: what can be selected, copied and found, and what is read
// out between it. What is cut off has no part in it. Points.

import { identity } from "@orvane/core/canvas/affine";
import { getOrMake } from "@orvane/core/get-or-make";
import type { DocumentLink } from "@orvane/core/viewer/document-format";
import type { ReadingPart } from "@orvane/core/viewer/reading-tree";
import type { LaidOutPage, PageLayer } from "../layout/laid-out-page.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import { type ClusterBox, splitTextPaintRuns } from "../text/placement/cluster-boxes.ts";
import type { RetainedText, TextPlacement } from "../text/placement/placement-records.ts";
import { type RectPt, transformedBounds } from "../text/rects.ts";
import { routeCanvasFont } from "../text/shaping/font-routes.ts";
import type { CountedCell, LineContext, PageVisitor, PaintFrame } from "./page-visitor.ts";
import { readingOrder } from "./reading-order.ts";
import { visiblePart } from "./visible-part.ts";
import { walkPage } from "./walk-page.ts";

/** What marking, copying and reading out ask about a paragraph; one record for all of its runs. */
export interface RunParagraph
  extends Pick<
    ParagraphNode,
    "id" | "paragraphId" | "source" | "continuation" | "flowDomainId" | "flowBounds" | "language"
  > {
  readonly layer: PageLayer;
  /** Of two that lie over each other, the higher one is seen. */
  readonly paintOrder: number;
  /** It stands in the heading of a table, once more on each page. */
  readonly isRepeated?: true | undefined;
  /** Parts stand from the outside in. The paragraph itself comes last. */
  readonly parts: readonly ReadingPart[];
}

export interface PageRun {
  readonly text: string;
  /** A canvas font, in points. */
  readonly font: string;
  readonly letterSpacingPt: number;
  /** How much wider letters are painted than the font has them. */
  readonly scaleX: number;
  readonly kerning: "normal" | "none";
  readonly direction: TextPlacement["direction"];
  /** The bounds in the coordinates that the transform brings onto the page. */
  readonly bounds: RectPt;
  /** The part of the bounds that is as high as the letters. */
  readonly textBounds: RectPt;
  /** What is seen of the bounds, where some is cut off. */
  readonly visibleBounds?: RectPt | undefined;
  readonly pointToPage: PaintFrame["pointToPage"];
  readonly clusterBoxes: readonly ClusterBox[];
  readonly hyperlink?: RetainedText["hyperlink"];
  readonly change?: RetainedText["change"];
  readonly paragraph: RunParagraph;
  /** The author broke the line after it. */
  readonly endsLine?: boolean;
  /** It stands within the text, which goes on behind it. */
  readonly isNoteNumber?: boolean | undefined;
  /** The number or sign before a paragraph, and the gap behind it. */
  readonly isLabel?: boolean | undefined;
  /** The run of the paragraph, as the document has it, that the text comes from. */
  readonly sourceRunIndex?: number | undefined;
}

/** What a picture says to those who can't see it. */
export interface DescribedPicture extends Pick<RunParagraph, "parts"> {
  readonly description: string;
  /** Where it leads. */
  readonly link?: DocumentLink | undefined;
  /** The place on the page. */
  readonly bounds: RectPt;
  /** The run that it is read before. */
  readonly beforeRun: number;
}

export interface PageText {
  readonly runs: readonly PageRun[];
  readonly pictures: readonly DescribedPicture[];
}

/** Long documents have millions of words, so what those without a place share stands here once. */
const nowhere: RectPt = { xPt: 0, yPt: 0, widthPt: 0, heightPt: 0 };
const anywhere: Omit<PageRun, "text" | "paragraph" | "endsLine"> = {
  font: "",
  letterSpacingPt: 0,
  scaleX: 1,
  kerning: "none",
  direction: "ltr",
  bounds: nowhere,
  textBounds: nowhere,
  pointToPage: identity,
  clusterBoxes: [],
};

/** Text whose place nobody asks for. */
export function unplacedRun(text: string, paragraph: RunParagraph, endsLine = false): PageRun {
  const run = Object.create(anywhere);
  run.text = text;
  run.paragraph = paragraph;
  if (endsLine) run.endsLine = true;
  return run;
}

/** Searches and copies don't ask where the runs stand, but for what is cut off. */
export function collectPageRuns(
  page: LaidOutPage,
  isPlaced = true,
  unplaced?: PageVisitor["unplaced"],
): readonly PageRun[] {
  return collectPageText(page, isPlaced, unplaced).runs;
}

interface Piece {
  readonly order: number;
  run?: PageRun;
  readonly picture?: Omit<DescribedPicture, "beforeRun">;
}

/** Pieces stand in reading order. */
export function collectPageText(
  page: LaidOutPage,
  isPlaced = true,
  unplaced?: PageVisitor["unplaced"],
): PageText {
  const pieces: Piece[] = [];
  const places = readingOrder(page);
  const paragraphs = new Map<ParagraphNode, RunParagraph>();
  const paragraphOf = (context: LineContext) => {
    const { paragraph: node } = context;
    return getOrMake(paragraphs, node, () => paragraphRecord(node, context, paragraphs.size));
  };
  const texts: PageVisitor["texts"] = (ofRuns, context) => {
    const { line } = context;
    const order = places.get(context.paragraph)!;
    const paragraph = paragraphOf(context);
    for (const [at, text] of ofRuns.entries()) {
      const endsLine = line.endsWithBreak && at === ofRuns.length - 1;
      const isNote = typeof text !== "string";
      const run = unplacedRun(isNote ? text.noteNumber : text, paragraph, endsLine);
      pieces.push({ run: isNote ? Object.assign(run, { isNoteNumber: true }) : run, order });
    }
  };
  const placements: NonNullable<PageVisitor["placements"]> = (items, context, frame) => {
    const { paragraph: node, line } = context;
    const order = places.get(node)!;
    const paragraph = paragraphOf(context);
    let last: Piece | undefined;
    const { pointToPage } = frame;
    const add = (run: Omit<PageRun, "pointToPage" | "paragraph" | "visibleBounds">) => {
      const seen = visiblePart(run.textBounds, frame);
      if (seen && (seen.widthPt <= 0 || seen.heightPt <= 0)) return;
      const visibleBounds = visiblePart(run.bounds, frame);
      last = { run: { ...run, pointToPage, paragraph, visibleBounds }, order };
      pieces.push(last);
    };
    const addSign = (text: string, bounds: RectPt, more: Partial<PageRun> = {}) =>
      add({ ...anywhere, text, bounds, textBounds: bounds, ...more });
    const addTab = (bounds: RectPt, isLabel?: boolean) => addSign("\t", bounds, { isLabel });
    // They come from left to right, which is not how every language is read.
    const inOrder = items.toSorted((one, other) => one.range.start - other.range.start);
    for (const [index, item] of inOrder.entries()) {
      if (item.kind === "tab") addTab(item.bounds);
      if (item.kind !== "text") {
        const { sourceRunIndex = -1 } = item;
        const formula =
          item.kind === "resource" && item.resourceKind === "math"
            ? node.descriptions?.get(sourceRunIndex)
            : undefined;
        if (formula) {
          const { widthPt } = item.bounds;
          const whole = { start: 0, end: formula.length, xPt: 0, widthPt, rtl: false };
          addSign(formula, item.bounds, { clusterBoxes: [whole], sourceRunIndex });
          continue;
        }
        const link = node.pictureLinks?.get(sourceRunIndex);
        const target = link?.kind === "external" ? link.url : link?.ref;
        const description = node.descriptions?.get(sourceRunIndex) ?? target;
        const bounds = transformedBounds(item.bounds, pointToPage);
        const { parts } = paragraph;
        if (description) pieces.push({ picture: { description, link, bounds, parts }, order });
        continue;
      }
      // It is seen where its word is broken, and no part of it.
      if (item.optionalHyphenGlyph) continue;
      const { kerning = "none", scaleX = 1 } = item.paintOps[0] ?? {};
      for (const part of splitTextPaintRuns(item)) {
        const { text, bounds, clusterBoxes, hyperlink, change, direction, sourceRunIndex } = part;
        const { letterSpacingPt, highlightBounds, fontRoute, fontSizePt, fontWeight } = part;
        const { yPt, heightPt } = highlightBounds;
        const style = part.fontStyle === "italic" ? "italic" : "normal";
        add({
          text,
          letterSpacingPt,
          scaleX,
          kerning,
          direction,
          bounds,
          clusterBoxes,
          sourceRunIndex,
          hyperlink,
          change,
          isNoteNumber: item.noteReference && true,
          isLabel: item.role === "numbering-marker" || undefined,
          font: routeCanvasFont(fontRoute, fontSizePt, fontWeight, style),
          textBounds: { ...bounds, yPt, heightPt },
        });
      }
      const next = inOrder[index + 1];
      const endsLabel = item.role === "numbering-marker" && next && next.range.start >= 0;
      if (endsLabel) addTab(gapBetween(item.bounds, next.bounds), true);
    }
    if (line.endsWithBreak && last?.run) last.run = { ...last.run, endsLine: true };
  };
  walkPage(page, isPlaced ? { placements } : { placements, texts, unplaced });
  const runs: PageRun[] = [];
  const pictures: DescribedPicture[] = [];
  for (const { run, picture } of pieces.sort((one, other) => one.order - other.order)) {
    if (run) runs.push(run);
    if (picture) pictures.push({ ...picture, beforeRun: runs.length });
  }
  return { runs, pictures };
}

interface ParagraphPlace {
  readonly layer: PageLayer;
  readonly cells: readonly CountedCell[];
}

function paragraphRecord(
  node: ParagraphNode,
  { layer, cells }: ParagraphPlace,
  paintOrder: number,
): RunParagraph {
  const { id, paragraphId, source, continuation, flowDomainId, flowBounds, language } = node;
  const own = ownParts(node);
  // Most cells hold one plain paragraph, which says no more than the cell.
  const isPlain = cells.length > 0 && own[0]?.role === "paragraph";
  const parts = [...cells.flatMap(cellParts), ...(isPlain ? [] : own)];
  const isRepeated = cells.some((cell) => cell.isRepeated) || undefined;
  const place = { flowDomainId, flowBounds, layer, paintOrder, isRepeated };
  return { id, paragraphId, source, continuation, language, ...place, parts };
}

function cellParts({ table, row, column, columns, isHeader }: CountedCell): readonly ReadingPart[] {
  return [
    { role: "table", key: table },
    { role: "row", key: row, index: row },
    { role: isHeader ? "columnheader" : "cell", key: column, index: column, columns },
  ];
}

function ownParts({ id, outlineLevel, listLevel }: ParagraphNode): readonly ReadingPart[] {
  if (outlineLevel !== undefined) return [{ role: "heading", key: id, level: outlineLevel + 1 }];
  if (listLevel === undefined) return [{ role: "paragraph", key: id }];
  return [
    { role: "list", key: "list" },
    { role: "listitem", key: id, level: listLevel + 1 },
  ];
}

function gapBetween(one: RectPt, other: RectPt): RectPt {
  const xPt = Math.min(one.xPt + one.widthPt, other.xPt + other.widthPt);
  return { ...one, xPt, widthPt: Math.max(0, one.xPt - xPt, other.xPt - xPt) };
}
