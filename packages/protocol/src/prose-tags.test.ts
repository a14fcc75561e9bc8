/*
 * Runs agents' markdown through withoutTags and answerAsRead, comparing the text that comes out,
 * and times the first on tags that nothing closes.
 */
import { expect, test } from "vitest";
import { watchProcessor } from "../../../scripts/processor-time.ts";
import { answerAsRead, withoutTags } from "./prose-tags.ts";

test.each([
  ['<p align="center"><b>Plan</b> for H<sub>2</sub>O</p>', "Plan for H2O"],
  ['<img src="a.png" alt="The plan"><br>Go', "The plan Go"],
  ["<!-- for later -->Go", "Go"],
  ["AT&amp;T is&nbsp;<b>&lt;T&gt;</b>, not `&lt;`", "AT&T is <T>, not `&lt;`"],
  ["List<String>, a<b and c>d, <name>", "List<String>, a<b and c>d, <name>"],
  [
    "`<b>a</b>` <b>b</b>\n\n```html\n<b>c</b>\n```\n<i>d</i>",
    "`<b>a</b>` b\n\n```html\n<b>c</b>\n```\nd",
  ],
])("%j reads without the tags that pages draw", (written, read) => {
  // A tag that doesn't belong within words, such as <br>, leaves two spaces behind, so runs of
  // them are folded before comparing.
  expect(withoutTags(written).replace(/ +/g, " ").trim()).toBe(read);
});

test("A long text of tags without an end is read in moments", () => {
  const workedMs = watchProcessor();
  // "<b>" alone makes 120,000 characters: searching on to the end from each opening would take
  // time that grows with the square.
  for (const part of ["<b>", "<b ", "`<b>``", "<!-", "<a b='", "```\n"])
    withoutTags(part.repeat(40_000));
  expect(workedMs()).toBeLessThan(20_000);
});

test("The sort of a remark reads as its title", () => {
  expect(answerAsRead("> [!NOTE]\n> It is [!HOT]")).toBe("> **Note**\n> It is [!HOT]");
});
