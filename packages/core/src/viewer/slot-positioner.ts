// Puts a slot's elements where they belong: in place, stretched while the zoom changes,
// and emptied for the next unit.

import { paintElementOutline } from "./element-layer.ts";
import { clearOverlayLayers, previewSlotScale } from "./overlay-layers.ts";
import type { UnitSlot } from "./page-slot.ts";
import { emptyCommentLayers, type UnitComments } from "./unit-comments.ts";

/** Lengths are CSS pixels. `top` counts from the top of the stack. */
export interface SlotPlace {
  readonly top: number;
  readonly left: number;
  readonly width: number;
  readonly height: number;
}

export class SlotPositioner {
  readonly #comments: UnitComments | undefined;

  constructor(comments: UnitComments | undefined) {
    this.#comments = comments;
  }

  /**
   * Sizes the wrapper first, then what belongs to the comments. Without comments or their margin
   * the wrapper is all there is to place.
   */
  position({ wrapper, comments }: UnitSlot, { top, left, width, height }: SlotPlace): void {
    // The shift stays a CSS variable within calc, so a change of it moves the slot without another
    // call; unset, it counts as 0.
    Object.assign(wrapper.style, {
      top: `${top}px`,
      left: `calc(${left}px + var(--ooxml-review-origin-x, 0px))`,
      width: `${width}px`,
      height: `${height}px`,
    });
    const margin = this.#comments?.margin;
    if (!margin) return;
    // The margin is brought up to date even where the slot has no decoration layer, so this comes
    // before the return below.
    margin.syncMargin(comments.margin);
    if (!comments.decorationLayer) return;
    // The layer spans page and margin together. With a width of 600 and an extent of 200 it is 800
    // wide, and begins at -200 for a margin on the left or at 0 otherwise.
    const extent = margin.extent();
    Object.assign(comments.decorationLayer.style, {
      left: `${margin.side() === "left" ? -extent : 0}px`,
      width: `${width + extent}px`,
      height: `${height}px`,
    });
  }

  preview(slot: UnitSlot, width: number, height: number, scale: number): void {
    // The comments get the very ratio that the overlays were stretched by, so both keep in step.
    const ratio = previewSlotScale(slot, width, height, scale);
    this.#comments?.preview(slot, ratio);
  }

  reset(slot: UnitSlot): void {
    clearOverlayLayers(slot);
    emptyCommentLayers(slot);
    slot.loading?.setLoading(false);
    paintElementOutline(slot.elementLayer, undefined);
  }
}
