import type { KeyboardEvent as ReactKeyboardEvent } from "react";
import { isComposingEvent } from "./keys.ts";

/** A tooltip goes with the same Escape that closes what it belongs to. */
const OPEN_POPUP =
  "[data-popup-open]:is([aria-expanded=true], :not([data-base-ui-tooltip-trigger]))";

/** Escape, for which nothing that is open or being typed has a use of its own. */
export function isUnusedEscape(event: KeyboardEvent): boolean {
  return (
    event.key === "Escape" &&
    !event.defaultPrevented &&
    !isComposingEvent(event) &&
    !document.querySelector(OPEN_POPUP)
  );
}

/** Whether Escape may close a side panel: selected text would be let go first. */
export function isFreeEscape({ nativeEvent }: ReactKeyboardEvent): boolean {
  return isUnusedEscape(nativeEvent) && !getSelection()?.toString();
}
