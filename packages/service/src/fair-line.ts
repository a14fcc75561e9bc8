// Who comes next when several wait for the core, which works in one thread for everybody.
// People stand in a tree: whoever was invited stands below their inviter. At each fork, the
// branch that has used the least time goes first, so that a hundred accounts that one
// person made get no more than that person alone.

export class Seat {
  /** Time that was used, on the clock of the branch in which it stands. */
  usedMs = 0;

  readonly branch: Branch | undefined;

  constructor(branch: Branch | undefined) {
    this.branch = branch;
  }

  wait(): void {
    const { branch } = this;
    if (!branch || branch.waiting.has(this)) return;
    // Nobody saves up the time in which they asked for nothing.
    this.usedMs = Math.max(this.usedMs, branch.clockMs);
    branch.waiting.add(this);
    branch.wait();
  }

  rest(): void {
    const { branch } = this;
    branch?.waiting.delete(this);
    if (branch?.waiting.size === 0) branch.rest();
  }

  charge(ms: number): void {
    this.usedMs += ms;
    this.branch?.charge(ms);
  }
}

/** One person, with all who came by their invitations. */
export class Branch extends Seat {
  clockMs = 0;
  readonly waiting = new Set<Seat>();

  get next(): Seat | undefined {
    let next: Seat | undefined;
    for (const seat of this.waiting) if (!next || seat.usedMs < next.usedMs) next = seat;
    this.clockMs = next?.usedMs ?? this.clockMs;
    return next instanceof Branch ? next.next : next;
  }
}
