// Links from one slide to another name a slide's part, or a step that depends on where
// the reader is.

import type { DeckBootstrap } from "@orvane/core/models/slide";

const step = /[?&]jump=(next|previous|first|last)slide$/i;

/** Undefined for what leads to no slide, like the end of the show. */
export function resolveSlideLink(
  ref: string,
  currentIndex: number,
  slides: DeckBootstrap["slides"],
): number | undefined {
  const last = slides.length - 1;
  switch (step.exec(ref)?.[1]?.toLowerCase()) {
    case "next":
      return Math.min(currentIndex + 1, last);
    case "previous":
      return Math.max(currentIndex - 1, 0);
    case "first":
      return 0;
    case "last":
      return last;
    default: {
      const index = slides.findIndex(({ partPath }) => partPath === ref);
      return index < 0 ? undefined : index;
    }
  }
}

/** Where such a link meets a hidden slide, the one before it is meant. */
export function isBackwardJump(ref: string): boolean {
  return step.exec(ref)?.[1]?.toLowerCase() === "previous";
}
