import { TELLS_FAILURE } from "@orvane/protocol/bridge";

/** An element of a sandbox page, by the id that the page gives it. */
export function part<Part extends HTMLElement>(id: string): Part {
  return document.querySelector<Part>(`#${id}`)!;
}

/** The shell won't bring this page back to somebody who opens the document again. */
export function tellFailure(): void {
  fetch(TELLS_FAILURE).catch(() => {});
}
