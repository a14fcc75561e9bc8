// Where the focus goes when a dialog closes: back to what had it, unless another
// dialog took over.

import { type RefObject, useLayoutEffect, useRef } from "react";
import { currentComposer, focusWhatShows, focusZoneOf } from "./focus.ts";
import { forgetPressed } from "./held-keys.ts";
import { composesWords } from "./keys.ts";

export type HandOff = RefObject<boolean>;

/** What was chosen in a menu goes with it; the button that opened the menu stays. */
function openerOf(element: Element | null): Element | null {
  const trigger = element?.closest("[role=menu]")?.getAttribute("aria-labelledby");
  const opener = (trigger && document.getElementById(trigger)) || element;
  // Input methods begin a word only in a field. So whoever uses one has the message box again after
  // a dialog, as after any button that was pressed with the mouse.
  const isByKeys = element?.matches(":focus-visible") === true;
  const isElsewhere = ["artifact", "keep"].includes(focusZoneOf(opener) ?? "");
  if (isByKeys || isElsewhere || !composesWords(document.documentElement.lang)) return opener;
  return currentComposer() ?? opener;
}

export function useDialogFocusReturn(
  open: boolean,
  handedOff?: HandOff,
): () => HTMLElement | boolean {
  const before = useRef<Element>(null);
  const composerBefore = useRef<Element>(null);
  const wasOpen = useRef(false);
  if (open !== wasOpen.current) {
    wasOpen.current = open;
    if (open) {
      before.current = openerOf(document.activeElement);
      composerBefore.current = currentComposer();
      if (handedOff) handedOff.current = false;
    }
  }
  const placeBehind = () => {
    // Who has chosen a conversation meanwhile writes there.
    const isWriting = document.activeElement?.matches("[data-composer]") === true;
    if (handedOff?.current || isWriting) return false;
    const composer = currentComposer();
    if (composer && composer !== composerBefore.current) return composer;
    const element = before.current;
    if (element instanceof HTMLElement && element.isConnected && element !== document.body)
      return element;
    // While it takes the dialog away, React hears of no focus.
    queueMicrotask(() => focusWhatShows());
    return false;
  };
  const isShown = useRef(false);
  const isLeft = useRef(false);
  useLayoutEffect(() => {
    // While it fades away: screen readers lose their way when what has the focus is gone.
    const isClosing = isShown.current && !open;
    if (isClosing) forgetPressed();
    const place = isClosing && placeBehind();
    isShown.current = open;
    if (open) isLeft.current = false;
    if (!(place instanceof HTMLElement)) return;
    place.focus({ preventScroll: true });
    isLeft.current = true;
  });
  // Whoever has gone on from there by the time that it is gone isn't brought back.
  return () => {
    const isElsewhere = isLeft.current && document.activeElement !== document.body;
    return !isElsewhere && placeBehind();
  };
}
