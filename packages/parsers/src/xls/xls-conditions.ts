// Looks that depend on what stands in the cells. A `condition` names its cells, and the rules
// for them follow. Newer programs add rules of their own, each behind a record that names its
// cells again, and say of older rules which test their formula stands for, and which of them
// counts most.

import { firstPlace } from "@orvane/core/models/cell-ranges";
import type {
  CellChange,
  CellRange,
  CellTest,
  ConditionalFormat,
  ConditionalRule,
} from "@orvane/core/models/workbook";
import { MOST_RANGES } from "../xlsx/conditional-formats.ts";
import { readRanges } from "./cell-ranges.ts";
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

/**
 * Goes through the stream once and hands each record about conditions to the collector of the
 * sheet in which it lies. The result has the formats by sheet, and one list of changes for all
 * sheets, because rules name their change by its index there. Within a sheet the order of records
 * counts: a condition sets the cells for the rules behind it, and an addition finds an earlier
 * condition or rule by its numbers.
 */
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
  // Sorted from last to first, so that the next sheet to begin stands at the end and can be
  // popped.
  const sheets = globals.sheets.toSorted((one, other) => other.at - one.at);
  // Takes rules that come before the first sheet. It never enters the map, so its formats are not
  // returned.
  let current = new SheetRules(globals, changes);
  for (const { type, at } of recordPlaces(stream)) {
    // A loop, since more than one sheet may begin before the next record: with sheets at 100 and
    // 200 and a record at 250, both get a collector and the record goes to the second.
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

/** The cells of a condition. The formulas of its rules are written for the origin. */
interface RuleArea {
  readonly ranges: readonly CellRange[];
  readonly origin: ReturnType<typeof firstPlace>;
}

/**
 * Stands in until a condition is read, and for one that an addition names but nobody stored.
 */
const nowhere: RuleArea = { ranges: [], origin: firstPlace([]) };

/** An older rule, of which an addition may say more. */
interface OlderRule {
  readonly ranges: readonly CellRange[];
  readonly change: CellChange;
  /**
   * Undefined if the test was not understood or no room was left; an addition with a test of its
   * own can still place the rule.
   */
  readonly placed: PlacedRule | undefined;
}

class SheetRules {
  readonly #placed: PlacedRule[] = [];
  /**
   * These belong to the condition that was named last: its cells, and how many rules of it
   * came.
   */
  #area = nowhere;
  #condition = 0;
  #count = 0;
  readonly #areas = new Map<number, RuleArea>();
  readonly #older = new Map<string, OlderRule>();
  /**
   * Shrinks with each condition and each rule by the number of their ranges. Once it is used up,
   * further records of the sheet are ignored.
   */
  #room = MOST_RANGES;

  readonly #globals: XlsGlobals;
  readonly #changes: CellChange[];

  constructor(globals: XlsGlobals, changes: CellChange[]) {
    this.#globals = globals;
    this.#changes = changes;
  }

  get formats(): readonly ConditionalFormat[] {
    // Sorting is stable, so rules of equal priority keep the order in which they were placed.
    return this.#placed
      .toSorted((one, other) => one.priority - other.priority)
      .map(({ format }) => format);
  }

  read(type: number, reader: RecordReader): void {
    if (this.#room <= 0) return;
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
        // The formulas are turned into text for the origin of the current area, so the condition
        // must have been read by now.
        const read = readNewerRule(reader, this.#globals, (formula) => this.#textOf(formula));
        const { rule, test, change, priority, stopsIfTrue } = read;
        // A finished rule is taken as it is; a test first gets its change stored. With neither,
        // the record is left out.
        const known = rule ?? (test && this.#changing(test, change));
        if (known) this.#place(this.#area.ranges, known, priority, stopsIfTrue);
        return;
      }
      default:
        reader.skip(NEWER_HEADER_BYTES);
        this.#readAddition(reader);
    }
  }

  #begin(reader: RecordReader): void {
    reader.skip(2);
    // The lowest bit is not part of the number: a stored 7 means condition 3.
    this.#condition = reader.u16() >> 1;
    this.#count = 0;
    reader.skip(8);
    const ranges = readRanges(reader);
    this.#area = { ranges, origin: firstPlace(ranges) };
    if (this.#takeRoom(ranges)) this.#areas.set(this.#condition, this.#area);
  }

  #readRule(reader: RecordReader): void {
    const kind = reader.u8();
    const operator = reader.u8();
    const sizes = [reader.u16(), reader.u16()];
    // The look lies between the sizes and the formulas, so it has to be read before their bytes.
    const change = readChange(reader, this.#globals.palette);
    // A size of 0 means that there is no formula, and is dropped so that the list has no gaps.
    const formulas = sizes.filter(Boolean).map((size) => this.#textOf(reader.bytes(size)));
    const [formula] = formulas;
    const test: CellTest | undefined =
      kind === ruleKind.comparison
        ? comparison(operator, formulas)
        : kind === ruleKind.formula && formula !== undefined
          ? { kind: "formula", formula }
          : undefined;
    const { ranges } = this.#area;
    // Older programs looked no further than the first rule that holds.
    const placed =
      test && this.#place(ranges, this.#changing(test, change), this.#placed.length, true);
    // Counts rules that could not be understood too, or later additions would meet the wrong rule.
    // The third rule of condition 5 is "5 2".
    const key = `${this.#condition} ${this.#count++}`;
    if (this.#takeRoom(ranges)) this.#older.set(key, { ranges, change, placed });
  }

  /** Adds to a rule that came before, or to the condition of a newer rule that follows. */
  #readAddition(reader: RecordReader): void {
    const isForNext = reader.u32() !== 0;
    const condition = reader.u16();
    if (isForNext) {
      // The newer rule that follows reads its formulas and takes its cells from this area.
      this.#area = this.#areas.get(condition) ?? nowhere;
      return;
    }
    const older = this.#older.get(`${condition} ${reader.u16()}`);
    if (!older) return;
    reader.skip(1);
    const template = reader.u8();
    const priority = reader.u16();
    const stopsIfTrue = (reader.u8() & 0x2) !== 0;
    const hasLook = reader.u8() !== 0;
    // A size of 0 is still followed by two bytes, which must be skipped to reach the parameters.
    if (hasLook) reader.skip(reader.u32() || 2);
    const test = reader.u8() === PARAMETER_BYTES ? templateTest(template, reader) : undefined;
    const { ranges, change, placed } = older;
    if (placed) {
      // The rule was placed as one that stops, so that flag is taken off here and comes back only
      // if the addition sets it.
      const { stopsIfTrue: _, ...format } = placed.format;
      placed.priority = priority;
      // Without a readable test the old rule stays, and only priority and flag change. Otherwise
      // the look is stored again under a new index.
      const rule = test && this.#changing(test, change);
      placed.format = { ...format, ...(rule && { rule }), ...(stopsIfTrue && { stopsIfTrue }) };
    } else if (test) this.#place(ranges, this.#changing(test, change), priority, stopsIfTrue);
  }

  #textOf(formula: Uint8Array): string | undefined {
    const { origin } = this.#area;
    return formulaText(formula, { ...this.#globals.formulaNames, origin });
  }

  #changing(test: CellTest, change: CellChange = {}): ConditionalRule {
    // Pushing returns the new length, so the index is one less: the first change gets 0. Entries
    // must not be removed or moved, as rules of other sheets point into the same list.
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
    // Something without ranges costs 1 as well, so that empty rules cannot go on without end. The
    // amount that brings the room to 0 is already refused.
    this.#room -= Math.max(1, ranges.length);
    return this.#room > 0;
  }
}
