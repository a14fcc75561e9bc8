/*
 * Runs the real emoji data through the loader and the search. Two tests compare the loaded
 * categories with a packed list and with the quick reactions, the other two check what a query
 * finds and how early.
 */
import { readFileSync } from "node:fs";
import { brotliDecompressSync } from "node:zlib";
import { expect, test } from "vitest";
import { loadEmojiData, QUICK_REACTIONS, searchEmoji } from "./emoji-data.ts";

/** One character may be written with or without the sign that asks for its picture. */
const plain = (emoji: string) => emoji.replaceAll("\ufe0f", "");

test("Every emoji that Unicode lists without a skin tone is in exactly one category", async () => {
  const file = new URL("fixtures/base-emoji.txt.br", import.meta.url);
  const listed = brotliDecompressSync(readFileSync(file)).toString().split(" ");
  const shown = (await loadEmojiData()).flatMap(({ emojis }) => emojis.map(({ emoji }) => emoji));
  // Counting catches both mistakes: a missing emoji gives undefined and a repeated one gives 2,
  // and neither is 1.
  const times = new Map<string, number>();
  for (const emoji of shown.map(plain)) times.set(emoji, (times.get(emoji) ?? 0) + 1);
  expect(listed.filter((emoji) => times.get(plain(emoji)) !== 1)).toEqual([]);
});

// Compared without `plain`, so a heart that differs only in its picture sign fails.
test("The quick reactions are the very ones of the picker, and not their twins", async () => {
  const listed = (await loadEmojiData()).flatMap(({ emojis }) => emojis.map(({ emoji }) => emoji));
  expect(QUICK_REACTIONS.filter((emoji) => !listed.includes(emoji))).toEqual([]);
});

test.each([
  ["two words that both fit", "party pop", "🎉"],
  ["a word of another language", "ดอกไม้ไฟ", "🎇"],
  ["the emoji itself", " 🦔 ", "🦔"],
])("It is found by %s", async (_name, query, emoji) => {
  const found = searchEmoji(await loadEmojiData(), query);
  expect(found.map((entry) => entry.emoji)).toContain(emoji);
  // The limit keeps a query from passing by matching nearly everything.
  expect(found.length).toBeLessThan(20);
});

test.each([
  ["cat", "🐈"],
  ["ok", "👌"],
  ["fire", "🔥"],
  ["thank you", "🙏"],
  ["thumbsup", "👍"],
  [":tada:", "🎉"],
  ["corazón rojo", "❤"],
  ["coracao vermelho", "❤"],
  ["赤いハート", "❤"],
])("%s finds %s among the first", async (query, emoji) => {
  // Only the first five count, so this tests the ranking too.
  const found = searchEmoji(await loadEmojiData(), query).slice(0, 5);
  expect(found.map((entry) => plain(entry.emoji))).toContain(emoji);
});
