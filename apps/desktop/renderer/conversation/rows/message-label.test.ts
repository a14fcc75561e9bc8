/*
 * Pins down how a message is shortened and turned into speech. Raw text goes to beginningOf with a
 * limit of 28, long markdown goes to newsOf, and a message with figures goes through
 * messageAsHeard first, whose result newsOf then flattens to one line.
 */
import { expect, test } from "vitest";
import { messageAsHeard, messageToMarkdown } from "../blocks/message-markdown.ts";
import { beginningOf, newsOf } from "./message-label.ts";

// At 28 the second text is inside "37.9", which starts at 26, so the cut falls before it; in the
// third the next sentence starts at 21, past half of 28.
test.each([
  ["a short text is whole", "Up 37.9 %.", "Up 37.9 %."],
  ["a number isn't halved", "Sign-ups and share are up 37.9 % here", "Sign-ups and share are up…"],
  [
    "a sentence that is long enough ends it",
    "It went up by a lot. Then it fell",
    "It went up by a lot. …",
  ],
  ["words without blanks are kept whole", `${"東京".repeat(14)}駅`, `${"東京".repeat(14)}…`],
  ["one long word is cut all the same", "a".repeat(40), `${"a".repeat(28)}…`],
])("%s", (_name, text, beginning) => {
  expect(beginningOf(text, 28)).toBe(beginning);
});

test("a long answer is read to its end, without the marks of its markdown", () => {
  const whole = newsOf(`${"**So** many apples\n\n".repeat(200)}${"a".repeat(2500)} *end*`);
  expect(whole).toMatch(/^So many apples So .* a{2500} end$/);
  expect(whole.match(/So many apples/g)).toHaveLength(200);
  // A star with no partner is text, not a mark, and stays.
  expect(newsOf(`${"apples ".repeat(60)}5 *`)).toMatch(/5 \*$/);
  // 100,000 characters, of which newsOf reads the first 10,000.
  const book = newsOf("**So** many apples. ".repeat(5000));
  expect(book).toMatch(/ So many apples\. …$/);
  expect(book.length).toBeLessThan(10_000);
});

test("figures are heard where they stand, and a broken one costs no other its words", () => {
  const message = {
    blocks: [
      { type: "text", text: "Thursday did it." },
      {
        type: "metric",
        items: [{ label: "Sign-ups", value: "1,284", trend: "down", deltaPct: 18 }],
      },
      { type: "metric", items: null as never },
      { type: "chart", kind: "bars", label: "A day", data: [9, 12], labels: ["Mon", "Tue"] },
      { type: "heading", text: "Why" },
    ],
  } as const;
  expect(newsOf(messageAsHeard(message))).toBe(
    "Thursday did it. Sign-ups: 1,284, −18%. A day: Mon 9, Tue 12 Why",
  );
  expect(messageToMarkdown(message)).toBe("Thursday did it.\n\n## Why");
});
