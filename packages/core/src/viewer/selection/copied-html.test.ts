/*
 * Checks the HTML that CopiedHtml builds from runs added one by one: its limits on link and copy
 * length, and the attributes that keep formula-like cells as words.
 */
import { expect, test } from "vitest";
import { CopiedHtml } from "./copied-html.ts";

function copied(url: string, words: number): string {
  const html = new CopiedHtml();
  const parts = [{ role: "paragraph", key: 0 }] as const;
  for (let at = 0; at < words; at += 1) {
    // Alternating fonts change the marks at every word, so each one closes the link and opens it
    // again with the whole address.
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
  // An address of 8,020 letters is under the link limit of 8,192, but 10,000 of them pass 64 *
  // 1024 * 1024 letters, so the HTML is given up.
  expect(copied(address(8000), 10_000)).toBe("");
});

test("cells that begin like a formula reach spreadsheets as words, and amounts as numbers", () => {
  const html = new CopiedHtml();
  for (const [index, text] of ["=1+1", "-5", "+3-1", "Sum"].entries()) {
    const parts = [
      { role: "table", key: 0 },
      { role: "row", key: index, index },
      { role: "cell", key: index, index: 0 },
      { role: "paragraph", key: index },
    ] as const;
    // Each text is a paragraph of its own; a copy of a single paragraph would come without its
    // table.
    html.add(text, { paragraph: String(index), parts, font: "bold 12px Arial" }, "\n");
  }
  const cells = html.end().matchAll(/<td([^>]*)><b>([^<]*)/g);
  const words = ` sdnum="1033;0;@" style="mso-number-format:'\\@'"`;
  expect(Array.from(cells, ([, signs, text]) => [text, signs])).toEqual([
    ["=1+1", words],
    ["-5", ""],
    ["+3-1", words],
    ["Sum", ""],
  ]);
});
