// Which comments of a slide are shown, what they are called, and where they point.
// Places are EMU from the corner of the slide.

import type { Point } from "@orvane/core/canvas/affine";
import type { SlideComment } from "@orvane/core/models/slide";
import type { ElementBounds } from "../deck/pptx-presentation.ts";

const settled: readonly (string | undefined)[] = ["resolved", "closed"];

export function isShownComment({ status }: SlideComment, includeResolved: boolean): boolean {
  return includeResolved || !settled.includes(status);
}

/** Unlike the identifiers of files, none of these names two comments of a deck. */
export function pptxCommentId(slideIndex: number, index: number): string {
  return `${slideIndex}/${index}`;
}

export function commentIndexOf(id: string): number {
  return Number(id.split("/")[1]);
}

export function anchoredElementIds(comments: readonly SlideComment[]): string[] {
  const anchors = comments.flatMap((comment) => comment.anchors ?? []);
  return [...new Set(anchors.flatMap(({ elementId }) => elementId ?? []))];
}

/**
 * A point of the slide, or of the element that the comment belongs to; without one, the
 * element's upper right corner. Nothing when all that it belonged to is gone.
 */
export function commentTarget(
  { anchors = [], x, y }: SlideComment,
  elements: readonly ElementBounds[],
): Point | undefined {
  const bounds = anchors
    .map((anchor) => elements.find(({ elementId }) => elementId === anchor.elementId)?.bounds)
    .find((found) => found !== undefined);
  const hasPoint = anchors.length === 0 || anchors.some(({ type }) => type === "slide");
  if (!bounds) return hasPoint ? { x, y } : undefined;
  return hasPoint
    ? { x: bounds.x + x, y: bounds.y + y }
    : { x: bounds.x + bounds.width, y: bounds.y };
}

export interface SlideCommentContext {
  readonly kind: "comment";
  readonly slideIndex: number;
  /** The place among the slide's comments. */
  readonly commentIndex: number;
  readonly author?: string | undefined;
  readonly text: string;
}

export function commentSelectionContext(
  { author, text }: SlideComment,
  slideIndex: number,
  commentIndex: number,
  maxTextCharacters?: number,
): SlideCommentContext {
  const shown = text.slice(0, maxTextCharacters);
  return { kind: "comment", slideIndex, commentIndex, author, text: shown };
}
