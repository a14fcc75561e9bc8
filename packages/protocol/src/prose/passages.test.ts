/*
 * Checks how a text is cut into passages: which become plain for costing too much, that the pieces
 * join to the same text, and that huge inputs stay within a processor time limit. The shared
 * samples are repeated until they pass the cutter's bounds on length, marks, depth or cells.
 */
import { describe, expect, test } from "vitest";
import { watchProcessor } from "../../../../scripts/processor-time.ts";
import { passagesOf, stretchesOf } from "./passages.ts";

const kindsOf = (text: string) => [...new Set(passagesOf(text).map(({ kind }) => kind))].sort();
const answer = "A **bold** word, `code` and [a link](https://a.example).\n\n- one\n- two\n\n";
const heading = "|Name|Sum|\n|-|-:|\n";

describe("what would cost the parser too much stands as it was written", () => {
  // One broken bound is enough. In the stepped list the line with 48 blanks has depth 1 + 48 / 2 =
  // 25, one more than allowed.
  test.each([
    ["nested lists", `${"- ".repeat(1100)}x`],
    [
      "lists that step in",
      Array.from({ length: 60 }, (_, at) => `${"  ".repeat(at)}- x`).join("\n"),
    ],
    ["nested lists with numbers", `${"1. ".repeat(1100)}x`],
    ["nested lists behind an old line break", `x\r${"- ".repeat(1100)}x`],
    ["nested quotes", `${"> ".repeat(2000)}x`],
    ["marks in one paragraph", "*a_ ".repeat(15_000)],
    ["marks in the lines of one paragraph", `|${"*a_ ".repeat(20)}\n`.repeat(300)],
    ["links that never end", "[a](".repeat(20_000)],
    ["marks behind a fence in a quote", `> \`\`\`\n${"*a_ ".repeat(900)}`],
  ])("%s", (_name, text) => {
    expect(kindsOf(text)).toContain("plain");
  });

  // These are long but cheap. Each table row has six marks, so some 170 rows would pass 1000 if
  // the count didn't begin anew at every row.
  test.each([
    ["an ordinary answer", answer],
    ["a long report", answer.repeat(2000)],
    ["a long table", heading + "|**Ann**|`5`|\n".repeat(3000)],
    ["a long list", "- **one** `two`\n".repeat(3000)],
    ["a script", `\`\`\`sh\n${"echo $a | sed 's/[*_]//' > $b\n".repeat(500)}\`\`\`\nDone.`],
  ])("but not %s", (_name, text) => {
    expect(kindsOf(text)).toEqual(["markdown"]);
  });
});

test("no character is lost, and ten million of them are cut in moments", () => {
  const code = `\`\`\`\n${"x".repeat(100_000)}\n\`\`\`\n`;
  for (const text of [
    "",
    "\n",
    "a\r\nb",
    code + answer,
    "😀".repeat(9000),
    "a\n\n".repeat(20_000),
    `a${"\n ".repeat(9000)}b`,
  ]) {
    const passages = passagesOf(text);
    expect(passages.map((passage) => passage.text).join("")).toBe(text);
    // Joined text alone wouldn't reveal a wrong start.
    for (const { start, text: part } of passages) expect(text.startsWith(part, start)).toBe(true);
  }
  const workedMs = watchProcessor();
  for (const part of ["x", " ", "[", "> ", "\n", "a\n\n", "```md\n```a\n```\n"])
    expect(stretchesOf(passagesOf(part.repeat(1e7 / part.length))).length).toBeLessThan(1000);
  expect(workedMs()).toBeLessThan(20_000);
});

test("a table that goes on keeps its heading", () => {
  // With two cells a row, the bound of 1000 cells ends the first passage after about 500 rows, in
  // the middle of the table.
  const [, second] = passagesOf(heading + "|Ann|5|\n".repeat(1000));
  expect(second).toMatchObject({ kind: "markdown", head: heading });
});

test("a page of markdown that is shown as code isn't cut where code in it ends", () => {
  // If the inner fence ended the outer code, the definition of "guide" would begin a passage of
  // its own.
  const part = "Run it:\n\n```sh\nnpm start\n```\n\n[guide]: https://a.example\n\n";
  const page = `\`\`\`md\n${part.repeat(20)}\`\`\`\n`;
  expect(passagesOf(`${page}\n[x]: https://a.example\n`)[0]?.text).toBe(`${page}\n`);
  // While it arrives, it is one as well.
  expect(passagesOf(page.slice(0, -5), true)).toHaveLength(1);
});
