/*
 * Lays out small tables with kept rows or page breaks and compares what stands on each page.
 * `table` turns a string of letters into rows, `pagesOf` lays out the markup, and the text of the
 * blocks shows the result: brackets hold a table, semicolons part its rows. Lines of x above the
 * table set how much room it finds.
 */
import { paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { blockText, pagesOf } from "../document/laid-out-pages.fixture.ts";

/** Eight lines high. */
const section = `<w:sectPr><w:pgSz w:w="4000" w:h="2400"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/></w:sectPr>`;
const text = (content: string, isKept = false) =>
  paragraph(run(content), isKept ? "<w:keepNext/>" : "");
/** A row for each letter; the capital ones are kept with what follows. */
const table = (rows: string, first = "") =>
  `<w:tbl><w:tblGrid><w:gridCol w:w="1600"/></w:tblGrid>${[...rows]
    .map((row, at) => {
      const properties = at === 0 ? `<w:trPr>${first}</w:trPr>` : "";
      return `<w:tr>${properties}<w:tc>${text(row, row !== row.toLowerCase())}</w:tc></w:tr>`;
    })
    .join("")}</w:tbl>`;
const header = "<w:tblHeader/>";

// The number is that of the lines above. Five of them leave three of the eight, too few for the
// five rows of `ABCDe`, which fit on the next page together; the ten of `ABCDEFGHIj` fit on none,
// so they fill the three lines and go on.
test.each([
  ["that are all kept begin the next page together", 5, table("ABCDe"), ["[A;B;C;D;e] end"]],
  ["leave only with those that are kept with them", 5, table("abCDe"), ["[a;b]", "[C;D;e] end"]],
  ["take the headings of their table along", 5, table("aBCDe", header), ["[a;B;C;D;e] end"]],
  [
    "stay where no page could hold them",
    5,
    table("ABCDEFGHIj"),
    ["[A;B;C]", "[D;E;F;G;H;I;j] end"],
  ],
  ["stay with the text below their table", 3, table("ABCDE"), ["[A;B;C;D;E] end"]],
  ["leave their table for the text below it", 3, table("abcDE"), ["[a;b;c]", "[D;E] end"]],
  [
    "flow on inside a cell",
    5,
    `<w:tbl><w:tr><w:tc>${table("ABCDe")}<w:p/></w:tc></w:tr></w:tbl>`,
    ["[[A;B;C]]", "[[D;e]] end"],
  ],
  ["follow their title", 4, text("T", true) + table("ABCDe"), ["T [A;B;C;D;e] end"]],
  [
    "stay with a title that leaves them no page",
    2,
    text("T", true) + table("ABCDEFGh"),
    ["T [A;B;C;D;E]", "[F;G;h] end"],
  ],
])("rows %s", (_name, above, body, expected) => {
  const pages = pagesOf(text("x").repeat(above) + body + text("end") + section);
  const texts = pages.map(({ roots }) => roots.map(({ node }) => blockText(node)).join(" "));
  // Drops the leading x lines, and with them each page that holds nothing else.
  expect(texts.map((page) => page.replace(/^(x ?)+/, "")).filter(Boolean)).toEqual(expected);
});

test.each([
  ["in the middle of a table", "ab|c|d", "", ["x [a;b]", "[c]", "[d] end"]],
  ["below its headings", "a|b", header, ["x [a]", "[a;b] end"]],
  ["behind a row that is kept with it", "aB|c", "", ["x [a;B]", "[c] end"]],
  ["at its top", "|ab", "", ["x", "[a;b] end"]],
])("a row begins a page %s", (_name, rows, first, expected) => {
  const markup = table(rows.replaceAll("|", ""), first).split("<w:tr>");
  // The markup before the first row is item 0, so row n is item n + 1, and bars further left don't
  // count as rows. In `ab|c|d` the bars at 2 and 4 give items 3 and 4, the rows c and d.
  const broken = [...rows.matchAll(/[|]/g)].map(({ index }, at) => index - at + 1);
  for (const at of broken)
    markup[at] = markup[at]!.replace("<w:p><w:pPr>", "<w:p><w:pPr><w:pageBreakBefore/>");
  const pages = pagesOf(text("x") + markup.join("<w:tr>") + text("end") + section);
  expect(pages.map(({ roots }) => roots.map(({ node }) => blockText(node)).join(" "))).toEqual(
    expected,
  );
});
