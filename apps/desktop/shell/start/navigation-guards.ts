// Our windows only ever show our own pages. Whatever else a page leads to belongs in
// the person's browser, and only as a web page or a letter.

import type { App, Page, System } from "../../platform/host.ts";
import type { TrustedUrls } from "../schemes/trusted-urls.ts";

export function installNavigationGuards(
  app: Pick<App, "onPageCreated">,
  system: Pick<System, "openExternal">,
  trusted: TrustedUrls,
): void {
  app.onPageCreated((page: Page) => {
    page.onNavigate((event) => {
      if (trusted.isTrustedAppUrl(event.url)) return;
      event.cancel();
      openExternalSafe(system, event.url);
    });
    page.onNewWindow((url) => openExternalSafe(system, url));
  });
}

export function openExternalSafe(system: Pick<System, "openExternal">, url: string): void {
  if (!URL.canParse(url)) return;
  const { protocol, href } = new URL(url);
  if (protocol !== "https:" && protocol !== "mailto:") return;
  system
    .openExternal(href)
    .catch((error) => console.warn("[Main] the system opened no link:", error));
}
