import { useEffect } from "react";
import { useToast } from "../design/toast.tsx";
import { useI18n } from "../i18n/provider.tsx";

/** Whoever still looks at this window then may wait in vain; a browser that starts takes longer. */
const COMES_UP_MS = 2000;

/**
 * Under Wayland, a browser that is open already shows the page of a link behind this window, and the
 * click seems to have done nothing.
 */
export function OpenedBehindTeller(): null {
  const { t } = useI18n();
  const toast = useToast();
  useEffect(() => {
    const listening = new AbortController();
    const follow = (event: MouseEvent) => {
      const link = event.target instanceof Element && event.target.closest("a");
      // Pages without a secured address are never opened.
      if (event.defaultPrevented || !link || link.protocol !== "https:") return;
      if (link.target !== "_blank" && link.origin === location.origin) return;
      setTimeout(() => {
        if (document.hasFocus()) toast.message(t("desktop.link.opened_behind"));
      }, COMES_UP_MS);
    };
    document.addEventListener("click", follow, listening);
    return () => listening.abort();
  }, [t, toast]);
  return null;
}
