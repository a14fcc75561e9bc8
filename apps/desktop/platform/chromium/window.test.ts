import { expect, onTestFinished, test, vi } from "vitest";
import { X11Window } from "../desktop/x11-windows.ts";
import type { WindowOptions } from "../host.ts";
import type { Hiding } from "./hiding.ts";
import type { ChromiumPage } from "./page.ts";
import type { Screens } from "./screens.ts";
import { ChromiumWindow } from "./window.ts";

const ignore = () => undefined;
const page = { onDestroyed: ignore, onNewDocument: ignore, isDestroyed: () => false };
const hiding = { isX11: true, ask: async () => undefined, byMinimizing: true };

test("A window that opens leaves the keys to one that somebody has clicked in since", async () => {
  vi.useFakeTimers({ toFake: ["performance"] });
  onTestFinished(() => void vi.useRealTimers());
  const born = vi.spyOn(X11Window, "awaitNext").mockRejectedValue("no display");
  onTestFinished(() => born.mockRestore());
  vi.spyOn(console, "warn").mockImplementation(ignore);
  const open = (inUse?: ChromiumWindow) =>
    new ChromiumWindow(
      page as unknown as ChromiumPage,
      { width: 800, height: 600, show: true } as WindowOptions,
      {} as Screens,
      hiding as unknown as Hiding,
      () => [],
      () => inUse,
    );
  const first = open();
  vi.advanceTimersByTime(1000);
  first.pagePressed();
  const next = open(first);
  await next.awaitBirth(7);
  const isLeft = () => born.mock.lastCall?.[1].isLeft?.();
  vi.advanceTimersByTime(150);
  // The second press of a double click.
  first.pagePressed();
  expect(isLeft()).toBe(false);
  vi.advanceTimersByTime(1000);
  first.pagePressed();
  expect(isLeft()).toBe(true);
});
