/** How many items a list begins with that pass a test, which none behind them does. */
export function countFirst<Item>(
  items: readonly Item[],
  passes: (item: Item, at: number) => boolean,
): number {
  let [low, high] = [0, items.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (passes(items[middle]!, middle)) low = middle + 1;
    else high = middle;
  }
  return low;
}
