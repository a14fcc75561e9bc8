// A slot: the elements that show one unit (a page or a slide). There are only as many
// slots as units near the viewport. A slot that scrolls away is emptied and serves the
// next unit; its elements are made once.

import { supersedePaints } from "../canvas/paint-turns.ts";
import type { CommentGeometry } from "./comments/comment-geometry.ts";
import { createOverlay, createTextLayers } from "./overlay-layers.ts";
import type { RenderDispatcher } from "./render-dispatcher.ts";

export interface UnitSlot {
  readonly wrapper: HTMLElement;
  /** Exchanged when a unit is painted anew after zooming. */
  canvas: HTMLCanvasElement;
  readonly textLayer: HTMLElement | undefined;
  readonly highlightLayer: HTMLElement;
  readonly elementLayer: HTMLElement;
  readonly commentMargin: HTMLElement | undefined;
  readonly commentDecorationLayer: HTMLElement | undefined;
  commentGeometry: CommentGeometry | undefined;
  /** The zoom at which the canvas was painted; -1 for an empty one. */
  renderedScale: number;
  /** Belongs to the canvas. */
  dispatcher: RenderDispatcher;
}

/** A CSS shadow, or false for none. */
export type PageShadow = string | false;

export const defaultPageShadow = "0 1px 3px rgba(0,0,0,0.2)";

/** The wrapper is not attached yet, and the element layer is still to come. */
export function createPageSlot(
  scrollHost: HTMLElement,
  textSelection: boolean,
  shadow: PageShadow,
): Pick<UnitSlot, "wrapper" | "canvas" | "textLayer" | "highlightLayer"> {
  const wrapper = scrollHost.ownerDocument.createElement("div");
  wrapper.style.cssText = "position:absolute;contain:layout style";
  const canvas = createUnitCanvas(wrapper.ownerDocument, shadow);
  wrapper.append(canvas);
  return { wrapper, canvas, ...createTextLayers(wrapper, textSelection) };
}

/**
 * The canvas fills its slot, whatever size a late paint may give it. Until it is painted
 * it shows an empty page.
 */
export function createUnitCanvas(document: Document, shadow: PageShadow): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  canvas.style.cssText =
    "display:block;min-width:100%;max-width:100%;min-height:100%;max-height:100%;background:#fff";
  if (shadow) canvas.style.boxShadow = shadow;
  releaseCanvas(canvas);
  return canvas;
}

/** Gives the canvas's memory back at once, and stops whoever still paints it. */
export function releaseCanvas(canvas: HTMLCanvasElement): void {
  supersedePaints(canvas);
  canvas.width = 0;
  canvas.height = 0;
}

export interface CommentLayers {
  readonly markerLayer?: HTMLElement;
  readonly margin?: HTMLElement;
  readonly decorationLayer?: HTMLElement;
}

/** `syncMargin` sizes and places the margin before it is shown. */
export function createCommentLayers(
  wrapper: HTMLElement,
  comments: boolean,
  cards: boolean,
  connectors: boolean,
  syncMargin: (margin: HTMLElement) => void,
): CommentLayers {
  if (!comments) return {};
  const markerLayer = createOverlay(wrapper, "comment-marker");
  if (!cards) return { markerLayer };

  const margin = wrapper.ownerDocument.createElement("div");
  margin.style.cssText =
    "position:absolute;top:0;height:100%;box-sizing:border-box;overflow:hidden auto";
  syncMargin(margin);
  if (!connectors) {
    wrapper.append(margin);
    return { markerLayer, margin };
  }
  const decorationLayer = wrapper.ownerDocument.createElement("div");
  decorationLayer.style.cssText = "position:absolute;top:0;left:0;pointer-events:none";
  wrapper.append(decorationLayer, margin);
  return { markerLayer, margin, decorationLayer };
}
