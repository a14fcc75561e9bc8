// A service counts its revisions, and this core its own. Pages know one scale only: what
// was read at a revision of the service gets the latest of ours told by then.

const KEPT = 1000;

export class RevisionScale {
  readonly #steps: { readonly theirs: number; readonly ours: number }[] = [];
  #before = 0;

  /** The service counts anew after this. */
  restart(ours: number): void {
    this.#steps.length = 0;
    this.#before = ours;
  }

  /**
   * An event of ours tells of theirs, or of something that is added to their answers. Services
   * hold some events back for a moment: such a late one doesn't make older answers newer.
   */
  note(theirs: number, ours: number): void {
    this.#steps.push({ theirs: Math.max(theirs, this.latest), ours });
    if (this.#steps.length > KEPT) this.#before = this.#steps.shift()?.ours ?? this.#before;
  }

  get latest(): number {
    return this.#steps.at(-1)?.theirs ?? 0;
  }

  /** Whoever asks now gets an answer with all that was told until now. */
  get told(): number {
    return this.#steps.at(-1)?.ours ?? this.#before;
  }

  /** A service that miscounts once makes no later answer older than what was `told` before it. */
  ours(theirs: number, told = 0): number {
    const step = this.#steps.findLast((one) => one.theirs <= theirs);
    return Math.max(step?.ours ?? this.#before, told);
  }
}
