/*
 * Plays both the browser and the window manager for X11Window on a test display, then reads back
 * the properties and wishes that result. The long test takes one window after another through its
 * life, and its later steps share the list of wishes that one listener gathers. awaitNext has to
 * resolve before a window is opened, since it catches windows as they are made. The short test
 * changes what the desktop claims to support and asks minimizesWindows about it.
 */
import { expect, test, vi } from "vitest";
import type { XClient, XEvent } from "x11";
import { hasDisplayServer, startTestDisplay } from "./test-display.ts";
import { atomOf, connectDisplay, minimizesWindows, propertyOf, rootOf } from "./x11-display.ts";
import { X11Window } from "./x11-windows.ts";

/** What a browser does, so far as a window manager would see it. */
async function browser(client: XClient, processId: number) {
  const names = [
    "_NET_WM_PID",
    "_NET_WM_WINDOW_OPACITY",
    "_MOTIF_WM_HINTS",
    "WM_HINTS",
    "WM_PROTOCOLS",
    "WM_TAKE_FOCUS",
    "_NET_WM_STATE",
  ];
  // The order must be that of the names above.
  const [pid = 0, opacity = 0, hints = 0, start = 0, protocols = 0, takeFocus = 0, states = 0] =
    await Promise.all(names.map((name) => atomOf(client, name)));
  // The bytes are copied first, because a Buffer may begin anywhere within a larger one, while the
  // numbers are read from the start of the copy.
  const read = async (window: number, name: number) => [
    ...new Uint32Array(new Uint8Array(await propertyOf(client, window, name)).buffer),
  ];
  return {
    async open(width: number) {
      const window = client.AllocID();
      client.CreateWindow(window, rootOf(client), 0, 0, width, 500, 0, 0, 0, 0, {});
      // Its name comes a little later than the window.
      await new Promise((resolve) => setTimeout(resolve, 10));
      // #ownerOf asks every 5 ms until this is there, so the pause above sends it through empty
      // answers first.
      client.ChangeProperty(0, window, pid, 6, 32, [processId]);
      return window;
    },
    /** As it does when the desktop turns dark. */
    async frame(window: number) {
      // The third number is the one that #takeFrame checks. With 1 in it, the window asks for
      // decorations again.
      client.ChangeProperty(0, window, hints, hints, 32, [2, 0, 1, 0, 0]);
      expect((await read(window, hints))[2]).toBe(1);
    },
    /** Whether the window takes the focus, and how it begins: 3 is an icon. */
    start: async (window: number) => (await read(window, start)).slice(1, 3),
    /** Some desktops give the focus to all other windows, or to their frame, whatever they begin with. */
    takesFocusItself: async (window: number) => (await read(window, protocols)).includes(takeFocus),
    states: (window: number) => read(window, states),
    // The opacity as a list, then the field for decorations: [[0], 0] is unseen and without a
    // frame, [[], undefined] was not touched.
    look: async (window: number) => [await read(window, opacity), (await read(window, hints))[2]],
  };
}

test.runIf(hasDisplayServer)(
  "a window is unseen, without a frame and named before it shows, and others' are left alone",
  async () => {
    const display = await startTestDisplay();
    const client = await connectDisplay();
    const [ours, theirs] = [await browser(client, 7), await browser(client, 8)];
    const connections = () =>
      process.getActiveResourcesInfo().filter((kind) => kind === "PipeWrap").length;
    // The test's own connection is counted in already, so one more belongs to the waiting
    // X11Window.
    const before = connections();
    await X11Window.awaitNext(7, {});
    const closed = await ours.open(800);
    await vi.waitFor(async () => expect((await ours.look(closed))[0]).toEqual([0]));
    expect(connections()).toBe(before + 1);
    // Nobody has called reveal yet. The end of the window alone must close the connection.
    client.DestroyWindow(closed);
    await vi.waitFor(() => expect(connections(), "closed before it showed").toBe(before));

    const next = await X11Window.awaitNext(7, { frame: false });
    // The order matters: the window of process 8 and the one 10 wide, below the least size of 200,
    // come first, and neither may be taken for the awaited one.
    const [other, helper, window] = [
      await theirs.open(800),
      await ours.open(10),
      await ours.open(800),
    ];
    await vi.waitFor(async () => expect(await ours.look(window)).toEqual([[0], 0]));
    // As the window manager does once it has taken it over.
    client.MapWindow(window);
    // The name is written when the window is mapped, and just while it is unrevealed, so this
    // comes before reveal.
    const name = await atomOf(client, "_NET_WM_NAME");
    await vi.waitFor(async () =>
      expect(String(await propertyOf(client, window, name))).toBe("Orvane"),
    );
    await next.reveal();
    await vi.waitFor(async () => expect(await ours.look(window)).toEqual([[0xffffffff], 0]));
    // With frame false the connection outlives reveal, so a frame that the browser puts back later
    // is still taken away.
    await ours.frame(window);
    await vi.waitFor(async () => expect(await ours.look(window)).toEqual([[0xffffffff], 0]));
    for (const left of [other, helper]) expect(await ours.look(left)).toEqual([[], undefined]);

    const asked: (readonly [wish: number | undefined, window: number])[] = [];
    client.on("event", ({ wid, message_type: wish }: XEvent) => asked.push([wish, wid]));
    // Wishes are sent to the root for whoever listens with this bit, which is how the test hears
    // them in place of a window manager. Events of new windows arrive too, without a message type.
    client.ChangeWindowAttributes(rootOf(client), { eventMask: 0x80000 });
    const early = await X11Window.awaitNext(7, { startsHidden: true, alwaysOnTop: true });
    const panel = await ours.open(800);
    // It takes no keys yet and begins as an icon.
    await vi.waitFor(async () => expect(await ours.start(panel)).toEqual([0, 3]));
    const below = await atomOf(client, "_NET_WM_STATE_BELOW");
    // Below, though it was asked to be on top: that has to wait until it is settled.
    await vi.waitFor(async () => expect(await ours.states(panel)).toEqual([below]));
    await early.reveal();
    // No waiting is needed, as reveal ends with a question whose answer comes after all that it
    // sent.
    expect(await ours.start(panel)).toEqual([1, 3]);
    const workspace = await atomOf(client, "_NET_WM_DESKTOP");
    await vi.waitFor(() => expect(asked).toContainEqual([workspace, panel]));

    const activate = await atomOf(client, "_NET_ACTIVE_WINDOW");
    let last = 0;
    for (const isLeft of [true, false]) {
      const second = await X11Window.awaitNext(7, {
        waitsForKeys: true,
        // The person who has left comes first. A wish for that window would reach the list ahead
        // of the second one's, so finding a single wish below shows that the first kept quiet.
        isLeft: () => isLeft,
      });
      const detached = await ours.open(800);
      await vi.waitFor(async () => expect(await ours.start(detached)).toEqual([0, 1]));
      await vi.waitFor(async () => expect(await ours.takesFocusItself(detached)).toBe(true));
      await second.reveal();
      await vi.waitFor(async () => expect(await ours.start(detached)).toEqual([1, 1]));
      last = detached;
    }
    const given = () => asked.filter(([wish]) => wish === activate);
    await vi.waitFor(() => expect(given()).toEqual([[activate, last]]));

    // On this desktop the connection is kept after reveal and comeHere has something to do.
    // Elsewhere it returns at once.
    vi.stubEnv("XDG_CURRENT_DESKTOP", "MATE");
    const inUse = await atomOf(client, "_NET_CURRENT_DESKTOP");
    client.ChangeProperty(0, rootOf(client), inUse, 6, 32, [2]);
    const main = await X11Window.awaitNext(7, {});
    const elsewhere = await ours.open(800);
    await vi.waitFor(async () => expect((await ours.look(elsewhere))[0]).toEqual([0]));
    await main.reveal();
    // One that was put on every workspace stays there.
    for (const own of [0xffffffff, 0]) {
      client.ChangeProperty(0, elsewhere, workspace, 6, 32, [own]);
      // The answer tells that the change before it was heard.
      await propertyOf(client, elsewhere, workspace);
      await main.comeHere();
    }
    const wishes = [workspace, activate].map((wish) => [wish, elsewhere]);
    // Events without a message type, such as that of its making, are left out. The comparison is
    // exact, so a wish from the first round would show up as a surplus.
    const toldOf = () => asked.filter(([wish, window]) => wish && window === elsewhere);
    await vi.waitFor(() => expect(toldOf()).toEqual(wishes));
    client.terminate();
    display.end();
  },
);

test.runIf(hasDisplayServer)("a desktop tells whether it minimizes windows", async () => {
  const display = await startTestDisplay();
  const client = await connectDisplay();
  const names = ["_NET_SUPPORTED", "_NET_WM_STATE_HIDDEN", "_NET_WM_ACTION_MINIMIZE"];
  const [known = 0, hidden = 0, minimize = 0] = await Promise.all(
    names.map((name) => atomOf(client, name)),
  );
  const claims = async (...able: number[]) => {
    // Mode 0 replaces the list, so the second claim doesn't build on the first.
    client.ChangeProperty(0, rootOf(client), known, 4, 32, able);
    return minimizesWindows();
  };
  // Knowing the hidden state isn't enough. The action to minimize must be claimed as well.
  expect(await claims(hidden)).toBe(false);
  expect(await claims(hidden, minimize)).toBe(true);
  client.terminate();
  display.end();
});
