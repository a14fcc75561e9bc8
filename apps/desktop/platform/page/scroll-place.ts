// The place of a reader in the page of a view, which is strangers' and keeps none itself.

const REST_MS = 300;
/** Pages grow for a while as their pictures come. */
const GROWTH_MS = 5000;
const STEP_MS = 100;
/** What a person does to read on elsewhere. */
const moves = ["wheel", "pointerdown", "keydown", "touchstart"] as const;

export function tellScrollPlace(tell: (top: number) => void): void {
  whenResting(window, () => tell(Math.round(scrollY)));
}

/** The browser's own viewer of PDFs scrolls an element of its page, which comes after a while. */
function pdfScroller(): Element | null | undefined {
  return document.querySelector("pdf-viewer")?.shadowRoot?.querySelector("#scroller");
}

/** The place is a share of all pages, since nobody knows at which zoom they are shown again. */
export function tellPdfPlace(tell: (share: number) => void): void {
  const look = () => {
    const scroller = pdfScroller();
    if (scroller) whenResting(scroller, () => tell(scroller.scrollTop / scroller.scrollHeight));
    else if (performance.now() < GROWTH_MS) setTimeout(look, STEP_MS);
  };
  addEventListener("load", look);
}

export function returnToPdfPlace(share: number): void {
  goUntilThere(() => {
    const scroller = pdfScroller();
    if (!scroller) return false;
    const top = Math.round(share * scroller.scrollHeight);
    // The viewer begins at the top once it knows its pages.
    const isThere = top > 0 && Math.abs(scroller.scrollTop - top) <= 1;
    scroller.scrollTop = top;
    return isThere;
  });
}

function whenResting(scroller: EventTarget, tell: () => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const rest = () => {
    timer = undefined;
    tell();
  };
  const onScroll = () => {
    if (timer === undefined) timer = setTimeout(rest, REST_MS);
  };
  scroller.addEventListener("scroll", onScroll, { passive: true });
}

export function returnToPlace(top: number): void {
  goUntilThere(() => {
    scrollTo({ top, behavior: "instant" });
    return scrollY >= top - 1;
  });
}

/** Gives up as soon as the reader goes elsewhere. */
function goUntilThere(go: () => boolean): void {
  const arrival = new AbortController();
  const { signal } = arrival;
  const options = { signal, capture: true, passive: true };
  for (const move of moves) addEventListener(move, () => arrival.abort(), options);
  const end = performance.now() + GROWTH_MS;
  const step = () => {
    if (signal.aborted) return;
    if (go() || performance.now() > end) arrival.abort();
    else setTimeout(step, STEP_MS);
  };
  step();
}
