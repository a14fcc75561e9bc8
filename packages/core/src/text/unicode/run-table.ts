// A property of all code points, written as the runs that share a class: a character
// for the class, then the run's length in base 36 where it isn't 1. Text asks for every one of its
// characters, so runs are spread out, but no further than anybody has asked.

const CODE_POINT_COUNT = 0x110000;
const classCharacters = "ABCDEFGHIJKLMNOPQRSTUVWXYZ!#$%&()*+,-./:;<=>?@";

/** Gives the table of class indices, which holds for code points up to the last that is named. */
export function createClassTable(runs: string): (last?: number) => Uint8Array {
  let classes: Uint8Array | undefined;
  let end = 0;
  let at = 0;
  return (last = CODE_POINT_COUNT) => {
    classes ??= new Uint8Array(CODE_POINT_COUNT);
    while (end <= last && at < runs.length) {
      const start = end;
      const index = classCharacters.indexOf(runs[at]!);
      const numberAt = ++at;
      // Classes are written with signs and capitals.
      while (runs[at]! >= "a" || (runs[at]! >= "0" && runs[at]! <= "9")) at += 1;
      end += at === numberAt ? 1 : Number.parseInt(runs.slice(numberAt, at), 36);
      // Most of the table is zero already, and takes no memory until it is written to.
      if (index > 0) classes.fill(index, start, end);
    }
    return classes;
  };
}
