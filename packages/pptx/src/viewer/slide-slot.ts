// The elements that show one slide.

import { createElementLayer } from "@orvane/core/viewer/element-layer";
import type { LoadingOverlay } from "@orvane/core/viewer/loading-overlay";
import type { CommentLayers, UnitSlot } from "@orvane/core/viewer/page-slot";
import { RenderDispatcher } from "@orvane/core/viewer/render-dispatcher";
import type { ElementBounds } from "../deck/pptx-presentation.ts";
import { createSlideLoadingIndicator } from "./loading-indicator.ts";
import type { SlideMedia } from "./slide-media.ts";

export interface SlideSlot extends UnitSlot {
  readonly loading: LoadingOverlay;
  /** The slide that is shown or being painted; -1 for none. */
  shownSlide: number;
  /** While the slide can be played. */
  media: SlideMedia | undefined;
  readonly markerLayer: HTMLElement | undefined;
  /** The elements that comments of the slide belong to, once they are known. */
  commentElements: readonly ElementBounds[] | undefined;
}

/** Adds what lies over the text. */
export function createSlideSlot(
  parts: Pick<UnitSlot, "wrapper" | "canvas" | "textLayer" | "highlightLayer">,
  elementSelection = false,
  comments: CommentLayers = {},
): SlideSlot {
  return {
    ...parts,
    loading: createSlideLoadingIndicator(parts.wrapper),
    elementLayer: createElementLayer(parts.wrapper, elementSelection),
    markerLayer: comments.markerLayer,
    commentMargin: comments.margin,
    commentDecorationLayer: comments.decorationLayer,
    commentElements: undefined,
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
