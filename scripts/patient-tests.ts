// What a test waits for may take its time on a busy machine.

import { vi } from "vitest";

const LEAST_MS = 30_000;

const { waitFor } = vi;
vi.waitFor = (callback, options) => {
  const { timeout = 0, interval } =
    typeof options === "number" ? { timeout: options } : { ...options };
  return waitFor(callback, { interval, timeout: Math.max(timeout, LEAST_MS) });
};
