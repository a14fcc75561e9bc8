import { expect, test, vi } from "vitest";
import x11, { type XClient } from "x11";
import { hasDisplayServer, startTestDisplay } from "./test-display.ts";
import { rootOf } from "./x11-display.ts";
import { X11Window } from "./x11-windows.ts";

/** What a browser does, so far as a window manager would see it. */
async function browser(client: XClient, processId: number) {
  const atom = (name: string) =>
    new Promise<number>((resolve) => client.InternAtom(false, name, (_, value) => resolve(value)));
  const names = ["_NET_WM_PID", "_NET_WM_WINDOW_OPACITY", "_MOTIF_WM_HINTS", "WM_HINTS"];
  const [pid = 0, opacity = 0, hints = 0, start = 0] = await Promise.all(names.map(atom));
  const read = (window: number, name: number) =>
    new Promise<number[]>((resolve) =>
      client.GetProperty(0, window, name, 0, 0, 100, (_, { data }) =>
        resolve([...new Uint32Array(new Uint8Array(data).buffer)]),
      ),
    );
  return {
    async open(width: number) {
      const window = client.AllocID();
      client.CreateWindow(window, rootOf(client), 0, 0, width, 500, 0, 0, 0, 0, {});
      // Its name comes a little later than the window.
      await new Promise((resolve) => setTimeout(resolve, 10));
      client.ChangeProperty(0, window, pid, 6, 32, [processId]);
      return window;
    },
    /** Whether the window takes the focus, and how it begins: 3 is an icon. */
    start: async (window: number) => (await read(window, start)).slice(1, 3),
    look: async (window: number) => [await read(window, opacity), (await read(window, hints))[2]],
  };
}

test.runIf(hasDisplayServer)(
  "a window is unseen and without a frame before it shows, and others' are left alone",
  async () => {
    const display = await startTestDisplay();
    const client = await new Promise<XClient>((resolve) =>
      x11.createClient((_, { client }) => resolve(client)),
    );
    const [ours, theirs] = [await browser(client, 7), await browser(client, 8)];
    const next = await X11Window.awaitNext(7, { frame: false });
    const [other, helper, window] = [
      await theirs.open(800),
      await ours.open(10),
      await ours.open(800),
    ];
    await vi.waitFor(async () => expect(await ours.look(window)).toEqual([[0], 0]));
    await next.reveal();
    expect(await ours.look(window)).toEqual([[0xffffffff], 0]);
    for (const left of [other, helper]) expect(await ours.look(left)).toEqual([[], undefined]);

    const early = await X11Window.awaitNext(7, { startsHidden: true });
    const panel = await ours.open(800);
    await vi.waitFor(async () => expect(await ours.start(panel)).toEqual([0, 3]));
    await early.reveal();
    expect(await ours.start(panel)).toEqual([1, 3]);
    client.terminate();
    display.end();
  },
);
