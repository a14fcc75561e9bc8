// Links to maps: where they lead, and what place a message speaks of.

import { withCodeBlank } from "@orvane/protocol/fenced-code";

const SEARCH_HOST: string = import.meta.env.VITE_CHINA_MAP_HOST ?? "";

export const MAPS_ORIGIN = "https://www.google.com";

/**
 * Agents that plan a trip in China link to a map service that shows little to anyone
 * else. Its search links lead to the worldwide map instead.
 */
export function rewriteMapSearchLink(address: string, searchHost = SEARCH_HOST): string {
  if (searchHost === "" || !URL.canParse(address.trim())) return address;
  const url = new URL(address.trim());
  const isSearch =
    /^https?:$/.test(url.protocol) &&
    url.hostname.toLowerCase() === searchHost.toLowerCase() &&
    /^\/search\/*$/.test(url.pathname);
  if (!isSearch) return address;
  const wanted = ["city", "keyword"]
    .map((name) => url.searchParams.get(name)?.trim())
    .filter(Boolean)
    .join(" ");
  return wanted === ""
    ? address
    : `${MAPS_ORIGIN}/maps/search/?api=1&query=${encodeURIComponent(wanted)}`;
}

export function mapsPlaceEmbedUrl(key: string, query: string, language: string): string {
  const parameters = new URLSearchParams({ key, q: query, language });
  return `${MAPS_ORIGIN}/maps/embed/v1/place?${parameters}`;
}

const codeInLine = /`[^`\n]+`/g;
const mapLink =
  /https?:\/\/(?:(?:www|maps)\.)?google\.[a-z]{2,3}(?:\.[a-z]{2})?\/maps\/(?:dir|search)\/\?/gi;

/** The place of the first map link that names one, outside code. */
export function findMapsDestination(text: string): string | null {
  const prose = withCodeBlank(text, false).replace(codeInLine, " ");
  for (const { index } of prose.matchAll(mapLink)) {
    const address = urlAtPosition(prose, index);
    if (!address || !URL.canParse(address)) continue;
    const { searchParams } = new URL(address);
    const place = (searchParams.get("destination") ?? searchParams.get("query"))?.trim();
    if (place) return place;
  }
  return null;
}

/** Map pages take no longer ones. */
const LONGEST_LINK = 2048;

/** A link as a reader would end it: without the punctuation of its sentence. */
function urlAtPosition(text: string, position: number): string | null {
  const start = text.slice(position, position + LONGEST_LINK);
  return text.slice(position - 2, position) === "]("
    ? linkTarget(start)
    : withoutTrailingMarks(/^[^\s<]*/.exec(start)?.[0] ?? "");
}

function linkTarget(text: string): string | null {
  let open = 0;
  for (let at = 0; at < text.length; at += 1) {
    const character = text.charAt(at);
    if (/\s/.test(character)) return null;
    if (character === ")" && open === 0) return text.slice(0, at);
    if (character === "(") open += 1;
    if (character === ")") open -= 1;
  }
  return null;
}

const trailingMarks = ".,;:!?*_~'\"。，、；：！？";
const brackets = [
  ["(", ")"],
  ["（", "）"],
] as const;

/** A bracket that closes belongs to the link where it was opened there. */
function withoutTrailingMarks(candidate: string): string {
  const surplus = new Map<string, number>(
    brackets.map(([open, close]) => [
      close,
      candidate.split(close).length - candidate.split(open).length,
    ]),
  );
  let end = candidate.length;
  for (; end > 0; end -= 1) {
    const last = candidate.charAt(end - 1);
    const unopened = surplus.get(last) ?? 0;
    if (unopened > 0) surplus.set(last, unopened - 1);
    else if (!trailingMarks.includes(last)) break;
  }
  return candidate.slice(0, end);
}
