/*
 * Checks which paragraphs `groupFrameParagraphs` puts together, using six paragraphs of which four
 * show text in a frame.
 */
import { paragraph, paragraphsOf, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { groupFrameParagraphs } from "./frame-groups.ts";

test("neighbours with the same frame share it, and a hidden one does not part them", () => {
  const frame = (x: number) => `<w:framePr w:w="2000" w:x="${x}" w:y="50" w:hAnchor="page"/>`;
  const framed = (text: string, x = 100) => paragraph(run(text), frame(x));
  const hidden = paragraph("", `${frame(100)}<w:rPr><w:vanish/></w:rPr>`);
  const document = readDocument(
    `${framed("a")}${hidden}${framed("c")}${framed("d", 900)}${paragraph(run("e"))}${framed("f")}`,
  );
  const groups = groupFrameParagraphs(document.body);
  const members = paragraphsOf(document).map((one) =>
    groups.get(one)?.members.map(({ index }) => index),
  );
  // The hidden paragraph at 1 has no group, yet 0 and 2 stay together. The one at 3 differs in its
  // `x`. The one at 5 has the frame of the first again, but the plain paragraph at 4 has ended
  // that group.
  expect(members).toEqual([[0, 2], undefined, [0, 2], [3], undefined, [5]]);
});
