import { useEffect } from "react";
import { useLatest } from "../../data/latest.ts";

export function usePolling(
  refetch: () => unknown,
  everyMs: number,
  { whileHidden = false }: { readonly whileHidden?: boolean } = {},
): void {
  const latest = useLatest(refetch);
  useEffect(() => {
    const timer = setInterval(() => {
      if (whileHidden || !document.hidden) void latest();
    }, everyMs);
    return () => clearInterval(timer);
  }, [everyMs, whileHidden, latest]);
}
