/*
 * Plays the browser and the page for a ChromiumWindow made of stubs, and checks which orders the
 * window gives in return. A test opens a window, hands it a session if the browser is to be told
 * anything, and then calls what a page would report: painted, pressed, focused or moved. Orders
 * pile up in a mock or a list that is emptied between steps, so each check sees just what came
 * since. Where waiting matters, a test fakes only the clock functions that its case depends on.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { X11Window } from "../desktop/x11-windows.ts";
import type { WindowOptions } from "../host.ts";
import type { DevToolsSession } from "./devtools.ts";
import type { Hiding } from "./hiding.ts";
import type { ChromiumPage } from "./page.ts";
import { Screens } from "./screens.ts";
import { ChromiumWindow } from "./window.ts";

const ignore = () => undefined;
const page = { onDestroyed: ignore, onNewDocument: ignore, isDestroyed: () => false, isOpen: true };
/**
 * With byMinimizing, hide() keeps its session and minimizes, where it would otherwise put the page
 * away. With isX11, awaitBirth goes on to look for the window.
 */
const hiding = { isX11: true, ask: ignore, byMinimizing: true } as unknown as Hiding;

const open = (
  options: Partial<WindowOptions> = {},
  inUse?: ChromiumWindow,
  orders: Partial<ChromiumPage> = {},
  takeLeave = async () => false,
) =>
  new ChromiumWindow(
    { ...page, ...orders } as unknown as ChromiumPage,
    { width: 800, height: 600, show: true, ...options } as WindowOptions,
    { all: [], focused: inUse, screens: new Screens(true), hiding, takeLeave },
  );

test("A window that opens leaves the keys to one that somebody has clicked in since", async () => {
  vi.useFakeTimers({ toFake: ["performance"] });
  onTestFinished(() => void vi.useRealTimers());
  // The refusal is caught in awaitBirth and only warned about, but the spy still records the
  // options it was given, isLeft among them.
  const born = vi.spyOn(X11Window, "awaitNext").mockRejectedValue("no display");
  onTestFinished(() => born.mockRestore());
  vi.spyOn(console, "warn").mockImplementation(ignore);
  const first = open();
  vi.advanceTimersByTime(1000);
  first.pagePressed();
  const next = open({}, first);
  await next.awaitBirth(7);
  // isLeft is called anew each time, since its answer changes with the latest press in the first
  // window.
  const isLeft = () => born.mock.lastCall?.[1].isLeft?.();
  vi.advanceTimersByTime(150);
  // The second press of a double click.
  first.pagePressed();
  // The next window opened at 1000 and this press came at 1150: 150 ms is within the 500 of a
  // double click.
  expect(isLeft()).toBe(false);
  vi.advanceTimersByTime(1000);
  first.pagePressed();
  // Now the press is at 2150, 1150 ms after the opening, so the first window keeps the keys.
  expect(isLeft()).toBe(true);
});

test("The place that is kept for a window is none that the desktop gave it while it opened", async () => {
  const ordered = vi.fn();
  // Without bounds in the answer, pageMoved falls back on what the page told. The test adds them
  // later to this same object.
  const answer: { windowId: number; bounds?: object } = { windowId: 1 };
  const session = { call: async () => answer, tell: ordered };
  const place = { x: 200, y: 100, width: 800, height: 600 };
  const window = open(place);
  await window.attach(session as unknown as DevToolsSession);
  const { x: left, y: top, width, height } = place;
  const bounds = { left, top, width, height };
  const order = ["Browser.setWindowBounds", { windowId: 1, bounds }];
  expect(ordered.mock.calls).toEqual([order]);
  await window.pageMoved({ x: 10, y: 10, width: 1050, height: 980 });
  // Before the first picture a move changes bounds() but not normalBounds(), so painting can send
  // the chosen place again.
  expect(window.normalBounds()).toEqual(place);
  await window.pagePainted();
  expect(ordered.mock.calls).toEqual([order, order]);
  // A page knows its new place before its new size.
  answer.bounds = { ...bounds, left: 300, width: 700, windowState: "normal" };
  await window.pageMoved({ ...place, x: 300 });
  expect(window.normalBounds()).toEqual({ ...place, x: 300, width: 700 });
});

test("A window that is hidden before its page has painted minimizes only then, unless it is wanted again", async () => {
  const ordered = vi.fn();
  const session = { call: async () => ({ windowId: 1 }), tell: ordered };
  // Orders that only place the window carry no windowState and drop out here.
  const states = () => ordered.mock.calls.flatMap(([, { bounds }]) => bounds.windowState ?? []);
  for (const isWanted of [false, true]) {
    const window = open({ show: false, x: 0, y: 0 }, undefined, { comeBack: ignore });
    await window.attach(session as unknown as DevToolsSession);
    window.hide();
    expect(states()).toEqual([]);
    // The state is still "normal", as minimizing waits for the picture, so show() orders nothing
    // and the waiting callback then finds the window visible.
    if (isWanted) window.show();
    await window.pagePainted();
    expect(states()).toEqual(isWanted ? [] : ["minimized"]);
    ordered.mockClear();
  }
});

test("A window that the desktop leaves minimized is not asked for ever", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const asked = vi.fn(async () => ({ windowId: 1, bounds: { windowState: "minimized" } }));
  const session = { call: asked, tell: ignore };
  const window = open();
  await window.attach(session as unknown as DevToolsSession);
  window.center();
  // At most 1000 looks, 10 ms apart, take about 10 seconds, so the minute outlasts them.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked).toHaveBeenCalledWith("Browser.getWindowBounds", { windowId: 1 });
  asked.mockClear();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked).not.toHaveBeenCalled();
});

test("Under Wayland, a window that was left opens anew where the desktop won't let it come forward", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  vi.stubEnv("WAYLAND_DISPLAY", "wayland-0");
  onTestFinished(() => void vi.useRealTimers().unstubAllEnvs());
  const ordered: string[] = [];
  const orders = {
    focus: () => void ordered.push("focus"),
    putAway: () => void ordered.push("putAway"),
    comeBack: () => void ordered.push("comeBack"),
  };
  const takeLeave = vi.fn(async () => false);
  const window = open({}, undefined, orders, takeLeave);
  // It may not have heard yet that it has the focus.
  window.focus();
  expect(ordered.splice(0)).toEqual(["focus"]);
  window.pageFocused(true);
  window.pageFocused(false);
  window.focus();
  // Without leave there is no wait: the page is put away and brought back at once.
  await vi.waitFor(() => expect(ordered.splice(0)).toEqual(["putAway", "comeBack"]));
  takeLeave.mockResolvedValueOnce(true);
  window.focus();
  // The browser has nothing yet to show to the desktop.
  expect(ordered).toEqual([]);
  // One millisecond lets the promised leave arrive, yet stays far below the 500 ms after which the
  // window checks whether it came forward.
  await vi.advanceTimersByTimeAsync(1);
  expect(ordered.splice(0)).toEqual(["focus"]);
  // Somebody looks at it, and goes back to what they were doing.
  window.pageFocused(true);
  window.pageFocused(false);
  await vi.runAllTimersAsync();
  // The visit in between raised the count of visits, so the window isn't opened anew when the wait
  // ends.
  expect(ordered).toEqual([]);
  // Some desktops give their leave, and yet the window stays behind.
  takeLeave.mockResolvedValueOnce(true);
  window.focus();
  await vi.runAllTimersAsync();
  expect(ordered.splice(0)).toEqual(["focus", "putAway", "comeBack"]);
  takeLeave.mockRejectedValueOnce(new Error("The browser has ended"));
  window.focus();
  // A failed request for leave counts as a refusal, so no "focus" comes first.
  await vi.waitFor(() => expect(ordered).toEqual(["putAway", "comeBack"]));
});
