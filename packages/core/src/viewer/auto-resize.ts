/** Calls back when the element has another size, also at first. The result ends that. */
export function autoResize(element: Element, onResize: () => void): () => void {
  const observer = new ResizeObserver(() => onResize());
  observer.observe(element);
  return () => observer.disconnect();
}
