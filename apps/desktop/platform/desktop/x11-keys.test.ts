/*
 * Presses chords on a test display server and checks that X11Keys hears them. The first test sets
 * two instances against each other over one chord, and a window inside another gives the place
 * that a press reports. The second changes what one key types and then registers, because register
 * looks up the key at that moment.
 */
import { expect, test, vi } from "vitest";
import { hasDisplayServer, startTestDisplay } from "./test-display.ts";
import { atomOf, connectDisplay, rootOf } from "./x11-display.ts";
import { X11Keys } from "./x11-keys.ts";

test.runIf(hasDisplayServer)(
  "a chord tells where it was pressed, works until it is given back, and is one program's",
  async () => {
    const display = await startTestDisplay();
    const client = await connectDisplay();
    const [frame, window] = [client.AllocID(), client.AllocID()];
    client.CreateWindow(frame, rootOf(client), 300, 100, 500, 400, 0, 0, 0, 0, {});
    // It lies at 10, 30 in a frame at 300, 100, so its place on the screen is 310, 130.
    client.CreateWindow(window, frame, 10, 30, 480, 360, 0, 0, 0, 0, {});
    const inUse = await atomOf(client, "_NET_ACTIVE_WINDOW");
    client.ChangeProperty(0, rootOf(client), inUse, 33, 32, [window]);
    const told = vi.fn();
    const ours = new X11Keys(told);
    const others = new X11Keys();
    const chord = "CommandOrControl+Shift+Space";
    const pressed = vi.fn();
    expect(await ours.register(chord, pressed)).toBe(true);
    expect(await others.register(chord, () => undefined)).toBe(false);
    // Another chord is granted, so the refusal above was about the chord and not about this
    // connection.
    expect(await others.register("CommandOrControl+Shift+9", () => undefined)).toBe(true);
    for (const count of [1, 2]) {
      await display.holdChord();
      await vi.waitFor(() => expect(pressed).toHaveBeenCalledTimes(count));
      // The place is told ahead of the callbacks, so it needs no waiting of its own here.
      expect(told).toHaveBeenLastCalledWith({ x: 310, y: 130, width: 480, height: 360 });
    }
    client.terminate();
    ours.unregister(chord);
    // unregister returns before the server has heard of it, so the other instance asks until it
    // gets the chord.
    await vi.waitFor(async () => expect(await others.register(chord, () => undefined)).toBe(true));
    display.end();
  },
);

// Rows hold the name, the key to press and what it types without and with Shift. "3" goes by its
// place, 10 + 2 = 12. No key types "k" once 45 is Cyrillic, so the place 10 + 35 = 45 steps in.
// "A" is found at 24, ahead of its American place 38.
test.runIf(hasDisplayServer).each([
  ["a digit that a French keyboard types with Shift", "3", 12, [0x22, 0x33]],
  ["a letter of a Russian keyboard", "K", 45, [0x6cb, 0x6eb]],
  ["the A of a French keyboard", "A", 24, [0x61, 0x41]],
] as const)("a chord works with %s", async (_name, letter, key, symbols) => {
  const display = await startTestDisplay();
  display.layOut(key, symbols);
  const keys = new X11Keys();
  const pressed = vi.fn();
  expect(await keys.register(`CommandOrControl+Shift+${letter}`, pressed)).toBe(true);
  await display.holdChord(key);
  await vi.waitFor(() => expect(pressed).toHaveBeenCalled());
  display.end();
});
