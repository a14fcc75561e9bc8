// Looks that depend on what stands in the cells. A `condition` names its cells, and the rules
// for them follow. Newer programs add rules of their own, each behind a record that names its
// cells again, and say of older rules which test their formula stands for, and which of them
// counts most.

import type {
  CellChange,
  CellRange,
  CellTest,
  ConditionalFormat,
  ConditionalRule,
} from "@orvane/core/models/workbook";
import { formulaText } from "./formula-text.ts";
import { readNewerRule, ruleKind } from "./newer-rules.ts";
import { readChange } from "./rule-looks.ts";
import { comparison, PARAMETER_BYTES, templateTest } from "./rule-tests.ts";
import type { StoredSheet, XlsGlobals } from "./xls-globals.ts";
import {
  NEWER_HEADER_BYTES,
  RecordReader,
  recordAt,
  recordPlaces,
  recordType,
} from "./xls-records.ts";

/** A sheet may have so many. Each rule repeats the ranges that its record names for all of them. */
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
  const rules = new Map<StoredSheet, SheetRules>();
  const changes: CellChange[] = [];
  const sheets = globals.sheets.toSorted((one, other) => other.at - one.at);
  let current = new SheetRules(globals, changes);
  for (const { type, at } of recordPlaces(stream)) {
    for (let next = sheets.at(-1); next && next.at <= at; next = sheets.at(-1)) {
      sheets.pop();
      current = new SheetRules(globals, changes);
      rules.set(next, current);
    }
    const record = ruleTypes.has(type) ? recordAt(stream, at) : undefined;
    if (record) current.read(type, new RecordReader(record));
  }
  return { formats: new Map([...rules].map(([sheet, own]) => [sheet, own.formats])), changes };
}

interface PlacedRule {
  priority: number;
  format: ConditionalFormat;
}

/** An older rule, of which an addition may say more. */
interface OlderRule {
  readonly ranges: readonly CellRange[];
  readonly change: CellChange;
  readonly placed: PlacedRule | undefined;
}

class SheetRules {
  readonly #placed: PlacedRule[] = [];
  /**
   * These belong to the condition that was named last: its ranges, and how many rules of it
   * came.
   */
  #ranges: readonly CellRange[] = [];
  #condition = 0;
  #count = 0;
  readonly #rangesOf = new Map<number, readonly CellRange[]>();
  readonly #older = new Map<string, OlderRule>();
  #room = MOST_RANGES;

  readonly #globals: XlsGlobals;
  readonly #changes: CellChange[];

  constructor(globals: XlsGlobals, changes: CellChange[]) {
    this.#globals = globals;
    this.#changes = changes;
  }

  get formats(): readonly ConditionalFormat[] {
    return this.#placed
      .toSorted((one, other) => one.priority - other.priority)
      .map(({ format }) => format);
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
        const read = readNewerRule(reader, this.#globals, (formula) => this.#textOf(formula));
        const { rule, test, change, priority, stopsIfTrue } = read;
        const known = rule ?? (test && this.#changing(test, change));
        if (known) this.#place(this.#ranges, known, priority, stopsIfTrue);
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
    const kind = reader.u8();
    const operator = reader.u8();
    const sizes = [reader.u16(), reader.u16()];
    const change = readChange(reader, this.#globals.palette);
    const formulas = sizes.filter(Boolean).map((size) => this.#textOf(reader.bytes(size)));
    const [formula] = formulas;
    const test: CellTest | undefined =
      kind === ruleKind.comparison
        ? comparison(operator, formulas)
        : formula === undefined
          ? undefined
          : { kind: "formula", formula };
    // Older programs looked no further than the first rule that holds.
    const placed =
      test && this.#place(this.#ranges, this.#changing(test, change), this.#placed.length, true);
    const key = `${this.#condition} ${this.#count++}`;
    if (this.#takeRoom(this.#ranges))
      this.#older.set(key, { ranges: this.#ranges, change, placed });
  }

  /** Adds to a rule that came before, or to the condition of a newer rule that follows. */
  #readAddition(reader: RecordReader): void {
    const isForNext = reader.u32() !== 0;
    const condition = reader.u16();
    if (isForNext) {
      this.#ranges = this.#rangesOf.get(condition) ?? [];
      return;
    }
    const older = this.#older.get(`${condition} ${reader.u16()}`);
    if (!older) return;
    reader.skip(1);
    const template = reader.u8();
    const priority = reader.u16();
    const stopsIfTrue = (reader.u8() & 0x2) !== 0;
    const hasLook = reader.u8() !== 0;
    if (hasLook) reader.skip(reader.u32() || 2);
    const test = reader.u8() === PARAMETER_BYTES ? templateTest(template, reader) : undefined;
    const { ranges, change, placed } = older;
    if (placed) {
      const { stopsIfTrue: _, ...format } = placed.format;
      placed.priority = priority;
      const rule = test && this.#changing(test, change);
      placed.format = { ...format, ...(rule && { rule }), ...(stopsIfTrue && { stopsIfTrue }) };
    } else if (test) this.#place(ranges, this.#changing(test, change), priority, stopsIfTrue);
  }

  #textOf(formula: Uint8Array): string | undefined {
    const [row, column] = [
      Math.min(...this.#ranges.map(({ startRow }) => startRow)),
      Math.min(...this.#ranges.map(({ startCol }) => startCol)),
    ];
    const origin = this.#ranges.length > 0 ? { row, column } : { row: 1, column: 1 };
    return formulaText(formula, { ...this.#globals.formulaNames, origin });
  }

  #changing(test: CellTest, change: CellChange = {}): ConditionalRule {
    return { ...test, dxfId: this.#changes.push(change) - 1 };
  }

  #place(
    ranges: readonly CellRange[],
    rule: ConditionalRule,
    priority: number,
    stopsIfTrue: boolean,
  ): PlacedRule | undefined {
    if (!this.#takeRoom(ranges)) return undefined;
    const placed = { priority, format: { ranges, rule, ...(stopsIfTrue && { stopsIfTrue }) } };
    this.#placed.push(placed);
    return placed;
  }

  #takeRoom(ranges: readonly CellRange[]): boolean {
    this.#room -= Math.max(1, ranges.length);
    return this.#room > 0;
  }
}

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
