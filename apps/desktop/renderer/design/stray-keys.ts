// Whoever types without looking means the message box. What nothing else wants goes there:
// letters, and what is pasted. The character itself follows the focus.

import { composerOf, isCovered } from "./focus.ts";
import { isComposingEvent, matchesKeyCombo, platformName } from "./keys.ts";

/** Blanks press buttons and turn pages, so a text begins with another character. */
function beginsText(event: KeyboardEvent): boolean {
  if (isComposingEvent(event)) return false;
  if (matchesKeyCombo(event, "Mod+V")) return true;
  // An accent would be forgotten as the focus moves. It comes with the letter behind it.
  const isAccent = event.key === "Dead" && platformName === "macos";
  return event.key !== " " && (isCharacter(event) || isAccent);
}

function isCharacter(event: KeyboardEvent): boolean {
  if ([...event.key].length !== 1) return false;
  if (event.getModifierState("AltGraph")) return true;
  return !event.ctrlKey && !event.metaKey && (!event.altKey || platformName === "macos");
}

/** Lists to choose from take letters even while they are closed. */
const fields =
  "textarea, select, [role=combobox], input:not([type=button], [type=checkbox], [type=radio], [type=range], [type=file], [type=submit])";

const isClosing = (element: Element | null) => Boolean(element?.closest("[data-closed]"));

/** A field, or anything in a popup. One that is just closing no longer counts. */
export function takesKeys(element: Element | null): boolean {
  if (!(element instanceof HTMLElement) || isClosing(element)) return false;
  return (
    element.isContentEditable ||
    element.matches(`${fields}, iframe, video, audio`) ||
    element.closest("[data-base-ui-portal] [data-open]") !== null
  );
}

/** These change, send or read no text. */
const otherKeys = /^(?:Control|Shift|Alt|AltGraph|Meta|CapsLock|Tab|Escape|F\d+)$/;

/**
 * `standIn` gives the field that takes the keys for a message box that isn't there yet. It is
 * asked for the element that has the focus.
 */
export function catchStrayKeys(
  standIn: (focused: Element | null) => HTMLTextAreaElement | null = () => null,
): () => void {
  // What is being left or closed may still have the focus, and mustn't even hear of the key.
  const onCapture = (event: KeyboardEvent) => {
    if (!event.isTrusted || isComposingEvent(event) || otherKeys.test(event.key)) return;
    const focused = document.activeElement;
    const isLeft = focused?.matches("[data-composer]") || isClosing(focused);
    const field = isLeft ? standIn(focused) : null;
    if (!field) return;
    event.stopImmediatePropagation();
    field.focus({ preventScroll: true });
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const focused = document.activeElement;
    if (event.defaultPrevented || !beginsText(event) || takesKeys(focused) || isCovered()) return;
    (standIn(focused) ?? composerOf(focused))?.focus();
  };
  addEventListener("keydown", onCapture, true);
  addEventListener("keydown", onKeyDown);
  return () => {
    removeEventListener("keydown", onCapture, true);
    removeEventListener("keydown", onKeyDown);
  };
}
