// Interactive cards of agents, each a page of its own in a sandbox, on an origin
// that is not the workbench's. A card tells the frame around it how high it is.

import { CARD_PAGE_HEIGHT, insertAfterDoctype } from "@orvane/protocol/card-html";
import type { HostRequest, HostResponse } from "../../platform/host.ts";
import type { CardAddress, CoreHost } from "../core/core-host.ts";
import { SECURITY_HEADERS, textResponse } from "./responses.ts";

/**
 * The sandbox lacks allow-same-origin, so a card's scripts run on an opaque origin. Scripts and
 * styles must be inline and images data addresses; what isn't named falls to default-src 'none'.
 */
const CARD_PAGE_CSP =
  "sandbox allow-scripts; default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data:; connect-src 'none'; form-action 'none'";

/**
 * CARD_PAGE_HEIGHT is set into the script as text and evaluated at each report; 160 stands in when
 * it yields 0. Without ResizeObserver, the load event and the timer still report.
 */
const CARD_HEIGHT_SCRIPT = `<script>(() => {
  const tell = () => {
    const height = ${CARD_PAGE_HEIGHT} || 160;
    parent.postMessage({ type: "orvane-ui-card-height", height }, "*");
  };
  addEventListener("load", tell);
  if (window.ResizeObserver) new ResizeObserver(tell).observe(document.documentElement);
  setTimeout(tell, 60);
})()</script>`;

/**
 * Looks the card up anew for each request. A theme other than "dark", or none, gives the light
 * page.
 */
export function cardSchemeHandler(
  lookupCardHtml: CoreHost["lookupCardHtml"],
): (request: HostRequest) => Promise<HostResponse> {
  return async ({ url }) => {
    const address = parseCardAddress(url);
    if (!address) return textResponse(400, "Invalid card address");
    const html = await lookupCardHtml(address);
    if (!html) return textResponse(404, "Card not found");
    return {
      status: 200,
      headers: [
        ["Content-Type", "text/html; charset=utf-8"],
        ["Content-Security-Policy", CARD_PAGE_CSP],
        ...SECURITY_HEADERS,
        ["Cache-Control", "no-store"],
      ],
      body: new TextEncoder().encode(
        wrapCardHtml(html, new URL(url).searchParams.get("theme") === "dark"),
      ),
    };
  };
}

/**
 * "/c1/m1/2" gives the ids "c1" and "m1" and block 2; without a third part the block is 0.
 * Splitting comes before decoding, so "a%2Fb" stays one id, "a/b". A broken escape makes
 * decodeURIComponent throw, which ends as undefined and so as status 400.
 */
function parseCardAddress(url: string): CardAddress | undefined {
  const [conversation = "", message = "", block = "0"] = new URL(url).pathname.slice(1).split("/");
  const blockIdx = Number.parseInt(block, 10);
  try {
    const convStreamId = decodeURIComponent(conversation);
    const messageId = decodeURIComponent(message);
    return convStreamId && messageId && !Number.isNaN(blockIdx)
      ? { convStreamId, messageId, blockIdx }
      : undefined;
  } catch {
    return undefined;
  }
}

/**
 * The background is transparent and shows what lies behind the frame, so the text colour has to
 * follow the theme.
 */
function wrapCardHtml(html: string, dark: boolean): string {
  const head = `<meta name="viewport" content="width=device-width, initial-scale=1"><style>:root{color-scheme:${
    dark ? "dark" : "light"
  }}html,body{margin:0;font:14px/1.5 system-ui,sans-serif;background:transparent;color:${
    dark ? "#e5e5e5" : "#171717"
  }}</style>${CARD_HEIGHT_SCRIPT}`;
  return insertAfterDoctype(html, head, "<!DOCTYPE html>");
}
