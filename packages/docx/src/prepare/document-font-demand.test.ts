/*
 * Checks which fonts and letters `documentFontDemand` asks for. One test puts a font of its own
 * into a table cell, the body, a header, a note and the note separator, and the other looks at a
 * date field whose text changes from day to day.
 */
import { paragraph, part, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { finish } from "../flow/steps.ts";
import { documentFontDemand } from "./document-font-demand.ts";

test("fonts are asked for wherever text stands", () => {
  const set = (font: string) => paragraph(run("a", `<w:rFonts w:ascii="${font}"/>`));
  const document = readDocument(
    `<w:tbl><w:tblGrid><w:gridCol w:w="9"/></w:tblGrid><w:tr><w:tc>${set("Cell")}</w:tc></w:tr></w:tbl>
     ${set("Body")}<w:sectPr><w:headerReference w:type="default" r:id="h"/></w:sectPr>`,
    {
      links: ["h header header1.xml"],
      files: { "word/header1.xml": part("w:hdr", set("Header")) },
      footnotes: `<w:footnote w:id="2">${set("Note")}</w:footnote>
        <w:footnote w:id="1" w:type="separator">${set("Separator")}</w:footnote>`,
    },
  );
  const named = finish(documentFontDemand(document)).flatMap(({ fontFamilies }) => fontFamilies);
  // Other fonts may be asked for as well, but these five have to be among them.
  expect([...new Set(named)]).toEqual(
    expect.arrayContaining(["Cell", "Body", "Header", "Note", "Separator"]),
  );
});

test("fonts are asked for the letters of each day's date, too", () => {
  const field = `<w:fldSimple w:instr=" DATE \\@ &quot;dddd d MMMM yyyy&quot; ">${run("2021", '<w:lang w:val="fr-FR"/>')}</w:fldSimple>`;
  const demand = finish(documentFontDemand(readDocument(`<w:p>${field}</w:p>`)));
  const text = demand.map((entry) => entry.text).join("");
  // The stored result holds only the digits 0, 1 and 2. The others, and the letters of French
  // names such as "vendredi", "août" and "décembre", have to come from what the field may show on
  // another day.
  expect([..."0123456789vendrediûtéc"].filter((letter) => !text.includes(letter))).toEqual([]);
});
