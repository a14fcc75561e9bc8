// Which slide stands at which place of a list that may leave hidden slides out. Slides
// that are still being read count as shown, so places move when such a slide turns out
// to be hidden. A deck of hidden slides only is listed whole.

import { countFirst } from "@orvane/core/count-first";
import type { UnitPlaces } from "@orvane/core/viewer/unit-list";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";

export type HiddenSlideMode = "show" | "skip" | "dim";

export type SlideFacts = Pick<PptxPresentation, "slideCount" | "availableSlideCount" | "isHidden">;

export class ShownSlides implements UnitPlaces {
  /** The hidden slides that are known, in order. */
  #hidden: readonly number[] = [];
  /** The first slide that was not asked yet. */
  #frontier = 0;
  #slideCount = 0;
  #isSkipping = false;

  /** The number of places. */
  get count(): number {
    return this.#slideCount - (this.#isSkipping ? this.#hidden.length : 0);
  }

  /** Looks at the slides that have come since. True when places have changed. */
  update(deck: SlideFacts, mode: HiddenSlideMode): boolean {
    const placesBefore = this.count;
    this.#slideCount = deck.slideCount;
    if (mode === "skip") {
      const found: number[] = [];
      for (; this.#frontier < deck.availableSlideCount; this.#frontier++) {
        if (deck.isHidden(this.#frontier)) found.push(this.#frontier);
      }
      this.#hidden = [...this.#hidden, ...found];
    }
    const { length } = this.#hidden;
    this.#isSkipping = mode === "skip" && length > 0 && length < deck.slideCount;
    return this.count !== placesBefore;
  }

  forget(): void {
    this.#hidden = [];
    this.#frontier = 0;
    this.#slideCount = 0;
    this.#isSkipping = false;
  }

  unitAt(position: number): number {
    if (!this.#isSkipping) return position;
    return position + countFirst(this.#hidden, (slide, before) => slide - before <= position);
  }

  has(slide: number): boolean {
    if (slide >= this.#slideCount) return false;
    return !this.#isSkipping || this.#hidden[this.#hiddenBefore(slide)] !== slide;
  }

  /** A slide that is left out has the place of the next shown one, or of the one before it. */
  nearestPlace(slide: number, backwards = false): number {
    if (!this.#isSkipping) return slide;
    const before = this.#hiddenBefore(slide);
    const next = slide - before;
    const isLeftOut = this.#hidden[before] === slide;
    return isLeftOut && backwards && next > 0 ? next - 1 : Math.min(next, this.count - 1);
  }

  #hiddenBefore(slide: number): number {
    return countFirst(this.#hidden, (hidden) => hidden < slide);
  }
}
