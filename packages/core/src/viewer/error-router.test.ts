/*
 * Checks who hears of a failure: the rejected caller, whoever waits for the layout, or else the
 * error callback.
 */
import { expect, test, vi } from "vitest";
import { ErrorRouter } from "./error-router.ts";

test("a failure reaches the caller it rejects, and nobody else", async () => {
  const onError = vi.fn();
  const router = new ErrorRouter("Viewer", onError);
  const failure = new Error("no text");
  await expect(router.ownAwaitable(() => Promise.reject(failure))).rejects.toBe(failure);
  // The router remembers the very Error object that it rejected with, so reporting it again is
  // silent.
  router.report(failure);
  expect(onError).not.toHaveBeenCalled();
  router.report("no paint");
  expect(onError.mock.calls).toEqual([[new Error("no paint")]]);
  router.close();
  router.report("too late");
  expect(onError).toHaveBeenCalledOnce();
});

test("a failed layout is reported unless somebody listens or waits for it", async () => {
  const onError = vi.fn();
  const router = new ErrorRouter("Viewer", onError);
  router.reportBackground("told to a listener", true);
  // Replaced before the next statement runs, because the wait starts its task synchronously.
  let endLayout = () => {};
  const wait = router.ownBackgroundLifecycle(
    () =>
      new Promise<void>((resolve) => {
        endLayout = resolve;
      }),
  );
  // One wait is still pending here, so the count is 1 and nothing is reported.
  router.reportBackground("told to who waits", false);
  endLayout();
  await wait;
  router.reportBackground("told to the viewer's user", false);
  expect(onError.mock.calls).toEqual([[new Error("told to the viewer's user")]]);
});
