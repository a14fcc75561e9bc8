import { EventEmitter } from "node:events";
import { afterEach, expect, test, vi } from "vitest";
import type { WebSocket } from "ws";
import { Shares } from "./shares.ts";

afterEach(() => void vi.useRealTimers());

test("whose call was at work when the service stood still is soon heard again", async () => {
  vi.useFakeTimers({ toFake: ["performance", "setTimeout", "setImmediate"] });
  const link = Object.assign(new EventEmitter(), { isPaused: false }) as unknown as WebSocket;
  const share = new Shares(() => undefined).of("ann");
  const call = (run: () => void) => share.call({ link, bytes: 1, run: async () => run() });
  const HOUR_MS = 3_600_000;
  call(() => void vi.advanceTimersByTime(HOUR_MS));
  const next = vi.fn();
  call(next);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(next).toHaveBeenCalledOnce();
});
