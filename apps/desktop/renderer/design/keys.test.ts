/*
 * Tables of key events check how chords are matched, recorded and written, and which of them may
 * serve in every application. The first two tables name a platform for each case, while the
 * written labels use the one that keys.ts read when it loaded.
 */
import {
  classifyGlobalShortcut,
  isValidGlobalShortcut,
  sameChord,
} from "@orvane/protocol/shortcuts";
import { expect, test } from "vitest";
import {
  ariaKeyShortcuts,
  formatChord,
  keyChordFromEvent,
  matchesKeyCombo,
  shortcutLabels,
} from "./keys.ts";

/**
 * Held modifiers are given as letters: "cs" is Control and Shift, "ma" is Command and Alt.
 */
const press = (key: string, code: string, held = "") => ({
  key,
  code,
  ctrlKey: held.includes("c"),
  metaKey: held.includes("m"),
  altKey: held.includes("a"),
  shiftKey: held.includes("s"),
});

// A typed Latin letter is compared first: "k" on KeyV fits Alt+K. "л" is none, so its code KeyK
// decides. Plus leaves Shift out of the comparison.
test.each([
  ["Control is Mod here", press("k", "KeyK", "c"), "Mod+K", "linux", true],
  ["Command is Mod on a Mac", press("k", "KeyK", "m"), "Mod+K", "macos", true],
  ["another modifier more is another chord", press("K", "KeyK", "cs"), "Mod+K", "linux", false],
  ["a Cyrillic layout keeps the places", press("л", "KeyK", "c"), "Mod+K", "linux", true],
  ["a moved letter counts where it is written", press("k", "KeyV", "a"), "Alt+K", "linux", true],
  ["Control means nothing else here", press("k", "KeyK", "c"), "Ctrl+K", "windows", false],
  ["Alt may change the character", press("˚", "KeyK", "ma"), "Mod+Alt+K", "macos", true],
  ["the plus key needs Shift on some keyboards", press("+", "Equal", "s"), "Plus", "linux", true],
] as const)("%s", (_name, event, chord, platform, fits) => {
  expect(matchesKeyCombo(event, chord, platform)).toBe(fits);
});

// Modifiers come out in a fixed order, Shift before Mod. With Alt held the typed letter is passed
// over, so "a" on KeyQ records Alt+Q, yet with Control and Shift the same key records A.
test.each([
  ["Command and Shift", press("K", "KeyK", "ms"), "macos", "Shift+Mod+K"],
  ["Control", press("k", "KeyK", "c"), "windows", "Mod+K"],
  ["the A of a French keyboard", press("A", "KeyQ", "cs"), "linux", "Shift+Mod+A"],
  ["the M of a French keyboard", press("m", "Semicolon", "c"), "linux", "Mod+M"],
  ["a letter of a Russian keyboard", press("л", "KeyK", "c"), "linux", "Mod+K"],
  ["Alt on a French keyboard", press("a", "KeyQ", "a"), "linux", "Alt+Q"],
  ["Shift alone types", press("A", "KeyA", "s"), "linux", null],
  ["a modifier by itself", press("Control", "ControlLeft", "c"), "linux", null],
] as const)("recording %s", (_name, event, platform, chord) => {
  expect(keyChordFromEvent(event, platform)).toBe(chord);
});

// These labels hold off a Mac only. Without a window the platform is linux.
test("chords are written as people know them", () => {
  expect(formatChord("Mod+Shift+F")).toBe("Ctrl+Shift+F");
  expect(formatChord("Shift+Mod+Space")).toBe("Ctrl+Shift+Space");
  expect(shortcutLabels("goToSpace")).toEqual(["Ctrl+1 – Ctrl+9"]);
  expect(ariaKeyShortcuts("commandPalette")).toBe("Control+K");
  expect(sameChord("Shift+Mod+k", "Mod+Shift+K")).toBe(true);
});

// A null problem must go with a valid chord, and any other answer with an invalid one.
test.each([
  ["Mod+K", "reserved"],
  ["Mod+3", "reserved"],
  ["Alt+Shift+7", "types_character"],
  ["Mod+Shift+Space", null],
] as const)("%s in every application: %s", (chord, problem) => {
  expect(classifyGlobalShortcut(chord, "linux")).toBe(problem);
  expect(isValidGlobalShortcut(chord, "linux")).toBe(problem === null);
});

// Lower-case "Mod+k" is refused here, though sameChord takes k and K as equal.
test.each(["Shift+Space", "Space", "Mod+Mod+K", "Mod+Plus", "Mod+Enter", "Mod+k", "Mod+F13"])(
  "%s is no chord for every application",
  (chord) => {
    expect(isValidGlobalShortcut(chord, "linux")).toBe(false);
  },
);
