// How much of a text is out of sight, as it is drawn: a long line takes several.

import { type RefObject, useCallback, useLayoutEffect, useState } from "react";

/** Follows what the box holds, and its width; `look` is for whoever scrolls it. */
export function useLinesBelow(box: RefObject<HTMLElement | null>): {
  readonly lines: number;
  readonly look: () => void;
} {
  const [lines, setLines] = useState(0);
  const look = useCallback(() => {
    if (box.current) setLines(linesBelow(box.current));
  }, [box]);
  useLayoutEffect(() => {
    const watch = new ResizeObserver(look);
    for (const part of [box.current, box.current?.firstElementChild]) if (part) watch.observe(part);
    return () => watch.disconnect();
  }, [box, look]);
  return { lines, look };
}

function linesBelow(box: HTMLElement): number {
  const left = box.scrollHeight - box.scrollTop - box.clientHeight;
  const height = Number.parseFloat(getComputedStyle(box).lineHeight) || 16;
  // A padding is no line.
  return left < height / 2 ? 0 : Math.ceil(left / height);
}
