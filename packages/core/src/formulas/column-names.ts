/** "A" is 1, "Z" 26, "AA" 27 … */
export function columnName(column: number): string {
  let name = "";
  // Letters have no zero, so 1 comes off before each division: 28 gives "B", then 1 gives "A":
  // "AB".
  for (let rest = column; rest > 0; rest = Math.floor((rest - 1) / 26)) {
    name = String.fromCharCode(65 + ((rest - 1) % 26)) + name;
  }
  return name;
}

export const columnNumber = (letters: string): number =>
  [...letters].reduce((number, letter) => number * 26 + letter.charCodeAt(0) - 64, 0);
