// The place of a reader in the page of a view, which is strangers' and keeps none itself.

const REST_MS = 300;
/** Pages grow for a while as their pictures come. */
const GROWTH_MS = 5000;
const STEP_MS = 100;
/** The browser's own viewer may take a while to start, and to read a large PDF. */
const PDF_MS = 60_000;
/** What a person does to read on elsewhere. */
const moves = ["wheel", "pointerdown", "keydown", "touchstart"] as const;

/** The place in a PDF is a share of this: nobody knows at which zoom it is shown again. */
const allPagesPx = () => document.documentElement.scrollHeight;

/** A lower panel shows the end of the same pages from further down. */
const lowestPx = () => allPagesPx() - document.documentElement.clientHeight;

export function tellScrollPlace(tell: (top: number) => void, isPdf: boolean): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const rest = () => {
    timer = undefined;
    tell(isPdf ? scrollY / allPagesPx() : Math.round(scrollY));
  };
  const onScroll = () => {
    if (timer === undefined) timer = setTimeout(rest, REST_MS);
  };
  addEventListener("scroll", onScroll, { passive: true });
}

/** Gives up as soon as the reader goes elsewhere. */
export function returnToPlace(place: number, isPdf: boolean): void {
  if (isPdf && place === 0) return;
  const arrival = new AbortController();
  const { signal } = arrival;
  const options = { signal, capture: true, passive: true };
  for (const move of moves) addEventListener(move, () => arrival.abort(), options);
  const end = performance.now() + (isPdf ? PDF_MS : GROWTH_MS);
  const step = () => {
    if (signal.aborted) return;
    const top = isPdf ? Math.min(Math.floor(place * allPagesPx()), lowestPx()) : place;
    const wasThere = scrollY >= top - 1;
    scrollTo({ top, behavior: "instant" });
    // The viewer of PDFs begins at the top once more when it has read the pages.
    const isThere = isPdf ? wasThere && top > 0 : scrollY >= top - 1;
    if (isThere || performance.now() > end) arrival.abort();
    else setTimeout(step, STEP_MS);
  };
  step();
}

/** Links within a page lead away from where it was read. The answer leads back there, one by one. */
export function followTrail(isPdf: boolean): () => boolean {
  const trail: number[] = [];
  if (isPdf) onLinkInPdf((place) => trail.push(place));
  else
    navigation.addEventListener("navigate", ({ hashChange, userInitiated }) => {
      if (hashChange && userInitiated) trail.push(scrollY);
    });
  return () => {
    const place = trail.pop();
    if (place === undefined) return false;
    scrollTo({ top: isPdf ? Math.round(place * allPagesPx()) : place, behavior: "instant" });
    return true;
  };
}

/**
 * The browser's viewer follows links by itself, and tells nobody. Only then do the pages move when
 * a press has just ended, and nothing else was done.
 */
function onLinkInPdf(leave: (place: number) => void): void {
  let from: number | undefined;
  const forget = () => (from = undefined);
  for (const type of [...moves, "blur", "resize"])
    addEventListener(type, forget, { capture: true, passive: true });
  const released = ({ isTrusted, button, clientX, clientY }: PointerEvent) => {
    const { clientWidth, clientHeight } = document.documentElement;
    const isOnBar = clientX >= clientWidth || clientY >= clientHeight;
    if (isTrusted && button === 0 && !isOnBar) from = scrollY / allPagesPx();
  };
  addEventListener("pointerup", released, { capture: true });
  addEventListener("scroll", () => {
    if (from !== undefined) leave(from);
    forget();
  });
}
