// Draws the comments of a slide: numbered marks on it, and cards in the margin beside it.
// Fetched when a viewer is to show comments.

import { buildCommentCards, type CardThread } from "@orvane/core/viewer/comments/comment-cards";
import type { CommentGeometry } from "@orvane/core/viewer/comments/comment-geometry";
import {
  createCommentMarker,
  MARKER_DIAMETER,
  placeCommentMarker,
} from "@orvane/core/viewer/comments/comment-marker";
import { measureComments, sharedRuntime } from "@orvane/core/viewer/comments/comment-runtime";
import { installCommentUiStyles } from "@orvane/core/viewer/comments/comment-styles";
import { buildCommentThreads } from "@orvane/core/viewer/comments/comment-threads";
import type { UnitSlot } from "@orvane/core/viewer/page-slot";
import type { CommentLook, CommentRuntime } from "@orvane/core/viewer/unit-comments";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import {
  anchoredElementIds,
  commentTarget,
  isShownComment,
  pptxCommentId,
} from "./comment-places.ts";

/**
 * The deck is asked for at each drawing and not kept, so marks follow whatever deck the viewer
 * holds by then. Without a deck the result is undefined and nothing is touched.
 */
export function createCommentRuntime(deck: () => PptxPresentation | undefined): CommentRuntime {
  return {
    ...sharedRuntime,
    drawComments: (slot, look) => {
      const shown = deck();
      return shown && buildPptxCommentMargin(slot, shown, look);
    },
  };
}

/** Where everything lies, in CSS pixels from the slide's corner. */
function buildPptxCommentMargin(
  { unit, wrapper, comments: { markerLayer, margin } }: UnitSlot,
  deck: PptxPresentation,
  { showsMarkers, includeResolved, ...look }: CommentLook,
): CommentGeometry {
  const { slideWidth, slideHeight } = deck;
  const comments = deck.getComments(unit);
  // Only elements that comments are anchored to are measured, each id once.
  const elements = deck.elementBounds(unit, anchoredElementIds(comments));
  installCommentUiStyles(wrapper.ownerDocument);
  // Old marks go even when showsMarkers is false; otherwise switching marks off would leave them
  // standing, and each redraw would add another set.
  markerLayer?.replaceChildren();
  const { clientWidth, clientHeight } = wrapper;
  /** How many comments point at each place. Their marks stand side by side. */
  const counts = new Map<string, number>();
  // The filter looks at the root alone, so a resolved root takes its whole thread with it. It runs
  // before the places are counted, so hidden threads leave no gap between marks.
  const threads = buildCommentThreads(comments)
    .filter(({ root }) => isShownComment(root, includeResolved))
    .map((thread) => {
      // A comment whose anchors are all gone moves to the slide's corner and is not dropped.
      const { x, y } = commentTarget(thread.root, elements) ?? { x: 0, y: 0 };
      const count = counts.get(`${x} ${y}`) ?? 0;
      counts.set(`${x} ${y}`, count + 1);
      const radius = (MARKER_DIAMETER / 2) * look.zoom;
      const at = (x / slideWidth) * clientWidth;
      // Keeps the whole mark on the slide. With a radius of 10 and a width of 960, a place at 0
      // becomes 10 and one at 960 becomes 950. The third mark at a place in the left half then
      // stands 2 * 2 * 10 = 40 further right, at 50.
      const first = Math.max(radius, Math.min(at, clientWidth - radius));
      // The others go on where there is room for them.
      const aside = (x < slideWidth / 2 ? 2 : -2) * count * radius;
      // The key uses the index among all comments, not only the shown ones, so it stays the same
      // when resolved comments are switched on or off. The lookup is by identity, so the root must
      // be the very object from the deck's list.
      return {
        ...thread,
        occurrenceKey: pptxCommentId(unit, comments.indexOf(thread.root)),
        place: { x: first + aside, y: (y / slideHeight) * clientHeight },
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
      placeCommentMarker(marker, place, wrapper, look.zoom);
      markerLayer?.append(marker);
    }
  }
  const cardThreads = threads.map(
    (thread): CardThread => ({ ...thread, preferredTop: thread.place.y }),
  );
  const cards = margin && !margin.hidden ? buildCommentCards(margin, cardThreads, look) : undefined;
  // Geometry is measured whether or not marks are drawn. The rectangles have no size because a
  // comment points at a spot.
  return measureComments(
    threads.map(({ occurrenceKey, place }) => ({
      occurrenceKey,
      active: occurrenceKey === look.activeId,
      anchorRects: [{ ...place, width: 0, height: 0 }],
    })),
    { wrapper, margin, cards },
  );
}
