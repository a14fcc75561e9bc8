// The weight descriptor of a font face: a keyword, one weight, or the two ends
// of the range that a variable face covers.

function readWeightRange(descriptor: string): readonly [number, number] | undefined {
  const text = descriptor.trim().toLowerCase();
  if (text === "normal") return [400, 400];
  if (text === "bold") return [700, 700];
  const numbers = /^(\d+(?:\.\d+)?)(?:\s+(\d+(?:\.\d+)?))?$/.exec(text);
  if (!numbers) return undefined;
  const first = Number(numbers[1]);
  return [first, numbers[2] === undefined ? first : Number(numbers[2])];
}

/** Ranges of whole numbers only; a range written from heavy to light covers nothing. */
export function fontWeightMatches(descriptor: string, weight: number): boolean {
  const range = readWeightRange(descriptor);
  if (!range || descriptor.includes(".")) return false;
  return range[0] <= weight && weight <= range[1];
}
