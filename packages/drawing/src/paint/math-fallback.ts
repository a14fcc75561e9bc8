// A slide may hold a second version of what surrounds an equation, for those who cannot
// typeset it. Where an equation has failed, that version is painted instead.

import type { SlideElement } from "@orvane/core/models/slide";
import { elementTextBodies } from "../text/element-text-bodies.ts";
import { equationsOf, laidOutEquation } from "../text/slide-equations.ts";

export interface ShownElement {
  readonly element: SlideElement;
  /** The place among the slide's own elements. Those that stand in for others have none. */
  readonly index?: number;
}

export function ownElements(elements: readonly SlideElement[]): ShownElement[] {
  return elements.map((element, index) => ({ element, index }));
}

export function withMathFallbacks(elements: readonly SlideElement[]): ShownElement[] {
  const failed = elements.map(hasFailedEquation);
  /**
   * What stands in, by where it begins. Of two that begin at the same element, the longer
   * one counts.
   */
  const fallbacks = new Map<number, { end: number; elements: readonly SlideElement[] }>();
  for (const [index, { mathFallback }] of elements.entries()) {
    if (!mathFallback) continue;
    const start = index - mathFallback.before;
    const end = index + mathFallback.after + 1;
    const isUsable =
      start >= 0 && end <= elements.length && failed.slice(start, end).includes(true);
    if (isUsable && end > (fallbacks.get(start)?.end ?? 0)) {
      fallbacks.set(start, { end, elements: mathFallback.elements });
    }
  }
  const shown: ShownElement[] = [];
  for (let index = 0; index < elements.length; ) {
    const fallback = fallbacks.get(index);
    if (fallback) {
      shown.push(...fallback.elements.map((element) => ({ element })));
      index = fallback.end;
    } else {
      shown.push({ element: elements[index]!, index });
      index++;
    }
  }
  return shown;
}

function hasFailedEquation(element: SlideElement): boolean {
  const equations = elementTextBodies(element).flatMap(equationsOf);
  return equations.some(({ nodes }) => !laidOutEquation(nodes));
}
