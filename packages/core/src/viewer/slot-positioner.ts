// Puts a slot's elements where they belong: in place, stretched while the zoom changes,
// and emptied for the next unit.

import type { MarginSide } from "./comments/comment-geometry.ts";
import { paintElementOutline } from "./element-layer.ts";
import { defaultDevicePixelRatio } from "./layout-metrics.ts";
import { clearOverlayLayers, previewSlotScale } from "./overlay-layers.ts";
import type { UnitSlot } from "./page-slot.ts";

export interface SlotPositionerHooks<Slot extends UnitSlot> {
  syncMargin(margin: HTMLElement | undefined): void;
  marginExtent(): number;
  marginSide(): MarginSide;
  commentsEnabled(): boolean;
  redrawOutline(unit: number, slot: Slot): void;
  markerLayer(slot: Slot): HTMLElement | undefined;
  previewMargin(margin: HTMLElement, ratio: number): void;
  disposeMargin(margin: HTMLElement): void;
  disposeDecoration(layer: HTMLElement): void;
}

/** For viewers that show neither comments nor selected elements. */
export const plainSlots: SlotPositionerHooks<UnitSlot> = {
  syncMargin: () => {},
  marginExtent: () => 0,
  marginSide: () => "right",
  commentsEnabled: () => false,
  redrawOutline: () => {},
  markerLayer: () => undefined,
  previewMargin: () => {},
  disposeMargin: () => {},
  disposeDecoration: () => {},
};

/** In CSS pixels; `top` from the top of the stack. */
export interface SlotPlace {
  readonly top: number;
  readonly width: number;
  readonly height: number;
  /** The room that narrow units are centred in. */
  readonly hostWidth: number;
  readonly padLeft: number;
}

export class SlotPositioner<Slot extends UnitSlot> {
  readonly #hooks: SlotPositionerHooks<Slot>;

  constructor(hooks: SlotPositionerHooks<Slot>) {
    this.#hooks = hooks;
  }

  position(unit: number, slot: Slot, { top, width, height, hostWidth, padLeft }: SlotPlace): void {
    const { wrapper, commentMargin, commentDecorationLayer } = slot;
    const isMarginLeft = this.#hooks.commentsEnabled() && this.#hooks.marginSide() === "left";
    wrapper.style.top = `${onDevicePixel(top)}px`;
    wrapper.style.width = `${width}px`;
    wrapper.style.height = `${height}px`;
    this.#hooks.syncMargin(commentMargin);
    if (commentDecorationLayer) {
      const extent = this.#hooks.marginExtent();
      commentDecorationLayer.style.left = `${isMarginLeft ? -extent : 0}px`;
      commentDecorationLayer.style.width = `${width + extent}px`;
      commentDecorationLayer.style.height = `${height}px`;
    }
    this.#hooks.redrawOutline(unit, slot);
    const left = `${onDevicePixel(Math.max(padLeft, (hostWidth - width) / 2))}px`;
    wrapper.style.left = isMarginLeft ? `calc(${left} + var(--ooxml-review-origin-x, 0px))` : left;
  }

  preview(slot: Slot, width: number, height: number, scale: number): void {
    const ratio = previewSlotScale(slot, width, height, scale);
    // Nothing is known yet about the comments of a unit that was never painted.
    this.#setCommentVisibility(slot, ratio === undefined ? "hidden" : "visible");
    if (ratio === undefined) return;
    if (slot.commentMargin) this.#hooks.previewMargin(slot.commentMargin, ratio);
    const markers = this.#hooks
      .markerLayer(slot)
      ?.querySelectorAll<HTMLElement>("[data-ooxml-comment-marker]");
    for (const marker of markers ?? []) {
      marker.style.transform = `translate(-50%,-50%) scale(${ratio})`;
    }
  }

  reset(slot: Slot): void {
    clearOverlayLayers(slot);
    this.#hooks.markerLayer(slot)?.replaceChildren();
    if (slot.commentMargin) this.#hooks.disposeMargin(slot.commentMargin);
    if (slot.commentDecorationLayer) this.#hooks.disposeDecoration(slot.commentDecorationLayer);
    this.#setCommentVisibility(slot, "visible");
    paintElementOutline(slot.elementLayer, undefined);
  }

  #setCommentVisibility(slot: Slot, visibility: "hidden" | "visible"): void {
    const { commentMargin, commentDecorationLayer } = slot;
    for (const layer of [this.#hooks.markerLayer(slot), commentMargin, commentDecorationLayer]) {
      if (layer) layer.style.visibility = visibility;
    }
  }
}

/** Between two device pixels a canvas would be drawn blurred. */
function onDevicePixel(length: number): number {
  const dpr = defaultDevicePixelRatio();
  return Math.round(length * dpr) / dpr;
}
