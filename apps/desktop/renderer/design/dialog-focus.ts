// Where the focus goes when a dialog closes: back to what had it, unless another
// dialog took over.

import { type RefObject, useRef } from "react";
import { comeBack, composerOf, focusWhatShows } from "./focus.ts";

export type HandOff = RefObject<boolean>;

/** What was chosen in a menu goes with it; the button that opened the menu stays. */
function openerOf(element: Element | null): Element | null {
  const trigger = element?.closest("[role=menu]")?.getAttribute("aria-labelledby");
  return (trigger && document.getElementById(trigger)) || element;
}

export function useDialogFocusReturn(
  open: boolean,
  handedOff?: HandOff,
): () => HTMLElement | boolean {
  const before = useRef<Element>(null);
  const wasOpen = useRef(false);
  if (open !== wasOpen.current) {
    wasOpen.current = open;
    if (open) {
      before.current = openerOf(document.activeElement);
      if (handedOff) handedOff.current = false;
    }
  }
  return () => {
    // Whoever writes already, for a conversation that has opened meanwhile or is about to, goes on.
    const isWriting = document.activeElement?.matches("[data-composer], [data-ahead]") === true;
    if (handedOff?.current || isWriting) return false;
    // Whoever wrote ahead of a conversation finds it there.
    const isAhead = before.current?.matches("[data-ahead]") === true;
    const element = isAhead ? composerOf(null) : before.current;
    if (element instanceof HTMLElement && element.isConnected && element !== document.body)
      return !(element.matches("[data-composer]") && comeBack(element)) && element;
    focusWhatShows();
    return false;
  };
}
