// Some keys open a field of the main window, from wherever they are pressed. Until that window has
// the focus, what is typed for the field still arrives where the key was pressed. It is kept out of
// the message there, and handed over with the focus.

import { matchesShortcut } from "./keys.ts";
import { useMenuKeys } from "./panel-hotkey.ts";
import { writeInto } from "./typing-undo.ts";

const openers = ["commandPalette", "new", "searchMessages"] as const;
const CHANNEL = "typed for the main window";
/** On some desktops the main window may not come forward. */
const LONGEST_MS = 3000;

/** For windows that have no such fields. */
export function useTypingForMain(): void {
  useMenuKeys((event) => {
    if (openers.some((shortcut) => matchesShortcut(event, shortcut))) takeKeys();
    return false;
  });
}

export function takeKeys(): void {
  const before = document.activeElement as HTMLElement | null;
  const field = document.createElement("input");
  field.ariaHidden = "true";
  field.tabIndex = -1;
  field.className = "pointer-events-none fixed bottom-0 left-1/2 h-12 w-60 opacity-0";
  document.body.append(field);
  field.focus({ preventScroll: true });
  const timer = setTimeout(() => field.blur(), LONGEST_MS);
  field.addEventListener(
    "blur",
    ({ relatedTarget }) => {
      clearTimeout(timer);
      const channel = new BroadcastChannel(CHANNEL);
      if (field.value) channel.postMessage(field.value);
      channel.close();
      field.remove();
      if (!relatedTarget) before?.focus({ preventScroll: true });
    },
    { once: true },
  );
}

/** For the window that has them. */
export function writeWhatWasTyped(): () => void {
  const channel = new BroadcastChannel(CHANNEL);
  const write = (words: string) => {
    const field = document.activeElement;
    if (!(field instanceof HTMLInputElement && field.closest("[role=dialog]"))) return false;
    const end = (field.selectionStart ?? 0) + words.length;
    writeInto(field, words, [0, 0]);
    field.setSelectionRange(end, end);
    return true;
  };
  channel.onmessage = ({ data: words }: MessageEvent<string>) => {
    // The field may still be about to open.
    if (!write(words)) addEventListener("focusin", () => void write(words), { once: true });
  };
  return () => channel.close();
}
