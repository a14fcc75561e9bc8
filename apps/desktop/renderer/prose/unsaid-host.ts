// A link whose words are an address is believed to lead there.

import type { Element } from "hast";
import { nodeText } from "./node-text.ts";

/** It may stand in quotes or brackets. */
const namedHost =
  /^[^\p{L}\p{N}]*(?:https?:\/\/|(?=www\.))([^\s/?#]*[^\s/?#\p{Pe}\p{Pf}"'.,:;!])/iu;
const unseen = /\p{Default_Ignorable_Code_Point}+/gu;
const LONGEST_HOST = 253;
/** Some letters look the same in these scripts. */
const mixedScripts =
  /\p{sc=Latin}[^.]*[\p{sc=Cyrl}\p{sc=Grek}]|[\p{sc=Cyrl}\p{sc=Grek}][^.]*\p{sc=Latin}/u;
/** A word all of whose Cyrillic letters look like Latin ones. */
const lookalike =
  /(?:^|\.)(?=[\d-]*\p{sc=Cyrl})[\d\-\u0430\u0435\u043e\u0440\u0441\u0443\u0445\u0455\u0456\u0458\u04bb\u04cf\u0501\u051b\u051d]+\.(?=.*[a-z])/iu;

/** Notes where a link leads, if its words name another place or one that only looks like it. */
export function sayHost(link: Element): Element {
  const { href } = link.properties;
  const host = typeof href === "string" ? unsaidHost(nodeText(link), href) : undefined;
  if (host !== undefined) link.properties.dataHost = host;
  return link;
}

export function unsaidHost(words: string, href: string): string | undefined {
  const [, named] = namedHost.exec(words.replace(unseen, "")) ?? [];
  if (named === undefined || !/^https?:/i.test(href)) return undefined;
  const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).hostname : "");
  const host = hostOf(href);
  const isSaid = hostOf(`https://${named}`).replace(/^www\./, "") === host.replace(/^www\./, "");
  // What stands before an "@" is no place.
  const letters = named.slice(0, LONGEST_HOST);
  const isMisread = mixedScripts.test(letters) || lookalike.test(letters);
  return !isSaid || named.includes("@") || isMisread ? host : undefined;
}
