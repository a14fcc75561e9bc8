/*
 * Remembers which control inside a scroller was focused last, and moves the focus on when that
 * control is removed or disabled.
 */
import { type RefObject, useEffect } from "react";
import { composerNear } from "../../design/focus.ts";

/** When the control that had the focus goes away, the composer takes over. */
export function useComposerFocusReturn(scrollerRef: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const scroller = scrollerRef.current;
    if (!scroller) return undefined;
    let last: Element | null = null;
    const onFocus = ({ target }: FocusEvent) => {
      if (target !== scroller) last = target as Element;
    };
    const observer = new MutationObserver(() => {
      // The focus falls back to the body when its element is removed. Anywhere else, the reader
      // has already moved on and mustn't be pulled back.
      if (!last || document.activeElement !== document.body) return;
      if (last.isConnected && !last.matches(":disabled")) return;
      last = null;
      (composerNear(scroller) ?? scroller).focus();
    });
    scroller.addEventListener("focusin", onFocus);
    observer.observe(scroller, { subtree: true, childList: true, attributeFilter: ["disabled"] });
    return () => {
      observer.disconnect();
      scroller.removeEventListener("focusin", onFocus);
    };
  }, [scrollerRef]);
}
