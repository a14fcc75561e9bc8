// What lies over the picture of a page: its text, invisible but there to be selected, and
// the marks of found text. Places are shares of the page, which survive zooming.

import { getOrMake } from "@orvane/core/get-or-make";
import { withFewerMarks } from "@orvane/core/text/fewer-marks";
import type { DocumentLink } from "@orvane/core/viewer/document-format";
import type { FindHighlightColors } from "@orvane/core/viewer/document-viewer";
import type { FindHighlight } from "@orvane/core/viewer/find-controller";
import { percentOf } from "@orvane/core/viewer/layer-measures";
import { ReadingTree } from "@orvane/core/viewer/reading-tree";
import { makeLink } from "@orvane/core/viewer/text-link";
import type { MatchSlice } from "@orvane/core/viewer/text-matcher";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { PageRun, PageText } from "../paint/page-runs.ts";
import { intersectionOf, type RectPt, rectOf, unionBounds } from "../text/rects.ts";
import { asideOf } from "./page-reading.ts";

type PageSize = Pick<LaidOutPage, "widthPt" | "heightPt">;

/** Marks a layer whose text can be selected as that of a page. */
export const selectionSurface = '[data-ooxml-selection-surface="docx"]';

/** `pixelsPerPt` is that of the page as it was painted. */
export function buildDocxTextLayer(
  layer: HTMLElement,
  page: PageSize & Pick<LaidOutPage, "pageIndex">,
  { runs, pictures }: PageText,
  pixelsPerPt: number,
  onHyperlink?: (link: DocumentLink, words: string) => void,
  isCovered?: (run: PageRun, event: MouseEvent) => boolean,
  isLost?: (link: DocumentLink) => Promise<boolean>,
): void {
  layer.dataset.ooxmlSelectionSurface = "docx";
  layer.dataset.pageIndex = String(page.pageIndex);
  // Spans get a z-index from their paragraph's paint order. Isolation keeps those numbers inside
  // this layer, so they cannot rise above its neighbours.
  layer.style.isolation = "isolate";
  layer.replaceChildren();
  const tree = new ReadingTree(layer);
  // Turned round so that the next picture is at the end, where at(-1) and pop reach it. This
  // relies on the pictures coming in the order of their beforeRun.
  const unread = [...pictures].reverse();
  // Only links within the document are asked about. For others the option is left out altogether.
  const lostLink = (link: DocumentLink) =>
    isLost && link.kind === "internal" ? { isLost: () => isLost(link) } : {};
  const readPictures = (before: number) => {
    // An empty list gives infinity, which ends the loop. Pictures go in between pieces, not inside
    // them: if runs 2 to 4 were joined, a picture with beforeRun 3 is still waiting at 2 and is
    // added before the piece that starts at 5.
    while ((unread.at(-1)?.beforeRun ?? Number.POSITIVE_INFINITY) <= before) {
      const { parts, description, link, bounds } = unread.pop()!;
      const whole = { w: page.widthPt, h: page.heightPt };
      const picture = tree.addPicture(parts, description, rectOf(bounds), whole);
      // Pointers reach what lies below.
      if (link && onHyperlink) makeLink(picture, link, onHyperlink, lostLink(link));
    }
  };
  const pieces = joinWords(runs);
  for (const [index, { run, first }] of pieces.entries()) {
    readPictures(first);
    const { bounds, textBounds, scaleX, visibleBounds } = run;
    const span = layer.ownerDocument.createElement("span");
    span.textContent = withFewerMarks(run.text);
    // Letters between wider gaps are spread as they were painted.
    span.style.cssText =
      "position:absolute;overflow:clip;white-space:pre;text-align:justify;text-align-last:justify;" +
      "color:transparent;cursor:text;pointer-events:all;transform-origin:0 0;text-spacing-trim:space-all";
    // The names of the other changes serve as roles as they are; changed formatting is presented
    // as a mark.
    if (run.change) span.role = run.change === "formatting" ? "mark" : run.change;
    // Has to come before kerning and line height, since the font shorthand resets both.
    if (run.font) span.style.font = inPixels(run.font, pixelsPerPt);
    // Divided by the scale because place stretches the whole span by it. A spacing of 1 point at
    // scale 2 and 4/3 pixels per point is set as 0.67 pixels and seen as 1.33.
    span.style.letterSpacing = `${(run.letterSpacingPt / scaleX) * pixelsPerPt}px`;
    span.style.fontKerning = run.kerning;
    // Letters stand in the middle of their line's height; painted ones may stand lower.
    const middlePt = textBounds.yPt + textBounds.heightPt / 2 - bounds.yPt;
    // Twice the way to the middle puts the letters' middle there. If the bounds start at 100 and
    // the text takes 102 to 114, its middle is 8 points down and the line is 16 points high.
    span.style.lineHeight = `${2 * middlePt * pixelsPerPt}px`;
    place(span, page, run, bounds, scaleX);
    if (visibleBounds) span.style.clipPath = insetOf(visibleBounds, bounds);
    if (run.hyperlink && onHyperlink) {
      // A link whose pieces differ in font, say, becomes several spans. This tells makeLink that
      // the span carries on the link of the one before; the first piece has none before it.
      const goesOn = isSameLink(pieces[index - 1]?.run.hyperlink, run.hyperlink);
      makeLink(span, run.hyperlink, onHyperlink, {
        goesOn,
        ...(isCovered && { isCovered: (event) => isCovered(run, event) }),
        ...lostLink(run.hyperlink),
      });
    }
    const { id, continuation, paragraphId, source, language, paintOrder } = run.paragraph;
    span.style.zIndex = String(paintOrder);
    if (language) span.lang = language;
    const aside = asideOf(run);
    // The index is that of the first run in the piece, so a letter further on may belong to a
    // later run. Missing values are left out, because a dataset would turn undefined into the word
    // "undefined".
    Object.assign(span.dataset, {
      runIndex: first,
      ...(aside && { aside }),
      story: source.story,
      storyInstance: source.storyInstance,
      path: source.path.join("."),
      ...(paragraphId !== undefined && { paragraphId }),
    });
    // Copied text breaks where the author's does, not where the page's size made it. Inside
    // the span, the break is marked where the text ends.
    const next = pieces[index + 1]?.run;
    // The last piece has no neighbour to compare with, so the paragraph itself says whether it
    // continues on the next page.
    const endsParagraph = next ? next.paragraph.id !== id : !continuation.continuesOnNext;
    if (endsParagraph || run.endsLine) span.append(layer.ownerDocument.createElement("br"));
    tree.enter(run.paragraph.parts).append(span);
  }
  // Pictures that follow the last run, and those of a page without any runs, are added here.
  readPictures(runs.length);
}

interface JoinedRun {
  readonly run: PageRun;
  /** The index of the first run in it. */
  readonly first: number;
}

/** Every word is a run; an element for each would take longer than painting the page. */
function joinWords(runs: readonly PageRun[]): JoinedRun[] {
  // The last entry grows in width with each word, but its text stays that of the first word until
  // close joins the pieces. Its clusterBoxes remain those of the first run, so boxes of letters
  // have to be taken from the runs as they were given.
  const joined: JoinedRun[] = [];
  let pieces: string[] = [];
  const close = () => {
    const last = joined.at(-1);
    // A single piece already has its text.
    if (!last || pieces.length < 2) return;
    joined[joined.length - 1] = { ...last, run: { ...last.run, text: pieces.join("") } };
  };
  for (const [index, run] of runs.entries()) {
    const last = joined.at(-1);
    if (last && continues(last.run, run)) {
      const { bounds } = last.run;
      const widthPt = bounds.widthPt + run.bounds.widthPt;
      const { endsLine } = run;
      const whole = { ...last.run, bounds: { ...bounds, widthPt }, endsLine };
      joined[joined.length - 1] = { ...last, run: whole };
      pieces.push(run.text);
      continue;
    }
    // Must run before the push, as close writes to the last entry and would otherwise give the old
    // text to the new one.
    close();
    joined.push({ run, first: index });
    pieces = [run.text];
  }
  close();
  return joined;
}

/**
 * Whatever gives a span its looks or its place has to agree, and the next run must begin where the
 * whole piece so far ends. A piece from 10 that is 20 wide takes in a run at 30.005 but not one at
 * 30.02. Runs that are cut off stay alone, since each has its own clip, and so do runs without a
 * font.
 */
function continues({ bounds, textBounds, ...last }: PageRun, run: PageRun): boolean {
  return (
    last.paragraph === run.paragraph &&
    last.pointToPage === run.pointToPage &&
    last.font !== "" &&
    last.font === run.font &&
    last.letterSpacingPt === run.letterSpacingPt &&
    last.scaleX === run.scaleX &&
    last.kerning === run.kerning &&
    isSameLink(last.hyperlink, run.hyperlink) &&
    last.change === run.change &&
    !last.visibleBounds &&
    !run.visibleBounds &&
    textBounds.yPt === run.textBounds.yPt &&
    Math.abs(bounds.xPt + bounds.widthPt - run.bounds.xPt) < 0.01
  );
}

function isSameLink(one: PageRun["hyperlink"], other: PageRun["hyperlink"]): boolean {
  // Links that are separate objects are compared by content, with their keys in the same order.
  // Two missing links are the same.
  return one === other || JSON.stringify(one) === JSON.stringify(other);
}

export function buildDocxHighlightLayer(
  layer: HTMLElement,
  page: PageSize,
  runs: readonly PageRun[],
  highlights: readonly FindHighlight[],
  colors: FindHighlightColors = {},
): void {
  const { match = "rgba(255, 214, 0, 0.42)", active = "rgba(255, 140, 0, 0.55)" } = colors;
  layer.replaceChildren();
  for (const { slices, active: isActive } of highlights) {
    // Boxes are measured in the plane of their run, and only those of one plane can be compared
    // and joined. The matrix object itself is the key.
    const places = new Map<PageRun["pointToPage"], RectPt[]>();
    for (const slice of slices) {
      const run = runs[slice.runIndex];
      if (!run) continue;
      getOrMake(places, run.pointToPage, () => []).push(...sliceBoxes(run, slice));
    }
    for (const [pointToPage, boxes] of places) {
      for (const rect of joinBoxes(boxes)) {
        const mark = layer.ownerDocument.createElement("div");
        // Marks let the pointer through, so that text and links can still be reached. Setting
        // cssText replaces all styles, so it comes before the others.
        mark.style.cssText = "position:absolute;pointer-events:none;transform-origin:0 0";
        mark.style.background = isActive ? active : match;
        mark.dataset.active = String(isActive);
        place(mark, page, { pointToPage }, rect);
        layer.append(mark);
      }
    }
  }
}

/** What is seen of a part of a run, grapheme by grapheme; nothing when it is cut off. */
export function sliceBoxes(
  { clusterBoxes, bounds, textBounds, visibleBounds }: PageRun,
  { start, end }: Pick<MatchSlice, "start" | "end">,
): readonly RectPt[] {
  return clusterBoxes.flatMap((box) => {
    // At least 1, so that a box without letters does not lead to a division by zero.
    const length = Math.max(1, box.end - box.start);
    // Letters that are joined into one have their shares of it.
    const from = (Math.max(start, box.start) - box.start) / length;
    // With a box for letters 4 to 6 that is 10 points wide, a slice from 5 to 9 gives 0.5 to 1:
    // the second half, 5 points. In a right-to-left box that same half lies on the left. Where
    // slice and box do not meet, the end is not after the start and the box is dropped.
    const to = (Math.min(end, box.end) - box.start) / length;
    if (to <= from) return [];
    const xPt = textBounds.xPt + box.xPt + box.widthPt * (box.rtl ? 1 - to : from);
    const { crossPt, crossWidthPt: heightPt = 0 } = box;
    // Boxes with a crossPt have a height of their own and are placed from the run's bounds; the
    // rest take the top and height of the text.
    const across = crossPt === undefined ? textBounds : { yPt: bounds.yPt + crossPt, heightPt };
    const rect = { ...across, xPt, widthPt: box.widthPt * (to - from) };
    const seen = visibleBounds ? intersectionOf(rect, visibleBounds) : rect;
    return seen.widthPt > 0 && seen.heightPt > 0 ? [seen] : [];
  });
}

const TOUCHING_PT = 0.05;

/** Where they touch, their edges would show. */
function joinBoxes(boxes: readonly RectPt[]): readonly RectPt[] {
  const joined: RectPt[] = [];
  // Each box is compared only with the last one joined, so neighbours have to follow each other:
  // by line first, then from left to right. toSorted leaves the given list alone.
  for (const box of boxes.toSorted((one, other) => one.yPt - other.yPt || one.xPt - other.xPt)) {
    const last = joined.at(-1);
    if (last && (isBeside(last, box) || isBelow(last, box))) {
      joined[joined.length - 1] = unionBounds([last, box]);
    } else joined.push(box);
  }
  return joined;
}

/**
 * Overlapping counts as beside, too. The order of the boxes ensures that the next one does not
 * start further left.
 */
function isBeside(one: RectPt, next: RectPt): boolean {
  const isAlike = one.yPt === next.yPt && one.heightPt === next.heightPt;
  return isAlike && next.xPt <= one.xPt + one.widthPt + TOUCHING_PT;
}

/** The digits of numbers in vertical lines stand like this. */
function isBelow(one: RectPt, next: RectPt): boolean {
  const isAlike = one.xPt === next.xPt && one.widthPt === next.widthPt;
  return isAlike && next.yPt <= one.yPt + one.heightPt + TOUCHING_PT;
}

/** The scale makes what is inside that much wider than it was laid out. */
function place(
  element: HTMLElement,
  { widthPt, heightPt }: PageSize,
  { pointToPage }: Pick<PageRun, "pointToPage">,
  rect: RectPt,
  scaleX = 1,
): void {
  // The corner goes through the matrix here and becomes left and top, which is why the transform
  // below moves nothing. It relies on a transform origin of 0 0, which both callers set
  // beforehand.
  const { a, b, c, d, e, f } = pointToPage;
  const { style } = element;
  style.left = percentOf(a * rect.xPt + c * rect.yPt + e, widthPt);
  style.top = percentOf(b * rect.xPt + d * rect.yPt + f, heightPt);
  // Narrowed by what the transform will widen: 60 points at scale 1.5 are set as 40.
  style.width = percentOf(rect.widthPt / scaleX, widthPt);
  style.height = percentOf(rect.heightPt, heightPt);
  const isPlain = a === 1 && b === 0 && c === 0 && d === 1 && scaleX === 1;
  if (!isPlain) style.transform = `matrix(${a * scaleX},${b * scaleX},${c},${d},0,0)`;
}

/**
 * How far each side is cut, as shares of the element's own box, so that neither zoom nor scale
 * matters. If 20 to 90 is seen of a box from 0 to 100, the left inset is 20% and the right one
 * 10%.
 */
function insetOf(part: RectPt, { xPt, yPt, widthPt, heightPt }: RectPt): string {
  const top = percentOf(part.yPt - yPt, heightPt);
  const left = percentOf(part.xPt - xPt, widthPt);
  const bottom = percentOf(yPt + heightPt - part.yPt - part.heightPt, heightPt);
  const right = percentOf(xPt + widthPt - part.xPt - part.widthPt, widthPt);
  return `inset(${top} ${right} ${bottom} ${left})`;
}

/**
 * The number before px counts points of the page: at 4/3 pixels per point, 12px becomes 16px. Only
 * the first size is replaced, and a font without one stays as it is.
 */
function inPixels(font: string, pixelsPerPt: number): string {
  return font.replace(/([\d.]+)px/, (_, size) => `${Number(size) * pixelsPerPt}px`);
}
