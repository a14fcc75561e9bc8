/*
 * Checks how comments are grouped, in a shorthand: `threadsOf` turns strings into records and each
 * resulting thread back into its ids, root first, joined by spaces.
 */
import { expect, test } from "vitest";
import { buildCommentThreads } from "./comment-threads.ts";

/** Comments as "id" or "id>parent". */
function threadsOf(...comments: readonly string[]): string[] {
  const records = comments.map((comment) => {
    // "c>b" gives id c and parent b; "a" leaves `parentId` undefined, which makes it a root.
    const [id = "", parentId] = comment.split(">");
    return { id, parentId };
  });
  return buildCommentThreads(records).map(({ root, replies }) =>
    [root, ...replies].map(({ id }) => id).join(" "),
  );
}

test("answers stand below the first comment, in the document's order", () => {
  expect(threadsOf("c>b", "a", "b>a", "d", "e>d", "f>c")).toEqual(["a c b f", "d e"]);
});

test("answers that lead to no first comment are left out", () => {
  // d and e answer each other and g answers itself, so neither they nor f reach a root.
  expect(threadsOf("a", "b>gone", "c>b", "d>e", "e>d", "f>d", "g>g")).toEqual(["a"]);
});

test("a chain of answers is gone through once", () => {
  const answers = Array.from({ length: 100_000 }, (_, index) => `${index + 1}>${index}`);
  expect(threadsOf("0", ...answers)[0]?.split(" ")).toHaveLength(answers.length + 1);
});
