// Emoji with the words that find them. The words come from all languages of the interface,
// so that a search works whichever it has.

import { foldForSearch } from "@orvane/protocol/search-text";

interface EmojiRecord {
  readonly hexcode: string;
  readonly label: string;
  readonly tags?: readonly string[];
  readonly group?: number;
  readonly order?: number;
  readonly unicode: string;
}

export const EMOJI_CATEGORIES = [
  "smileys",
  "people",
  "animals",
  "food",
  "travel",
  "activities",
  "objects",
  "symbols",
  "flags",
] as const;

export type EmojiCategoryId = (typeof EMOJI_CATEGORIES)[number];

export interface EmojiEntry {
  readonly emoji: string;
  /** What it is called, in each language and between colons; a line each. */
  readonly names: string;
  /** These, and all words that have to do with it. */
  readonly key: string;
}

export interface EmojiCategory {
  readonly id: EmojiCategoryId;
  readonly emojis: readonly EmojiEntry[];
}

type Words = Pick<EmojiRecord, "hexcode" | "label" | "tags">;

/** The short names of each emoji, by its code. */
type ShortNames = Readonly<Record<string, string | readonly string[]>>;

/**
 * Some are listed with a sign that asks for their picture, though they have no other face. Without
 * it they are the same that keyboards and the quick reactions give, and are counted together.
 */
const plainForm = (emoji: string) => emoji.replace(/^(\p{Emoji_Presentation})\ufe0f$/u, "$1");

const linesOf = (words: readonly string[]) =>
  words.length > 0 ? `\n${words.map((word) => foldForSearch(word)).join("\n")}\n` : "";

function mergeEmojiData(
  english: readonly EmojiRecord[],
  shortNames: ShortNames,
  ...extras: readonly (readonly Words[])[]
): readonly EmojiCategory[] {
  const languages = extras.map(
    (records) => new Map(records.map((record) => [record.hexcode, record])),
  );
  const sorted = english.toSorted(
    (left, right) => (left.order ?? Infinity) - (right.order ?? Infinity) || 0,
  );
  const entryOf = (record: EmojiRecord): EmojiEntry => {
    const records = [record, ...languages.flatMap((one) => one.get(record.hexcode) ?? [])];
    const short = [shortNames[record.hexcode] ?? []].flat().map((name) => name.replace(/_/g, " "));
    const names = linesOf([...records.map(({ label }) => label), ...short]);
    const tags = linesOf(records.flatMap((one) => one.tags ?? []));
    return { emoji: plainForm(record.unicode), names, key: names + tags };
  };
  return EMOJI_CATEGORIES.map((id, at) => {
    // Group 2 holds parts of other emoji, which nobody picks.
    const wanted = at < 2 ? at : at + 1;
    return { id, emojis: sorted.filter(({ group }) => group === wanted).map(entryOf) };
  });
}

/** Many machines have no picture for the newest ones: they would see a box. */
const NEWEST_VERSION = 15.1;

let loading: Promise<readonly EmojiCategory[]> | undefined;

export function loadEmojiData(): Promise<readonly EmojiCategory[]> {
  loading ??= Promise.all([
    import("emojibase-data/versions/emoji.json"),
    import("emojibase-data/en/compact.json"),
    import("emojibase-data/en/shortcodes/github.json"),
    import("emojibase-data/zh/compact.json"),
    import("emojibase-data/zh-hant/compact.json"),
    import("emojibase-data/th/compact.json"),
    import("emojibase-data/ko/compact.json"),
    import("emojibase-data/ja/compact.json"),
    import("emojibase-data/es/compact.json"),
    import("emojibase-data/pt/compact.json"),
  ]).then(([versions, english, shortNames, ...extras]) => {
    const tooNew = new Set(
      Object.entries(versions.default as Readonly<Record<string, readonly string[]>>)
        .filter(([version]) => Number(version) > NEWEST_VERSION)
        .flatMap(([, hexcodes]) => hexcodes),
    );
    return mergeEmojiData(
      (english.default as EmojiRecord[]).filter(({ hexcode }) => !tooNew.has(hexcode)),
      shortNames.default as ShortNames,
      ...extras.map((extra) => extra.default as Words[]),
    );
  });
  return loading;
}

/** First what is called so, then what has the whole words, then what has their beginnings. */
export function searchEmoji(
  categories: readonly EmojiCategory[],
  query: string,
): readonly EmojiEntry[] {
  const wanted = foldForSearch(query.replace(/[:_]/g, " ")).trim();
  if (wanted === "") return [];
  const all = categories.flatMap(({ emojis }) => emojis);
  const words = wanted.split(" ");
  const found = ranked(all, wanted, words);
  // One word of "thank you" is enough.
  return found.length > 0 ? found : ranked(all, wanted, words.slice(0, 1));
}

function ranked(
  emojis: readonly EmojiEntry[],
  wanted: string,
  words: readonly string[],
): readonly EmojiEntry[] {
  const ranks = emojis.flatMap((entry) => {
    const rank = entry.names.includes(`\n${wanted}\n`)
      ? 0
      : Math.max(...words.map((word) => rankOf(entry, word)));
    return rank < Infinity ? [{ entry, rank }] : [];
  });
  return ranks.toSorted((left, right) => left.rank - right.rank).map(({ entry }) => entry);
}

function rankOf({ emoji, key }: EmojiEntry, word: string): number {
  if (foldForSearch(emoji) === word) return 0;
  let rank = Infinity;
  for (let at = key.indexOf(word); at >= 0; at = key.indexOf(word, at + 1)) {
    const begins = isBetweenWords(key[at - 1]);
    if (begins && isBetweenWords(key[at + word.length])) return 1;
    rank = begins ? 2 : Math.min(rank, 3);
  }
  return rank;
}

const isBetweenWords = (character = " ") => /[\s\-:,]/.test(character);

export const QUICK_REACTIONS = ["👍", "❤️", "😂", "🎉", "👀", "✅", "🙏", "🔥"] as const;
