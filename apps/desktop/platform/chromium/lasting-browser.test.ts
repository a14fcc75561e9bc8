/*
 * Checks what listeners of lost hear, with callbacks for the browser's start and a promise that
 * each test resolves to end it.
 */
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
      // The end counts as the first loss and two failed preparations as the next. Three exceeds
      // MOST_LOSSES, so started() rejects and lost fires true.
      if (starts > 1) throw new Error("The browser has ended");
    },
    async () => undefined,
    async () => undefined,
  );
  const lost = vi.fn();
  browser.lost.on(lost);
  await browser.started();
  end();
  // Before this, started() could still return the browser that ended.
  await vi.waitFor(() => expect(lost).toHaveBeenCalledWith(false));
  await expect(browser.started()).rejects.toThrow("has ended");
  expect(lost.mock.calls).toEqual([[false], [true]]);
});

test("nobody hears of a browser that ended with the desktop", async () => {
  let end = () => {};
  const ended = new Promise<void>((resolve) => {
    end = resolve;
  });
  // leave() marks the leaving at once, before its first await, so the loss is no longer counted as
  // one and the old browser's promise is kept.
  const left = vi.fn(async () => void browser.leave());
  const browser: LastingBrowser = new LastingBrowser(
    async () => ({ ended, connection: { browser: { tell: () => undefined } } }) as never,
    async () => undefined,
    async () => undefined,
    left,
  );
  const lost = vi.fn();
  browser.lost.on(lost);
  const first = await browser.started();
  end();
  await vi.waitFor(() => expect(left).toHaveBeenCalledOnce());
  expect(await browser.started()).toBe(first);
  expect(lost).not.toHaveBeenCalled();
});
