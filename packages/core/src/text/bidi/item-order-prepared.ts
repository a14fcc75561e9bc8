// Orders the units that a caller has already cut its items into, from one run of the
// engine. Only cells that cover the items exactly are trusted; any other list gives the
// order of the items as wholes.

import {
  type BidiItemOptions,
  itemText,
  type ProjectionCell,
  runItemBidi,
  type TaggedItemOrder,
} from "./item-order.ts";

const sharedOptions = [
  "isTab",
  "isRtlMarked",
  "digitsAsAN",
  "isRtlAmbiguous",
  "preserveRtlNumericCS",
  "directionFromAnyOdd",
] as const;

/** `view` tells whether `order` and `rtl` speak of the cells or of the items. */
export function reorderBidiItemsPrepared<Item>(
  items: readonly Item[],
  cells: readonly ProjectionCell[],
  baseRtl: boolean,
  preparedOptions: BidiItemOptions<Item>,
  legacyOptions: BidiItemOptions<Item>,
): TaggedItemOrder {
  const canUseCells =
    preparedOptions.directionFromAnyOdd === true &&
    sharedOptions.every((name) => preparedOptions[name] === legacyOptions[name]) &&
    (!legacyOptions.isolateDirection ||
      (legacyOptions.isolateDirection === preparedOptions.isolateDirection &&
        legacyOptions.isolateRequiresUniformSlices === true)) &&
    cellsTileItems(items, cells);
  if (!canUseCells) {
    return { ...runItemBidi(items, baseRtl, legacyOptions, true), view: "parents" };
  }
  return runItemBidi(items, baseRtl, preparedOptions, true, { cells, legacyOptions });
}

function cellsTileItems<Item>(items: readonly Item[], cells: readonly ProjectionCell[]): boolean {
  let next = 0;
  for (let parentIndex = 0; parentIndex < items.length; parentIndex++) {
    const text = itemText(items[parentIndex]) ?? "";
    let offset = 0;
    do {
      const cell = cells[next];
      if (cell?.parentIndex !== parentIndex || cell.startUTF16 !== offset) return false;
      const { endUTF16, spaceOnly } = cell;
      if (!Number.isInteger(endUTF16) || endUTF16 > text.length) return false;
      if (text === "" ? endUTF16 !== 0 : endUTF16 <= offset) return false;
      if (spaceOnly !== (text.slice(offset, endUTF16) === " ")) return false;
      offset = endUTF16;
      next += 1;
    } while (offset < text.length);
  }
  return next === cells.length;
}
