// What a finished try of a page teaches the next one.

import { type FloatHints, learnFloats, noFloatHints } from "../layout/early-floats.ts";
import { overlap } from "../text/rects.ts";
import type { PageDraft } from "./page-draft.ts";

/** Things that stand further down but shape what is above. */
export interface PageHints extends FloatHints {
  /** Columns end above it, so that notes of the later ones have room. */
  readonly noteReservePt: number;
}

export const noHints: PageHints = { ...noFloatHints, noteReservePt: 0 };

/** Undefined when the page can stay as it is. */
export function learnFromPage({ hints, nodes, endnotes }: PageDraft): PageHints | undefined {
  return learnFloats(hints, nodes, ({ bounds }) =>
    // Those that came after it have kept clear already.
    endnotes.some(({ story, origin }) =>
      story.blocks.some(({ flowBounds: { xPt, yPt, widthPt, heightPt } }) => {
        const place = { xPt: origin.xPt + xPt, yPt: origin.yPt + yPt };
        return overlap({ ...place, widthPt, heightPt }, bounds);
      }),
    ),
  );
}
