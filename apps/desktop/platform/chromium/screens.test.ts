/*
 * Checks where windows are put and how large they may be, by plain rectangles and without a
 * browser. Most tests set the work areas by hand; the one for Wayland has them asked from a
 * session that answers with one screen. The expected numbers follow from the screens' sizes, as
 * worked out at each test.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { Rect } from "../host.ts";
import type { DevToolsSession } from "./devtools.ts";
import { Screens } from "./screens.ts";

const laptop = { x: 0, y: 0, width: 1280, height: 720 };
/**
 * Begins where the laptop's screen ends, at 1280, so that a window can lie across both.
 */
const beside = { x: 1280, y: 0, width: 1920, height: 1080 };

// Rows are x, y, width and height, before and after. A window that is moved gets centred: (1280 -
// 900) / 2 = 190 and (720 - 600) / 2 = 60. One that is too large gets the full width and 48 less
// than the height, 672; from 40 down it ends at 712.
test.each([
  ["stays where it was", [laptop], [100, 50, 900, 600], [100, 50, 900, 600]],
  ["may reach over the edge", [laptop], [1000, 300, 900, 600], [1000, 300, 900, 600]],
  ["may lie on two screens", [laptop, beside], [400, 40, 2400, 700], [400, 40, 2400, 700]],
  ["of a larger screen fits into this one", [laptop], [100, 50, 2400, 1300], [0, 40, 1280, 672]],
  [
    "of a screen that is gone comes to this one",
    [laptop],
    [1500, 50, 900, 600],
    [190, 60, 900, 600],
  ],
  [
    "whose title bar is out of reach comes down",
    [laptop],
    [100, -400, 900, 600],
    [190, 60, 900, 600],
  ],
])("a window %s", (_name, workAreas, [x, y, width, height], expected) => {
  const screens = new Screens(false);
  screens.workAreas = workAreas;
  const placed = screens.fitted({ x: x!, y: y!, width: width!, height: height! });
  expect([placed.x, placed.y, placed.width, placed.height]).toEqual(expected);
});

test("a new window is no larger than the screen", () => {
  const screens = new Screens(false);
  screens.workAreas = [laptop];
  const window = { x: 0, y: 0, width: 1320, height: 840 };
  expect(screens.centered(window)).toEqual({ x: 0, y: 40, width: 1280, height: 672 });
});

// The middle of the second screen is meant: 1280 + (1920 - 900) / 2 = 1790, and (1080 - 600) / 2 =
// 240.
test("a new window comes up on the screen of the one that was used last", () => {
  const screens = new Screens(false);
  screens.workAreas = [laptop, beside];
  const window = { x: 0, y: 0, width: 900, height: 600 };
  // At 1100 the window has 180 of its width on the laptop and 720 beside it, so it counts for the
  // second screen.
  for (const x of [1500, 1100]) {
    screens.lastInUse = () => ({ ...window, x, y: 100 });
    expect(screens.centered(window)).toMatchObject({ x: 1790, y: 240 });
  }
  // Outweighs lastInUse, which still answers 1100 here.
  screens.usedAt({ ...window, x: 100, y: 100 });
  expect(screens.centered(window)).toMatchObject({ x: 190 });
});

test("a new window doesn't cover others whole while there is room beside them", () => {
  const screens = new Screens(false);
  screens.workAreas = [laptop];
  const others: Rect[] = [];
  // Each place joins the list that the next call gets. The second window moves by 32 both ways and
  // ends at 692; another step would end at 724, below the screen's 720. So the third and fourth
  // are back at the start.
  for (let count = 0; count < 4; count += 1)
    others.push(screens.beside({ x: 190, y: 60, width: 900, height: 600 }, others));
  expect(others.map(({ x, y }) => [x, y])).toEqual([
    [190, 60],
    [222, 92],
    [190, 60],
    [190, 60],
  ]);
});

test("a window may be smaller than its least size on a screen without room for that", () => {
  const screens = new Screens(false);
  screens.workAreas = [{ ...laptop, height: 540 }, beside];
  const [size, window] = [
    { width: 960, height: 640 },
    { y: 50, width: 900, height: 500 },
  ];
  // The first screen leaves 540 - 48 = 492 of the 640. At 1300 the window is on the second, which
  // has room for the whole size.
  expect(screens.least(size, { x: 0, ...window })).toEqual({ width: 960, height: 492 });
  expect(screens.least(size, { x: 1300, ...window })).toEqual(size);
});

test("under Wayland a window leaves room for panels and its title bar, also one that was larger", async () => {
  vi.stubEnv("WAYLAND_DISPLAY", "wayland-0");
  onTestFinished(() => void vi.unstubAllEnvs());
  const screen = { availLeft: 0, availTop: 0, availWidth: 1440, availHeight: 900 };
  const session = { call: async () => ({ screenInfos: [screen] }) };
  const screens = new Screens(false);
  await screens.ask(session as unknown as DevToolsSession);
  const window = { x: 0, y: 0, width: 1320, height: 840 };
  // The height loses 96 here, twice the 48 of the other tests: 900 - 96 = 804. The width of 1320
  // fits into 1440 and stays.
  expect(screens.centered(window)).toMatchObject({ width: 1320, height: 804 });
  expect(screens.fitted(window)).toMatchObject({ width: 1320, height: 804 });
  // Centred by 600 lines, it begins so far down that no more than these are left below.
  expect(screens.grown(window, 600)).toMatchObject({ height: 702 });
  // The 702 above are 900, less 150 over the centred 600 lines, less 48. A height of 600 is below
  // that and stays.
  expect(screens.grown({ ...window, height: 600 }, 600)).toMatchObject({ height: 600 });
});
