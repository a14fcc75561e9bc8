// The list of slides that the viewer scrolls: one below the other, all of one size.
// Positions count the places of the list; lengths are CSS pixels.

import type { ViewerLayoutMetrics } from "@orvane/core/viewer/layout-metrics";
import { type UnitRange, type UnitStack, uniformUnitRange } from "@orvane/core/viewer/unit-range";
import type { ContentSize } from "@orvane/core/viewer/zoom-steps";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import type { ShownSlides } from "./shown-slides.ts";

/**
 * An inch has 914,400 EMU and 96 CSS pixels. A slide 9,144,000 wide is thus 960 pixels wide at
 * zoom 1.
 */
export const emuPerCssPixel = 9525;

type DeckSize = Pick<PptxPresentation, "slideWidth" | "slideHeight">;

/** Of a slide at zoom 1; 0 without a deck. */
export function naturalSlideSize(deck: DeckSize | undefined): ContentSize {
  const { slideWidth = 0, slideHeight = 0 } = deck ?? {};
  return { contentWidth: slideWidth / emuPerCssPixel, contentHeight: slideHeight / emuPerCssPixel };
}

/**
 * Deck and scale are functions, so that each calculation sees their present values.
 */
export interface SlideStackHooks {
  readonly metrics: ViewerLayoutMetrics;
  readonly shown: ShownSlides;
  deck(): DeckSize | undefined;
  scale(): number;
}

/**
 * Keeps no sizes of its own, so a new zoom or deck counts from the next call without any reset.
 * Most members are arrow functions and can be handed on without losing `this`.
 */
export class SlideStack implements UnitStack {
  readonly #hooks: SlideStackHooks;

  constructor(hooks: SlideStackHooks) {
    this.#hooks = hooks;
  }

  naturalSize(): ContentSize {
    return naturalSlideSize(this.#hooks.deck());
  }

  readonly count = (): number => this.#hooks.shown.count;
  readonly width = (): number => this.naturalSize().contentWidth * this.#hooks.scale();
  readonly height = (): number => this.naturalSize().contentHeight * this.#hooks.scale();
  readonly totalHeight = (): number => this.rangeAt(0).totalHeight;
  readonly indexAt = (offset: number): number => this.rangeAt(offset).topIndex;

  /**
   * With a leading padding of 10, a gap of 20 and slides 540 high, position 2 starts at 10 + 2 ×
   * 560 = 1,130. Padding and gap must be those that `rangeAt` uses, or scrolling to a slide would
   * not agree with the slide found there.
   */
  readonly offset = (position: number): number => {
    const { metrics } = this.#hooks;
    return metrics.verticalPadding().leading + position * (this.height() + metrics.gap());
  };

  /**
   * The height follows the zoom, while gap and padding are taken as the metrics give them.
   */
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
