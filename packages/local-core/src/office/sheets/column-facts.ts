// What the numbers of a column are: money, dates, shares. Where nobody says it, most of its
// cells do.

import type { AskedColumn, Draft } from "./asked-cells.ts";
import { currencyOf, type ValueKind } from "./cell-values.ts";
import type { Price } from "./number-looks.ts";

export interface ColumnFacts {
  readonly kind: ValueKind | undefined;
  readonly currency: string | undefined;
  /** Somebody named it for the whole column, be it in the title. */
  readonly namedCurrency?: string | undefined;
  /** All its numbers are to be so, as somebody wished. */
  readonly isWished: boolean;
}

/** What its cells say that were written, and not reckoned. */
export function writtenFacts(
  { title, format, currency }: AskedColumn,
  cells: readonly Draft[],
  language: string,
): ColumnFacts {
  const written = cells.filter((cell) => typeof cell.value === "number" && isWritten(cell));
  const named = currencyOf(
    currency?.replace(/^[a-z]{3}$/, (name) => name.toUpperCase()) ??
      /[([]([^)\]]{1,4})[)\]]/.exec(title)?.[1] ??
      "",
    language,
  );
  const kind =
    format && format !== "text"
      ? format
      : (commonKind(written) ?? (named && written.length > 0 ? "money" : undefined));
  const namedCurrency = named ?? currencyInTitle(title, language);
  return {
    kind,
    namedCurrency,
    currency:
      named ??
      written.find((cell) => cell.currency !== undefined)?.currency ??
      namedCurrency ??
      (kind === "money" ? usualCurrency(language) : undefined),
    isWished: format !== undefined,
  };
}

/** "Total USD" names one, and "USD/EUR" is a rate. */
function currencyInTitle(title: string, language: string): string | undefined {
  const words = title.split(/[\s()[\]/:,]+/);
  const named = new Set(words.flatMap((word) => currencyOf(word, language) ?? []));
  return named.size === 1 ? [...named][0] : undefined;
}

export const usualCurrency = (language: string) => (/\bUS\b/.test(language) ? "USD" : undefined);

export const isWritten = ({ formula, filledBy }: Draft) =>
  formula === undefined && filledBy === undefined;

export const priceOf = (cell: Draft): Price => ({
  number: Number(cell.value),
  isWritten: isWritten(cell),
});

/** That of most cells. Some write "12%" in one row and 0.15 in the next, or "-5%" below prices. */
function commonKind(cells: readonly Draft[]): ValueKind | undefined {
  const counts = new Map<ValueKind, number>();
  for (const { kind } of cells) if (kind) counts.set(kind, (counts.get(kind) ?? 0) + 1);
  const [[first, count] = [undefined, 0]] = [...counts].sort(([, one], [, other]) => other - one);
  const plain = cells.filter(({ kind }) => kind === undefined);
  const fits = ({ value }: Draft) =>
    first === "number" ||
    (first === "money" && plain.length <= count) ||
    (first === "percent" && Math.abs(Number(value)) <= 1);
  return plain.every(fits) ? first : undefined;
}
