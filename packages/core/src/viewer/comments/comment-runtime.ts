// What the comments of every format have in common once they are to be drawn.

import type { CommentRuntime } from "../unit-comments.ts";
import { previewReadOnlyCommentMargin } from "./comment-cards.ts";
import {
  buildReadOnlyCommentDecoration,
  projectReadOnlyCommentMarginScroll,
} from "./comment-connectors.ts";
import {
  type CommentGeometry,
  type CommentThreadGeometry,
  relativeRect,
} from "./comment-geometry.ts";

export const sharedRuntime: Omit<CommentRuntime, "drawComments"> = {
  buildReadOnlyCommentDecoration,
  previewReadOnlyCommentMargin,
  projectReadOnlyCommentMarginScroll,
};

interface DrawnComments {
  readonly wrapper: HTMLElement;
  readonly margin: HTMLElement | undefined;
  /** By the keys of their threads. */
  readonly cards: ReadonlyMap<string, HTMLElement> | undefined;
}

/** Where they lie, in CSS pixels from the corner of the wrapper. */
export function measureComments(
  threads: readonly Omit<CommentThreadGeometry, "cardRect">[],
  { wrapper, margin, cards }: DrawnComments,
): CommentGeometry {
  return {
    threads: threads.map(({ occurrenceKey, active, anchorRects }) => {
      const card = cards?.get(occurrenceKey);
      return {
        occurrenceKey,
        active,
        anchorRects,
        cardRect: card && relativeRect(card, wrapper),
      };
    }),
    cardClipBounds: margin && relativeRect(margin, wrapper),
    scrollTop: margin?.scrollTop ?? 0,
  };
}
