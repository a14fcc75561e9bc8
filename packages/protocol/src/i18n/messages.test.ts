/*
 * Tables check which supported code a tag or a list of tags leads to, and what is shown for
 * messages that compile, fail to compile or are missing. No case expects an error, since each of
 * them must still give a string. The numbers rest on the separators in the platform's Intl data.
 */
import { describe, expect, test } from "vitest";
import { normalizeLocale, systemLocale } from "./locales.ts";
import { formatMessage, translate } from "./messages.ts";

test.each([
  ["zh-TW", "zh-HK"],
  ["zh_Hant_TW", "zh-HK"],
  ["ZH-hk", "zh-HK"],
  ["zh-Hans-HK", "zh-CN"],
  ["zh", "zh-CN"],
  ["pt-BR", "pt"],
  [" ja-JP ", "ja"],
  ["EN_gb", "en"],
  ["fr-FR", "en"],
  [undefined, "en"],
])("%s is read as %s", (tag, code) => {
  expect(normalizeLocale(tag)).toBe(code);
});

// A tag that falls back to "en" without being English is passed over, as "yue-Hant-HK" is, while
// "en-GB" ends the search before "ja-JP".
test.each([
  [["ca-ES", "es-ES", "en-US"], "es"],
  [["yue-Hant-HK", "zh-Hant-HK"], "zh-HK"],
  [["de-DE", "en-GB", "ja-JP"], "en"],
  [["fr-FR"], "en"],
  [[], "en"],
])("whoever prefers %o reads %s", (preferred, code) => {
  expect(systemLocale(preferred)).toBe(code);
});

describe("messages", () => {
  // "{{name}}" and "{name" don't parse, so plain replacement takes over: it fills closed
  // placeholders that have a value and leaves the rest as written.
  test.each([
    ["{count, plural, =0 {none} one {# file} other {# files}}", { count: 1200 }, "1,200 files"],
    ["{kind, select, a {A} other {?}}", { kind: "b" }, "?"],
    ["<b>{name}</b> isn't here", { name: "Mo" }, "<b>Mo</b> isn't here"],
    ["{{name}} and {other}", { name: "Mo" }, "Mo and {other}"],
    ["{name", { name: "Mo" }, "{name"],
    ["plain # and '", undefined, "plain # and '"],
  ])("%s", (text, values, shown) => {
    expect(formatMessage(text, values, "en")).toBe(shown);
  });

  // Spanish groups digits only from five on, so 12,000 shows the point where 1,200 would not.
  test.each([
    ["en", "Max 1.4 MB of 12,000"],
    ["es", "Max 1,4 MB of 12.000"],
  ])("numbers that a message only names are written as in %s", (code, shown) => {
    expect(formatMessage("Max {mb} MB of {all}", { mb: 1.4, all: 12_000 }, code)).toBe(shown);
  });

  test("a text comes from its language, then from English, then shows its key", () => {
    // The empty "b" counts as missing in Japanese, and "toString" is inherited, not a catalog's
    // own key.
    const catalogs = { en: { a: "{n} days", b: "b" }, ja: { a: "{n}日", b: "" } };
    expect(translate(catalogs, "ja", "a", { n: 3 })).toBe("3日");
    expect(translate(catalogs, "ja", "b")).toBe("b");
    expect(translate(catalogs, "fr", "a", { n: 3 })).toBe("3 days");
    expect(translate(catalogs, "ja", "toString")).toBe("toString");
  });
});
