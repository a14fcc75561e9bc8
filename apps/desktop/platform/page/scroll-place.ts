// The place of a reader in the page of a view, which is strangers' and keeps none itself.

const REST_MS = 300;
/** Pages grow for a while as their pictures come. */
const GROWTH_MS = 5000;
const STEP_MS = 100;
/** What a person does to read on elsewhere. */
const moves = ["wheel", "pointerdown", "keydown", "touchstart"] as const;

export function tellScrollPlace(tell: (top: number) => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const rest = () => {
    timer = undefined;
    tell(Math.round(scrollY));
  };
  const onScroll = () => {
    if (timer === undefined) timer = setTimeout(rest, REST_MS);
  };
  addEventListener("scroll", onScroll, { passive: true });
}

/** Gives up as soon as the reader goes elsewhere. */
export function returnToPlace(top: number): void {
  const arrival = new AbortController();
  const { signal } = arrival;
  const options = { signal, capture: true, passive: true };
  for (const move of moves) addEventListener(move, () => arrival.abort(), options);
  const end = performance.now() + GROWTH_MS;
  const step = () => {
    if (signal.aborted) return;
    scrollTo({ top, behavior: "instant" });
    if (scrollY >= top - 1 || performance.now() > end) arrival.abort();
    else setTimeout(step, STEP_MS);
  };
  step();
}
