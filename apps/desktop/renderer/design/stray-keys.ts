// Whoever types without looking means the message box. What nothing else wants goes there:
// letters, and what is pasted. Where a conversation is still on its way, they wait for it.

import { composerOf, isCovered } from "./focus.ts";
import { isComposingEvent, matchesKeyCombo, platformName } from "./keys.ts";

/** Blanks press buttons and turn pages, so a text begins with another character. */
function beginsText(event: KeyboardEvent): boolean {
  if (isComposingEvent(event)) return false;
  if (matchesKeyCombo(event, "Mod+V")) return true;
  return event.key !== " " && (isCharacter(event) || event.key === "Dead");
}

function isCharacter(event: KeyboardEvent): boolean {
  if ([...event.key].length !== 1) return false;
  if (event.getModifierState("AltGraph")) return true;
  return !event.ctrlKey && !event.metaKey && (!event.altKey || platformName === "macos");
}

/** Lists to choose from take letters even while they are closed. */
const fields =
  "textarea, select, [role=combobox], input:not([type=button], [type=checkbox], [type=radio], [type=range], [type=file], [type=submit])";

/** A field, or anything in a popup. One that is just closing no longer counts. */
function takesKeys(element: Element | null): boolean {
  if (!(element instanceof HTMLElement) || element.closest("[data-closed]")) return false;
  return (
    element.isContentEditable ||
    element.matches(`${fields}, iframe, video, audio`) ||
    element.closest("[data-base-ui-portal] [data-open]") !== null
  );
}

/** The clipboard can be read only while its event lasts. */
function copyOf(pasted: DataTransfer): DataTransfer {
  const copy = new DataTransfer();
  for (const type of pasted.types) if (type !== "Files") copy.setData(type, pasted.getData(type));
  for (const file of pasted.files) copy.items.add(file);
  return copy;
}

/** The key counts as pressed or pasted in the composer, which has the focus. */
function replay(composer: HTMLTextAreaElement, key: string | DataTransfer): void {
  if (typeof key === "object") {
    const event = { clipboardData: key, bubbles: true, cancelable: true };
    if (composer.dispatchEvent(new ClipboardEvent("paste", event)))
      document.execCommand("insertText", false, key.getData("text/plain"));
  } else if (key === "Backspace") document.execCommand("delete");
  else if (key !== "Enter") document.execCommand("insertText", false, key);
  else
    composer.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
}

/** A conversation that isn't there by then may never be. */
const LATEST_MS = 15_000;

/** Enter would send what nobody has seen, so it only ends a line. */
function textOf(keys: readonly (string | DataTransfer)[]): string {
  let text = "";
  for (const key of keys)
    if (typeof key === "object") text += key.getData("text/plain");
    else if (key === "Backspace") text = text.replace(/.$/su, "");
    else text += key === "Enter" ? "\n" : key;
  return text;
}

interface StrayKeys {
  stop(): void;
  /** Gives what still waits, and leaves nothing. */
  take(): string;
}

/**
 * `isLeaving` tells whether another conversation was chosen than the one that still shows.
 * `keep` gets what was typed for one that doesn't come.
 */
export function catchStrayKeys(
  isLeaving: () => boolean,
  keep: (words: string) => void = () => undefined,
): StrayKeys {
  const held: (string | DataTransfer)[] = [];
  const hold = (event: Event, key: string | DataTransfer) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    held.push(key);
    if (held.length === 1) void release();
  };
  const holdKey = (event: KeyboardEvent) => {
    const isText = isCharacter(event) || event.key === "Enter" || event.key === "Backspace";
    if (!isText || isComposingEvent(event)) return;
    hold(event, event.shiftKey && event.key === "Enter" ? "\n" : event.key);
  };
  const release = async () => {
    const since = performance.now();
    while (held.length > 0) {
      await new Promise(requestAnimationFrame);
      const focused = document.activeElement;
      const composer = composerOf(focused);
      if (isLeaving() || !composer || composer.disabled) {
        const isAwaited = isLeaving() || composer !== null;
        if (!isAwaited) held.length = 0;
        else if (performance.now() - since > LATEST_MS) keep(textOf(held.splice(0)));
        continue;
      }
      composer.focus();
      // Enter has a frame of its own: the text before it must be drawn by then. What is typed
      // meanwhile is held, too.
      const enter = held.indexOf("Enter");
      const end = enter < 0 ? held.length : Math.max(1, enter);
      for (const key of held.slice(0, end)) replay(composer, key);
      held.splice(0, end);
      // Whoever has gone on to another field meanwhile stays there.
      if (takesKeys(focused)) (focused as HTMLElement).focus();
    }
  };

  const onCapture = (event: KeyboardEvent) => {
    const focused = document.activeElement;
    const isInComposer = focused?.matches("[data-composer]") === true;
    const isAwaited = held.length > 0 || (isLeaving() && isInComposer);
    // Those that are replayed are the page's own.
    if (event.isTrusted && isAwaited && (isInComposer || !takesKeys(focused))) holdKey(event);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const focused = document.activeElement;
    if (event.defaultPrevented || !beginsText(event) || takesKeys(focused) || isCovered()) return;
    const composer = composerOf(focused);
    if (isLeaving() || composer?.disabled) holdKey(event);
    // The character itself follows the focus.
    else composer?.focus();
  };
  const onPaste = (event: ClipboardEvent) => {
    const focused = document.activeElement;
    const isElsewhere = takesKeys(focused) && !focused?.matches("[data-composer]");
    if (!event.isTrusted || !event.clipboardData || isElsewhere || isCovered()) return;
    if (held.length > 0 || isLeaving() || composerOf(focused)?.disabled)
      hold(event, copyOf(event.clipboardData));
  };
  addEventListener("keydown", onCapture, true);
  addEventListener("keydown", onKeyDown);
  addEventListener("paste", onPaste, true);
  return {
    stop() {
      removeEventListener("keydown", onCapture, true);
      removeEventListener("keydown", onKeyDown);
      removeEventListener("paste", onPaste, true);
    },
    take: () => textOf(held.splice(0)),
  };
}
