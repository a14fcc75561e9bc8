/*
 * Reads the page's selection as trimmed text, and puts a whole message on the clipboard when the
 * list has the focus and nothing is selected. The hook listens on the document, and both its
 * listeners check that condition at the moment of the event, so once words are selected the copy
 * is left to the browser.
 */
import { type RefObject, useEffect } from "react";
import { formattedText } from "../../prose/formatted-text.ts";
import type { MessageActions } from "./message-actions.ts";

export function selectedText(): string {
  return getSelection()?.toString().trim() ?? "";
}

/** While the list has the focus and nothing is selected, a copy is that of the chosen message. */
export function useCopyOfMessage(
  listRef: RefObject<HTMLElement | null>,
  message: Pick<MessageActions, "text" | "isByAgent"> | null,
): void {
  const { text, isByAgent } = message ?? {};
  useEffect(() => {
    if (!text) return undefined;
    const isOurs = () => document.activeElement === listRef.current && selectedText() === "";
    const onCopy = (event: ClipboardEvent) => {
      if (!isOurs()) return;
      const { html = "" } = formattedText(text, isByAgent);
      event.clipboardData?.setData("text/plain", text);
      event.clipboardData?.setData("text/html", html);
      event.preventDefault();
    };
    // Cancelling beforecopy tells the browser that copying is possible although nothing is
    // selected.
    const onBeforeCopy = (event: Event) => isOurs() && event.preventDefault();
    document.addEventListener("copy", onCopy);
    document.addEventListener("beforecopy", onBeforeCopy);
    return () => {
      document.removeEventListener("copy", onCopy);
      document.removeEventListener("beforecopy", onBeforeCopy);
    };
  }, [text, isByAgent, listRef]);
}
