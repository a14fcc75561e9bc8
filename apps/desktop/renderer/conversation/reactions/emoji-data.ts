// Emoji with the words that find them. The words come from five languages, so that
// a search works whatever language the interface has.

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
  readonly key: string;
}

export interface EmojiCategory {
  readonly id: EmojiCategoryId;
  readonly emojis: readonly EmojiEntry[];
}

/** Group 2 holds parts of other emoji, which nobody picks. */
const categoryOfGroup: Readonly<Record<number, EmojiCategoryId>> = {
  0: "smileys",
  1: "people",
  3: "animals",
  4: "food",
  5: "travel",
  6: "activities",
  7: "objects",
  8: "symbols",
  9: "flags",
};

type Words = Pick<EmojiRecord, "hexcode" | "label" | "tags">;

function mergeEmojiData(
  english: readonly EmojiRecord[],
  ...extras: readonly (readonly Words[])[]
): readonly EmojiCategory[] {
  const languages = extras.map(
    (records) => new Map(records.map((record) => [record.hexcode, record])),
  );
  const sorted = english.toSorted(
    (left, right) => (left.order ?? Infinity) - (right.order ?? Infinity) || 0,
  );
  const entryOf = (record: EmojiRecord): EmojiEntry => {
    const words = [record, ...languages.map((language) => language.get(record.hexcode))].flatMap(
      (one) => (one ? [one.label, ...(one.tags ?? [])] : []),
    );
    return { emoji: record.unicode, key: words.filter(Boolean).join(" ").toLowerCase() };
  };
  return EMOJI_CATEGORIES.map((id) => ({
    id,
    emojis: sorted
      .filter(({ group }) => group !== undefined && categoryOfGroup[group] === id)
      .map(entryOf),
  }));
}

/** Many machines have no picture for the newest ones: they would see a box. */
const NEWEST_VERSION = 15.1;

let loading: Promise<readonly EmojiCategory[]> | undefined;

export function loadEmojiData(): Promise<readonly EmojiCategory[]> {
  loading ??= Promise.all([
    import("emojibase-data/versions/emoji.json"),
    import("emojibase-data/en/compact.json"),
    import("emojibase-data/zh/compact.json"),
    import("emojibase-data/zh-hant/compact.json"),
    import("emojibase-data/th/compact.json"),
    import("emojibase-data/ko/compact.json"),
  ]).then(([versions, english, ...extras]) => {
    const tooNew = new Set(
      Object.entries(versions.default as Readonly<Record<string, readonly string[]>>)
        .filter(([version]) => Number(version) > NEWEST_VERSION)
        .flatMap(([, hexcodes]) => hexcodes),
    );
    return mergeEmojiData(
      (english.default as EmojiRecord[]).filter(({ hexcode }) => !tooNew.has(hexcode)),
      ...extras.map((extra) => extra.default as Words[]),
    );
  });
  return loading;
}

export function searchEmoji(
  categories: readonly EmojiCategory[],
  query: string,
): readonly EmojiEntry[] {
  const tokens = query.trim().toLowerCase().split(/\s+/).filter(Boolean);
  if (tokens.length === 0) return [];
  return categories
    .flatMap(({ emojis }) => emojis)
    .filter(({ emoji, key }) => tokens.every((token) => key.includes(token) || emoji === token));
}

export const QUICK_REACTIONS = ["👍", "❤️", "😂", "🎉", "👀", "✅", "🙏", "🔥"] as const;
