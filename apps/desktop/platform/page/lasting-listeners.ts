// A page that writes itself anew, by `document.open` or a late `document.write`, takes all
// listeners at its window away, and with them those that keep keys from it. They come back before
// its next script runs: `chromium/document-writing.ts` tells at once.

import { WRITTEN_ANEW } from "./relay-messages.ts";

type Listening = Parameters<typeof addEventListener>;

/** From here on, what this world listens to at the window lasts as long as the window. */
export function keepListening(): void {
  const add: (...listening: Listening) => void = window.addEventListener.bind(window);
  const all: Listening[] = [];
  const listen = (...listening: Listening) => {
    const isKnown = all.some(
      ([type, listener]) => type === listening[0] && listener === listening[1],
    );
    if (!isKnown) all.push(listening);
    add(...listening);
  };
  window.addEventListener = listen;
  // Only this keeps its listeners then. The browser knows which of the others it still has.
  navigation.addEventListener(WRITTEN_ANEW, () => {
    for (const listening of all) add(...listening);
  });
}
