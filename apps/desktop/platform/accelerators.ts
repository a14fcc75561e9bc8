// Key chords as menus name them: "CommandOrControl+Shift+F", "Alt+Up", "F3". Letters
// count by what they type, so that each layout finds them on its own keys; digits
// and marks by their place, where the layout types something else there.

import type { PlatformName } from "@orvane/protocol/bridge";

export interface KeyChord {
  /** The key as the accelerator writes it: "F", "3", "Up", "Space", ",". */
  readonly key: string;
  readonly ctrl: boolean;
  readonly alt: boolean;
  readonly shift: boolean;
  readonly meta: boolean;
}

/** What we read of a browser's key event. */
interface PressedKey {
  readonly key: string;
  readonly code: string;
  readonly ctrlKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
  readonly metaKey: boolean;
}

export function parseAccelerator(accelerator: string, os: PlatformName): KeyChord {
  const names = accelerator.split("+");
  const key = names.pop() ?? "";
  const has = (...wanted: string[]) => wanted.some((name) => names.includes(name));
  const isMac = os === "macos";
  const either = has("CommandOrControl", "CmdOrCtrl");
  return {
    key: key === "Plus" ? "+" : key,
    ctrl: has("Control", "Ctrl") || (either && !isMac),
    alt: has("Alt", "Option"),
    shift: has("Shift"),
    meta: has("Command", "Cmd", "Super", "Meta") || (either && isMac),
  };
}

const codes: Readonly<Record<string, string>> = {
  ",": "Comma",
  ".": "Period",
  "/": "Slash",
  ";": "Semicolon",
  "'": "Quote",
  "[": "BracketLeft",
  "]": "BracketRight",
  "\\": "Backslash",
  "-": "Minus",
  "=": "Equal",
  "`": "Backquote",
  Up: "ArrowUp",
  Down: "ArrowDown",
  Left: "ArrowLeft",
  Right: "ArrowRight",
};

/** The browser zooms by these, wherever a layout has them. */
const zoomSigns = /^[-+=]$/;

export function isChord(chord: KeyChord, event: PressedKey): boolean {
  // Many layouts type a mark only with Shift.
  const isTypedMark = /^[^\w\s]$/.test(chord.key) && event.key === chord.key;
  return (
    chord.ctrl === event.ctrlKey &&
    chord.alt === event.altKey &&
    (chord.shift === event.shiftKey || isTypedMark) &&
    chord.meta === event.metaKey &&
    isKey(chord.key, event)
  );
}

function isKey(key: string, event: PressedKey): boolean {
  if (/^\d$/.test(key)) return event.code === `Digit${key}`;
  if (/^[A-Z]$/.test(key)) {
    // A layout without Latin letters has them where the keys say.
    const typesLatin = /^[a-z]$/i.test(event.key);
    return typesLatin ? event.key.toUpperCase() === key : event.code === `Key${key}`;
  }
  return event.key === key || (event.code === (codes[key] ?? key) && !zoomSigns.test(event.key));
}

const macSigns: Readonly<Record<string, string>> = {
  Up: "↑",
  Down: "↓",
  Left: "←",
  Right: "→",
  Enter: "↩",
  Escape: "⎋",
};

/** The chord as menus show it. */
export function chordLabel({ key, ctrl, alt, shift, meta }: KeyChord, os: PlatformName): string {
  if (os === "macos") {
    const signs = [ctrl && "⌃", alt && "⌥", shift && "⇧", meta && "⌘"].filter(Boolean).join("");
    return signs + (macSigns[key] ?? key);
  }
  const names = [ctrl && "Ctrl", alt && "Alt", shift && "Shift", meta && "Super", key];
  return names.filter(Boolean).join("+");
}
