/*
 * Builds small metafiles in memory, record by record, and compares the font needs read from them
 * with a list that has one entry per family. No character is expected twice, and they stand in the
 * order of their first use.
 */
import { expect, test } from "vitest";
import { type EmfRecordSource, emfFile } from "./emf/emf-file.fixture.ts";
import { emfFontNeeds } from "./emf/font-needs.ts";
import { wmfFontNeeds } from "./wmf/font-needs.ts";
import { latin, logFont, wmfFile } from "./wmf/wmf-file.fixture.ts";

const utf16 = (text: string, units: number) => {
  const field = new Uint16Array(units);
  field.set(Array.from(text, (letter) => letter.charCodeAt(0)));
  return new Uint8Array(field.buffer);
};

test("an enhanced metafile asks for its fonts and characters, but for damaged records", () => {
  const font: EmfRecordSource = [82, 1, 0, 0, 0, 0, 0, 0, 0, utf16("Calibri", 32)];
  const text = (content: string, count = content.length): EmfRecordSource => {
    // The text starts at byte 76: 8 for type and size, then these 17 numbers of 4 bytes. A count
    // above the content's length promises more than the record holds.
    const place = [0, 0, 0, 0, 1, 0, 0, 0, 0, count, 76, 0, 0, 0, 0, 0, 0];
    return [84, ...place, utf16(content, Math.ceil(content.length / 2) * 2)];
  };
  // One without a rectangle, in Unicode.
  const short: EmfRecordSource = [108, 0, 0, 2, 0x100, 0, 0, 0, utf16("ęó", 2)];
  const file = emfFile([font, text("Łódź"), text("no", 60_000), text("ó!"), short]);
  expect(emfFontNeeds(file)).toEqual([{ families: ["Calibri"], text: "Łódź!ę" }]);
});

test("texts of a Windows metafile are read in the font that is selected for them", () => {
  const file = wmfFile(
    ["CREATEBRUSHINDIRECT", 0, 0, 0, 0],
    ["CREATEFONTINDIRECT", logFont({ face: "Calibri", charset: 238 })],
    ["CREATEFONTINDIRECT", logFont({ face: "Cambria" })],
    ["TEXTOUT", 2, latin("no"), 0, 0],
    ["SELECTOBJECT", 1],
    ["TEXTOUT", 2, latin("\xa3\xf3"), 0, 0],
    ["SELECTOBJECT", 0],
    ["SELECTOBJECT", 2],
    ["SAVEDC"],
    ["EXTTEXTOUT", 0, 0, 2, 4, 0, 0, 0, 0, latin("\xa3a")],
    ["CREATEFONTINDIRECT", logFont({ face: "Georgia" })],
    ["SELECTOBJECT", 3],
    ["DELETEOBJECT", 3],
    ["TEXTOUT", 2, latin("no"), 0, 0],
    ["RESTOREDC", -1],
    ["RESTOREDC", -1],
    ["TEXTOUT", 2, latin("b "), 0, 0],
  );
  // Numbers are given out from the lowest: brush 0, Calibri 1, Cambria 2, Georgia 3. Byte 0xa3 is
  // Ł in charset 238, but £ in Cambria's. Text before the first selected font, or after Georgia is
  // deleted, adds nothing.
  expect(wmfFontNeeds(file)).toEqual([
    { families: ["Calibri"], text: "Łó" },
    { families: ["Cambria"], text: "£ab " },
  ]);
});
