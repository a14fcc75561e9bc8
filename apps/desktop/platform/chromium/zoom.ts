import type { ZoomStep } from "@orvane/protocol/zoom-keys";

/** Those of the browser's keys. */
const factors = [0.25, 0.33, 0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5];

/** A view zooms alone, as the browser would the whole window. */
export function nextFactor(now: number, step: ZoomStep): number {
  if (step === "reset") return 1;
  const next =
    step === "in"
      ? factors.find((factor) => factor > now)
      : factors.findLast((factor) => factor < now);
  return next ?? now;
}
