// The stretch of a message that shows why it was found.

import { type FoundPlace, placesOf, wantedOf } from "@orvane/protocol/search-text";
import { ADDRESSES } from "./search-texts.ts";

const SNIPPET_LENGTH = 240;
/** The row of a hit is short: what was found has to stand near its beginning. */
const BEFORE = 12;
/** One letter is everywhere in a long answer. */
const MOST_PLACES = 300;

/** A single word mostly stands here, and nothing behind its first place matters. */
const BEGINNING = 4000;

export function snippetOf(words: string, query: string): string {
  if (words.length > BEGINNING && wantedOf(query).words.length === 1) {
    const line = onOneLine(words.slice(0, BEGINNING));
    const places = placesOf(line, query, 1);
    if (places.length > 0 && line.length > SNIPPET_LENGTH * 2) return around(line, places);
  }
  const line = onOneLine(words.split(ADDRESSES, 1)[0] ?? "");
  const places = placesOf(line, query, MOST_PLACES);
  if (places.length > 0) return around(line, places);
  const withAddresses = onOneLine(words);
  return around(withAddresses, placesOf(withAddresses, query, MOST_PLACES));
}

const onOneLine = (text: string) => text.replace(/\s+/g, " ").trim();

function around(line: string, places: readonly FoundPlace[]): string {
  const first = bestPlace(line, places);
  const start = first > 2 * BEFORE ? first - BEFORE : 0;
  const end = start + SNIPPET_LENGTH;
  // Pairs of surrogates stay together.
  const shown = line.slice(start, end).replace(/^[\udc00-\udfff]|[\ud800-\udbff]$/g, "");
  return `${start > 0 ? "…" : ""}${shown}${line.length > end ? "…" : ""}`;
}

/** Where the stretch with most of the different words begins. */
function bestPlace(line: string, places: readonly FoundPlace[]): number {
  const words = places.map(({ from, to }) => line.slice(from, to).toLowerCase());
  const within = new Map<string, number>();
  let best = 0;
  let most = 0;
  let after = 0;
  for (const [index, { from }] of places.entries()) {
    for (; after < places.length; after += 1) {
      const place = places[after];
      const word = words[after] ?? "";
      if (!place || place.to > from + SNIPPET_LENGTH - BEFORE) break;
      within.set(word, (within.get(word) ?? 0) + 1);
    }
    if (within.size > most) {
      most = within.size;
      best = from;
    }
    const word = words[index] ?? "";
    const left = (within.get(word) ?? 0) - 1;
    if (left > 0) within.set(word, left);
    else within.delete(word);
  }
  return best;
}
