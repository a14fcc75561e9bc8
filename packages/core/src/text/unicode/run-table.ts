// A property of all code points, written as the runs that share a class: a character
// for the class, then the run's length in base 36 where it isn't 1. Spread out at the
// first question, since text asks for every one of its characters.

import { once } from "../../once.ts";

const CODE_POINT_COUNT = 0x110000;
const classCharacters = "ABCDEFGHIJKLMNOPQRSTUVWXYZ!#$%&()*+,-./:;<=>?@";

/** Gives the table of class indices, one for each code point. */
export function createClassTable(runs: string): () => Uint8Array {
  return once(() => spreadRuns(runs));
}

function spreadRuns(runs: string): Uint8Array {
  const classes = new Uint8Array(CODE_POINT_COUNT);
  let start = 0;
  for (const [, name, length] of runs.matchAll(/([^0-9a-z])([0-9a-z]*)/g)) {
    const end = start + (length ? Number.parseInt(length, 36) : 1);
    const index = classCharacters.indexOf(name!);
    // Most of the table is zero already, and takes no memory until it is written to.
    if (index > 0) classes.fill(index, start, end);
    start = end;
  }
  return classes;
}
