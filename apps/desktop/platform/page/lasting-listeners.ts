type Listening = Parameters<typeof addEventListener>;

/**
 * A page that writes itself anew, by `document.open` or a late `document.write`, takes all listeners
 * at its window away. The answer brings back those that this world has from here on.
 */
export function keepListening(): () => void {
  const add: (...listening: Listening) => void = window.addEventListener.bind(window);
  const all: Listening[] = [];
  window.addEventListener = (...listening: Listening) => {
    const isKnown = all.some(
      ([type, listener]) => type === listening[0] && listener === listening[1],
    );
    if (!isKnown) all.push(listening);
    add(...listening);
  };
  // The browser knows which of them it still has.
  return () => {
    for (const listening of all) add(...listening);
  };
}
