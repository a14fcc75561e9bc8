/** What is wrong with cells. Those with the same trouble are told together, by the first of them. */
export class Troubles {
  readonly #known = new Map<string, Set<string>>();

  add(reason: string, cell: string): void {
    const cells = this.#known.get(reason) ?? new Set();
    this.#known.set(reason, cells.add(cell));
  }

  get told(): readonly string[] {
    return [...this.#known].map(([reason, cells]) => {
      const [first] = cells;
      return `${first}${cells.size > 1 ? ` and ${cells.size - 1} more` : ""}: ${reason}.`;
    });
  }
}
