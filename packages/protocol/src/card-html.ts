// A document's head may stand anywhere but before its doctype: a page whose doctype
// isn't first is drawn by the rules of the last century.

export function insertAfterDoctype(
  html: string,
  head: string,
  doctype = "<!doctype html>",
): string {
  const own = /^\s*<!doctype[^>]*>/i.exec(html)?.[0];
  return own ? own + head + html.slice(own.length) : doctype + head + html;
}

/**
 * How high a card's page is, as an expression for its script. The root's scroll height
 * would never be less than the frame that shows it.
 */
export const CARD_PAGE_HEIGHT =
  "Math.ceil(Math.max(document.documentElement.getBoundingClientRect().height, document.body?.scrollHeight ?? 0))";
