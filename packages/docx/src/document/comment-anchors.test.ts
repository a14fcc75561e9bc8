/*
 * Checks which runs a comment is tied to, from small pieces of markup that are read as a real
 * document. The resolver's steps are run to their end at once, and its map is written out as short
 * strings. Ranges, mere points, hidden deletions and contradicting marks each have their cases.
 */
import { paragraph, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { finish } from "../flow/steps.ts";
import { resolveCommentAnchors } from "./comment-anchors.ts";

const mark = (kind: string, id = 1) => `<w:${kind} w:id="${id}"/>`;
const start = mark("commentRangeStart");
const end = mark("commentRangeEnd");
const reference = `<w:r>${mark("commentReference")}</w:r>`;
const comment = (id = 1) =>
  `<w:comment w:id="${id}" w:author="A">${paragraph(run("why"))}</w:comment>`;
/**
 * Its id differs from that of the comment, so the two can't be confused.
 */
const deleted = `<w:del w:id="9" w:author="A"><w:r><w:delText>gone</w:delText></w:r></w:del>`;

/** The commented runs of each paragraph, as "place: from-to". */
function anchorsOf(paragraphs: readonly string[], comments = comment(), showChanges = false) {
  const document = readDocument(paragraphs.map((content) => paragraph(content)).join(""), {
    comments,
  });
  // The end is exclusive: "0: 1-2" is the second run of the first paragraph alone. Several ranges
  // in one paragraph would be joined by commas.
  return Array.from(finish(resolveCommentAnchors(document, showChanges)), ([key, runs]) =>
    runs.map((one) => `${key.split(":").at(-1)}: ${one.start}-${one.end}`).join(),
  );
}

// In the first case the range starts before run 1 of paragraph 0 and ends before run 1 of
// paragraph 2. The empty paragraph between them has no run to show and gets no entry.
test.each<[string, readonly string[], readonly string[]]>([
  [
    "a range over several paragraphs, without the empty one",
    [`${run("a")}${start}${run("b")}`, "", `${run("c")}${end}${reference}${run("d")}`],
    ["0: 1-2", "2: 0-1"],
  ],
  [
    "a point in the text: what follows it",
    [`${run("a")}${start}${end}${reference}${run("b")}`],
    ["0: 1-2"],
  ],
  ["a point at the end: what comes before it", [`${run("a")}${reference}`], ["0: 0-1"]],
  [
    "a point in an empty paragraph: the end of the one before",
    [run("a") + run("b"), reference],
    ["0: 1-2"],
  ],
  [
    "an empty paragraph at the start: the text after it",
    [reference, run("a") + run("b")],
    ["1: 0-1"],
  ],
  [
    "deleted text that is hidden: what stands before it",
    [`${run("a")}${start}${deleted}${end}${reference}`],
    ["0: 0-1"],
  ],
  ["an end before its start: nothing", [`${end}${run("a")}${start}${run("b")}${reference}`], []],
  ["two references: nothing", [`${run("a")}${reference}${reference}`], []],
])("a comment is about %s", (_name, paragraphs, expected) => {
  expect(anchorsOf(paragraphs)).toEqual(expected);
});

// The same markup gives "0: 0-1" in the table above, where the deletion is hidden and the run
// before it has to do.
test("deleted text can be commented while it is shown", () => {
  const text = `${run("a")}${start}${deleted}${end}${reference}`;
  expect(anchorsOf([text], comment(), true)).toEqual(["0: 1-2"]);
});

// Both comments have the id 1, so even a single clear reference is left without an anchor.
test("of two comments with one name nobody knows which is meant", () => {
  expect(anchorsOf([`${run("a")}${reference}`], comment() + comment())).toEqual([]);
});
