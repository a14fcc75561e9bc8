// The page of an html node that has no address of its own. Whatever it asks of the
// network is refused; it only tells how high it is.

import { CARD_PAGE_HEIGHT, insertAfterDoctype } from "@orvane/protocol/card-html";

const UI_HTML_CSP =
  "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data: blob:; media-src data: blob:; font-src data:; form-action 'none'; base-uri 'none'";

const heightScript = `<script>(() => {
  const tell = () => parent.postMessage({ orvaneUiHeight: ${CARD_PAGE_HEIGHT} }, "*");
  addEventListener("load", tell);
  new ResizeObserver(tell).observe(document.documentElement);
})()</script>`;

export function uiHtmlDocument(html: string, dark: boolean): string {
  const [scheme, color] = dark ? ["dark", "#e5e5e5"] : ["light", "#171717"];
  const head = [
    '<meta charset="utf-8">',
    `<meta http-equiv="Content-Security-Policy" content="${UI_HTML_CSP}">`,
    '<meta name="viewport" content="width=device-width,initial-scale=1">',
    `<style>:root{color-scheme:${scheme}}`,
    `html,body{margin:0;font:14px/1.5 system-ui,sans-serif;background:transparent;color:${color}}</style>`,
    heightScript,
  ];
  return insertAfterDoctype(html, head.join(""));
}
