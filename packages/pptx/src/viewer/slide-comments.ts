// The comments of a deck, as the list of slides shows them.

import type { CommentFormat } from "@orvane/core/viewer/unit-comments";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import { isShownComment } from "./comment-places.ts";

/**
 * The deck is asked for at each use, so the format keeps working when another one is loaded.
 */
export function slideCommentFormat(deck: () => PptxPresentation | undefined): CommentFormat {
  let scanned: PptxPresentation | undefined;
  let hasComments = false;
  /** The first slide that was not looked at yet. */
  let frontier = 0;
  return {
    cardWidth: 440,
    fontSizePx: 20,
    loadRuntime: async () => {
      // Imported here so that the runtime is loaded only when it is needed.
      const { createCommentRuntime } = await import("./comment-runtime.ts");
      return createCommentRuntime(deck);
    },
    hasComments: (includeResolved) => {
      const shown = deck();
      // What was found in one deck says nothing about another, so the scan starts over.
      if (shown !== scanned) {
        scanned = shown;
        hasComments = false;
        frontier = 0;
      }
      // Goes on where the last call stopped: if slides 0 to 2 had nothing to show, the next call
      // begins at slide 3.
      for (; shown && !hasComments && frontier < shown.availableSlideCount; frontier++) {
        const comments = shown.getComments(frontier);
        hasComments = comments.some((comment) => isShownComment(comment, includeResolved));
      }
      return hasComments;
    },
  };
}
