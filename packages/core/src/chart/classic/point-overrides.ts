// What an author changed about single points. Charts list only the points that differ,
// and painters ask for every point, so each list is looked through once.

import type { DataLabelOverride, PointOverride } from "../series-model.ts";

function byPoint<Item extends { readonly idx: number }>() {
  const maps = new WeakMap<readonly Item[], ReadonlyMap<number, Item>>();
  return (items: readonly Item[] | undefined, index: number): Item | undefined => {
    if (!items) return undefined;
    let map = maps.get(items);
    if (!map) {
      map = new Map(items.map((item) => [item.idx, item]));
      maps.set(items, map);
    }
    return map.get(index);
  };
}

export const pointOverride = byPoint<PointOverride>();
export const labelOverride = byPoint<DataLabelOverride>();
