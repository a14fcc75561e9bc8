// Keys: which chord an event is, how a chord is written, and whether the user is
// in the middle of composing a character, when keys mean something else.

import type { PlatformName } from "@orvane/protocol/bridge";
import { TAKEN_BY_INPUT_METHOD } from "@orvane/protocol/input-method";
import { type ShortcutId, shortcutKeysFor, shortcutTable } from "@orvane/protocol/shortcuts";
import "../data/bridge-global.ts";

function readPlatform(): PlatformName {
  if (typeof window === "undefined") return "linux";
  if (window.orvane) return window.orvane.platform;
  const { platform } = navigator;
  return /mac/i.test(platform) ? "macos" : /win/i.test(platform) ? "windows" : "linux";
}

export const platformName = readPlatform();

const symbols: Readonly<Record<string, string>> = {
  Up: "↑",
  Down: "↓",
  Left: "←",
  Right: "→",
  Enter: "↵",
  Escape: "esc",
  Plus: "+",
};
const macModifiers = [
  ["Ctrl", "⌃"],
  ["Alt", "⌥"],
  ["Shift", "⇧"],
  ["Mod", "⌘"],
] as const;

export function formatChord(chord: string): string {
  const parts = chord.split("+");
  const key = parts.pop() ?? "";
  const shown = symbols[key] ?? key;
  if (platformName !== "macos") {
    const others = parts.filter((part) => part !== "Mod");
    return [...(others.length < parts.length ? ["Ctrl"] : []), ...others, shown].join("+");
  }
  return (
    macModifiers.map(([name, symbol]) => (parts.includes(name) ? symbol : "")).join("") + shown
  );
}

export function shortcutText(id: ShortcutId, digit?: number): string {
  return formatChord(shortcutKeysFor(id, platformName, digit));
}

export function shortcutLabels(id: ShortcutId): string[] {
  const keys = shortcutKeysFor(id, platformName);
  return keys.includes("1…9")
    ? [`${shortcutText(id, 1)} – ${shortcutText(id, 9)}`]
    : keys.split(" ").map(formatChord);
}

export function ariaKeyShortcuts(id: ShortcutId, digit?: number): string {
  const names: Readonly<Record<string, string>> = {
    Mod: platformName === "macos" ? "Meta" : "Control",
    Ctrl: "Control",
  };
  return shortcutKeysFor(id, platformName, digit)
    .split("+")
    .map((part) => names[part] ?? part)
    .join("+");
}

type KeyEvent = Pick<KeyboardEvent, "key" | "code" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey">;

const keyValues: Readonly<Record<string, string>> = {
  Space: " ",
  Plus: "+",
  Up: "ArrowUp",
  Down: "ArrowDown",
  Left: "ArrowLeft",
  Right: "ArrowRight",
};

export function matchesKeyCombo(event: KeyEvent, chord: string, platform = platformName): boolean {
  const parts = chord.split("+");
  const key = parts.pop() ?? "";
  const has = (name: string) => parts.includes(name);
  const isMac = platform === "macos";
  const fits =
    (isMac
      ? event.ctrlKey === has("Ctrl") && event.metaKey === has("Mod")
      : event.ctrlKey === has("Mod") && !has("Ctrl")) &&
    event.altKey === has("Alt") &&
    (key === "Plus" || event.shiftKey === has("Shift"));
  if (!fits) return false;
  if (event.key.toLowerCase() === (keyValues[key] ?? key).toLowerCase()) return true;
  // Some layouts type a digit only with Shift.
  if (/^\d$/.test(key) && event.code === `Digit${key}`) return true;
  // Alt and other alphabets change the character, but not the place of the key.
  const byPlace = /^[A-Z]$/.test(key) && (event.altKey || !/^[a-z]$/i.test(event.key));
  return byPlace && event.code === `Key${key}`;
}

const keysByPlace: Readonly<Record<string, string>> = {
  Space: "Space",
  ArrowUp: "Up",
  ArrowDown: "Down",
  ArrowLeft: "Left",
  ArrowRight: "Right",
  Comma: ",",
  Period: ".",
  Slash: "/",
  Semicolon: ";",
  Quote: "'",
  BracketLeft: "[",
  BracketRight: "]",
  Backslash: "\\",
  Minus: "-",
  Equal: "=",
  Backquote: "`",
};

/**
 * The chord that is pressed while a shortcut is recorded. Systems find a letter by what its key
 * types. Alt and other alphabets type something else there, so that the place of the key counts.
 */
export function keyChordFromEvent(event: KeyEvent, platform = platformName): string | null {
  const typesLatin = !event.altKey && /^[a-z]$/i.test(event.key);
  const key =
    (typesLatin ? event.key.toUpperCase() : undefined) ??
    keysByPlace[event.code] ??
    /^(?:Key([A-Z])|Digit(\d)|(F\d{1,2}))$/.exec(event.code)?.slice(1).find(Boolean);
  const isMac = platform === "macos";
  const held = [
    isMac && event.ctrlKey && "Ctrl",
    event.altKey && "Alt",
    event.shiftKey && "Shift",
    (isMac ? event.metaKey : event.ctrlKey) && "Mod",
  ].filter((name) => name !== false);
  return key && held.some((name) => name !== "Shift") ? [...held, key].join("+") : null;
}

export function matchesShortcut(event: KeyEvent, id: ShortcutId, digit?: number): boolean {
  const keys = shortcutKeysFor(id, platformName, digit);
  return (
    shortcutTable[id].scope !== "global" &&
    keys.split(" ").some((chord) => matchesKeyCombo(event, chord))
  );
}

let composing = false;
let hasComposed = false;
if (typeof document !== "undefined") {
  let isAccent = false;
  const set = (value: boolean) => () => {
    composing = value;
    hasComposed ||= value && !isAccent;
  };
  // A Mac composes an accent with its letter. That is no word, and most languages have some.
  const noteAccent = ({ key }: KeyboardEvent) => {
    isAccent = key === "Dead";
  };
  document.addEventListener("keydown", noteAccent, true);
  document.addEventListener("compositionstart", set(true), true);
  document.addEventListener("compositionend", set(false), true);
  document.addEventListener("focusout", set(false), true);
  window.addEventListener("blur", set(false));
}

export function isComposingText(): boolean {
  return composing;
}

const composedLanguages = /^(?:ja|ko|zh)/;

/** Whether this person composes words of several keys, in which language ever they read. */
export function composesWords(locale: string): boolean {
  return hasComposed || composedLanguages.test(locale);
}

export function isComposingEvent(event: Pick<KeyboardEvent, "isComposing" | "keyCode">): boolean {
  return event.isComposing || event.keyCode === TAKEN_BY_INPUT_METHOD;
}
