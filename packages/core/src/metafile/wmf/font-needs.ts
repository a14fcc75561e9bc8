// The texts that a Windows metafile draws, each in the font that is selected then.

import type { FontNeed } from "../../fonts/stand-in-fonts.ts";
import { getOrMake } from "../../get-or-make.ts";
import { ObjectTable } from "../object-table.ts";
import type { RecordCursor } from "../record-cursor.ts";
import { decodeCharsetText } from "../text/charsets.ts";
import type { LogicalFont } from "../text/logical-font.ts";
import { readLogFont } from "./log-font.ts";
import { objectRecords } from "./object-records.ts";
import { type WmfRecordName, WmfRecordType, wmfRecords } from "./records.ts";
import { readExtTextOut, readTextOut } from "./text-records.ts";

/**
 * Records that take a slot in the object table, whether they make a font or not.
 */
const creatingRecords = new Set<number>(
  Object.keys(objectRecords).map((name) => WmfRecordType[name as WmfRecordName]),
);

/**
 * Plays only the records that affect the selected font, and gathers the characters of each face in
 * a set, so repeated ones count once.
 */
export function wmfFontNeeds(bytes: Uint8Array): FontNeed[] {
  const characters = new Map<string, Set<string>>();
  const objects = new ObjectTable<LogicalFont | "other">();
  let font: LogicalFont | undefined;
  const saved: (LogicalFont | undefined)[] = [];
  const add = (text: Uint8Array) => {
    if (!font) return;
    const decoded = decodeCharsetText(text, font.charset, font.face, () => false);
    // Text that doesn't decode cleanly adds nothing, not even its readable part.
    if (decoded.problem !== undefined) return;
    const known = getOrMake(characters, font.face, () => new Set());
    for (const unit of decoded.units) known.add(unit.text);
  };
  const look = (type: number, parameters: RecordCursor) => {
    if (creatingRecords.has(type)) {
      // Other objects hold a slot so that font numbers stay right. The fields before the face name
      // take 18 bytes; a shorter font record counts as "other", too.
      objects.add(
        type === WmfRecordType.CREATEFONTINDIRECT && parameters.size >= 18
          ? readLogFont(parameters)
          : "other",
      );
    } else if (type === WmfRecordType.SELECTOBJECT) {
      const object = objects.get(parameters.u16());
      // Selecting a pen or brush leaves the font as it is.
      if (object && object !== "other") font = object;
    } else if (type === WmfRecordType.DELETEOBJECT) {
      if (objects.remove(parameters.u16()) === font) font = undefined;
    } else if (type === WmfRecordType.SAVEDC) {
      saved.push(font);
    } else if (type === WmfRecordType.RESTOREDC) {
      const level = parameters.i16();
      // Negative levels count back from the latest save, positive ones from the first, starting at
      // 1. With three saves, -1 gives index 2, and 1 gives index 0. Level 0 gives -1, which is
      // ignored.
      const index = level < 0 ? saved.length + level : level - 1;
      // The splice also discards the saves made after the restored one.
      if (index in saved) [font] = saved.splice(index);
    } else if (type === WmfRecordType.TEXTOUT) {
      add(readTextOut(parameters).text);
    } else if (type === WmfRecordType.EXTTEXTOUT) {
      add(readExtTextOut(parameters).text);
    }
  };
  for (const { type, parameters } of wmfRecords(bytes)) {
    try {
      look(type, parameters);
    } catch {
      // The player reports damaged records.
    }
  }
  return Array.from(characters, ([family, text]) => ({
    families: [family],
    text: [...text].join(""),
  }));
}
