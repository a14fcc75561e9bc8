// The zoom of a scrolling viewer. What lies under the pointer, or at the top of the
// viewport, stays where it is while the zoom changes. The base is the zoom at which the
// first unit fits the width: wider ones that come later are scrolled sideways, and make
// nothing smaller under the reader's eyes. Until the base is known, requests wait.

import { autoResize } from "./auto-resize.ts";
import type { ViewerLayoutMetrics } from "./layout-metrics.ts";
import { followPinch, type Pinch } from "./pinch.ts";
import { shareAbove, type UnitColumn } from "./unit-range.ts";
import {
  anchorScrollLeft,
  clampZoom,
  fitZoom,
  wheelZoomStep,
  type ZoomFit,
  zoomInStep,
  zoomOutStep,
} from "./zoom-steps.ts";

export interface ZoomOptions {
  /** 0.1 and 4 by default. */
  readonly zoomMin?: number | undefined;
  readonly zoomMax?: number | undefined;
  /** Zooms by two fingers, and by the wheel while Ctrl is held; on by default. */
  readonly enableZoom?: boolean | undefined;
  /** Keeps the zoom relative to the viewer's width; on by default. */
  readonly refitOnResize?: boolean | undefined;
  readonly onScaleChange?: ((scale: number) => void) | undefined;
}

export interface ZoomHooks {
  readonly options: ZoomOptions;
  readonly container: HTMLElement;
  readonly scrollHost: HTMLElement;
  readonly spacer: HTMLElement;
  readonly column: UnitColumn;
  readonly metrics: ViewerLayoutMetrics;
  /** The zoom at which what stands beside the units fits, too, if there is anything. */
  fittingAll(width: number, contentWidth: number): number | undefined;
  /** How far a unit stands from the left. */
  left(position: number): number;
  /** Gives the scroll host the size of the whole stack. */
  syncSpacer(): void;
  /** The zoom has changed, and everything lies where it should. */
  onZoom(): void;
  /** There is a width now, or another one, at which the zoom stays. */
  onResize(): void;
}

const LEAST_READABLE = 0.8;

interface Anchor {
  readonly x: number;
  readonly y: number;
}

export class ZoomController {
  readonly #hooks: ZoomHooks;
  readonly #listeners = new AbortController();
  #stopResizes = () => {};
  #scale = 1;
  #established = false;
  #pendingScale: number | undefined;
  #prevBase = 0;

  constructor(hooks: ZoomHooks) {
    this.#hooks = hooks;
  }

  /** Begins to follow the wheel, the fingers and the container's size. */
  bind(): void {
    const { options, container, scrollHost } = this.#hooks;
    if (options.enableZoom !== false) {
      const { signal } = this.#listeners;
      const onWheel = (event: WheelEvent) => this.#onWheel(event);
      scrollHost.addEventListener("wheel", onWheel, { signal, passive: false });
      followPinch(scrollHost, (pinch) => this.#onPinch(pinch), signal);
    }
    this.#stopResizes = autoResize(container, () => this.onResize());
  }

  get scale(): number {
    return this.#scale;
  }

  get established(): boolean {
    return this.#established;
  }

  /**
   * Takes the width and the content as they are now. The zoom keeps its ratio to the base,
   * and where everything lies is the caller's matter. False while there is no width or no
   * content yet.
   */
  rebase(): boolean {
    const base = this.#baseScale();
    if (base <= 0) return false;
    const { onScaleChange } = this.#hooks.options;
    const previous = this.#established ? this.#scale : this.#clamp(base);
    if (this.#established) {
      if (base !== this.#prevBase) this.#scale = this.#clamp((base * this.#scale) / this.#prevBase);
    } else {
      this.#established = true;
      this.#scale = this.#clamp(this.#pendingScale ?? base);
      this.#pendingScale = undefined;
    }
    this.#prevBase = base;
    if (this.#scale !== previous) onScaleChange?.(this.#scale);
    return true;
  }

  /** The zoom in relation to the width, which may be another one by the time of a later viewer. */
  get ratio(): number {
    return this.#established ? this.#scale / this.#prevBase : 1;
  }

  setRatio(ratio: number): void {
    if (this.#established) this.setScale(this.#prevBase * ratio);
  }

  getScale(): number {
    return this.#established ? this.#scale : (this.#pendingScale ?? 1);
  }

  /** Keeps the top of the viewport in place, or the point of the host that is given. */
  setScale(requested: number, anchor?: Anchor): void {
    const hooks = this.#hooks;
    const { scrollHost, column } = hooks;
    const scale = this.#clamp(requested);
    if (!this.#established || column.count() === 0) {
      this.#pendingScale = scale;
      return;
    }
    const previous = this.#scale;
    if (scale === previous) return;

    const { scrollLeft, scrollTop } = scrollHost;
    const anchorY = anchor?.y ?? 0;
    const anchorOffset = scrollTop + anchorY;
    const position = column.indexAt(anchorOffset);
    const share = shareAbove(column, position, anchorOffset);
    // Above the first unit lies its inset, which does not grow.
    const isInTopInset = position === 0 && anchorOffset < column.offset(0);
    const contentLeft = () => hooks.left(position);
    const previousLeft = contentLeft();

    this.#scale = scale;
    hooks.syncSpacer();
    const top = isInTopInset
      ? scrollTop
      : column.offset(position) + share * column.height(position) - anchorY;
    scrollHost.scrollTop = Math.min(top, column.totalHeight() - scrollHost.clientHeight);
    if (anchor) {
      const left = contentLeft();
      const maxScroll = Math.max(0, hooks.spacer.offsetWidth - scrollHost.clientWidth);
      scrollHost.scrollLeft = anchorScrollLeft(
        scrollLeft + left - previousLeft,
        anchor.x - left,
        previous,
        scale,
        { maxScroll },
      );
    }
    hooks.onZoom();
    hooks.options.onScaleChange?.(scale);
  }

  zoomIn(): void {
    this.setScale(zoomInStep(this.getScale()));
  }

  zoomOut(): void {
    this.setScale(zoomOutStep(this.getScale(), this.effectiveMin()));
  }

  /** Never above the base, so that the width can always be fitted. */
  effectiveMin(): number {
    const { zoomMin = 0.1 } = this.#hooks.options;
    const base = this.#baseScale();
    return base > 0 ? Math.min(zoomMin, base) : zoomMin;
  }

  fit(fit: ZoomFit): void {
    const { column, scrollHost } = this.#hooks;
    const content = fit === "width" ? column.sizeAt(scrollHost.scrollTop) : column.first;
    if (!content) return;
    const containerWidth = this.#fitWidth(content.contentWidth);
    const containerHeight = scrollHost.clientHeight;
    const zoom = fitZoom({ ...content, containerWidth, containerHeight }, fit);
    if (zoom > 0) this.setScale(zoom);
  }

  onResize(): void {
    const { column, options, onResize } = this.#hooks;
    if (column.count() === 0) return;
    const base = this.#baseScale();
    if (this.#established && base > 0 && base !== this.#prevBase) {
      const ratio = this.#scale / this.#prevBase;
      this.#prevBase = base;
      if (options.refitOnResize !== false) this.setScale(base * ratio);
    }
    onResize();
  }

  destroy(): void {
    this.#listeners.abort();
    this.#stopResizes();
  }

  #baseScale(): number {
    const { contentWidth = 0 } = this.#hooks.column.first ?? {};
    return contentWidth > 0 ? this.#fitWidth(contentWidth) / contentWidth : 0;
  }

  /** Units leave room for what stands beside them, as long as both can be read. */
  #fitWidth(contentWidth: number): number {
    const { metrics, fittingAll } = this.#hooks;
    const width = metrics.fitWidth();
    const zoom = fittingAll(width, contentWidth) ?? 0;
    return zoom >= LEAST_READABLE ? zoom * contentWidth : width;
  }

  #onWheel(event: WheelEvent): void {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    if (event.deltaY === 0) return;
    const { scrollHost } = this.#hooks;
    const { left, top } = scrollHost.getBoundingClientRect();
    const { deltaY, deltaMode } = event;
    const scale = wheelZoomStep(this.getScale(), deltaY, deltaMode);
    this.setScale(scale, { x: event.clientX - left, y: event.clientY - top });
  }

  #onPinch({ ratio, x, y, movedX, movedY }: Pinch): void {
    const { scrollHost } = this.#hooks;
    const { left, top } = scrollHost.getBoundingClientRect();
    this.setScale(this.getScale() * ratio, { x: x - movedX - left, y: y - movedY - top });
    // What is larger now can be scrolled farther.
    scrollHost.scrollBy({ left: -movedX, top: -movedY, behavior: "instant" });
  }

  #clamp(scale: number): number {
    return clampZoom(scale, this.effectiveMin(), this.#hooks.options.zoomMax ?? 4);
  }
}
