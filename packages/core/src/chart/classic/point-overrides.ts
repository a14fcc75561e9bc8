// What an author changed about single points. Charts list only the points that differ,
// and painters ask for every point, so each list is looked through once.

import { getOrMake } from "../../get-or-make.ts";
import type { DataLabelOverride, PointOverride } from "../series-model.ts";

function byPoint<Item extends { readonly idx: number }>() {
  const maps = new WeakMap<readonly Item[], ReadonlyMap<number, Item>>();
  const mapOf = (items: readonly Item[]) =>
    getOrMake(maps, items, () => new Map(items.map((item) => [item.idx, item])));
  return (items: readonly Item[] | undefined, index: number): Item | undefined =>
    items && mapOf(items).get(index);
}

export const pointOverride = byPoint<PointOverride>();
export const labelOverride = byPoint<DataLabelOverride>();
