// The margin for comment cards beside every unit: whether there is one, on which side,
// and how wide it is. A margin on the left pushes all units to the right; the scroll
// position moves along, so that they stay where they were on the screen.

import type { MarginSide } from "./comments/comment-geometry.ts";

export interface CommentMarginHooks {
  readonly container: HTMLElement;
  readonly scrollHost: HTMLElement;
  /** Whether there are cards to show. */
  isShown(): boolean;
  /** Otherwise the reading direction decides. */
  readonly requestedSide: MarginSide | undefined;
  zoom(): number;
  /** Lengths hold at zoom 1. */
  readonly gapPx: number;
  readonly widthPx: number;
  readonly fontSizePx: number;
}

/** However small the units are, what people say about them can be read. */
const LEAST_TEXT_PX = 13;
const LEAST_WIDTH_PX = 200;

export class CommentMargin {
  readonly #hooks: CommentMarginHooks;
  #originPx = 0;

  constructor(hooks: CommentMarginHooks) {
    this.#hooks = hooks;
  }

  /** How far the units are pushed to the right. */
  get originPx(): number {
    return this.#originPx;
  }

  side(): MarginSide {
    const { requestedSide, container } = this.#hooks;
    if (requestedSide) return requestedSide;
    return getComputedStyle(container).direction === "rtl" ? "left" : "right";
  }

  extent(): number {
    const { gapPx, isShown, zoom } = this.#hooks;
    return isShown() ? gapPx * zoom() + this.#width : 0;
  }

  /** The zoom at which a unit and its margin fit into a width together. */
  fittingZoom(width: number, contentWidth: number): number | undefined {
    const { gapPx, widthPx, isShown } = this.#hooks;
    if (!isShown()) return undefined;
    const zoom = width / (contentWidth + gapPx + widthPx);
    const isReadable = zoom * widthPx >= LEAST_WIDTH_PX;
    return isReadable ? zoom : (width - LEAST_WIDTH_PX) / (contentWidth + gapPx);
  }

  /** How much the cards are magnified, and how wide they are before that. */
  cardSize(): { readonly zoom: number; readonly width: number } {
    const zoom = Math.max(this.#hooks.zoom(), LEAST_TEXT_PX / this.#hooks.fontSizePx);
    return { zoom, width: this.#width / zoom };
  }

  get #width(): number {
    return Math.max(this.#hooks.widthPx * this.#hooks.zoom(), LEAST_WIDTH_PX);
  }

  syncMargin(margin: HTMLElement | undefined): void {
    if (!margin) return;
    const { gapPx, fontSizePx, isShown } = this.#hooks;
    const zoom = this.#hooks.zoom();
    const distance = `calc(100% + ${gapPx * zoom}px)`;
    const isLeft = this.side() === "left";
    margin.hidden = !isShown();
    margin.style.left = isLeft ? "auto" : distance;
    margin.style.right = isLeft ? distance : "auto";
    margin.style.width = `${this.#width}px`;
    margin.style.fontSize = `${fontSizePx}px`;
  }

  /** Makes room for the margin, after every change of its extent. */
  syncOrigin(): void {
    const { scrollHost } = this.#hooks;
    const origin = this.side() === "left" ? this.extent() : 0;
    const shift = origin - this.#originPx;
    if (shift === 0) return;
    this.#originPx = origin;
    scrollHost.style.setProperty("--ooxml-review-origin-x", `${origin}px`);
    scrollHost.scrollLeft = Math.max(0, scrollHost.scrollLeft + shift);
  }
}
