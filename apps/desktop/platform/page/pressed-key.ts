// A key on its way into a view, which the host presses there once more.

import type { PressedViewKey } from "./relay-messages.ts";

/** Alt, Ctrl and Meta, as the protocol counts them. With these, a key types nothing. */
const CHORDS = 1 | 2 | 4;
/** Where a key is, as browsers count. */
const NUMBER_PAD = 3;
export const modifierKeys = new Set(["Alt", "AltGraph", "CapsLock", "Control", "Meta", "Shift"]);

/** What is read of a browser's key event. */
interface KeyOfPage
  extends Readonly<Record<"altKey" | "ctrlKey" | "metaKey" | "shiftKey", boolean>> {
  readonly key: string;
  readonly code: string;
  readonly keyCode: number;
  readonly location: number;
  readonly repeat: boolean;
}

export function pressedKey(event: KeyOfPage): PressedViewKey {
  const { key, code, keyCode, location, repeat, altKey, ctrlKey, metaKey, shiftKey } = event;
  const held = [altKey, ctrlKey, metaKey, shiftKey];
  const modifiers = held.reduce((sum, isHeld, bit) => sum + (isHeld ? 2 ** bit : 0), 0);
  return {
    key,
    code,
    windowsVirtualKeyCode: keyCode,
    isKeypad: location === NUMBER_PAD,
    autoRepeat: repeat,
    modifiers,
  };
}

export function isSameKey(one: PressedViewKey, other: PressedViewKey): boolean {
  return one.key === other.key && one.modifiers === other.modifiers;
}

/** The letter that the key types, if it types one. */
export function letterOf({ key, modifiers }: PressedViewKey): string {
  return [...key].length === 1 && (modifiers & CHORDS) === 0 ? key : "";
}
