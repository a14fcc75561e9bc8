import { useEffect, useRef } from "react";

export function usePolling(
  refetch: () => unknown,
  everyMs: number,
  { whileHidden = false }: { readonly whileHidden?: boolean } = {},
): void {
  const latest = useRef(refetch);
  latest.current = refetch;
  useEffect(() => {
    const timer = setInterval(() => {
      if (whileHidden || !document.hidden) void latest.current();
    }, everyMs);
    return () => clearInterval(timer);
  }, [everyMs, whileHidden]);
}
