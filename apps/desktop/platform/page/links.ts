import type { RelayReport } from "./relay-messages.ts";

/**
 * Links that lead out of this document go to the host, which decides where they
 * open. Runs after the page's own handlers, which may have acted already.
 */
export function watchLinks(report: (report: RelayReport) => void): void {
  const follow = (event: MouseEvent) => {
    if (event.defaultPrevented) return;
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href || link.href.startsWith("javascript:")) return;
    const newWindow =
      /^_blank$/i.test(link.target) || event.button === 1 || event.ctrlKey || event.metaKey;
    if (!newWindow && new URL(link.href).origin === location.origin) return;
    event.preventDefault();
    report({ kind: "link", url: link.href, newWindow });
  };
  addEventListener("click", follow);
  addEventListener("auxclick", (event) => event.button === 1 && follow(event));
}
