import { type MessageCatalog, translate } from "@orvane/protocol/i18n/messages";
import { expect, test } from "vitest";
import { englishCatalog } from "./catalogs/en.ts";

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
