// Counts the messages that arrive below a reader who has scrolled up.

import { useEffect, useRef, useState } from "react";

interface NewBelow {
  readonly ids: readonly string[];
  readonly pillShown: boolean;
  /** Nothing counts as new while the list moves by itself. */
  readonly ignored: () => boolean;
}

export function useNewBelow({
  ids,
  pillShown,
  ignored,
}: NewBelow): readonly [count: number, reset: () => void] {
  const [count, setCount] = useState(0);
  const seen = useRef<Set<string>>(undefined);
  useEffect(() => {
    const known = seen.current;
    seen.current = new Set([...(known ?? []), ...ids]);
    if (!pillShown) setCount(0);
    if (!known || !pillShown || ignored()) return;
    const lastSeen = ids.findLastIndex((id) => known.has(id));
    const added = ids.length - 1 - lastSeen;
    if (added > 0) setCount((before) => before + added);
  }, [ids, pillShown, ignored]);
  return [count, () => setCount(0)];
}
