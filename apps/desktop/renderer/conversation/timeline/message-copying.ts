import { type RefObject, useEffect } from "react";

export function selectedText(): string {
  return getSelection()?.toString().trim() ?? "";
}

/** While the list has the focus and nothing is selected, a copy is that of the chosen message. */
export function useCopyOfMessage(
  listRef: RefObject<HTMLElement | null>,
  text: string | undefined,
): void {
  useEffect(() => {
    if (!text) return undefined;
    const isOurs = () => document.activeElement === listRef.current && selectedText() === "";
    const onCopy = (event: ClipboardEvent) => {
      if (!isOurs()) return;
      event.clipboardData?.setData("text/plain", text);
      event.preventDefault();
    };
    const onBeforeCopy = (event: Event) => isOurs() && event.preventDefault();
    document.addEventListener("copy", onCopy);
    document.addEventListener("beforecopy", onBeforeCopy);
    return () => {
      document.removeEventListener("copy", onCopy);
      document.removeEventListener("beforecopy", onBeforeCopy);
    };
  }, [text, listRef]);
}
