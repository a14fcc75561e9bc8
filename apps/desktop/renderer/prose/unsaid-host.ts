// A link whose words are an address is believed to lead there.

import type { Element, ElementContent } from "hast";

const namedHost = /^\s*(?:https?:\/\/|(?=www\.))([^\s/?#]+)/i;
/** Some letters look the same in these scripts. */
const mixedScripts =
  /\p{sc=Latin}[^.]*[\p{sc=Cyrl}\p{sc=Grek}]|[\p{sc=Cyrl}\p{sc=Grek}][^.]*\p{sc=Latin}/u;

const wordsOf = (node: ElementContent): string =>
  node.type === "text" ? node.value : "children" in node ? node.children.map(wordsOf).join("") : "";

/** Notes where a link leads, if its words name another place or one that only looks like it. */
export function sayHost(link: Element): Element {
  const [, named] = namedHost.exec(wordsOf(link)) ?? [];
  const { href } = link.properties;
  if (named === undefined || typeof href !== "string" || !/^https?:/i.test(href)) return link;
  const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).hostname : "");
  const host = hostOf(href);
  const isSaid = hostOf(`https://${named}`).replace(/^www\./, "") === host.replace(/^www\./, "");
  if (!isSaid || mixedScripts.test(named)) link.properties.dataHost = host;
  return link;
}
