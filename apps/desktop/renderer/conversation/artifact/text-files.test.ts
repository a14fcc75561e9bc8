/*
 * Checks how text is taken apart for display: which delimiter parts the cells of a table, how
 * quoted and short rows are read, how wide columns are, where long lines break, and which language
 * goes with a file name. The cases call the functions directly and compare plain values; cellsOf
 * first turns a table back into lists of strings.
 */
import { expect, test } from "vitest";
import { codeLanguageOf } from "./code-language.ts";
import { cellAt, cellCount, delimiterOf, readDelimitedText } from "./delimited.ts";
import { cutIntoRows, rowText } from "./text-rows.ts";

// Counting isn't enough: "1.234,50;2,5" has two commas and one semicolon, yet the semicolon must
// win. A lone "Name" falls back to the comma.
test.each([
  ["Name;Price\nTea;1,50", ";"],
  ['"a;b;c",d\n1;2;3', ","],
  ["Name", ","],
  ["1.234,50;2,5\n3,5;4,5", ";"],
  ["1,2,3\n4,5,6", ","],
  ["Name\tLast, first\tPrice", "\t"],
  ["Name|Price\nTea|1,50", "|"],
  ["Prices of May\r\n\r\nName;Price\r\nTea;1,50", ";"],
  ["\ufeffsep=;\r\nName,Price;Unit", ";"],
])("The header of %j tells what parts its cells", (text, delimiter) => {
  expect(delimiterOf("csv", text)).toBe(delimiter);
});

function cellsOf(text: string): readonly (readonly string[])[] {
  const table = readDelimitedText(text, ",");
  // A missing table and one without rows both come out as an empty list.
  if (!table) return [];
  return Array.from(table.rowStarts, (_, row) =>
    Array.from({ length: cellCount(table, row) }, (_, column) => cellAt(text, table, row, column)),
  );
}

test.each([
  [
    "a quoted cell over two lines",
    'a,b\r\n"x\r\ny",2',
    [
      ["a", "b"],
      ["x\r\ny", "2"],
    ],
  ],
  ["doubled quotes", 'a\n"say ""hi"""', [["a"], ['say "hi"']]],
  ["a quote amid a cell", 'a\n5" pipe', [["a"], ['5" pipe']]],
  ["text behind a quoted cell", '"a" b,"",c\n', [["a b", "", "c"]]],
  ["a quote that nothing closes", 'a,"b\nc,d', [["a", "b\nc,d"]]],
  [
    "blank lines, and short rows",
    '\ufeff\na,b\n\n""\n1\n,\n',
    [["a", "b"], [], [], ["1"], ["", ""]],
  ],
  ["no line that names its delimiter", "sep=,\r\na,b", [["a", "b"]]],
  ["nothing", "\n\n", []],
])("A table reads %s", (_name, text, rows) => {
  expect(cellsOf(text)).toEqual(rows);
});

test("A column is as wide as its cells need, and knows numbers from words", () => {
  const table = readDelimitedText(
    "n,word,price\n1,12345678901234567890 trees,-1.50 €\n22,3,\n",
    ",",
  );
  // Headings don't count here: "n" and "price" are words, yet their columns pass as numbers,
  // "-1.50 €" included. One cell with words is enough for column 1, though a 3 stands below it.
  expect([...(table?.hasWords ?? [])]).toEqual([0, 1, 0]);
  expect([...(table?.columnWidths ?? [])]).toEqual([3, 26, 7]);
});

test.each([
  ["Name", 6],
  ["www", 6],
  ["name", 5],
])("The heading %s has room for its wide letters", (heading, digits) => {
  expect([...(readDelimitedText(`${heading}\n1\n`, ",")?.columnWidths ?? [])]).toEqual([digits]);
});

test("Rows break at line ends and where a line is too long, never within a letter", () => {
  const text = "ab\r\n\nabc木d🌳🌳\n10%\r20%\r";
  const rows = cutIntoRows(text, 5);
  const shown = Array.from(rows.starts, (_, row) => rowText(text, rows, row));
  // 木 and 🌳 take two columns each, so "abc木" and "d🌳🌳" both fill the 5 allowed. A lone \r ends a
  // line too, and one at the very end opens no further row.
  expect(shown).toEqual(["ab", "", "abc木", "d🌳🌳", "10%", "20%"]);
  expect([...rows.lines]).toEqual([0, 1, 2, 2, 3, 4]);
  expect(cutIntoRows("", 5).starts).toHaveLength(1);
});

test.each([
  ["Dockerfile", "dockerfile"],
  ["src/GNUmakefile", "makefile"],
  ["a.tsx?raw", "tsx"],
  ["deploy.zsh", "bash"],
  ["data.tsv", "text"],
])("%s is written in %s", (name, language) => {
  expect(codeLanguageOf(name)).toBe(language);
});
