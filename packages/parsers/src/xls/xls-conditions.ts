// Looks that depend on what stands in the cells. A `condition` names its cells, and the rules
// for them follow. Newer programs add rules of their own, each behind a record that names its
// cells again, and say for rules with a formula which test that formula stands for. Formulas
// themselves are not calculated.

import type {
  CellChange,
  CellRange,
  CellTest,
  ConditionalFormat,
} from "@orvane/core/models/workbook";
import { readNewerRule, ruleKind } from "./newer-rules.ts";
import { readChange } from "./rule-looks.ts";
import { comparison, readStandIn } from "./rule-tests.ts";
import type { StoredSheet, XlsGlobals } from "./xls-globals.ts";
import { RecordReader, recordAt, recordPlaces, recordType } from "./xls-records.ts";

/** Of a sheet. Each rule repeats the ranges that its record names for all of them. */
const MOST_RANGES = 100_000;

export interface XlsConditions {
  readonly formats: ReadonlyMap<StoredSheet, readonly ConditionalFormat[]>;
  /** What the rules of all sheets change. */
  readonly changes: readonly CellChange[];
}

const ruleTypes: ReadonlySet<number> = new Set([
  ...[recordType.condition, recordType.conditionRule, recordType.newerCondition],
  ...[recordType.newerRule, recordType.ruleAddition],
]);

export function readXlsConditions(stream: Uint8Array, globals: XlsGlobals): XlsConditions {
  const formats = new Map<StoredSheet, readonly ConditionalFormat[]>();
  const changes: CellChange[] = [];
  const sheets = globals.sheets.toSorted((one, other) => other.at - one.at);
  let current = new SheetRules(globals, changes);
  for (const { type, at } of recordPlaces(stream)) {
    for (let next = sheets.at(-1); next && next.at <= at; next = sheets.at(-1)) {
      sheets.pop();
      current = new SheetRules(globals, changes);
      formats.set(next, current.formats);
    }
    const record = ruleTypes.has(type) ? recordAt(stream, at) : undefined;
    if (record) current.read(type, new RecordReader(record));
  }
  return { formats, changes };
}

/** One with a formula, which says nothing until an addition names its test. */
interface OpenRule {
  readonly ranges: readonly CellRange[];
  readonly change: CellChange;
  readonly formula: Uint8Array;
}

class SheetRules {
  readonly formats: ConditionalFormat[] = [];
  /** Of the condition that was named last, and how many rules of it came. */
  #ranges: readonly CellRange[] = [];
  #condition = 0;
  #count = 0;
  readonly #rangesOf = new Map<number, readonly CellRange[]>();
  readonly #open = new Map<string, OpenRule>();
  #room = MOST_RANGES;

  readonly #globals: XlsGlobals;
  readonly #changes: CellChange[];

  constructor(globals: XlsGlobals, changes: CellChange[]) {
    this.#globals = globals;
    this.#changes = changes;
  }

  read(type: number, reader: RecordReader): void {
    switch (type) {
      case recordType.condition:
        this.#begin(reader);
        return;
      case recordType.newerCondition:
        reader.skip(NEWER_HEADER_BYTES);
        this.#begin(reader);
        return;
      case recordType.conditionRule:
        this.#readRule(reader);
        return;
      case recordType.newerRule: {
        reader.skip(NEWER_HEADER_BYTES);
        const { rule, test, change } = readNewerRule(reader, this.#globals);
        if (rule && this.#takeRoom(this.#ranges)) this.formats.push({ ranges: this.#ranges, rule });
        if (test) this.#add(this.#ranges, test, change);
        return;
      }
      default:
        reader.skip(NEWER_HEADER_BYTES);
        this.#readAddition(reader);
    }
  }

  #begin(reader: RecordReader): void {
    reader.skip(2);
    this.#condition = reader.u16() >> 1;
    this.#count = 0;
    reader.skip(8);
    this.#ranges = readRanges(reader);
    if (this.#takeRoom(this.#ranges)) this.#rangesOf.set(this.#condition, this.#ranges);
  }

  #readRule(reader: RecordReader): void {
    const { edition, palette } = this.#globals;
    const kind = reader.u8();
    const operator = reader.u8();
    const sizes = [reader.u16(), reader.u16()];
    const change = readChange(reader, palette);
    const formulas = sizes.filter(Boolean).map((size) => reader.bytes(size));
    const key = `${this.#condition} ${this.#count++}`;
    const [formula] = formulas;
    if (kind === ruleKind.comparison) {
      const test = comparison(operator, formulas, edition);
      if (test) this.#add(this.#ranges, test, change);
    } else if (formula && this.#takeRoom(this.#ranges)) {
      this.#open.set(key, { ranges: this.#ranges, change, formula });
    }
  }

  /** To a rule that came before, or to the condition of a newer rule that follows. */
  #readAddition(reader: RecordReader): void {
    const isForNext = reader.u32() !== 0;
    const condition = reader.u16();
    if (isForNext) {
      this.#ranges = this.#rangesOf.get(condition) ?? [];
      return;
    }
    const open = this.#open.get(`${condition} ${reader.u16()}`);
    const test = open && readStandIn(reader, open.formula, this.#globals.edition);
    if (test) this.#add(open.ranges, test, open.change);
  }

  #add(ranges: readonly CellRange[], test: CellTest, change: CellChange = {}): void {
    if (!this.#takeRoom(ranges)) return;
    const dxfId = this.#changes.push(change) - 1;
    this.formats.push({ ranges, rule: { ...test, dxfId } });
  }

  #takeRoom(ranges: readonly CellRange[]): boolean {
    this.#room -= Math.max(1, ranges.length);
    return this.#room > 0;
  }
}

const NEWER_HEADER_BYTES = 12;

/** Rows and columns count from 0, and the last ones belong to the range. */
export function readRanges(reader: RecordReader): CellRange[] {
  const ranges: CellRange[] = [];
  for (let left = reader.u16(); left > 0 && !reader.isAtEnd; left--) {
    const [startRow, endRow] = [reader.u16() + 1, reader.u16() + 1];
    const [startCol, endCol] = [reader.u16() + 1, reader.u16() + 1];
    if (startRow <= endRow && startCol <= endCol) {
      ranges.push({ startRow, startCol, endRow, endCol });
    }
  }
  return ranges;
}
