// Counts which components React drew. Import it before anything that imports React DOM.

interface Fiber {
  readonly type: unknown;
  readonly flags: number;
  readonly child: Fiber | null;
  readonly sibling: Fiber | null;
  readonly alternate: Fiber | null;
}

/** React marks what it ran, for developer tools, with this bit. */
const PERFORMED_WORK = 1;

const drawn = new Map<string, number>();

/** A subtree that this commit left alone is shared with the tree before. */
function count(first: Fiber | null, firstBefore: Fiber | null): void {
  if (first === firstBefore) return;
  for (let fiber = first; fiber; fiber = fiber.sibling) {
    const { type, flags } = fiber;
    if (typeof type === "function" && flags & PERFORMED_WORK)
      drawn.set(type.name, (drawn.get(type.name) ?? 0) + 1);
    count(fiber.child, fiber.alternate?.child ?? null);
  }
}

Object.assign(globalThis, {
  __REACT_DEVTOOLS_GLOBAL_HOOK__: {
    supportsFiber: true,
    renderers: new Map(),
    inject: () => 1,
    onCommitFiberUnmount: () => undefined,
    onCommitFiberRoot: (_id: number, { current }: { readonly current: Fiber }) =>
      count(current.child, current.alternate?.child ?? null),
  },
});

/** How often each component was drawn since the last call. */
export function takeDrawn(): ReadonlyMap<string, number> {
  const taken = new Map(drawn);
  drawn.clear();
  return taken;
}

/** Late answers of the core draw something too, later still on a busy machine. */
export async function untilNothingIsDrawn(): Promise<void> {
  do {
    takeDrawn();
    await new Promise((resolve) => setTimeout(resolve, 300));
  } while (drawn.size > 0);
}
