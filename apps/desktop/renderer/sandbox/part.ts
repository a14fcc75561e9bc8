/** An element of a sandbox page, by the id that the page gives it. */
export function part<Part extends HTMLElement>(id: string): Part {
  return document.querySelector<Part>(`#${id}`)!;
}
