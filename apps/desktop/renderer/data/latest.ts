import { useCallback, useRef } from "react";

/** A function that stays the same and does what the latest one does. */
export function useLatest<Arguments extends unknown[], Result>(
  handler: (...args: Arguments) => Result,
): (...args: Arguments) => Result {
  const latest = useRef(handler);
  latest.current = handler;
  return useCallback((...args) => latest.current(...args), []);
}
