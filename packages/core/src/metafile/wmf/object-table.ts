// The objects that records create, select and delete by number. A file never says the
// number of a new object: it takes the lowest free one.

export class WmfObjectTable<Item> {
  readonly #slots: (Item | undefined)[] = [];
  /** No slot below it is free. */
  #lowestFree = 0;

  add(item: Item): void {
    let slot = this.#lowestFree;
    while (this.#slots[slot] !== undefined) slot += 1;
    this.#slots[slot] = item;
    this.#lowestFree = slot + 1;
  }

  get(slot: number): Item | undefined {
    return this.#slots[slot];
  }

  /** Returns what the slot held. */
  remove(slot: number): Item | undefined {
    const item = this.#slots[slot];
    if (item === undefined) return undefined;
    this.#slots[slot] = undefined;
    this.#lowestFree = Math.min(this.#lowestFree, slot);
    return item;
  }
}
