/*
 * Groups neighbouring framed paragraphs and checks which ones share a group, with indexes that
 * refer to the body.
 */
import { paragraph, paragraphsOf, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { groupFrameParagraphs } from "./frame-groups.ts";

test("neighbours with the same frame share it, and what is left out does not part them", () => {
  const framed = (text: string, x = 100) =>
    paragraph(run(text), `<w:framePr w:w="2000" w:x="${x}" w:y="50" w:hAnchor="page"/>`);
  const document = readDocument(
    `${framed("a")}${framed("b")}${framed("c")}${framed("d", 900)}${paragraph(run("e"))}${framed("f")}`,
  );
  // Paragraph b is refused by the filter, yet a and c still join across it.
  const groups = groupFrameParagraphs(document.body, (_, index) => index !== 1);
  const members = paragraphsOf(document).map((one) =>
    groups.get(one)?.members.map(({ index }) => index),
  );
  // The other x parts d from c, and plain e leaves f alone.
  expect(members).toEqual([[0, 2], undefined, [0, 2], [3], undefined, [5]]);
});
