import type { KeyboardEvent } from "react";
import { isComposingEvent } from "./keys.ts";

/** Whether Escape may close a side panel: nothing else has a use for the key. */
export function isFreeEscape(event: KeyboardEvent): boolean {
  return (
    event.key === "Escape" &&
    !event.defaultPrevented &&
    !isComposingEvent(event.nativeEvent) &&
    !getSelection()?.toString() &&
    !document.querySelector("[data-popup-open]")
  );
}
