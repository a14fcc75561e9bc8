/** Acts once, when the element comes into sight. Gives what ends the wait. */
export function whenInSight(
  element: Element,
  act: () => void,
  options: IntersectionObserverInit = {},
): () => void {
  const observer = new IntersectionObserver((changes) => {
    if (!changes.some(({ isIntersecting }) => isIntersecting)) return;
    observer.disconnect();
    act();
  }, options);
  observer.observe(element);
  return () => observer.disconnect();
}
