// What of a document the reader has selected: text, or an element that was clicked. Places
// are points from the corner of the page.

import { invert, transformPoint } from "@orvane/core/canvas/affine";
import type { SelectionContextOptions } from "@orvane/core/viewer/document-format";
import type { OutlineRect } from "@orvane/core/viewer/element-layer";
import type { PageRecord } from "../document/page-record.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { ElementArea } from "../paint/page-elements.ts";
import type { PaintClip } from "../paint/page-visitor.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import type { PointPt } from "../text/rects.ts";
import { selectionSurface } from "./page-layers.ts";

export interface PageElementContext extends Pick<ElementArea, "elementType" | "bounds" | "source"> {
  readonly kind: "element";
  readonly pageIndex: number;
  /** The text of a paragraph. */
  readonly text: string;
}

/**
 * One paragraph on one page: a paragraph that runs over two pages gives two places.
 */
interface TextPlace {
  readonly pageIndex: number;
  readonly paragraphId?: string | undefined;
  readonly source: StorySource;
}

export interface PageTextContext {
  readonly kind: "text";
  readonly text: string;
  /** The paragraphs that the text belongs to, in reading order. */
  readonly places: readonly TextPlace[];
}

interface PageCommentContext {
  readonly kind: "comment";
  readonly pageIndex: number;
  readonly commentId: string;
  readonly author?: string | undefined;
  readonly text: string;
}

export type PageSelectionContext = PageTextContext | PageElementContext | PageCommentContext;

/** Nothing unless the selection lies in the text of pages inside the root. */
export function readDocxTextSelectionContext(
  root: HTMLElement,
  selection: Selection | null,
  { maxTextCharacters }: SelectionContextOptions = {},
  selectedText?: string,
): PageTextContext | undefined {
  // A collapsed range is a mere caret and selects nothing.
  const range = selection && selection.rangeCount > 0 && selection.getRangeAt(0);
  if (!range || range.collapsed) return undefined;
  // Both ends must lie in a text surface under the root. A selection that starts in one viewer and
  // ends outside it gives no context. Text nodes have no closest(), hence the step to the parent.
  const isInside = [range.startContainer, range.endContainer].every((node) => {
    const layer = (node instanceof Element ? node : node.parentElement)?.closest(selectionSurface);
    return layer && root.contains(layer);
  });
  if (!isInside) return undefined;

  // The runs come in document order, and a Map keeps a key where it was first set, so many runs of
  // one paragraph leave one place, in reading order.
  const places = new Map<string, TextPlace>();
  for (const run of root.querySelectorAll<HTMLElement>(`${selectionSurface} [data-run-index]`)) {
    if (range.intersectsNode(run)) places.set(...placeOfRun(run));
  }
  // Without a limit, slice up to undefined keeps the whole text.
  const text = (selectedText ?? selection.toString()).slice(0, maxTextCharacters);
  return { kind: "text", text, places: [...places.values()] };
}

function placeOfRun(run: HTMLElement): [key: string, place: TextPlace] {
  const { paragraphId, story = "body", storyInstance = "", path = "" } = run.dataset;
  const pageIndex = Number(run.closest<HTMLElement>(selectionSurface)?.dataset.pageIndex ?? -1);
  // An empty path must become an empty list by itself: "".split(".") gives one empty string, which
  // Number would turn into the index 0. A path of "2.0.1" becomes [2, 0, 1].
  const source = {
    story: story as StorySource["story"],
    storyInstance,
    path: path === "" ? [] : path.split(".").map(Number),
  };
  // The page is part of the key, so parts of a paragraph on different pages stay apart. Page 2 of
  // the body with path "0.3" gives "2,body,,0.3".
  const key = [pageIndex, story, storyInstance, path].join();
  return [key, { pageIndex, paragraphId, source }];
}

/**
 * Applies to a clicked element when the caller sets no limit; a text selection has no such
 * default.
 */
const MAX_ELEMENT_CONTEXT_CHARACTERS = 4000;

/** The uppermost element that is seen at the point. */
export function elementAt({ elements }: PageRecord, point: PointPt): ElementArea | undefined {
  // Later elements are painted over earlier ones, so the search runs from the end. The point must
  // lie in all the clips, as an element is seen only where they overlap.
  return elements.findLast(({ within }) => within.every((clip) => isIn(clip, point)));
}

/** Whether something lies over that part of a paragraph, so that nobody sees its text there. */
export function isCoveredAt(
  { elements }: PageRecord,
  paragraphId: string | undefined,
  point: PointPt,
): boolean {
  const isThere = ({ within }: ElementArea) => within.every((clip) => isIn(clip, point));
  // The last area of the paragraph at the point counts, and only opaque elements after it can hide
  // it. If the paragraph has no area there, the answer is false.
  const own = elements.findLastIndex((one) => one.paragraphId === paragraphId && isThere(one));
  return own >= 0 && elements.some((one, at) => at > own && one.isOpaque && isThere(one));
}

export function elementContextAt(
  record: PageRecord,
  pageIndex: number,
  point: PointPt,
  { maxTextCharacters = MAX_ELEMENT_CONTEXT_CHARACTERS }: SelectionContextOptions = {},
): PageElementContext | undefined {
  const element = elementAt(record, point);
  if (!element) return undefined;
  const { elementType, bounds, source, paragraphId } = element;
  // The text is put together from the runs of this page alone, so a paragraph that goes on over
  // the page end gives just the part that stands here.
  const text = record.runs
    .filter(({ paragraph }) => paragraph.id === paragraphId)
    .map((run) => run.text)
    .join("")
    .slice(0, maxTextCharacters);
  return { kind: "element", pageIndex, elementType, bounds, source, text };
}

/**
 * The point is taken back into the clip's own space, where the rectangles are upright even if the
 * clip is turned on the page. With a scale of 2, a point at 30 becomes 15 and lies in a rectangle
 * from 10 to 20. Edges count as inside, and one rectangle is enough.
 */
function isIn({ pointToPage, rects }: PaintClip, { xPt, yPt }: PointPt): boolean {
  const back = invert(pointToPage);
  // A matrix without an inverse squeezes the clip to a line or a point, so nothing of it can be
  // hit.
  if (!back) return false;
  const { x, y } = transformPoint(back, { x: xPt, y: yPt });
  return rects.some(
    (rect) =>
      x >= rect.xPt &&
      x <= rect.xPt + rect.widthPt &&
      y >= rect.yPt &&
      y <= rect.yPt + rect.heightPt,
  );
}

/** Nothing when the element lies on another page. */
export function elementOutlineOn(
  { widthPt, heightPt }: Pick<LaidOutPage, "widthPt" | "heightPt">,
  page: number,
  { pageIndex, bounds }: PageElementContext,
): OutlineRect | undefined {
  if (page !== pageIndex) return undefined;
  // Fractions of the page hold at any zoom: an element 150 points from the left of a page 600
  // points wide has x = 0.25.
  return {
    x: bounds.xPt / widthPt,
    y: bounds.yPt / heightPt,
    width: bounds.widthPt / widthPt,
    height: bounds.heightPt / heightPt,
  };
}
