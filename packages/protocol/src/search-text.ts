// People remember that something was said, not how it was written. Texts, names and what is
// typed to find them are all brought to one plain form, and compared in it. What was found is
// shown in the original, so each character of the plain form knows its place there. Documents are
// searched more closely: there capital letters and accents may count.

/** Russian readers take "й" for a letter of its own. */
const ACCENTED =
  /[\u00c0-\u024f\u0370-\u0390\u03aa-\u03b0\u03ca-\u040f\u0450-\u04ff\u0622-\u0626\u1e00-\u1fff]/g;
const MARKS = /([\p{sc=Latin}\p{sc=Greek}\p{sc=Cyrillic}\p{sc=Arabic}\p{sc=Hebrew}])\p{M}+/gu;
/** They are seen by nobody: soft hyphens, joiners, the direction of a text. */
const UNSEEN = /[\p{Default_Ignorable_Code_Point}\u0640]+/gu;

/** Letters and signs that no normal form brings together. */
const alike: Readonly<Record<string, string>> = {
  ß: "ss",
  ı: "i",
  ł: "l",
  ø: "o",
  đ: "d",
  ð: "d",
  þ: "th",
  æ: "ae",
  œ: "oe",
  ħ: "h",
  ς: "σ",
  "−": "-",
  "´": "'",
  "`": "'",
  "‘": "'",
  "’": "'",
  "‚": "'",
  "‛": "'",
  ʼ: "'",
  ʻ: "'",
  "′": "'",
  "‹": "'",
  "›": "'",
  "“": '"',
  "”": '"',
  "„": '"',
  "‟": '"',
  "«": '"',
  "»": '"',
  "″": '"',
};
const ALIKE = new RegExp(`[${Object.keys(alike).join("")}]`, "giu");
const DASHES = /\p{Pd}/gu;
const PLAIN = /^[\x20-\x5f\x61-\x7e]*$/;

/**
 * Signs above and below one letter are put into an order, which costs the square of their number.
 * Texts that are exchanged safely have a joiner, which nobody sees, behind thirty of them.
 */
export const withFewMarks = (text: string): string =>
  text.length > 30 ? text.replace(/\p{M}{30}(?=\p{M})/gu, "$&\u034f") : text;

/** The form in which texts, names and queries are compared. */
export function foldForSearch(text: string): string {
  if (PLAIN.test(text)) return foldForDocuments(text).toLowerCase();
  return withUsualSigns(
    withFewMarks(text)
      .replaceAll("´", "'")
      .normalize("NFKD")
      .toLowerCase()
      .replace(UNSEEN, "")
      .replace(MARKS, "$1")
      .normalize("NFC"),
  );
}

/** The form in which documents are compared. Accents are signs of their own: "é" begins with "e". */
export function foldForDocuments(text: string): string {
  if (PLAIN.test(text)) return text.replace(/ {2,}/g, " ");
  return withUsualSigns(
    withFewMarks(text)
      .replaceAll("´", "'")
      .normalize("NFKC")
      .replace(UNSEEN, "")
      .replace(ACCENTED, (letter) => letter.normalize("NFD")),
  );
}

function withUsualSigns(text: string): string {
  const usual = (sign: string) => {
    const small = sign.toLowerCase();
    const plain = alike[small] ?? small;
    return sign === small ? plain : plain.toUpperCase();
  };
  return text.replace(ALIKE, usual).replace(DASHES, "-").replace(/\s+/g, " ");
}

export interface Wanted {
  /** All that was typed, as it stands there; empty where some of it stands in quotes. */
  readonly phrase: string;
  /** Single words, and what stands in quotes. */
  readonly words: readonly string[];
}

const MOST_WORDS = 40;

export function wantedOf(query: string): Wanted {
  const folded = foldForSearch(query).trim();
  const parts = folded.split('"');
  const words = parts.flatMap((part, index) =>
    // The last quote may still lack the one that closes it.
    index % 2 === 1 && index < parts.length - 1 ? [part.trim()] : part.split(" ").map(withoutStars),
  );
  const wanted = [...new Set(words.filter(Boolean))].slice(0, MOST_WORDS);
  if (wanted.length === 0) return { phrase: folded, words: folded ? [folded] : [] };
  return { phrase: parts.length < 3 ? folded.replaceAll('"', "").trim() : "", words: wanted };
}

/** Stressed words are copied with the stars that nobody sees in a message. */
const withoutStars = (word: string) => word.replace(/^\*+(?=[^*])/, "").replace(/([^*])\*+$/, "$1");

/** Whether somebody or something is named so: each typed word is in one of its texts. */
export function nameFilter(query: string): (...texts: readonly (string | null)[]) => boolean {
  const { words } = wantedOf(query);
  return (...texts) => {
    if (words.length === 0) return true;
    const folded = foldForSearch(texts.join("\n"));
    return words.every((word) => folded.includes(word));
  };
}

export interface FoundPlace {
  readonly from: number;
  readonly to: number;
}

/** Where the text has the whole phrase, or else each of the words; in their order, apart. */
export function placesOf(text: string, query: string, most = Infinity): readonly FoundPlace[] {
  const { phrase, words } = wantedOf(query);
  const folded = foldForSearch(text);
  const terms = phrase && folded.includes(phrase) ? [phrase] : words;
  const found = terms.flatMap((term) => occurrences(folded, term));
  if (found.length === 0) return [];
  const apart: { from: number; to: number }[] = [];
  for (const place of found.toSorted((left, right) => left.from - right.from)) {
    const last = apart.at(-1);
    if (last && place.from < last.to) last.to = Math.max(last.to, place.to);
    else apart.push({ ...place });
  }
  return inOriginal(text, apart.slice(0, most));
}

function occurrences(folded: string, term: string): FoundPlace[] {
  const found: FoundPlace[] = [];
  for (let at = folded.indexOf(term); at >= 0; at = folded.indexOf(term, at + term.length))
    found.push({ from: at, to: at + term.length });
  return found;
}

/**
 * What is folded by itself: a letter with its marks, a Korean syllable in its parts, or letters
 * of which each stays one.
 */
const PIECE =
  /[\x21-\x5f\x61-\x7e\u3041-\u3096\u30a1-\u30fa\u4e00-\u9fff]+(?![\p{M}\p{Default_Ignorable_Code_Point}\uff9e\uff9f])|[\u1100-\u11ff\u3131-\u318e\uffa0-\uffdc]+|.[\p{M}\p{Default_Ignorable_Code_Point}\uff9e\uff9f]*/gsu;

/** The places are those in the folded text, in their order. */
export function inOriginal(
  text: string,
  places: readonly FoundPlace[],
  fold = foldForSearch,
): FoundPlace[] {
  const found: FoundPlace[] = [];
  let next = 0;
  let from: number | undefined;
  let at = 0;
  let isAfterBlank = false;
  const known = new Map<string, string>();
  for (const { 0: piece, index } of text.matchAll(PIECE)) {
    const folded = known.get(piece) ?? fold(piece);
    known.set(piece, folded);
    // Blanks that follow each other are one.
    const length = folded.length - Number(isAfterBlank && folded.startsWith(" "));
    if (folded) isAfterBlank = folded.endsWith(" ");
    const isEven = folded.length === piece.length;
    for (let place = places[next]; place; place = places[next]) {
      if (from === undefined) {
        if (place.from >= at + length) break;
        from = index + (isEven ? Math.max(0, place.from - at) : 0);
      }
      if (place.to > at + length) break;
      const to = index + (isEven ? place.to - at : piece.length);
      // An "s" is found once in "ß".
      if (found.at(-1)?.to !== to) found.push({ from, to });
      from = undefined;
      next += 1;
    }
    if (next === places.length) break;
    at += length;
  }
  return found;
}
