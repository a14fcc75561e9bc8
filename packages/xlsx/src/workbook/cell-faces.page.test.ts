import type { CellFont } from "@orvane/core/models/workbook";
import { emptyWorksheet } from "@orvane/parsers/xlsx/sheet-measures";
import { expect, test } from "vitest";
import { CellFaces } from "./cell-faces.ts";

const upright = { bold: false, italic: false, underline: false, strike: false, size: 11 };
const font: CellFont = { ...upright, color: null, name: "Cambria" };

const loadedFaces = () =>
  [...document.fonts]
    .filter(({ family, status }) => family.includes("Caladea") && status === "loaded")
    .map(({ weight, style }) => `${weight} ${style}`)
    .sort();

test("the upright face is there for lines of a font that has only bold cells", () => {
  const styles = { fonts: [{ ...font, bold: true }], cellXfs: [{ fontId: 0 }], dxfs: [] };
  const needs = new CellFaces({ styles, sharedStrings: [] } as never).needs();
  expect(needs.map(({ bold }) => bold)).toEqual([true, false]);
});

test("faces come with what is set in them: cells, headings of tables, parts of texts, rules", async () => {
  const styles = { fonts: [font, { ...font, bold: true }], cellXfs: [{ fontId: 0 }], dxfs: [] };
  const faces = new CellFaces({ styles, sharedStrings: [] } as never);
  // No cell has the second font.
  expect(faces.needs()).toMatchObject([{ families: ["Cambria"], bold: false, italic: false }]);
  const table = { parts: [{ kind: "headerRow", font: { bold: true } }] };
  await faces.loadFor({
    kind: "begun",
    worksheet: { ...emptyWorksheet, name: "", tables: [table] } as never,
  });
  expect(loadedFaces()).toEqual(["700 normal"]);
  const value = { type: "text", text: "a", runs: [{ text: "a", font: { ...font, italic: true } }] };
  await faces.loadFor({ kind: "rows", rows: [{ cells: [{ value }] }] } as never);
  expect(loadedFaces()).toEqual(["400 italic", "700 normal"]);
  // Such a cell may stand among the headings.
  const rule = { kind: "blanks", change: { font: { italic: true } } };
  const conditionalFormats = [{ ranges: [], rule }];
  await faces.loadFor({
    kind: "begun",
    worksheet: { ...emptyWorksheet, name: "", conditionalFormats } as never,
  });
  expect(loadedFaces()).toEqual(["400 italic", "700 italic", "700 normal"]);
});
