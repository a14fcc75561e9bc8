// Reads symbols whose codes grow shorter the more often they come. Both sides count: the codes
// are a tree, in which heavier nodes stand nearer to the root, and each symbol that is read makes
// its nodes heavier.

import type { BitReader } from "./bit-reader.ts";

const ROOT = 1;
const NO_SYMBOL = -1;

export class AdaptiveCode {
  readonly #bits: BitReader;
  readonly #parent: Uint16Array;
  readonly #left: Uint16Array;
  readonly #right: Uint16Array;
  readonly #weight: Uint32Array;
  /** What a leaf stands for. */
  readonly #symbol: Int16Array;
  readonly #leaf: Uint16Array;

  constructor(bits: BitReader, count: number) {
    this.#bits = bits;
    const nodes = 2 * count;
    this.#parent = Uint16Array.from({ length: nodes }, (_, node) => node >> 1);
    this.#left = Uint16Array.from({ length: nodes }, (_, node) => 2 * node);
    this.#right = Uint16Array.from({ length: nodes }, (_, node) => 2 * node + 1);
    this.#symbol = Int16Array.from({ length: nodes }, (_, node) =>
      node < count ? NO_SYMBOL : node - count,
    );
    this.#leaf = Uint16Array.from({ length: count }, (_, symbol) => count + symbol);
    this.#weight = new Uint32Array(nodes).fill(1);
    for (let node = count - 1; node >= ROOT; node -= 1) {
      this.#weight[node] = this.#weight[2 * node]! + this.#weight[2 * node + 1]!;
    }
  }

  /** Counts a symbol as if it had been read so often. */
  expect(symbol: number, times = 1): void {
    for (let left = times; left > 0; left -= 1) this.#count(this.#leaf[symbol]!);
  }

  read(): number {
    let node = ROOT;
    while (this.#symbol[node] === NO_SYMBOL) {
      node = (this.#bits.bit() ? this.#right : this.#left)[node]!;
    }
    const symbol = this.#symbol[node]!;
    this.#count(node);
    return symbol;
  }

  /** Among nodes of one weight, the foremost becomes heavier first. */
  #count(leaf: number): void {
    const weight = this.#weight;
    let node = leaf;
    for (; node !== ROOT; node = this.#parent[node]!) {
      let first = node;
      while (weight[first - 1] === weight[node]) first -= 1;
      if (first > ROOT && first !== node) {
        this.#swap(node, first);
        node = first;
      }
      weight[node]! += 1;
    }
    weight[ROOT]! += 1;
  }

  /** Both take what hangs on them along. */
  #swap(one: number, other: number): void {
    for (const members of [this.#left, this.#right, this.#symbol]) {
      [members[one], members[other]] = [members[other]!, members[one]!];
    }
    for (const node of [one, other]) {
      const symbol = this.#symbol[node]!;
      if (symbol !== NO_SYMBOL) this.#leaf[symbol] = node;
      else {
        this.#parent[this.#left[node]!] = node;
        this.#parent[this.#right[node]!] = node;
      }
    }
  }
}
