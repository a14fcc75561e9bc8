/*
 * Checks that a long part read in pieces gives the same rows and the same surrounding tree as one
 * read whole. A helper writes sheets of 20,000 rows, large enough to be cut, and single rows are
 * swapped for markup that could mislead the cutting. The last test damages a row far inside and
 * counts what is handed out before the error.
 */
import { expect, test } from "vitest";
import { attribute, child, parseLongXml, xmlLimits } from "./xml-element.ts";

const namespace = "http://schemas.openxmlformats.org/spreadsheetml/2006/main";
/**
 * Signs of two, three, four and one bytes, 200 bytes in all, so 20,000 rows exceed the 4 MiB from
 * which parts are cut.
 */
const LETTERS = "é漢😀 ".repeat(20);

/**
 * Each row holds an element whose name merely begins with "row"; a cut there would split the row.
 * An entry in others replaces the row at its index.
 */
function rows(prefix: string, count: number, others: Readonly<Record<number, string>> = {}) {
  return Array.from(
    { length: count },
    (_, at) =>
      others[at] ??
      `<${prefix}row r="${at}"><${prefix}rowy/><${prefix}c><${prefix}v>${at}${LETTERS}</${prefix}v></${prefix}c></${prefix}row>`,
  ).join("");
}

const read = (text: string, item?: string) => {
  const bytes = new TextEncoder().encode(text);
  const { tree, children } = parseLongXml(bytes, xmlLimits(), "sheet.xml", "x:sheetData", {
    ...(item !== undefined && { item }),
  });
  return { tree, children: [...children] };
};

// The note is 100,000 bytes of false row beginnings, more than one piece of 64 KiB. The long row
// forces the window to double, from 64 to 128 to 256 KiB, until another row begins in it.
test.each([
  ["with a prefix", "x:", {}],
  ["behind the mark of its encoding", "", {}],
  ["with a comment that looks like rows", "", { 9000: '<!-- <row r="0"> -->' }],
  ["with a note to programs that does", "", { 9000: `<?note ${"<row ".repeat(20_000)}?>` }],
  ["with a row that is longer than a piece", "", { 9000: `<row r="${"9".repeat(200_000)}"/>` }],
])("a long part %s is read in pieces as it is as a whole", (name, prefix, others) => {
  // The title of the case decides this, so renaming it can drop the mark.
  const mark = name.includes("mark") ? "\ufeff" : "";
  const declared = prefix ? `xmlns:x="${namespace}"` : `xmlns="${namespace}"`;
  const text = `${mark}<?xml version="1.0"?><${prefix}worksheet ${declared}><${prefix}cols/><${prefix}sheetData>${rows(prefix, 20_000, others)}</${prefix}sheetData><${prefix}mergeCells count="1"/></${prefix}worksheet>`;
  const [pieces, whole] = [read(text, "row"), read(text)];
  expect(pieces.children.length).toBe(whole.children.length);
  expect(pieces.children.at(-1)).toEqual(whole.children.at(-1));
  expect(pieces.children.map((row) => attribute(row, "r"))).toEqual(
    whole.children.map((row) => attribute(row, "r")),
  );
  expect(pieces.tree).toEqual(whole.tree);
  expect(attribute(child(pieces.tree, "x:mergeCells"), "count")).toBe("1");
});

test("a long part that is damaged far behind its beginning hands out what comes before", () => {
  const text = `<worksheet xmlns="${namespace}"><sheetData>${rows("", 20_000, { 15000: "<row></c></row>" })}</sheetData></worksheet>`;
  const bytes = new TextEncoder().encode(text);
  const { children } = parseLongXml(bytes, xmlLimits(), "sheet.xml", "x:sheetData", {
    item: "row",
  });
  // The error comes while iterating, not from the call above. A piece holds about 265 of these
  // rows, so losing the damaged one whole still leaves well over 14,000.
  let count = 0;
  expect(() => {
    for (const _ of children) count += 1;
  }).toThrow("sheet.xml is not well-formed");
  expect(count).toBeGreaterThan(14_000);
});
