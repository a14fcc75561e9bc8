import { expect, test, vi } from "vitest";
import type { Browser } from "./browser-process.ts";
import { LastingBrowser } from "./lasting-browser.ts";

test("people hear of a browser that is lost once more while it starts again", async () => {
  let end = () => {};
  const ended = new Promise<void>((resolve) => {
    end = resolve;
  });
  let starts = 0;
  const browser = new LastingBrowser(
    async () => ({ ended }) as Browser,
    async () => {
      starts += 1;
      if (starts > 1) throw new Error("The browser has ended");
    },
    async () => undefined,
  );
  const lost = vi.fn();
  browser.lost.on(lost);
  await browser.started();
  end();
  await vi.waitFor(() => expect(lost).toHaveBeenCalledWith(false));
  await expect(browser.started()).rejects.toThrow("has ended");
  expect(lost.mock.calls).toEqual([[false], [true]]);
});
