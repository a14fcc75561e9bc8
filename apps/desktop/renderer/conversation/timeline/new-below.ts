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
  const [seen] = useState(() => new Set<string>());
  const before = useRef({ ids, following });
  useEffect(() => {
    const { ids: idsBefore, following: followed } = before.current;
    before.current = { ids, following };
    if (!pillShown) setCount(0);
    if (ids !== idsBefore) for (const id of idsBefore) seen.add(id);
    if (!pillShown || ignored()) return;
    const lastSeen = ids === idsBefore ? ids.length - 1 : ids.findLastIndex((id) => seen.has(id));
    const isSameEnd = idsBefore.at(-1) === ids.at(-1);
    const added = ids.length - 1 - lastSeen + (isSameEnd ? following - followed : 0);
    if (added > 0) setCount((counted) => counted + added);
  }, [seen, ids, following, pillShown, ignored]);
  return [count, () => setCount(0)];
}
