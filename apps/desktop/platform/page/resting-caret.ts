// A caret that blinks wakes the processor fifty times a second. As elsewhere on a desktop, it stays
// in sight once its person has paused for a while.

const BLINKS_MS = 10_000;

export function restCaret(): void {
  let rest: Animation | undefined;
  const blink = ({ target }: Event) => {
    rest?.cancel();
    // A menu, say, has no caret, and its kit would wait for the end of what moves on it.
    const hasCaret = target instanceof Element && target.matches(":read-write");
    const delayed = { delay: BLINKS_MS, fill: "forwards" } as const;
    rest = hasCaret ? target.animate({ caretAnimation: "manual" }, delayed) : undefined;
  };
  for (const sign of ["focusin", "keydown", "pointerdown"]) addEventListener(sign, blink, true);
}
