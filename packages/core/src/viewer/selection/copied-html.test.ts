import { expect, test } from "vitest";
import { CopiedHtml } from "./copied-html.ts";

function copied(url: string, words: number): string {
  const html = new CopiedHtml();
  const parts = [{ role: "paragraph", key: 0 }] as const;
  for (let at = 0; at < words; at += 1) {
    const font = at % 2 === 0 ? "12px Arial" : "bold 12px Arial";
    html.add("a", { paragraph: "0", parts, font, link: { kind: "external", url } }, "");
  }
  return html.end();
}

test("many words that lead to a long address make no copy without an end", () => {
  const address = (letters: number) => `https://example.org/${"a".repeat(letters)}`;
  expect(copied(address(9), 2)).toBe(
    `<a href="${address(9)}">a</a><a href="${address(9)}"><b>a</b></a>`,
  );
  expect(copied(address(100_000), 3)).toBe("a<b>a</b>a");
  expect(copied(address(8000), 10_000)).toBe("");
});
