// Links to maps: where they lead, and what place a message speaks of.

import { placesIn } from "@orvane/protocol/prose/places";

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

const mapLink =
  /^https?:\/\/(?:(?:www|maps)\.)?google\.[a-z]{2,3}(?:\.[a-z]{2})?\/maps\/(?:dir|search)\/\?/i;

/** The place of the first map link that names one, outside code. */
export function findMapsDestination(text: string): string | null {
  for (const { kind, start, end } of placesIn(text, /google\.[a-z.]+\/maps\//i, false)) {
    const address = kind === "address" ? text.slice(start, end) : "";
    if (!mapLink.test(address) || !URL.canParse(address)) continue;
    const { searchParams } = new URL(address);
    const place = (searchParams.get("destination") ?? searchParams.get("query"))?.trim();
    if (place) return place;
  }
  return null;
}
