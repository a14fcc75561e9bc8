/*
 * Tests the room that has drawings made by views inside open windows, on a host held in memory.
 * The tests play the frame's part themselves: they wait for a view, call "/drawing" to take an
 * order, and call "/picture" to hand in the result, which settles the promise of draw. The calls
 * must come in that order.
 */
import { expect, test, vi } from "vitest";
import { MemoryHost } from "../../platform/memory-host.ts";
import type { MemoryView } from "../../platform/memory-view.ts";
import { DrawingRoom } from "./drawing-room.ts";

/**
 * Tests change the markup or the attempt where they need a drawing whose outcome isn't known yet.
 */
const order = { markup: "<svg/>", targetWidthPx: 1, targetHeightPx: 1, maxRetainedPixels: 1 };

function openRoom() {
  const host = new MemoryHost();
  const openWindow = () =>
    host.windows.create({ width: 1, height: 1, show: true, page: { bridgeScript: null } });
  const { views, windows } = host;
  const viewerFile = async () => ({ status: 404, headers: [], body: null });
  const room = new DrawingRoom({ views, windows, viewerFile });
  // Counts from 1 over all views the host has ever opened, so nextView(2) is the second even if
  // the first is gone. The throw makes waitFor try again.
  const nextView = (count: number) =>
    vi.waitFor(() => {
      const view = host.openedViews[count - 1];
      if (!view) throw new Error("No frame yet");
      return view;
    });
  return { room, openWindow, nextView };
}

const ask = ({ options }: MemoryView, path: string, body?: Uint8Array) =>
  options.answer({
    url: `https://${options.host}${path}`,
    method: "POST",
    headers: new Headers(),
    body,
  });

test("a drawing begins anew when the window closes whose frame was at it", async () => {
  const { room, openWindow, nextView } = openRoom();
  const first = openWindow();
  openWindow();
  const picture = room.draw(order);
  expect((await ask(await nextView(1), "/drawing")).status).toBe(200);
  // The frame has taken the order but delivered nothing. The second window is still open, so the
  // order must turn up there in a new view.
  first.destroy();
  const view = await nextView(2);
  expect((await ask(view, "/drawing")).status).toBe(200);
  const bytes = new Uint8Array([1]);
  await ask(view, "/picture?width=30&height=20", bytes);
  expect(await picture).toEqual({ bytes, width: 30, height: 20, fillsRoom: false });
});

test("a drawing that failed is drawn again only for somebody who tries again", async () => {
  const { room, openWindow, nextView } = openRoom();
  openWindow();
  const first = room.draw(order);
  const view = await nextView(1);
  await ask(view, "/drawing");
  // Without a size and bytes this reports a failure. The same order then gets undefined again,
  // with no frame called in between.
  await ask(view, "/picture");
  expect([await first, await room.draw(order)]).toEqual([undefined, undefined]);
  // The new attempt makes it another order, which the view that is already open can take.
  const second = room.draw({ ...order, attempt: "1" });
  await ask(view, "/drawing");
  await ask(view, "/picture?width=30&height=20&fills", new Uint8Array([1]));
  expect(await second).toMatchObject({ fillsRoom: true });
});

test("nobody waits for a drawing without a window, or whose frames never begin", async () => {
  const { room, openWindow, nextView } = openRoom();
  expect(await room.draw(order)).toBeUndefined();
  openWindow();
  const picture = room.draw({ ...order, markup: "<svg></svg>" });
  // The view ends before it has taken the order, and the promise must settle all the same.
  (await nextView(1)).end("broken");
  expect(await picture).toBeUndefined();
});

test("a frame that never comes is asked for again, and not for ever", async () => {
  vi.useFakeTimers();
  try {
    const { room, openWindow, nextView } = openRoom();
    openWindow();
    const first = room.draw(order);
    // Within this second the first view makes no call, which is enough for the room to open
    // another.
    await vi.advanceTimersByTimeAsync(1000);
    const view = await nextView(2);
    await ask(view, "/drawing");
    await ask(view, "/picture?width=30&height=20", new Uint8Array([1]));
    expect(await first).toMatchObject({ width: 30 });
    view.end("broken");
    const second = room.draw({ ...order, markup: "<svg></svg>" });
    // No test code answers for a view here, so the room has to give up by itself within these 15
    // seconds.
    await vi.advanceTimersByTimeAsync(15_000);
    expect(await second).toBeUndefined();
  } finally {
    // In finally, so that a failed expectation doesn't leave later tests with a clock that stands
    // still.
    vi.useRealTimers();
  }
});

test("what was asked for last is drawn first", async () => {
  const { room, openWindow, nextView } = openRoom();
  openWindow();
  // Both orders are placed before a frame asks for one. Their promises are left alone, as no
  // picture is handed in.
  for (const markup of ["<a/>", "<b/>"]) void room.draw({ ...order, markup });
  const { body } = await ask(await nextView(1), "/drawing");
  expect(Buffer.from(body as Uint8Array).toString()).toContain("<b/>");
});
