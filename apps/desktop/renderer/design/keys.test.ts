import { expect, test } from "vitest";
import {
  classifyGlobalShortcut,
  isValidGlobalShortcut,
  sameChord,
} from "../../shared/shortcuts.ts";
import { ariaKeyShortcuts, formatChord, matchesKeyCombo, shortcutLabels } from "./keys.ts";

const press = (key: string, code: string, held = "") => ({
  key,
  code,
  ctrlKey: held.includes("c"),
  metaKey: held.includes("m"),
  altKey: held.includes("a"),
  shiftKey: held.includes("s"),
});

test.each([
  ["Control is Mod here", press("k", "KeyK", "c"), "Mod+K", "linux", true],
  ["Command is Mod on a Mac", press("k", "KeyK", "m"), "Mod+K", "macos", true],
  ["another modifier more is another chord", press("K", "KeyK", "cs"), "Mod+K", "linux", false],
  ["a Cyrillic layout keeps the places", press("л", "KeyK", "c"), "Mod+K", "linux", true],
  ["Alt may change the character", press("˚", "KeyK", "ma"), "Mod+Alt+K", "macos", true],
  ["the plus key needs Shift on some keyboards", press("+", "Equal", "s"), "Plus", "linux", true],
] as const)("%s", (_name, event, chord, platform, fits) => {
  expect(matchesKeyCombo(event, chord, platform)).toBe(fits);
});

test("chords are written as people know them", () => {
  expect(formatChord("Mod+Shift+F")).toBe("Ctrl+Shift+F");
  expect(shortcutLabels("goToSpace")).toEqual(["Ctrl+1 – Ctrl+9"]);
  expect(ariaKeyShortcuts("commandPalette")).toBe("Control+K");
  expect(sameChord("Shift+Mod+k", "Mod+Shift+K")).toBe(true);
});

test.each([
  ["Mod+K", "reserved"],
  ["Mod+3", "reserved"],
  ["Alt+Shift+7", "types_character"],
  ["Mod+Shift+Space", null],
] as const)("%s in every application: %s", (chord, problem) => {
  expect(classifyGlobalShortcut(chord, "linux")).toBe(problem);
  expect(isValidGlobalShortcut(chord, "linux")).toBe(problem === null);
});
