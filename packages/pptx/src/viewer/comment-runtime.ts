// Draws the comments of a slide: numbered marks on it, and cards in the margin beside it.
// Fetched when a viewer is to show comments.

import type { SlideComment } from "@orvane/core/models/slide";
import { buildCommentCards, type CardThread } from "@orvane/core/viewer/comments/comment-cards";
import { type CommentGeometry, relativeRect } from "@orvane/core/viewer/comments/comment-geometry";
import { createCommentMarker } from "@orvane/core/viewer/comments/comment-marker";
import { installCommentUiStyles } from "@orvane/core/viewer/comments/comment-styles";
import { buildCommentThreads } from "@orvane/core/viewer/comments/comment-threads";
import { percentOf } from "@orvane/core/viewer/layer-measures";
import type { ElementBounds } from "../deck/pptx-presentation.ts";
import { commentTarget, isShownComment, pptxCommentId } from "./comment-places.ts";

export { previewReadOnlyCommentMargin } from "@orvane/core/viewer/comments/comment-cards";
export {
  buildReadOnlyCommentDecoration,
  projectReadOnlyCommentMarginScroll,
} from "@orvane/core/viewer/comments/comment-connectors";

export interface SlideCommentLayers {
  readonly wrapper: HTMLElement;
  readonly markerLayer: HTMLElement;
  readonly margin: HTMLElement | undefined;
}

export interface SlideCommentContent {
  readonly slideIndex: number;
  readonly slideWidth: number;
  readonly slideHeight: number;
  readonly comments: readonly SlideComment[];
  /** Of the elements that comments belong to. */
  readonly elements: readonly ElementBounds[];
  readonly includeResolved: boolean;
}

export interface SlideCommentLook {
  readonly activeId: string | undefined;
  readonly zoom: number;
  readonly cardWidth: number;
  readonly showsMarkers: boolean;
  readonly onSetActive: (id: string, active: boolean) => void;
  readonly onScroll: (() => void) | undefined;
}

/** Where everything lies, in CSS pixels from the slide's corner. */
export function buildPptxCommentMargin(
  { wrapper, markerLayer, margin }: SlideCommentLayers,
  { slideIndex, slideWidth, slideHeight, comments, elements, includeResolved }: SlideCommentContent,
  { showsMarkers, cardWidth, ...look }: SlideCommentLook,
): CommentGeometry {
  installCommentUiStyles(wrapper.ownerDocument);
  markerLayer.replaceChildren();
  const { clientWidth, clientHeight } = wrapper;
  const threads = buildCommentThreads(comments)
    .filter(({ root }) => isShownComment(root, includeResolved))
    .map((thread) => {
      const { x, y } = commentTarget(thread.root, elements) ?? { x: 0, y: 0 };
      return {
        ...thread,
        occurrenceKey: pptxCommentId(slideIndex, comments.indexOf(thread.root)),
        place: { x: (x / slideWidth) * clientWidth, y: (y / slideHeight) * clientHeight },
      };
    });
  if (showsMarkers) {
    for (const [visibleIndex, { occurrenceKey, root, place }] of threads.entries()) {
      const active = occurrenceKey === look.activeId;
      const marker = createCommentMarker(wrapper.ownerDocument, {
        ...look,
        occurrenceKey,
        visibleIndex,
        author: root.author,
        active,
      });
      marker.style.left = percentOf(place.x, clientWidth);
      marker.style.top = percentOf(place.y, clientHeight);
      markerLayer.append(marker);
    }
  }
  const cardThreads = threads.map(
    (thread): CardThread => ({ ...thread, preferredTop: thread.place.y }),
  );
  const options = { ...look, logicalWidth: cardWidth };
  const cards =
    margin && !margin.hidden ? buildCommentCards(margin, cardThreads, options) : undefined;
  return {
    threads: threads.map(({ occurrenceKey, place }) => {
      const card = cards?.get(occurrenceKey);
      return {
        occurrenceKey,
        active: occurrenceKey === look.activeId,
        anchorRects: [{ ...place, width: 0, height: 0 }],
        cardRect: card && relativeRect(card, wrapper),
      };
    }),
    cardClipBounds: margin && relativeRect(margin, wrapper),
    scrollTop: margin?.scrollTop ?? 0,
  };
}
