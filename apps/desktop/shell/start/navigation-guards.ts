// Our windows only ever show our own pages. Whatever else a page leads to belongs in
// the person's browser, and only as a web page or a letter.

import type { App, Page, System } from "../../platform/host.ts";
import type { TrustedUrls } from "../schemes/trusted-urls.ts";

export function installNavigationGuards(
  app: Pick<App, "onPageCreated">,
  system: Pick<System, "openExternal">,
  trusted: TrustedUrls,
  /** Whether the address stands for something that the core shows itself. */
  openOwn: (url: string) => boolean,
): void {
  app.onPageCreated((page: Page) => {
    page.onNavigate((event) => {
      if (trusted.isTrustedAppUrl(event.url)) return;
      event.cancel();
      openExternalSafe(system, event.url);
    });
    page.onNewWindow((url) => {
      if (!openOwn(url)) openExternalSafe(system, url);
    });
  });
}

export function openExternalSafe(system: Pick<System, "openExternal">, url: string): void {
  if (!URL.canParse(url)) return;
  const address = new URL(url);
  if (address.protocol === "mailto:") keepLetter(address);
  else if (address.protocol !== "https:") return;
  system
    // Some scripts put the address into quotes.
    .openExternal(address.href.replaceAll("'", "%27"))
    .catch((error) => console.warn("[Main] the system opened no link:", error));
}

/** Some mail programs would also attach the files that a link names. */
function keepLetter(address: URL): void {
  const fields = [...address.searchParams].filter(([name]) =>
    /^(?:to|cc|bcc|subject|body)$/i.test(name),
  );
  // Mail programs know no plus sign for a space.
  address.search = fields.map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join("&");
}
