// The objects that records create, select and delete by number. Enhanced metafiles say
// the number of a new object; in the older ones it takes the lowest free one.

export class ObjectTable<Item> {
  readonly #objects = new Map<number, Item>();
  /** No number below it is free. */
  #lowestFree = 0;

  add(item: Item): void {
    while (this.#objects.has(this.#lowestFree)) this.#lowestFree += 1;
    this.#objects.set(this.#lowestFree, item);
  }

  set(index: number, item: Item): void {
    this.#objects.set(index, item);
  }

  get(index: number): Item | undefined {
    return this.#objects.get(index);
  }

  /** Returns what stood there. */
  remove(index: number): Item | undefined {
    const item = this.#objects.get(index);
    this.#objects.delete(index);
    this.#lowestFree = Math.min(this.#lowestFree, index);
    return item;
  }
}
