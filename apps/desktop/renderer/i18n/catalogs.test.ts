import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { desktopCatalogs } from "@orvane/protocol/i18n/desktop/catalogs";
import { type MessageCatalog, translate } from "@orvane/protocol/i18n/messages";
import { expect, test } from "vitest";
import { englishCatalog } from "./catalogs/en.ts";

const sources = ["renderer", "shell"].flatMap((folder) => {
  const root = join(import.meta.dirname, "../..", folder);
  return readdirSync(root, { recursive: true, encoding: "utf8" })
    .filter((name) => /\.tsx?$/.test(name) && !/\.test\.|catalogs|i18n.desktop/.test(name))
    .map((name) => readFileSync(join(root, name), "utf8"));
});

test("Every text that the code names in full is in the English catalog", () => {
  const areas = "desktop|settings|workspace|common|agent-marketplace|onboarding|website";
  const literal = new RegExp(
    `(?<!useNamespacedT\\()"((?:${areas})\\.[\\w-]+(?:\\.[\\w-]+)*)"`,
    "g",
  );
  const named = new Set(
    sources.flatMap((text) => [...text.matchAll(literal)].map(([, key]) => key ?? "")),
  );
  // Names of operations of the core have the same form.
  const operations = /^(?:settings|workspace)\.[a-z]+[A-Z]\w*$|^workspace\.(?:activate|list)$/;
  const missing = [...named].filter((key) => !(key in englishCatalog) && !operations.test(key));
  expect(named.size).toBeGreaterThan(300);
  expect(missing).toEqual([]);
});

const argument = /\{(\w+)/g;

function argumentsOf(message: string): string[] {
  return [...new Set([...message.matchAll(argument)].map(([, name]) => name ?? ""))].sort();
}

test("Every message formats, and says what it is given", () => {
  const catalog: MessageCatalog = englishCatalog;
  for (const [key, message] of Object.entries(catalog)) {
    expect(message.trim(), key).not.toBe("");
    const values = Object.fromEntries(argumentsOf(message).map((name) => [name, 2]));
    const text = translate({ en: catalog }, "en", key, values);
    expect(text, key).not.toContain("{");
    expect(text, key).not.toBe(key);
  }
});

test("The shell's texts have the same keys and arguments in each language", () => {
  const english = Object.entries(desktopCatalogs.en ?? {});
  expect(Object.keys(desktopCatalogs)).toHaveLength(8);
  for (const [language, catalog = {}] of Object.entries(desktopCatalogs)) {
    expect(Object.keys(catalog), language).toEqual(english.map(([key]) => key));
    for (const [key, message] of english) {
      expect(argumentsOf(catalog[key] ?? ""), `${language} ${key}`).toEqual(argumentsOf(message));
    }
  }
});
