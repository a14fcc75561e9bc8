// The menu of a message opens where it was clicked, or beside the message that keys have chosen.

import { type MouseEvent, type PointerEvent, type RefObject, useRef, useState } from "react";
import type { MessageActions } from "./message-actions.ts";
import { selectedText } from "./message-copying.ts";

interface MenuOptions {
  readonly listRef: RefObject<HTMLElement | null>;
  readonly chosen: string | null;
  readonly actionsOf: (id: string) => MessageActions | null;
  readonly rowId: (id: string) => string;
}

/** For these, and for selected text, the browser has a menu of its own. */
const ownMenu =
  "a[href], img, input, textarea, select, [contenteditable]:not([contenteditable=false])";

export function useMessageMenu({ listRef, chosen, actionsOf, rowId }: MenuOptions) {
  const [openFor, setOpenFor] = useState<string | null>(null);
  const trigger = useRef<HTMLDivElement>(null);
  const pressedSelection = useRef(false);

  const notePress = (event: PointerEvent) => {
    const isSecondary = event.button === 2 || (event.button === 0 && event.ctrlKey);
    pressedSelection.current =
      isSecondary &&
      selectedText() !== "" &&
      getSelection()?.containsNode(event.target as Element, true) === true;
  };

  const onContextMenu = (event: MouseEvent) => {
    const target = event.target as Element;
    // The key for menus is the list's, and means the chosen message.
    const isByKey = target === listRef.current && event.button !== 2;
    const id = isByKey
      ? (chosen ?? undefined)
      : target.closest<HTMLElement>("[data-message-id]")?.dataset.messageId;
    const actions = id === undefined ? null : actionsOf(id);
    if (id === undefined || !actions || pressedSelection.current || target.closest(ownMenu)) return;
    const { reply, quote, thread, threadWindow, react, text } = actions;
    if (!reply && !quote && !thread && !threadWindow && !react && !text) return;
    event.preventDefault();
    getSelection()?.removeAllRanges();
    setOpenFor(id);
    const row = isByKey && document.getElementById(rowId(id))?.getBoundingClientRect();
    const { x: clientX, y: clientY } = row || { x: event.clientX, y: event.clientY };
    trigger.current?.dispatchEvent(
      new globalThis.MouseEvent("contextmenu", {
        bubbles: true,
        cancelable: true,
        clientX,
        clientY,
      }),
    );
  };

  return { openFor, trigger, notePress, onContextMenu };
}
