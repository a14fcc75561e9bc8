import { afterEach, expect, test, vi } from "vitest";
import { MemoryHost } from "../../platform/memory-host.ts";
import type { CoreHost } from "../core/core-host.ts";
import { forwardSystemChanges } from "./system-changes.ts";

afterEach(() => void vi.useRealTimers());

test("a Mac tells when people leave the application, not when they go from window to window", () => {
  vi.useFakeTimers();
  const host = new MemoryHost({ os: "macos" });
  const active: boolean[] = [];
  const core = { foregrounded: () => undefined, appActive: (on: boolean) => active.push(on) };
  forwardSystemChanges(host, core as unknown as CoreHost);
  const options = { width: 1, height: 1, show: true, page: { bridgeScript: "" } };
  const [one, other] = [host.windows.create(options), host.windows.create(options)];
  one.focus();
  host.opened[0]?.blur();
  other.focus();
  vi.advanceTimersByTime(100);
  expect(active).toEqual([true]);
  host.opened[1]?.blur();
  vi.advanceTimersByTime(100);
  expect(active).toEqual([true, false]);
});
