// The layer that outlines the selected element of a unit. The outline is given in
// fractions of the unit, so it holds at every zoom.

import { placeElement } from "./layer-measures.ts";

/** Lengths are fractions of the unit. The rotation is in degrees, clockwise, about the centre. */
export interface OutlineRect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly rotation?: number | undefined;
}

/** The layer is there without element selection, too, but stays empty. */
export function createElementLayer(host: HTMLElement, elementSelection: boolean): HTMLElement {
  const layer = host.ownerDocument.createElement("div");
  layer.style.cssText = "position:absolute;inset:0;pointer-events:none";
  layer.hidden = !elementSelection;
  host.append(layer);
  return layer;
}

export function paintElementOutline(layer: HTMLElement, rect: OutlineRect | undefined): void {
  if (!rect) {
    layer.replaceChildren();
    return;
  }
  const outline = layer.ownerDocument.createElement("div");
  outline.style.cssText =
    "position:absolute;outline:2px solid var(--ooxml-element-outline,#2f6fed);outline-offset:1px";
  placeElement(outline, rect, 1, 1);
  if (rect.rotation) outline.style.transform = `rotate(${rect.rotation}deg)`;
  layer.replaceChildren(outline);
}
