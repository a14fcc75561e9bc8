// Our windows only ever show our own pages. Whatever else a page leads to belongs in
// the person's browser, and only as a web page or a letter. The person reads an address
// first that a script of strangers may have made.

import { asksPerson, type GuestKind } from "@orvane/protocol/guest-rights";
import type { HostWindow, Page, System, WindowHost } from "../../platform/host.ts";
import type { TrustedUrls } from "../schemes/trusted-urls.ts";
import { shellText } from "../texts.ts";

export function installNavigationGuards(
  host: Pick<WindowHost, "app" | "windows" | "dialogs" | "system">,
  trusted: TrustedUrls,
  /** Whether the address stands for something that the core shows itself. */
  openOwn: (url: string) => Promise<boolean>,
): void {
  const { app, windows, system } = host;
  app.onPageCreated((page: Page) => {
    page.onNavigate((event) => {
      if (trusted.isTrustedAppUrl(event.url)) return;
      event.cancel();
      openExternalSafe(system, event.url);
    });
    page.onNewWindow(async (url) => {
      if (!(await openOwn(url))) openExternalSafe(system, url);
    });
    page.onCardLink(async (url) => {
      if (!(await openOwn(url))) void openGuestLink(host, windows.fromPage(page), "card", url);
    });
  });
}

const OPEN = 0;
/** Few servers take a third of it, and the window would draw a longer one for seconds. */
const LONGEST_ASKED = 30_000;
const asking = new WeakSet<HostWindow>();

/** The mail program shows a letter before it leaves. */
export async function openGuestLink(
  { dialogs, system }: Pick<WindowHost, "dialogs" | "system">,
  window: HostWindow | null,
  guest: GuestKind,
  url: string,
): Promise<void> {
  const address = URL.parse(url);
  if (address?.protocol === "https:" && asksPerson(guest, "links")) {
    // A double click asks once.
    if (!window || asking.has(window)) return;
    if (address.href.length > LONGEST_ASKED) {
      console.warn(`[Main] nobody could read a link to ${address.host}: it is too long`);
      return;
    }
    asking.add(window);
    const { button } = await dialogs.message(window, {
      message: shellText("desktop.link.question", { site: address.host }),
      detail: address.href,
      buttons: [
        shellText("desktop.preview.open_in_browser"),
        shellText("desktop.host_confirm.cancel"),
      ],
    });
    asking.delete(window);
    if (button !== OPEN) return;
  }
  openExternalSafe(system, url);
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
