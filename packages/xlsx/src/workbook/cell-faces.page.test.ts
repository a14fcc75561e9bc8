/*
 * Checks which font faces and characters a workbook asks for, first from its styles and shared
 * data, then from pieces of its sheets. A CellFaces remembers what was asked before, so the order
 * of calls within a test decides what each call gives back. One test also loads the faces and
 * looks at what the page then holds.
 */
import { loadStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import type { CellFont } from "@orvane/core/models/workbook";
import { emptyWorksheet } from "@orvane/parsers/xlsx/sheet-measures";
import { expect, test } from "vitest";
import { CellFaces } from "./cell-faces.ts";

/** A workbook in the fonts below. */
const facesOf = (styles: object) =>
  new CellFaces(
    { styles: { numFmts: [], dxfs: [], ...styles }, sharedStrings: [] } as never,
    "ru-RU",
  );
const upright = { bold: false, italic: false, underline: false, strike: false, size: 11 };
const font: CellFont = { ...upright, color: null, name: "Cambria" };

/**
 * Cambria is drawn with Caladea here. The page's font set keeps what earlier steps loaded, so the
 * expected lists grow; sorting makes the order of loading irrelevant.
 */
const loadedFaces = () =>
  [...document.fonts]
    .filter(({ family, status }) => family.includes("Caladea") && status === "loaded")
    .map(({ weight, style }) => `${weight} ${style}`)
    .sort();

test("the upright face is there for lines of a font that has only bold cells", () => {
  const styles = { fonts: [{ ...font, bold: true }], cellXfs: [{ fontId: 0 }] };
  const needs = facesOf(styles).needs();
  // Bold comes first because the cell asks for it; asking for any face then asks for the upright
  // one of the same name.
  expect(needs.map(({ bold }) => bold)).toEqual([true, false]);
});

test("faces come with what is set in them: cells, headings of tables, parts of texts, rules", async () => {
  const styles = { fonts: [font, { ...font, bold: true }], cellXfs: [{ fontId: 0 }] };
  const faces = facesOf(styles);
  const loadFor = (unit: never) => loadStandInFonts(faces.needsOf(unit));
  // No cell has the second font.
  expect(faces.needs()).toMatchObject([{ families: ["Cambria"], bold: false, italic: false }]);
  const table = { parts: [{ kind: "headerRow", font: { bold: true } }] };
  await loadFor({ kind: "begun", worksheet: { ...emptyWorksheet, tables: [table] } } as never);
  // The upright face is missing here because needs() already counted it as asked for, though this
  // test never loads it.
  expect(loadedFaces()).toEqual(["700 normal"]);
  // This font has a name, so only that one face is asked for, and cells in general are not taken
  // to be italic.
  const value = { type: "text", text: "a", runs: [{ text: "a", font: { ...font, italic: true } }] };
  await loadFor({ kind: "rows", rows: [{ cells: [{ value }] }] } as never);
  expect(loadedFaces()).toEqual(["400 italic", "700 normal"]);
  // Such a cell may stand among the headings.
  const rule = { kind: "blanks", change: { font: { italic: true } } };
  // A rule without a font name applies to the cells' own fonts. With the table's bold, that makes
  // one new combination, bold italic.
  const conditionalFormats = [{ ranges: [], rule }];
  await loadFor({ kind: "begun", worksheet: { ...emptyWorksheet, conditionalFormats } } as never);
  expect(loadedFaces()).toEqual(["400 italic", "700 italic", "700 normal"]);
});

test.each([
  ["a unit in a number format", { numFmts: [{ formatCode: '0.00 "руб."' }] }, "", "р"],
  ["a month that a format names", { numFmts: [{ formatCode: "[$-408]mmmm" }] }, "", "α"],
  ["a text that its cell holds itself", {}, "Сумма", "С"],
])("the part of a font is asked for that has %s", (_name, formats, text, character) => {
  const faces = facesOf({ fonts: [font], cellXfs: [{ fontId: 0 }], ...formats });
  const cells = [{ value: { type: "text", text } }];
  // Characters of formats come with needs(); those of a cell's own text come with needsOf(), for
  // the face already asked for.
  const needs = [...faces.needs(), ...faces.needsOf({ kind: "rows", rows: [{ cells }] } as never)];
  expect(needs.filter((need) => need.text.includes(character))).toMatchObject([
    { families: ["Cambria"], bold: false, italic: false },
  ]);
  expect(faces.needsOf({ kind: "rows", rows: [{ cells }] } as never)).toEqual([]);
});
