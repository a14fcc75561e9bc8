// A link whose words are an address is believed to lead there.

import type { Element, ElementContent } from "hast";

/** It may stand in quotes or brackets. */
const namedHost =
  /^[^\p{L}\p{N}]*(?:https?:\/\/|(?=www\.))([^\s/?#]*[^\s/?#\p{Pe}\p{Pf}"'.,:;!])/iu;
const unseen = /\p{Default_Ignorable_Code_Point}+/gu;
/** Some letters look the same in these scripts. */
const mixedScripts =
  /\p{sc=Latin}[^.]*[\p{sc=Cyrl}\p{sc=Grek}]|[\p{sc=Cyrl}\p{sc=Grek}][^.]*\p{sc=Latin}/u;

const wordsOf = (node: ElementContent): string =>
  node.type === "text" ? node.value : "children" in node ? node.children.map(wordsOf).join("") : "";

/** Notes where a link leads, if its words name another place or one that only looks like it. */
export function sayHost(link: Element): Element {
  const [, named] = namedHost.exec(wordsOf(link).replace(unseen, "")) ?? [];
  const { href } = link.properties;
  if (named === undefined || typeof href !== "string" || !/^https?:/i.test(href)) return link;
  const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).hostname : "");
  const host = hostOf(href);
  const isSaid = hostOf(`https://${named}`).replace(/^www\./, "") === host.replace(/^www\./, "");
  // What stands before an "@" is no place.
  if (!isSaid || named.includes("@") || mixedScripts.test(named)) link.properties.dataHost = host;
  return link;
}
