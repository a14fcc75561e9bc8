/*
 * Builds small workbooks in memory, xlsx from pieces of XML and xls from binary records, and
 * compares the words that sheetWords makes of them. Most tests join what it yields with line
 * breaks, so they hold the words and their order but not where one yielded piece ends. The test of
 * two sheets looks at the first pieces by themselves, because there it matters what comes early.
 */
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { recordType } from "@orvane/parsers/xls/xls-records";
import {
  type Content,
  record,
  words,
  writtenWorkbook,
} from "@orvane/parsers/xls/xls-records.fixture";
import { XlsSource } from "@orvane/parsers/xls/xls-source";
import { openWorkbook } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { sheetWords } from "./sheet-words.ts";

test("a sheet is told as people see it, with what they can't see", () => {
  const cell = (place: string, content: string, style = 0) =>
    `<c r="${place}" s="${style}">${content}</c>`;
  // A cell's style is its place in cellXfs, counted from 0. Styles 3 and 7 put day and month as
  // bare numbers side by side, so 44000 has to read 2020-06-18. Style 8 names the month and keeps
  // its own order, Jun-18-2020.
  const source = openWorkbook({
    styles: `<numFmts><numFmt numFmtId="170" formatCode="dddd d mmmm"/><numFmt numFmtId="171" formatCode="0.00 &quot;€&quot;"/><numFmt numFmtId="172" formatCode="0.0;[Red]0.0"/><numFmt numFmtId="173" formatCode="dd/mm/yyyy;@"/><numFmt numFmtId="174" formatCode="mmm-dd-yyyy"/></numFmts>
      <fonts><font/><font><strike/></font><font><name val="Wingdings"/></font></fonts><cellXfs><xf numFmtId="0"/><xf numFmtId="170"/><xf numFmtId="171"/><xf numFmtId="14"/><xf numFmtId="0" fontId="1"/><xf numFmtId="0" fontId="2"/><xf numFmtId="172"/><xf numFmtId="173"/><xf numFmtId="174"/></cellXfs>`,
    sheets: [
      `<cols><col min="4" max="4" width="9" hidden="1"/></cols><sheetData>
        <row r="1">${cell("A1", "<v>44000</v>", 1)}${cell("B1", "<v>44000</v>", 3)}${cell("D1", "<v>0.7071067811865476</v>")}</row>
        <row r="2" hidden="1">${cell("A2", `<f t="shared" si="0" ref="A2:A3">B2*$C$1+'Q1'!B2+SUM(2:2)</f><v>2.5</v>`, 2)}</row>
        <row r="3">${cell("A3", '<f t="shared" si="0"/><v>3</v>', 2)}${cell("B3", "<f>MYSUM(A2:A3)</f>")}${cell("C3", "<v>9</v>", 4)}</row>
        <row r="4"><c r="A4" s="5" t="str"><v>ü</v></c><c s="4" t="inlineStr"><is><r><t>9 €</t></r><r><rPr><b/></rPr><t> 7 €</t></r></is></c></row>
        <row r="5">${cell("A5", "<v>-7.5</v>", 6)}${cell("B5", "<v>44000</v>", 7)}${cell("C5", "<v>4006381333931</v>")}<c r="D5" t="str"><f>IF(A5&gt;0,A5,"")</f><v></v></c>${cell("E5", "<v>44000</v>", 8)}</row>
      </sheetData><hyperlinks><hyperlink ref="C3" r:id="l0"/></hyperlinks><headerFooter><oddHeader>&amp;L&amp;"Arial,Bold"&amp;12Secret &amp;&amp; new&amp;RPage &amp;P</oddHeader></headerFooter>`,
    ],
    addresses: ["https://example.com/"],
    textBox:
      '<a:p><a:r><a:t>Ask Ann </a:t></a:r><a:r><a:rPr><a:latin typeface="Webdings"/></a:rPr><a:t>4</a:t></a:r></a:p><a:p><a:r><a:t>first</a:t></a:r></a:p>',
    comments: `<authors><author>Ann</author></authors><commentList><comment ref="A1" authorId="0"><text><t>first</t></text></comment></commentList>`,
  });
  // B3 has no stored value and D5 an empty text, hence "no result" against "shows nothing". B4
  // gives no place of its own and follows A4; its first run takes the cell's strike, its second
  // has a font of its own. The box keeps its line "first" although the comment says the same, as
  // only a box's whole text is compared.
  expect([...sheetWords(source)].join("\n")).toBe(`## Sheet 1
A1: Thursday 18 June; B1: 2020-06-18; D1: 0.707106781 (hidden column)
A2: 2.50 € (=B2*$C$1+'Q1'!B2+SUM(2:2)) (hidden row)
A3: 3.00 € (=B3*$C$1+'Q1'!B3+SUM(3:3)); B3: =MYSUM(A2:A3) (no result); C3: ~~9~~
A4: ✓; B4: ~~9 €~~ 7 €
A5: -7.5; B5: 2020-06-18; C5: 4006381333931; D5: =IF(A5>0,A5,"") (shows nothing) (hidden column); E5: Jun-18-2020
[Header: Secret & new / Page …]
[text box: Ask Ann ⏵
first]
[link on C3: https://example.com/]
[comment on A1 by Ann: first]`);
});

test("rules say how numbers read, and what is struck out", () => {
  const row = (grade: number, state: string) =>
    `<row><c><v>${grade}</v></c><c t="inlineStr"><is><t>${state}</t></is></c></row>`;
  const rule = (cells: string, attributes: string, formula = "") =>
    `<conditionalFormatting sqref="${cells}"><cfRule ${attributes}>${formula}</cfRule></conditionalFormatting>`;
  // The rules choose these changes by position: dxfId 0 changes the number format, dxfId 1 strikes
  // out.
  const source = openWorkbook({
    styles: `<dxfs><dxf><numFmt numFmtId="170" formatCode="&quot;Super! &quot;0"/></dxf><dxf><font><strike/></font></dxf></dxfs>`,
    sheets: [
      `<sheetData>${row(72, "open")}${row(90, "done")}${row(87, "open")}</sheetData>
      ${rule("A1:A3", 'type="top10" rank="2" dxfId="0"')}
      ${rule("B1:B3", 'type="expression" dxfId="1"', '<formula>$B1="done"</formula>')}`,
    ],
  });
  // The two highest of 72, 90 and 87 take the new format, which can't be known for A1 before A3 is
  // read. $B1 moves down with the rows, so only B2 is struck out.
  expect([...sheetWords(source)].join("\n")).toBe(`## Sheet 1
A1: 72; B1: open
A2: Super! 90; B2: ~~done~~
A3: Super! 87; B3: open`);
});

test("the names of all sheets come first, before a long one", () => {
  const row = "<sheetData><row r='1'><c r='A1'><v>1</v></c></row></sheetData>";
  const words = [...sheetWords(openWorkbook({ sheets: [row, row] }))];
  // Only the first three pieces are compared, which shows that the names come before any row.
  expect(words.slice(0, 3)).toEqual(["Sheets: Sheet 1; Sheet 2", "## Sheet 1", "A1: 1"]);
});

test.each<[string, Content]>([
  ["with the author's brackets", [[1, 0x15]]],
  ["with those that its program left out", []],
])("an older workbook tells its formulas, %s, and its header", (_name, brackets) => {
  const sum: Content = [[1, 0x44], ...words(0, 0xc001), [1, 0x1e], ...words(2), [1, 3]];
  // An operator follows what it works on, so the brackets come right after the sum. Without them
  // the sum still needs brackets in the text, since it is multiplied by 3, and both cases expect
  // the same formula.
  const tokens: Content = [...sum, ...brackets, [1, 0x1e], ...words(3), [1, 5], [1, 0x13]];
  // The sum takes 1+4+1+2+1 = 9 bytes and the rest 1+2+1+1 = 5, with two for each of the words. A
  // bracket adds one byte, so the number of entries serves as their length.
  const length = 14 + brackets.length;
  const formula: Content = [...words(0, 0, 0), [8, -15], ...words(0, 0, 0, length), ...tokens];
  const sheet = [
    record(recordType.header, ...words(11), [1, 0], "&LFor Ann&P"),
    record(recordType.formula, ...formula),
  ];
  const source = new XlsSource(writtenWorkbook({ sheets: [sheet] }), defaultResourcePolicy, true);
  expect([...sheetWords(source)].join("\n")).toBe(`## Sheet 1
A1: -15 (=-((B1+2)*3))
[Header: For Ann…]`);
});
