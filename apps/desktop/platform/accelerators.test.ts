/*
 * Feeds the matcher with key events made by hand, each with what the key types, where it lies and
 * what is held, so that foreign layouts can be tried without a keyboard. The chords are parsed for
 * Linux, where CommandOrControl means Ctrl.
 */
import { expect, test } from "vitest";
import { chordLabel, isChord, parseAccelerator } from "./accelerators.ts";

const press = (key: string, code: string, ...held: ("ctrl" | "alt" | "shift" | "meta")[]) => ({
  key,
  code,
  ctrlKey: held.includes("ctrl"),
  altKey: held.includes("alt"),
  shiftKey: held.includes("shift"),
  metaKey: held.includes("meta"),
});

// Letters go by what they type: "a" typed at KeyQ is A and not Q. A mark may also go by its place,
// but not where that place types a zoom sign, so "-" at Slash is no match for "/".
test.each([
  ["CommandOrControl+K", press("k", "KeyK", "ctrl"), true],
  ["CommandOrControl+K", press("K", "KeyK", "ctrl", "shift"), false],
  ["CommandOrControl+K", press("k", "KeyK", "meta"), false],
  ["CommandOrControl+A", press("a", "KeyQ", "ctrl"), true], // a French keyboard
  ["CommandOrControl+Q", press("a", "KeyQ", "ctrl"), false],
  ["CommandOrControl+K", press("л", "KeyK", "ctrl"), true], // a Russian keyboard
  ["CommandOrControl+3", press("#", "Digit3", "ctrl"), true],
  ["CommandOrControl+/", press("/", "Slash", "ctrl"), true],
  ["CommandOrControl+/", press("/", "Digit7", "ctrl", "shift"), true], // a German keyboard
  ["CommandOrControl+/", press("-", "Slash", "ctrl"), false],
  ["CommandOrControl+7", press("/", "Digit7", "ctrl", "shift"), false],
  ["CommandOrControl+/", press("?", "Slash", "ctrl", "shift"), false],
  ["CommandOrControl+,", press("б", "Comma", "ctrl"), true],
  ["Alt+Up", press("ArrowUp", "ArrowUp", "alt"), true],
  ["F3", press("F3", "F3"), true],
  ["CommandOrControl+Shift+Space", press(" ", "Space", "ctrl", "shift"), true],
])("%s, pressed %o: %s", (accelerator, event, expected) => {
  expect(isChord(parseAccelerator(accelerator, "linux"), event)).toBe(expected);
});

test("a chord reads as its system writes it", () => {
  const label = (os: "macos" | "linux") =>
    chordLabel(parseAccelerator("CommandOrControl+Shift+Up", os), os);
  expect(label("macos")).toBe("⇧⌘↑");
  expect(label("linux")).toBe("Ctrl+Shift+Up");
});
