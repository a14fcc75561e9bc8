// Counts the messages that arrive below a reader who has scrolled up.

import { useEffect, useRef, useState } from "react";

interface NewBelow {
  readonly ids: readonly string[];
  /** How many messages follow these. */
  readonly following: number;
  readonly pillShown: boolean;
  /** Nothing counts as new while the list moves by itself. */
  readonly ignored: () => boolean;
}

export function useNewBelow({
  ids,
  following,
  pillShown,
  ignored,
}: NewBelow): readonly [count: number, reset: () => void] {
  const [count, setCount] = useState(0);
  const seen = useRef<Set<string>>(undefined);
  const before = useRef({ last: ids.at(-1), following });
  useEffect(() => {
    const known = seen.current;
    seen.current = new Set([...(known ?? []), ...ids]);
    const { last, following: followed } = before.current;
    before.current = { last: ids.at(-1), following };
    if (!pillShown) setCount(0);
    if (!known || !pillShown || ignored()) return;
    const lastSeen = ids.findLastIndex((id) => known.has(id));
    const added = ids.length - 1 - lastSeen + (last === ids.at(-1) ? following - followed : 0);
    if (added > 0) setCount((counted) => counted + added);
  }, [ids, following, pillShown, ignored]);
  return [count, () => setCount(0)];
}
