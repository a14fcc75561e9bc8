// What the result of a formula shows. Its cell or column says it; where nobody does, it looks like
// the cells that it is made of. Inside, dates and times are numbers of days: whoever takes them for
// hours, or shows them as plain numbers, is told so.

import { readFormula } from "@orvane/core/formulas/formula-tree";
import { type AskedColumn, addressOf, asText, type Draft } from "./asked-cells.ts";
import { currencyOf } from "./cell-values.ts";
import {
  type Formula,
  FormulaReading,
  inHours,
  isMoney,
  type Kind,
  type Range,
} from "./formula-reading.ts";
import type { Troubles } from "./troubles.ts";

/** Of a longer range, these tell what it holds. */
const MOST_LOOKED_AT = 2000;
/** Formulas that hang on each other from below. Those above are known already. */
const MOST_DEEP = 200;

export class ResultFormats {
  readonly #columns: readonly AskedColumn[];
  readonly #rows: readonly (readonly Draft[])[];
  readonly #language: string;
  readonly #toMend: Troubles;
  readonly #known = new Map<Draft, Kind>();
  #depth = 0;

  constructor(
    columns: readonly AskedColumn[],
    rows: readonly (readonly Draft[])[],
    language: string,
    toMend: Troubles,
  ) {
    this.#columns = columns;
    this.#rows = rows;
    this.#language = language;
    this.#toMend = toMend;
  }

  /** Columns and rows count from 0. */
  at(column: number, row: number): Kind {
    const draft = this.#rows[row]?.[column];
    if (typeof draft?.value !== "number") return undefined;
    const formula = draft.formula ?? draft.filledBy;
    if (formula === undefined) return this.#saidOf(draft, column);
    if (this.#known.has(draft)) return this.#known.get(draft);
    if (this.#depth > MOST_DEEP) return "unclear";
    // Formulas may lead back to themselves.
    this.#known.set(draft, undefined);
    let isTold = false;
    const tell = (trouble: string) => {
      isTold = true;
      this.#toMend.add(trouble, addressOf(column, row));
    };
    const isTime = this.#saidOf(draft, column) === "time";
    const found = this.#read(formula, { value: draft.value, isTime, tell });
    const kind = this.#settled(found, draft, column, tell);
    if (kind === "time" && draft.value < 0 && !isTold)
      tell("no time is below zero: multiply it by 24, as a number");
    this.#known.set(draft, kind);
    return kind;
  }

  #read(text: string, formula: Formula): Kind {
    this.#depth += 1;
    try {
      return new FormulaReading(this, formula).kindOf(readFormula(text));
    } catch (error) {
      // Thousands of sums in one formula lie in each other.
      if (error instanceof RangeError) return "unclear";
      throw error;
    } finally {
      this.#depth -= 1;
    }
  }

  valueAt(column: number, row: number): Draft["value"] {
    return this.#rows[row]?.[column]?.value ?? null;
  }

  /** What the numbers of a range are. Sums leave out its texts, though these may hold numbers. */
  kindsIn({ from, to }: Range, isSummed: boolean): ReadonlySet<Kind> {
    const kinds = new Set<Kind>();
    let left = MOST_LOOKED_AT;
    const last = Math.min(to.row - 1, this.#rows.length);
    for (let row = Math.max(0, from.row - 2); row < last && left > 0; row += 1)
      for (const [column, draft] of this.#rows[row]!.entries()) {
        if (column < from.column - 1 || column >= to.column) continue;
        left -= 1;
        const kind = this.at(column, row);
        // Nothing is of any kind, but midnight is a time.
        if (draft.value !== 0 ? typeof draft.value === "number" : kind) kinds.add(kind);
        const isWritten = draft.formula === undefined && draft.format !== "text";
        if (isSummed && isWritten && typeof draft.value === "string" && /\d/.test(draft.value))
          this.#toMend.add(
            `a text, which sums leave out: write a number, ${asText}`,
            addressOf(column, row),
          );
      }
    return kinds;
  }

  #saidOf({ format, currency }: Draft, column: number): Kind {
    const asked = this.#columns[column];
    const said = format ?? asked?.format;
    if (said === "money") return `money:${currency ?? asked?.currency ?? ""}`;
    return said === "number" || said === "text" ? undefined : said;
  }

  /** What was found must fit to what was said. */
  #settled(found: Kind, draft: Draft, column: number, tell: (trouble: string) => void): Kind {
    const { title, format } = this.#columns[column] ?? { title: "" };
    const said = this.#saidOf(draft, column);
    if (draft.format !== undefined || format !== undefined) {
      if (said === "percent" && inHundreds.test(draft.formula ?? ""))
        tell('"percent" shows 0.25 as 25%: leave out the factor of 100');
      // Prices, their counts and their shares may stand below each other: each cell knows best.
      const isNoMoney = found === "count" || found === "ratio" || found === "percent";
      if (draft.format === undefined && isMoney(said) && isNoMoney)
        tell(`it comes to no money: ${sayFormat(found === "count" ? "number" : "percent")}`);
      const trouble = dayTrouble(found, said);
      if (trouble) tell(trouble);
      return said === "money:" && isMoney(found) ? found : said;
    }
    if (found === "unclear")
      tell(draft.filledBy ? "say the format of its column" : sayFormat("date"));
    if (found === "days" && !Number.isInteger(draft.value)) tell(sayFormat("time"));
    const named = isMoney(found) ? currencyIn(title, this.#language) : undefined;
    if (named && found !== `money:${named}`) tell("say the currency of its column");
    return found;
  }
}

const inHundreds = /(?<![\d.])100\s*\*|\*\s*100(?![\d.%])/;

const sayFormat = (format: string) =>
  `say its format, as in {"value": "=…", "format": "${format}"}`;

/** Dates and times are numbers that only their format makes readable. */
function dayTrouble(found: Kind, said: Kind): string | undefined {
  if (found === said || found === "unclear" || (said === "time" && found === "days"))
    return undefined;
  if (found === "time") return inHours;
  if (found === "date") return `it comes to a date: ${sayFormat("date")}`;
  return said === "date" || said === "time"
    ? `it comes to no ${said}: ${sayFormat("number")}`
    : undefined;
}

/** "Total USD" names one, and "USD/EUR" is a rate. */
function currencyIn(title: string, language: string): string | undefined {
  const words = title.split(/[\s()[\]/:,]+/);
  const named = new Set(words.flatMap((word) => currencyOf(word, language) ?? []));
  return named.size === 1 ? [...named][0] : undefined;
}
