// What kind of object a shape of a sheet is, and how its control stands.

import type { ControlKind } from "../xlsx/form-controls.ts";
import { RecordReader, type XlsRecord } from "./xls-records.ts";

export const objectKind = { chart: 5, picture: 8 } as const;

const controls: Readonly<Record<number, ControlKind>> = {
  7: "button",
  11: "checkBox",
  12: "optionButton",
  13: "editBox",
  14: "label",
  16: "scrollBar",
  17: "scrollBar",
  18: "list",
  19: "groupBox",
  20: "dropDown",
};

export interface DrawnObject {
  readonly kind: number;
  /** Where the object's record ends, and a chart's stream or an older picture begins. */
  readonly end: number;
  /** The arrow of a filter or of a list to choose from, which belongs to its cell. */
  readonly isOfCell: boolean;
  readonly control?: ControlKind;
  readonly state?: "on" | "mixed";
  /** Only a list has it: the cells that it offers, as a formula, and which of them is chosen. */
  readonly offers?: { readonly formula: Uint8Array; readonly chosen: number };
}

const IS_OF_CELL = 0x100;
const FACTS_BYTES = 22;
const STATE_RECORD = 0x12;
const LIST_RECORD = 0x13;

export function readDrawnObject(record: XlsRecord): DrawnObject {
  const reader = new RecordReader(record);
  reader.skip(4);
  const kind = reader.u16();
  reader.skip(2);
  const flags = reader.u16();
  reader.skip(FACTS_BYTES - 10);
  const control = controls[kind];
  const isList = control === "list" || control === "dropDown";
  const state = control === "checkBox" || control === "optionButton" ? readState(reader) : 0;
  return {
    kind,
    end: record.end,
    isOfCell: control === "dropDown" && (flags & IS_OF_CELL) !== 0,
    ...(control && { control }),
    ...(state === 1 && { state: "on" }),
    ...(state === 2 && { state: "mixed" }),
    offers: isList ? readOffers(reader) : undefined,
  };
}

/** Moves on to what an object says of its kind. */
function reaches(reader: RecordReader, wanted: number): boolean {
  while (!reader.isAtEnd) {
    const [type, size] = [reader.u16(), reader.u16()];
    if (type === wanted) return true;
    reader.skip(size);
  }
  return false;
}

function readState(reader: RecordReader): number {
  return reaches(reader, STATE_RECORD) ? reader.u16() : 0;
}

/** A byte that means nothing may lie between the formula and what follows. */
function readOffers(reader: RecordReader): DrawnObject["offers"] {
  const size = reaches(reader, LIST_RECORD) ? reader.u16() : 0;
  if (size < 6) return undefined;
  const length = Math.min(reader.u16(), size - 6);
  reader.skip(4);
  const formula = reader.bytes(length);
  reader.skip(size - 6 - length + 2);
  return { formula, chosen: reader.u16() };
}
