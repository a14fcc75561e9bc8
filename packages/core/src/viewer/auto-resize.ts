/**
 * Calls back when the element has another size, also at first, and when the pixels of its
 * screen have: the window was moved, or the browser zooms. The result ends that.
 */
export function autoResize(element: Element, onResize: () => void): () => void {
  const observer = new ResizeObserver(() => onResize());
  observer.observe(element);
  const stop = new AbortController();
  const watchPixels = () => {
    const query = matchMedia(`(resolution: ${devicePixelRatio}dppx)`);
    const onChange = () => {
      watchPixels();
      onResize();
    };
    query.addEventListener("change", onChange, { once: true, signal: stop.signal });
  };
  watchPixels();
  return () => {
    observer.disconnect();
    stop.abort();
  };
}
