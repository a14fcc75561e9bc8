// The list of slides that the viewer scrolls: one below the other, all of one size.
// Positions count the places of the list; lengths are CSS pixels.

import type { ViewerLayoutMetrics } from "@orvane/core/viewer/layout-metrics";
import { type UnitRange, type UnitStack, uniformUnitRange } from "@orvane/core/viewer/unit-range";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import type { ShownSlides } from "./shown-slides.ts";

export const emuPerCssPixel = 9525;

export interface SlideStackHooks {
  readonly metrics: ViewerLayoutMetrics;
  readonly shown: ShownSlides;
  deck(): Pick<PptxPresentation, "slideWidth" | "slideHeight"> | undefined;
  scale(): number;
}

export class SlideStack implements UnitStack {
  readonly #hooks: SlideStackHooks;

  constructor(hooks: SlideStackHooks) {
    this.#hooks = hooks;
  }

  /** Of a slide at zoom 1. */
  naturalSize() {
    const { slideWidth = 0, slideHeight = 0 } = this.#hooks.deck() ?? {};
    return {
      contentWidth: slideWidth / emuPerCssPixel,
      contentHeight: slideHeight / emuPerCssPixel,
    };
  }

  readonly count = (): number => this.#hooks.shown.count;
  readonly width = (): number => this.naturalSize().contentWidth * this.#hooks.scale();
  readonly height = (): number => this.naturalSize().contentHeight * this.#hooks.scale();
  readonly totalHeight = (): number => this.rangeAt(0).totalHeight;
  readonly indexAt = (offset: number): number => this.rangeAt(offset).topIndex;

  readonly offset = (position: number): number => {
    const { metrics } = this.#hooks;
    return metrics.verticalPadding().leading + position * (this.height() + metrics.gap());
  };

  rangeAt(offset: number, viewportHeight = 0, overscan = 0): UnitRange {
    const { metrics } = this.#hooks;
    return uniformUnitRange(
      this.count(),
      this.height(),
      metrics.gap(),
      offset,
      viewportHeight,
      overscan,
      metrics.verticalPadding(),
    );
  }
}
