// Whoever types without looking means the message box. What nothing else wants goes there:
// letters, and what is pasted. The character itself follows the focus.

import { TAKEN_BY_INPUT_METHOD } from "@orvane/protocol/input-method";
import { currentComposer, focusZoneOf, isCovered } from "./focus.ts";
import { composesWords, isComposingEvent, matchesKeyCombo, platformName } from "./keys.ts";

/** Blanks press buttons and turn pages, so a text begins with another character. */
function beginsText(event: KeyboardEvent): boolean {
  if (event.isComposing) return false;
  // Some input methods begin a word wherever the focus is, and write it where that is by then.
  if (event.keyCode === TAKEN_BY_INPUT_METHOD) return !beginsNoWord.test(event.code);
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
function takesKeys(element: Element | null): boolean {
  if (!(element instanceof HTMLElement) || isClosing(element)) return false;
  return (
    element.isContentEditable ||
    element.matches(`${fields}, iframe, video, audio`) ||
    element.closest("[data-base-ui-portal] [data-open]") !== null
  );
}

const beginsNoWord =
  /^(?:Control|Shift|Alt|Meta|CapsLock|Lang|Space|(?:Numpad)?Enter|Tab|Escape|Arrow)/;

/** Nothing more is to be done there by keys. */
const idle = "body, button:not([role], [aria-expanded=true], [data-popup-open])";

/** These change, send or read no text. */
const otherKeys = /^(?:Control|Shift|Alt|AltGraph|Meta|CapsLock|Tab|Escape|F\d+)$/;

/** A message box, where there is one. Answers whether it has the focus. */
function goToComposer(): boolean {
  const composer = currentComposer();
  composer?.focus({ preventScroll: true });
  return composer !== null && document.activeElement === composer;
}

export function catchStrayKeys(): () => void {
  // What is closing may still have the focus, and mustn't even hear of the key.
  const onCapture = (event: KeyboardEvent) => {
    const focused = document.activeElement;
    if (!event.isTrusted || isComposingEvent(event) || otherKeys.test(event.key)) return;
    if (!isClosing(focused) || isCovered() || !goToComposer()) return;
    event.stopImmediatePropagation();
    // It belonged to what closes, and would begin a line here.
    if (event.key === "Enter") event.preventDefault();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const focused = document.activeElement;
    if (event.defaultPrevented || !beginsText(event) || takesKeys(focused) || isCovered()) return;
    goToComposer();
  };
  // Other input methods begin a word only in a field: it needs the focus before the first letter.
  const onClick = ({ detail, target }: MouseEvent) => {
    const isByPointer = detail > 0 && target instanceof Element;
    if (!isByPointer || !composesWords(document.documentElement.lang)) return;
    // The button may open something, which has the focus by then.
    requestAnimationFrame(() => {
      const focused = document.activeElement;
      if (!focused?.matches(idle) || takesKeys(focused) || isCovered()) return;
      const isSelecting = focused === document.body && getSelection()?.isCollapsed === false;
      // Keys go on meaning the file beside the conversation, such as those that close it.
      if (!isSelecting && focusZoneOf(target) !== "artifact") goToComposer();
    });
  };
  addEventListener("click", onClick);
  addEventListener("keydown", onCapture, true);
  addEventListener("keydown", onKeyDown);
  return () => {
    removeEventListener("click", onClick);
    removeEventListener("keydown", onCapture, true);
    removeEventListener("keydown", onKeyDown);
  };
}
