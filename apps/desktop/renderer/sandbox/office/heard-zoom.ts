// Whoever zooms a document without seeing it hears how large it is then.

import { part } from "../part.ts";

/** A text that stayed would be told again when the document comes back into sight. */
const HEARD_MS = 5000;

let timer: ReturnType<typeof setTimeout> | undefined;

export function tellZoom(scale: number): void {
  const place = part("heard-zoom");
  place.textContent = `${Math.round(scale * 100)}%`;
  clearTimeout(timer);
  timer = setTimeout(() => place.replaceChildren(), HEARD_MS);
}
