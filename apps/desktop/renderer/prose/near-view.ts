// Tells an element once that it is about to come into sight, wherever it scrolls.

import { type RefObject, startTransition, useEffect, useState } from "react";

const callbacks = new WeakMap<Element, () => void>();
let observer: IntersectionObserver | undefined;

function watch(element: Element, onNear: () => void): () => void {
  observer ??= new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) {
        if (isIntersecting) callbacks.get(target)?.();
      }
    },
    // Also beyond the edges of the lists that the element scrolls in.
    { rootMargin: "800px", scrollMargin: "800px" } as IntersectionObserverInit,
  );
  const shared = observer;
  callbacks.set(element, onNear);
  shared.observe(element);
  return () => shared.unobserve(element);
}

/** Stays true. What follows from it is drawn in steps that hold nobody up. */
export function useNearView(element: RefObject<Element | null>, isNearAtFirst: boolean): boolean {
  const [isNear, setIsNear] = useState(isNearAtFirst);
  useEffect(() => {
    if (isNear || !element.current) return undefined;
    return watch(element.current, () => startTransition(() => setIsNear(true)));
  }, [element, isNear]);
  return isNear;
}
