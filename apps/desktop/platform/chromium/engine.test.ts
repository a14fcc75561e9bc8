/*
 * Ends the browser of an Engine built on stubs and follows what its lost signal reports: false for
 * the first loss, then true when the new start fails as well.
 */
import { expect, test, vi } from "vitest";
import type { Browser } from "./browser-process.ts";
import { Engine } from "./engine.ts";

test("people hear of a browser that is lost once more while it starts again", async () => {
  let end = () => {};
  const ended = new Promise<void>((resolve) => {
    end = resolve;
  });
  let starts = 0;
  const engine = new Engine(
    async () => ({ ended }) as Browser,
    async () => {
      // Only the first start succeeds, so the second loss falls into the restart.
      starts += 1;
      if (starts > 1) throw new Error("The browser has ended");
    },
    async () => undefined,
  );
  const lost = vi.fn();
  engine.lost.on(lost);
  await engine.started();
  end();
  await vi.waitFor(() => expect(lost).toHaveBeenCalledWith(false));
  await expect(engine.started()).rejects.toThrow("has ended");
  expect(lost.mock.calls).toEqual([[false], [true]]);
});
