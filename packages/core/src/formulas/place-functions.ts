// Functions that tell of places, or lead to others, whatever stands there.

import { type Call, gridOf, single, withValues } from "./calls.ts";
import { columnName } from "./column-names.ts";
import { type FormulaNode, FormulaTrouble, LAST_COLUMN, LAST_ROW } from "./formula-tree.ts";
import { cellError, numberFrom, textFrom, truthOf, widthOf, wrongValue } from "./values.ts";

type Side = "row" | "column";

/** The place of the range that is named, or of the formula's own cell. */
const placeNumber =
  (side: Side): Call =>
  ([range], sheet) => {
    if (!range) return sheet.place[side];
    if (range.kind !== "range") throw new FormulaTrouble("this is known of cells only");
    const { from, to } = sheet.rangeAt(range);
    const count = to[side] - from[side] + 1;
    if (count === 1) return from[side];
    // Whole columns have more places than anybody asks for.
    sheet.spend(count);
    const places = Array.from({ length: count }, (_, at) => from[side] + at);
    return side === "row" ? places.map((place) => [place]) : [places];
  };

const extent =
  (side: Side): Call =>
  ([range], sheet) => {
    if (range?.kind === "range") {
      const { from, to } = sheet.rangeAt(range);
      return to[side] - from[side] + 1;
    }
    const grid = gridOf(range ? sheet.resultOf(range) : null);
    return side === "row" ? grid.length : widthOf(grid);
  };

/** Begins so many rows and columns further on, and may have another size. */
const movedAway: Call = ([range, down, along, height, width], sheet) => {
  if (range?.kind !== "range" || range.sheet !== undefined)
    throw new FormulaTrouble("OFFSET is known of cells of its own sheet only");
  const numberOf = (node: FormulaNode | null | undefined, otherwise: number) =>
    node ? Math.trunc(numberFrom(single(sheet.resultOf(node)))) : otherwise;
  const { from, to } = sheet.rangeAt(range);
  const side = (name: Side, step: FormulaNode | null | undefined, size: typeof step) => {
    const first = from[name] + numberOf(step, 0);
    const count = numberOf(size, to[name] - from[name] + 1);
    return count < 0 ? [first + count + 1, first] : [first, first + count - 1];
  };
  const [top = 0, bottom = 0] = side("row", down, height);
  const [left = 0, right = 0] = side("column", along, width);
  if (top < 1 || left < 1 || bottom < top || right < left) return cellError("#REF!");
  if (bottom > LAST_ROW || right > LAST_COLUMN) return cellError("#REF!");
  const isFixed = { isRowFixed: true, isColumnFixed: true };
  return sheet.cellsOf({
    kind: "range",
    from: { row: top, column: left, ...isFixed },
    to: { row: bottom, column: right, ...isFixed },
  });
};

const address = withValues((row = null, column = null, kind = 1, isUsual = true, sheet = null) => {
  const [down, along] = [Math.trunc(numberFrom(row)), Math.trunc(numberFrom(column))];
  const way = Math.trunc(numberFrom(kind ?? 1));
  const isInside = down >= 1 && down <= LAST_ROW && along >= 1 && along <= LAST_COLUMN;
  if (!isInside || way < 1 || way > 4) return wrongValue;
  if (!truthOf(isUsual)) throw new FormulaTrouble("places are known by their letters only");
  const name = textFrom(sheet);
  const isPlain = /^[\p{L}_][\p{L}\p{N}_]*$/u.test(name);
  const before = name === "" ? "" : `${isPlain ? name : `'${name.replaceAll("'", "''")}'`}!`;
  const signs = [way === 1 || way === 3 ? "$" : "", way < 3 ? "$" : ""];
  return `${before}${signs[0]}${columnName(along)}${signs[1]}${down}`;
});

export const placeFunctions: Readonly<Record<string, Call>> = {
  ROW: placeNumber("row"),
  COLUMN: placeNumber("column"),
  ROWS: extent("row"),
  COLUMNS: extent("column"),
  OFFSET: movedAway,
  ADDRESS: address,
  HYPERLINK: withValues((target = null, words = target) => words ?? 0),
};
