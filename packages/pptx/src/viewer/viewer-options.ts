// What both viewers of slides can be told.

import type { DocumentViewerOptions } from "@orvane/core/viewer/document-viewer";
import type { PptxLoadOptions } from "../deck/open-deck.ts";
import type { SlideDim } from "./hidden-slide-dim.ts";
import type { HiddenSlideMode } from "./shown-slides.ts";
import type { MediaLabels } from "./slide-media.ts";
import type { SlideTypes } from "./slide-types.ts";

export interface SlideViewerOptions extends PptxLoadOptions, DocumentViewerOptions<SlideTypes> {
  /** "show" by default. */
  readonly hiddenSlideMode?: HiddenSlideMode;
  readonly hiddenSlideDim?: Partial<SlideDim>;
  /** Films and sounds can be played. */
  readonly enableMediaPlayback?: boolean;
  readonly mediaLabels?: MediaLabels | undefined;
  /** Said while a slide is still being read. */
  readonly loadingLabel?: string | undefined;
  /** How many CSS pixels beside a line still hit it; 6 by default. */
  readonly elementHitTolerance?: number;
}

export function checkHitTolerance({ elementHitTolerance = 6 }: SlideViewerOptions): number {
  if (!Number.isFinite(elementHitTolerance) || elementHitTolerance < 0) {
    throw new RangeError("elementHitTolerance must be a finite non-negative number.");
  }
  return elementHitTolerance;
}
