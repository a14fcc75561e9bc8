// Tells an element once that it is in sight, or about to come there, wherever it scrolls.

import { type RefObject, startTransition, useEffect, useLayoutEffect, useState } from "react";
import { flushSync } from "react-dom";

const callbacks = new WeakMap<Element, () => void>();
let observer: IntersectionObserver | undefined;

function watch(element: Element, onNear: () => void): () => void {
  observer ??= new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) {
        if (isIntersecting) callbacks.get(target)?.();
      }
    },
    // What lies beyond the edges of the lists that the element scrolls in is near, too.
    { rootMargin: "800px", scrollMargin: "800px" } as IntersectionObserverInit,
  );
  const shared = observer;
  callbacks.set(element, onNear);
  shared.observe(element);
  return () => shared.unobserve(element);
}

const DRAWN_WITHIN_MS = 4000;

/**
 * Has all of a text drawn, for whoever looks through it. Of one that takes too long, the rest
 * stands as it was written.
 */
export async function drawAll(text: Element): Promise<void> {
  const end = performance.now() + DRAWN_WITHIN_MS;
  for (;;) {
    const far = text.querySelectorAll("[data-passage]");
    if (far.length === 0 || performance.now() > end) return;
    for (const element of far) callbacks.get(element)?.();
    await new Promise((resolve) => setTimeout(resolve));
  }
}

function isInSight(element: Element): boolean {
  const { top, bottom, height } = element.getBoundingClientRect();
  return height > 0 && bottom > 0 && top < innerHeight;
}

let added: { readonly element: Element; readonly onNear: () => void }[] = [];

/** The lists around it have scrolled to their places by then, and nothing is painted yet. */
function lookBeforePaint(element: Element, onNear: () => void): void {
  added.push({ element, onNear });
  if (added.length > 1) return;
  queueMicrotask(() => {
    const inSight = added.filter((one) => isInSight(one.element));
    added = [];
    if (inSight.length > 0)
      flushSync(() => {
        for (const one of inSight) one.onNear();
      });
  });
}

/** Stays true. What only comes near, or is large, is drawn in steps that hold nobody up. */
export function useNearView(
  element: RefObject<Element | null>,
  isNearAtFirst: boolean,
  isLarge = false,
): boolean {
  const [isNear, setIsNear] = useState(isNearAtFirst);
  useLayoutEffect(() => {
    if (!isNear && !isLarge && element.current)
      lookBeforePaint(element.current, () => setIsNear(true));
  }, [element, isNear, isLarge]);
  useEffect(() => {
    if (isNear || !element.current) return undefined;
    return watch(element.current, () => startTransition(() => setIsNear(true)));
  }, [element, isNear]);
  return isNear;
}
