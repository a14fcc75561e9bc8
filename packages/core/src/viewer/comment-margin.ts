// The margin for comment cards beside every unit: whether there is one, on which side,
// and how wide it is. A margin on the left pushes all units to the right; the scroll
// position moves along, so that they stay where they were on the screen.

import type { MarginSide } from "./comments/comment-geometry.ts";

export interface CommentMarginHooks {
  readonly container: HTMLElement;
  readonly scrollHost: HTMLElement;
  readonly spacer: HTMLElement;
  enabled(): boolean;
  cards(): boolean;
  hasDisplayableComments(): boolean;
  /** Otherwise the reading direction decides. */
  requestedSide(): MarginSide | undefined;
  zoom(): number;
  /** At zoom 1. The font size holds at every zoom. */
  readonly gapPx: number;
  readonly widthPx: number;
  readonly fontSizePx: number;
}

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

  hasMargin(): boolean {
    const hooks = this.#hooks;
    return hooks.enabled() && hooks.cards() && hooks.hasDisplayableComments();
  }

  side(): MarginSide {
    const requested = this.#hooks.requestedSide();
    if (requested) return requested;
    return getComputedStyle(this.#hooks.container).direction === "rtl" ? "left" : "right";
  }

  extent(): number {
    const { gapPx, widthPx } = this.#hooks;
    return this.hasMargin() ? (gapPx + widthPx) * this.#hooks.zoom() : 0;
  }

  syncMargin(margin: HTMLElement | undefined): void {
    if (!margin) return;
    const { gapPx, widthPx, fontSizePx } = this.#hooks;
    const zoom = this.#hooks.zoom();
    const distance = `calc(100% + ${gapPx * zoom}px)`;
    const isLeft = this.side() === "left";
    margin.hidden = !this.hasMargin();
    margin.style.left = isLeft ? "auto" : distance;
    margin.style.right = isLeft ? distance : "auto";
    margin.style.width = `${widthPx * zoom}px`;
    margin.style.fontSize = `${fontSizePx}px`;
    margin.dataset.ooxmlCommentZoom = String(zoom);
  }

  syncSpacerWidth(unitWidth: number, padLeft: number, padRight: number): void {
    const { scrollHost, spacer } = this.#hooks;
    const extent = this.extent();
    spacer.style.width = `${unitWidth + extent + padLeft + padRight}px`;

    const origin = extent > 0 && this.side() === "left" ? extent : 0;
    const shift = origin - this.#originPx;
    if (shift === 0) return;
    this.#originPx = origin;
    scrollHost.style.setProperty("--ooxml-review-origin-x", `${origin}px`);
    scrollHost.scrollLeft = Math.max(0, scrollHost.scrollLeft + shift);
  }

  destroy(): void {
    this.#originPx = 0;
  }
}
