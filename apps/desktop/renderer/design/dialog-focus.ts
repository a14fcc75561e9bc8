// Where the focus goes when a dialog closes: back to what had it, unless another
// dialog took over.

import { type RefObject, useRef } from "react";
import { focusComposer } from "./focus.ts";

export type HandOff = RefObject<boolean>;

export function useDialogFocusReturn(
  open: boolean,
  handedOff?: HandOff,
): () => HTMLElement | boolean {
  const before = useRef<Element>(null);
  const wasOpen = useRef(false);
  if (open !== wasOpen.current) {
    wasOpen.current = open;
    if (open) {
      before.current = document.activeElement;
      if (handedOff) handedOff.current = false;
    }
  }
  return () => {
    if (handedOff?.current) return false;
    const element = before.current;
    if (element instanceof HTMLElement && element.isConnected && element !== document.body)
      return element;
    focusComposer("main");
    return false;
  };
}
