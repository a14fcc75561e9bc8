// The comments of a document, as the list of pages shows them.

import type { CommentFormat } from "@orvane/core/viewer/unit-comments";
import type { DocxDocument } from "../document/docx-document.ts";
import { isShownThread } from "./comment-texts.ts";

/**
 * The document is passed as a function and asked for at each check, so one that is loaded later is
 * seen too.
 */
export function pageCommentFormat(document: () => DocxDocument | undefined): CommentFormat {
  return {
    cardWidth: 280,
    fontSizePx: 13,
    // The import waits until the comments are needed, which keeps their code out of the first
    // load.
    loadRuntime: async () => {
      const { createCommentRuntime } = await import("./comment-runtime.ts");
      return createCommentRuntime(document);
    },
    hasComments: (includeResolved) => {
      const shown = document();
      if (!shown) return false;
      // A comment without an anchor in the text has no place on a page, so it doesn't count.
      const anchored = new Set(
        Array.from(shown.commentAnchorRanges.values(), (runs) =>
          runs.map(({ commentId }) => commentId),
        ).flat(),
      );
      return shown.comments.some(
        (comment) => anchored.has(comment.id) && isShownThread(comment, includeResolved),
      );
    },
  };
}
