// A slot: the elements that show one unit (a page or a slide). There are only as many
// slots as units near the viewport. A slot that scrolls away is emptied and serves the
// next unit; its elements are made once.

import { emptyCanvas } from "../canvas/canvas-size.ts";
import { supersedePaints } from "../canvas/paint-turns.ts";
import type { CommentGeometry } from "./comments/comment-geometry.ts";
import { createElementLayer } from "./element-layer.ts";
import type { LoadingOverlay } from "./loading-overlay.ts";
import { createOverlay, createTextLayers, type TextLayers } from "./overlay-layers.ts";

export interface UnitSlot extends TextLayers {
  readonly wrapper: HTMLElement;
  /** Exchanged when a unit is painted anew after zooming. */
  canvas: HTMLCanvasElement;
  readonly elementLayer: HTMLElement;
  readonly comments: CommentLayers;
  commentGeometry: CommentGeometry | undefined;
  /** Covers a unit that is still to come. */
  readonly loading: LoadingOverlay | undefined;
  /** The unit that is shown or being painted; -1 for none. */
  unit: number;
  /** What of the unit is on the canvas. A unit that changes has another content. */
  shown: unknown;
  /** The same of the paint that began last. */
  requested: unknown;
  /** The zoom at which the canvas was painted; -1 for an empty one. */
  renderedScale: number;
  /** Its device pixels to a CSS pixel. */
  renderedDpr: number;
  /** Whether the last paint of the unit went wrong; nothing more will come of it. */
  hasFailed: boolean;
  /** Raised by whatever makes running paints pointless: only the last to begin counts. */
  turn: number;
}

/** A CSS shadow, or false for none. */
export type PageShadow = string | false;

export const defaultPageShadow = "0 1px 3px rgba(0,0,0,0.2)";

export interface SlotFeatures {
  readonly textSelection?: boolean | undefined;
  readonly elementSelection?: boolean | undefined;
  createComments?(wrapper: HTMLElement): CommentLayers;
  createLoading?(wrapper: HTMLElement): LoadingOverlay;
}

/** Lays everything over the canvas, which lies in the wrapper already. */
export function createUnitSlot(
  wrapper: HTMLElement,
  canvas: HTMLCanvasElement,
  { textSelection = false, elementSelection = false, ...create }: SlotFeatures,
): UnitSlot {
  return {
    wrapper,
    canvas,
    ...createTextLayers(wrapper, textSelection),
    comments: create.createComments?.(wrapper) ?? {},
    loading: create.createLoading?.(wrapper),
    elementLayer: createElementLayer(wrapper, elementSelection),
    commentGeometry: undefined,
    unit: -1,
    shown: undefined,
    requested: undefined,
    renderedScale: -1,
    renderedDpr: 0,
    hasFailed: false,
    turn: 0,
  };
}

/** The slot has a canvas of its own. The wrapper is not attached yet. */
export function createPageSlot(
  document: Document,
  shadow: PageShadow,
  features: SlotFeatures = {},
): UnitSlot {
  const wrapper = document.createElement("div");
  wrapper.style.cssText = "position:absolute;contain:layout style";
  const canvas = createUnitCanvas(document, shadow);
  wrapper.append(canvas);
  return createUnitSlot(wrapper, canvas, features);
}

/**
 * The canvas fills its slot, whatever size a late paint may give it. Until it is painted
 * it shows an empty page.
 */
export function createUnitCanvas(document: Document, shadow: PageShadow): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  canvas.style.cssText =
    "display:block;min-width:100%;max-width:100%;min-height:100%;max-height:100%;background:#fff;forced-color-adjust:none";
  if (shadow) canvas.style.boxShadow = shadow;
  canvas.width = 0;
  canvas.height = 0;
  return canvas;
}

/** Gives the canvas's memory back at once, and stops whoever still paints it. */
export function releaseCanvas(canvas: HTMLCanvasElement): void {
  supersedePaints(canvas);
  emptyCanvas(canvas);
  canvas.width = 0;
  canvas.height = 0;
}

export interface CommentLayers {
  readonly markerLayer?: HTMLElement;
  readonly margin?: HTMLElement;
  readonly decorationLayer?: HTMLElement;
}

export interface CommentLayerKinds {
  readonly cards: boolean;
  readonly connectors: boolean;
}

export function createCommentLayers(
  wrapper: HTMLElement,
  { cards, connectors }: CommentLayerKinds,
): CommentLayers {
  const markerLayer = createOverlay(wrapper, "comment-marker");
  if (!cards) return { markerLayer };

  const margin = wrapper.ownerDocument.createElement("div");
  margin.style.cssText =
    "position:absolute;top:0;height:100%;box-sizing:border-box;overflow:hidden auto";
  if (!connectors) {
    wrapper.append(margin);
    return { markerLayer, margin };
  }
  const decorationLayer = wrapper.ownerDocument.createElement("div");
  decorationLayer.style.cssText = "position:absolute;top:0;left:0;pointer-events:none";
  wrapper.append(decorationLayer, margin);
  return { markerLayer, margin, decorationLayer };
}
