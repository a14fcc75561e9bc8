// The zoom of a scrolling viewer. What lies under the pointer, or at the top of the
// viewport, stays where it is while the zoom changes. The base is the zoom at which the
// content fits the width; until it is known, requests wait.

import { shareAbove, type UnitStack } from "./unit-range.ts";
import {
  anchorScrollLeft,
  type ContentSize,
  clampZoom,
  fitZoom,
  wheelZoomStep,
  type ZoomFit,
  zoomInStep,
  zoomOutStep,
} from "./zoom-steps.ts";

export interface ZoomHooks extends UnitStack {
  readonly scrollHost: HTMLElement;
  readonly spacer: HTMLElement;
  /** 0.1 and 4 by default. */
  readonly zoomMin?: number | undefined;
  readonly zoomMax?: number | undefined;
  /** Keeps the zoom relative to the base when the container's width changes; the default. */
  readonly refitOnResize?: boolean | undefined;
  /** The zoom that fits the width; 0 while it cannot be told. */
  baseScale(): number;
  fitWidthPx(): number;
  /** At zoom 1. */
  fitContentSize(fit: ZoomFit): ContentSize | undefined;
  padLeft(): number;
  recomputeHeights(): void;
  syncSpacerWidth(): void;
  invalidateRender(): void;
  preview(): void;
  scheduleSettle(): void;
  relayout(): void;
  mountVisible(): void;
  onScaleChange?(scale: number): void;
}

interface Anchor {
  readonly x: number;
  readonly y: number;
}

export class ZoomController {
  readonly #hooks: ZoomHooks;
  readonly #listeners = new AbortController();
  #resizeObserver: ResizeObserver | undefined;
  #scale = 1;
  #established = false;
  #pendingScale: number | undefined;
  #prevBase = 0;
  #lastFitWidth = 0;

  constructor(hooks: ZoomHooks) {
    this.#hooks = hooks;
  }

  get scale(): number {
    return this.#scale;
  }

  get established(): boolean {
    return this.#established;
  }

  bind(container: HTMLElement, wheelZoom: boolean): void {
    if (wheelZoom) {
      const { signal } = this.#listeners;
      const onWheel = (event: WheelEvent) => this.#onWheel(event);
      this.#hooks.scrollHost.addEventListener("wheel", onWheel, { signal, passive: false });
    }
    this.#resizeObserver = new ResizeObserver(() => this.onResize());
    this.#resizeObserver.observe(container);
  }

  /** False while the viewer has no width or no content yet. */
  establishBase(): boolean {
    const base = this.#hooks.baseScale();
    if (base <= 0) return false;
    this.#prevBase = base;
    this.#lastFitWidth = this.#hooks.fitWidthPx();
    this.#established = true;
    const opening = this.#clamp(base);
    this.#scale = this.#clamp(this.#pendingScale ?? base);
    this.#pendingScale = undefined;
    if (this.#scale !== opening) this.#hooks.onScaleChange?.(this.#scale);
    return true;
  }

  getScale(): number {
    return this.#established ? this.#scale : (this.#pendingScale ?? 1);
  }

  /** Keeps the top of the viewport in place, or the point of the host that is given. */
  setScale(requested: number, anchor?: Anchor): void {
    const hooks = this.#hooks;
    const scale = this.#clamp(requested);
    if (!this.#established || hooks.count() === 0) {
      this.#pendingScale = scale;
      return;
    }
    const previous = this.#scale;
    if (scale === previous) return;

    const { scrollHost, spacer } = hooks;
    const { scrollLeft, scrollTop } = scrollHost;
    const anchorY = anchor?.y ?? 0;
    const anchorOffset = scrollTop + anchorY;
    const position = hooks.indexAt(anchorOffset);
    const share = shareAbove(hooks, position, anchorOffset);
    // Above the first unit lies its inset, which does not grow.
    const isInTopInset = position === 0 && anchorOffset < hooks.offset(0);

    hooks.invalidateRender();
    this.#scale = scale;
    hooks.recomputeHeights();
    spacer.style.height = `${hooks.totalHeight()}px`;
    hooks.syncSpacerWidth();

    const top = isInTopInset
      ? scrollTop
      : hooks.offset(position) + share * hooks.height(position) - anchorY;
    scrollHost.scrollTop = Math.min(top, hooks.totalHeight() - scrollHost.clientHeight);
    if (anchor) {
      const left = this.#contentLeft(scale);
      scrollHost.scrollLeft = anchorScrollLeft(
        scrollLeft + left - this.#contentLeft(previous),
        anchor.x - left,
        previous,
        scale,
        { maxScroll: Math.max(0, spacer.offsetWidth - scrollHost.clientWidth) },
      );
    }
    hooks.preview();
    hooks.scheduleSettle();
    hooks.onScaleChange?.(scale);
  }

  zoomIn(): void {
    this.setScale(zoomInStep(this.getScale()));
  }

  zoomOut(): void {
    this.setScale(zoomOutStep(this.getScale(), this.effectiveMin()));
  }

  /** Never above the base, so that the width can always be fitted. */
  effectiveMin(): number {
    const { zoomMin = 0.1 } = this.#hooks;
    const base = this.#established ? this.#hooks.baseScale() : 0;
    return base > 0 ? Math.min(zoomMin, base) : zoomMin;
  }

  fit(fit: ZoomFit): void {
    const content = this.#hooks.count() > 0 && this.#hooks.fitContentSize(fit);
    if (!content) return;
    const containerWidth = this.#hooks.fitWidthPx();
    const containerHeight = this.#hooks.scrollHost.clientHeight;
    const zoom = fitZoom({ ...content, containerWidth, containerHeight }, fit);
    if (zoom > 0) this.setScale(zoom);
  }

  onResize(): void {
    const hooks = this.#hooks;
    if (hooks.count() === 0) return;
    if (!this.#established) {
      hooks.relayout();
      return;
    }
    const fitWidth = hooks.fitWidthPx();
    if (hooks.refitOnResize !== false) {
      const base = hooks.baseScale();
      if (base <= 0) return;
      if (fitWidth !== this.#lastFitWidth) {
        const ratio = this.#scale / this.#prevBase;
        this.#prevBase = base;
        this.setScale(base * ratio);
      }
    }
    this.#lastFitWidth = fitWidth;
    hooks.mountVisible();
  }

  destroy(): void {
    this.#listeners.abort();
    this.#resizeObserver?.disconnect();
  }

  #onWheel(event: WheelEvent): void {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    if (event.deltaY === 0) return;
    const { scrollHost } = this.#hooks;
    const { left, top } = scrollHost.getBoundingClientRect();
    const { deltaY, deltaMode } = event;
    const scale = wheelZoomStep(this.getScale(), deltaY, deltaMode, scrollHost.clientHeight);
    this.setScale(scale, { x: event.clientX - left, y: event.clientY - top });
  }

  #clamp(scale: number): number {
    return clampZoom(scale, this.effectiveMin(), this.#hooks.zoomMax ?? 4);
  }

  /** Where the widest unit begins: it is centred while there is room beside it. */
  #contentLeft(scale: number): number {
    const width = (this.#hooks.fitContentSize("width")?.contentWidth ?? 0) * scale;
    return Math.max(this.#hooks.padLeft(), (this.#hooks.scrollHost.clientWidth - width) / 2);
  }
}
