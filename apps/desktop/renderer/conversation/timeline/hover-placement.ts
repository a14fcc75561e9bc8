// Keeps a message's floating actions in the part of it that can be seen, however
// long it is. Lengths are pixels of the window.

export interface HoverPlacement {
  /** The rail is as high as the message. */
  readonly railTop: number;
  readonly railHeight: number;
  readonly scrollerTop: number;
  readonly scrollerBottom: number;
  readonly barHeight: number;
  readonly edgePad?: number;
}

/** How far the bar stands below the rail's top. */
export function hoverBarOffset(placement: HoverPlacement): number {
  const { railTop, railHeight, scrollerTop, scrollerBottom, barHeight, edgePad = 6 } = placement;
  if (railHeight <= barHeight) return (railHeight - barHeight) / 2;
  const railBottom = railTop + railHeight;
  const visibleTop = Math.max(railTop, scrollerTop + edgePad);
  const visibleBottom = Math.min(railBottom, scrollerBottom - edgePad);
  const centred = (visibleTop + visibleBottom) / 2 - barHeight / 2;
  return Math.max(railTop, Math.min(railBottom - barHeight, centred)) - railTop;
}

function nearestScroller(element: Element): Element | null {
  let above = element.parentElement;
  while (above && !/auto|scroll|overlay/.test(getComputedStyle(above).overflowY))
    above = above.parentElement;
  return above;
}

/** Follows the scrolling only while the bar shows. */
export function attachHoverBarPlacement(
  rail: HTMLElement,
  bar: HTMLElement,
  row: HTMLElement,
): () => void {
  let release: (() => void) | undefined;
  const isShown = () =>
    row.matches(":hover") || bar.querySelector(":focus-visible, [data-popup-open]") !== null;

  const follow = () => {
    const scroller = nearestScroller(rail);
    const place = () => {
      const { top: railTop, height: railHeight } = rail.getBoundingClientRect();
      if (railHeight === 0) return;
      const view = scroller?.getBoundingClientRect();
      const offset = hoverBarOffset({
        railTop,
        railHeight,
        scrollerTop: view?.top ?? 0,
        scrollerBottom: view?.bottom ?? innerHeight,
        barHeight: bar.offsetHeight || 32,
      });
      bar.style.translate = `0 ${offset}px`;
    };
    const stop = new AbortController();
    const options = { signal: stop.signal, passive: true };
    scroller?.addEventListener("scroll", place, options);
    addEventListener("scroll", place, options);
    addEventListener("resize", place, options);
    const observer = new ResizeObserver(place);
    for (const element of [rail, scroller]) if (element) observer.observe(element);
    place();
    return () => {
      stop.abort();
      observer.disconnect();
      bar.style.translate = "";
    };
  };
  const check = () => {
    if (isShown()) {
      release ??= follow();
    } else {
      release?.();
      release = undefined;
    }
  };

  const stop = new AbortController();
  const { signal } = stop;
  // After a touch, the row stays hovered, which only mouse events tell.
  for (const event of ["mouseenter", "mouseleave", "focusin"] as const)
    row.addEventListener(event, check, { signal });
  row.addEventListener("focusout", () => requestAnimationFrame(check), { signal });
  const popups = new MutationObserver(check);
  popups.observe(bar, { subtree: true, attributeFilter: ["data-popup-open"] });
  return () => {
    stop.abort();
    popups.disconnect();
    release?.();
    release = undefined;
  };
}
