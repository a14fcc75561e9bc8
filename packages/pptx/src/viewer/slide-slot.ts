// The elements that show one slide.

import { createElementLayer } from "@orvane/core/viewer/element-layer";
import type { LoadingOverlay } from "@orvane/core/viewer/loading-overlay";
import type { UnitSlot } from "@orvane/core/viewer/page-slot";
import { RenderDispatcher } from "@orvane/core/viewer/render-dispatcher";
import { createSlideLoadingIndicator } from "./loading-indicator.ts";
import type { SlideMedia } from "./slide-media.ts";

export interface SlideSlot extends UnitSlot {
  readonly loading: LoadingOverlay;
  /** The slide that is shown or being painted; -1 for none. */
  shownSlide: number;
  /** While the slide can be played. */
  media: SlideMedia | undefined;
}

/** Adds what lies over the text. */
export function createSlideSlot(
  parts: Pick<UnitSlot, "wrapper" | "canvas" | "textLayer" | "highlightLayer">,
  elementSelection = false,
): SlideSlot {
  return {
    ...parts,
    loading: createSlideLoadingIndicator(parts.wrapper),
    elementLayer: createElementLayer(parts.wrapper, elementSelection),
    commentMargin: undefined,
    commentDecorationLayer: undefined,
    commentGeometry: undefined,
    dispatcher: new RenderDispatcher(parts.canvas, false),
    renderedScale: -1,
    shownSlide: -1,
    media: undefined,
  };
}

export function releaseMedia(slot: SlideSlot): void {
  slot.media?.destroy();
  slot.media = undefined;
}
