// Whoever zooms a file without seeing it hears how large it is then.

import { say } from "../design/spoken.ts";

let takeBack = () => {};

/** Of several quick steps only the last is told. */
export function sayZoom(scale: number): void {
  takeBack();
  takeBack = say(`${Math.round(scale * 100)}%`);
}
