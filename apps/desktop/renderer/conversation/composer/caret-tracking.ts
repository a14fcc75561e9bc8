// Follows the caret of the text area, and keeps it out of the inside of mentions.

import { type RefObject, useEffect } from "react";
import { useLatest } from "../../data/latest.ts";

interface CaretRules {
  readonly isComposing: () => boolean;
  /** Where a caret may stand that came to this position. */
  readonly snap: (position: number) => number;
  readonly onMove: (position: number) => void;
}

export function useCaretTracking(
  area: RefObject<HTMLTextAreaElement | null>,
  rules: CaretRules,
): void {
  // A range, or a caret under a pressed pointer, is reported but not moved, as moving it would
  // break off the selection being made.
  const track = useLatest((isPressed: boolean) => {
    const element = area.current;
    if (!element || rules.isComposing()) return;
    const { selectionStart, selectionEnd } = element;
    let position = selectionEnd;
    if (!isPressed && selectionStart === selectionEnd) {
      position = rules.snap(selectionEnd);
      // This sets off another selectionchange, so snap has to return its own result unchanged, or
      // the caret would go on moving.
      if (position !== selectionEnd) element.setSelectionRange(position, position);
    }
    rules.onMove(position);
  });
  useEffect(() => {
    let isPressed = false;
    const stop = new AbortController();
    const { signal } = stop;
    // A press elsewhere sets this to false, and its release is then ignored.
    const onPress = ({ target }: Event) => {
      isPressed = target === area.current;
    };
    const onRelease = () => {
      if (!isPressed) return;
      isPressed = false;
      track(false);
    };
    addEventListener("pointerdown", onPress, { signal });
    addEventListener("pointerup", onRelease, { signal });
    addEventListener("pointercancel", onRelease, { signal });
    // The event comes from the whole document, so selections made outside the text area are
    // dropped here.
    const onSelection = () => document.activeElement === area.current && track(isPressed);
    document.addEventListener("selectionchange", onSelection, { signal });
    return () => stop.abort();
  }, [area, track]);
}
