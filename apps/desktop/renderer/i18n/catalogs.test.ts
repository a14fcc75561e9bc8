/*
 * Checks the texts of the offered languages against the formatter and against each other. The
 * tests that run per language load its texts first and then read them from pageCatalogs. Argument
 * names are picked out of the raw messages, both to fill them with values and to compare a text
 * with its twin for home.
 */
import { type MessageCatalog, translate } from "@orvane/protocol/i18n/messages";
import { expect, test } from "vitest";
import { loadTexts, offeredLocales, pageCatalogs } from "./catalogs/page-catalogs.ts";

/**
 * Takes the word right after a brace: "{count, plural, one {# agent} other {# agents}}" gives only
 * "count", as "#" is no word character. matchAll throws without the g flag.
 */
const argument = /\{(\w+)/g;

/**
 * Without repeats and sorted, so two messages compare equal whatever the order of their arguments.
 */
function argumentsOf(message: string): string[] {
  return [...new Set([...message.matchAll(argument)].map(([, name]) => name ?? ""))].sort();
}

test.each(offeredLocales)(
  "$nativeLabel: every message formats, and says what it is given",
  async ({ code }) => {
    await loadTexts(code);
    const catalog: MessageCatalog = pageCatalogs[code] ?? {};
    for (const [key, message] of Object.entries(catalog)) {
      expect(message.trim(), key).not.toBe("");
      const values = Object.fromEntries(argumentsOf(message).map((name) => [name, 2]));
      const text = translate({ [code]: catalog }, code, key, values);
      expect(text, key).not.toContain("{");
      // A result equal to the key would mean that no text was found for it.
      expect(text, key).not.toBe(key);
    }
  },
);

test.each(offeredLocales)(
  "$nativeLabel: who connects a computer is sent to a page that is there",
  async ({ code }) => {
    await loadTexts(code);
    const texts: MessageCatalog = pageCatalogs[code] ?? {};
    for (const key of ["detail_here", "detail_shared"])
      expect(texts[`desktop.host_confirm.${key}`]).toContain(texts["settings.computers.title"]);
  },
);

test("a text's twin for home is given what the text itself is given", () => {
  // If a twin's key has no text, "{missing}" stands in, so even a twin without arguments fails.
  const english: MessageCatalog = pageCatalogs.en ?? {};
  for (const [key, message] of Object.entries(english).filter(([key]) =>
    key.startsWith("at_home."),
  ))
    expect(argumentsOf(message), key).toEqual(
      argumentsOf(english[key.slice("at_home.".length)] ?? "{missing}"),
    );
});

// In the first case the noun follows max, not count: 0 of 1 is still "uso".
test.each([
  ["es", "workspace.uses_of", { count: 0, max: 1 }, "0 de 1 uso"],
  ["es", "settings.scheduled.runs_left", { count: 1 }, "queda 1"],
  ["pt", "workspace.uses", { count: 1 }, "1 uso"],
  ["pt", "settings.billing.credits_history_loaded", { count: 2 }, "2 carregados"],
])("%s: %s agrees with its number", async (code, key, values, shown) => {
  await loadTexts(code);
  expect(translate(pageCatalogs, code, key, values)).toBe(shown);
});
