// The elements that show one slide.

import type { LoadingOverlay } from "@orvane/core/viewer/loading-overlay";
import type { UnitSlot } from "@orvane/core/viewer/page-slot";
import type { SlideMedia } from "./slide-media.ts";

export interface SlideSlot extends UnitSlot {
  readonly loading: LoadingOverlay;
  /** The slide that is shown or being painted; -1 for none. */
  shownSlide: number;
  /** While the slide is near enough to be played. */
  media: SlideMedia | undefined;
}
