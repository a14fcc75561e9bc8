// The cells of a sheet as they look. Numbers of one kind have the same decimals down a column.

import type { AskedColumn, Draft } from "./asked-cells.ts";
import { isMoney, type Kind } from "./formula-reading.ts";
import { lookOf, lookOfPrices, type NumberLook, type Price } from "./number-looks.ts";
import type { ResultFormats } from "./result-formats.ts";
import type { Cell } from "./sheet.ts";

interface LookedCells {
  readonly rows: readonly (readonly Cell[])[];
  /** That of each column, which its cells have unless they say otherwise. */
  readonly looks: readonly NumberLook[];
}

/**
 * Numbers of a column are grouped by kind, each group gets a look of its own, and the largest
 * group's look becomes the column's. A cell names its look just where it differs from that.
 */
export function lookedCells(
  columns: readonly AskedColumn[],
  rows: readonly (readonly Draft[])[],
  formats: ResultFormats,
  language: string,
): LookedCells {
  // Keyed by the draft object itself, so the second pass below has to walk the same objects as the
  // first.
  const known = new Map<Draft, NumberLook>();
  const looks = columns.map(({ format }, column) => {
    const groups = new Map<string, Group>();
    for (const [row, cells] of rows.entries()) {
      const draft = cells[column];
      if (typeof draft?.value !== "number") continue;
      const kind = formats.at(column, row);
      const isNumber = kind === undefined && (draft.format ?? format) === "number";
      // Written and reckoned numbers stay apart, so that the long tail of a formula's result has
      // no say in the decimals of what somebody typed.
      const key = `${kind} ${isNumber} ${isWritten(draft)}`;
      const group = groups.get(key) ?? { kind, isNumber, cells: [] };
      groups.set(key, group);
      group.cells.push(draft);
    }
    // The sort is stable: of two groups with equally many cells, the one met first from the top
    // wins.
    const [most] = [...groups.values()].sort((one, other) => other.cells.length - one.cells.length);
    for (const group of groups.values()) {
      const look = groupLook(group, language);
      // A price is judged by itself here, while the column's look is judged by the whole group, so
      // a single price may end up with a look of its own.
      for (const draft of group.cells)
        known.set(draft, isMoney(group.kind) ? priceLook(look, [draft]) : look);
    }
    return most ? groupLook(most, language) : 0;
  });
  return {
    rows: rows.map((cells) =>
      cells.map((draft, column): Cell => {
        const { value, formula, filled, link } = draft;
        // Undefined for texts and empty cells, which then carry no look and take the column's.
        const look = known.get(draft);
        return {
          value,
          ...(formula !== undefined && { formula }),
          ...(filled !== undefined && { filled }),
          ...(link !== undefined && { link }),
          ...(look !== undefined && look !== looks[column] && { look }),
        };
      }),
    ),
    looks,
  };
}

interface Group {
  readonly kind: Kind;
  /** Somebody said that these are numbers, which are read more easily in groups of digits. */
  readonly isNumber: boolean;
  readonly cells: Draft[];
}

function groupLook({ kind, isNumber, cells }: Group, language: string): NumberLook {
  const isShown = kind === "percent" || kind === "date" || kind === "time";
  // The group shows as many decimals as its most precise cell states: 1 and 2 give 2. Percentages,
  // dates and times pass on their full numbers.
  const look = lookOf({
    kind: isMoney(kind) ? "money" : isShown ? kind : isNumber ? "number" : undefined,
    currency: isMoney(kind) ? kind.slice("money:".length) || undefined : undefined,
    decimals: cells.reduce((most, { decimals = 0 }) => Math.max(most, decimals), 0),
    numbers: cells.map((draft) => (isShown ? Number(draft.value) : digitsShown(draft))),
    language,
  });
  return isMoney(kind) ? priceLook(look, cells) : look;
}

const priceLook = (look: NumberLook, cells: readonly Draft[]) =>
  lookOfPrices(look, cells.map(priceOf)) ?? look;

const priceOf = (draft: Draft): Price => ({
  number: Number(draft.value),
  isWritten: isWritten(draft),
});

const isWritten = ({ formula, filledBy }: Draft) => formula === undefined && filledBy === undefined;

/** A total of 4140.5625 is 4140.56, unless somebody wrote it so. */
function digitsShown(draft: Draft): number {
  const value = Number(draft.value);
  if (isWritten(draft)) return value;
  // Below one, two significant digits are kept, so 0.04567 becomes 0.046 and not 0.05. Number()
  // drops closing zeros again: "12.00" is 12.
  return Number(Math.abs(value) < 1 ? value.toPrecision(2) : value.toFixed(2));
}
