/*
 * Checks which numbers stand beside the lines of each page, and how large they are. Two tests
 * paginate sections built in code, where the numbering is set on the section's context, and
 * compare one string per page. The other two lay out markup and look at the paragraph nodes
 * themselves, for lines that are left out of the count and for the font.
 */
import type { LineNumbering } from "@orvane/core/models/word-section";
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";
import type { BodySectionOwner } from "../prepare/body-layout-input.ts";
import { begin, type LineDocument, lineSession, lines, section } from "./line-session.fixture.ts";
import { paginateDocument } from "./paginate-document.ts";

function numbered(
  id: string,
  lineNumbering: LineNumbering,
  startType: BodySectionOwner["startType"] = "nextPage",
): BodySectionOwner {
  const owner = section(id, { startType });
  return { ...owner, context: { ...owner.context, lineNumbering } };
}

/**
 * Gives one string for each page that the walk yields, empty where no line has a number, so the
 * expected lists also fix how many pages there are.
 */
function numbersOf(document: LineDocument): readonly string[] {
  const walk = paginateDocument((facts) => lineSession(document, facts), []);
  return [...walk].flatMap((fresh) => {
    if (!fresh || !("page" in fresh)) return [];
    const nodes = fresh.page.roots.map(({ node }) => node);
    const numbers = nodes.flatMap((node) => (node.kind === "paragraph" ? node.lineNumbers : []));
    return numbers.flatMap((number) => number?.text ?? []).join(" ");
  });
}

test.each<[LineNumbering["restart"], string[]]>([
  ["newPage", ["5 10", "5", "5 10"]],
  ["continuous", ["5 10", "15", "20 25"]],
  ["newSection", ["5 10", "15", "5 10"]],
])("every fifth line is numbered, from one for: %s", (restart, expected) => {
  const document = {
    initialSection: numbered("first", { countBy: 5, restart }),
    sequence: [lines("a", 17), begin(numbered("second", { countBy: 5, restart })), lines("b", 10)],
  };
  expect(numbersOf(document)).toEqual(expected);
});

// Both numbered sections start at 7, but a continuous count goes on with 9: the start isn't
// applied again, and the 12 plain lines between them add nothing.
test.each<[LineNumbering["restart"], string[]]>([
  ["continuous", ["", "7 8", "", "9 10"]],
  ["newPage", ["", "7 8", "", "7 8"]],
])("sections without numbers leave the count as it is: %s", (restart, expected) => {
  const numbering = { countBy: 1, start: 7, restart };
  const document = {
    initialSection: section("title"),
    sequence: [
      lines("a", 2),
      begin(numbered("first", numbering)),
      lines("b", 2),
      begin(section("plain")),
      lines("c", 12),
      begin(numbered("second", numbering, "continuous")),
      lines("d", 2),
    ],
  };
  expect(numbersOf(document)).toEqual(expected);
});

test("lines without a number are not counted", () => {
  const plain = "<w:p><w:r><w:t>a</w:t></w:r></w:p>";
  const heading = plain.replace("<w:p>", "<w:p><w:pPr><w:suppressLineNumbers/></w:pPr>");
  const numbered = '<w:sectPr><w:lnNumType w:countBy="1"/></w:sectPr>';
  const [page] = pagesOf(plain + heading + plain + numbered);
  const numbers = page?.roots.map(({ node }) =>
    node.kind === "paragraph" ? node.lineNumbers?.map(({ text }) => text) : [],
  );
  // Undefined is the paragraph left out; the one behind it gets 2, not 3.
  expect(numbers).toEqual([["1"], undefined, ["2"]]);
});

test("line numbers are as large as text without a style, whatever stands in the line", () => {
  const styles =
    '<w:docDefaults><w:rPrDefault><w:rPr><w:sz w:val="24"/></w:rPr></w:rPrDefault></w:docDefaults>';
  const heading = '<w:p><w:r><w:rPr><w:sz w:val="60"/></w:rPr><w:t>a</w:t></w:r></w:p>';
  const numbered = '<w:sectPr><w:lnNumType w:countBy="1"/></w:sectPr>';
  const node = pagesOf(heading + numbered, { styles })[0]?.roots[0]?.node;
  const [number] = (node?.kind === "paragraph" && node.lineNumbers) || [];
  // Sizes in the markup are half points: the default of 24 gives 12, while the run's own 60 would
  // give 30.
  expect(number?.font).toMatch(/^12px /);
});
