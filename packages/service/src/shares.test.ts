/*
 * Drives Shares with made-up calls that share one stub link and never touch a socket. One test
 * fakes the clock to see how long an account pauses after a call that seems endless. The other
 * holds calls open for good, to see who is still given room.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { WebSocket } from "ws";
import { Shares } from "./shares.ts";

const link = { isPaused: false, pause: () => undefined } as unknown as WebSocket;
afterEach(() => void vi.useRealTimers());

test("whose call was at work when the service stood still is soon heard again", async () => {
  vi.useFakeTimers({ toFake: ["performance", "setTimeout", "setImmediate"] });
  const share = new Shares(() => undefined).of("ann");
  const call = (run: () => void) => share.call({ link, bytes: 1, run: async () => run() });
  const HOUR_MS = 3_600_000;
  // The clock jumps while the call runs, so 3,600,000 ms are measured. Only the cap at
  // mostOfOne.longestCallMs keeps the pause within the ten seconds waited below.
  call(() => void vi.advanceTimersByTime(HOUR_MS));
  const next = vi.fn();
  call(next);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(next).toHaveBeenCalledOnce();
});

test("whoever has many accounts leaves room for the others", async () => {
  const shares = new Shares(() => undefined);
  let heldBytes = 0;
  const begin = (accountId: string, bytes: number) =>
    new Promise<boolean>((resolve) => {
      const run = (hasRoom: boolean) => {
        resolve(hasRoom);
        // A call with room never settles, so what it took is never given back.
        if (hasRoom) heldBytes += bytes;
        return hasRoom ? new Promise<void>(() => undefined) : Promise.resolve();
      };
      shares.of(accountId).call({ link, bytes, run });
    });
  for (let account = 0; account < 100; account += 1)
    for (let count = 0; count < 25; count += 1) await begin(`eve ${account}`, 1_900_000);
  expect(heldBytes).toBeLessThan(90_000_000);
  expect(await begin("ann", 100_000)).toBe(true);
  for (let account = 0; account < 100; account += 1) while (await begin(`eve ${account}`, 100));
  // Ben's call counts as 10,100 bytes begun, and with its own 100 again that is 10,200: below the
  // 100,000 that are sure, whatever the others hold.
  expect(await begin("ben", 100)).toBe(true);
});
