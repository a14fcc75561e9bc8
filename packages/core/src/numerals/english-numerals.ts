// Numbers in English words, as contracts and chapters count: "Twenty-one", "First".

const ones = (
  "zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen " +
  "fifteen sixteen seventeen eighteen nineteen"
).split(" ");
const tens = "twenty thirty forty fifty sixty seventy eighty ninety".split(" ");
const units: readonly (readonly [value: number, name: string])[] = [
  [1_000_000_000, "billion"],
  [1_000_000, "million"],
  [1000, "thousand"],
  [100, "hundred"],
];
const irregular: ReadonlyMap<string, string> = new Map([
  ["one", "first"],
  ["two", "second"],
  ["three", "third"],
  ["five", "fifth"],
  ["eight", "eighth"],
  ["nine", "ninth"],
  ["twelve", "twelfth"],
]);

/** Of whole numbers from 1 on. */
export function englishCardinal(number: number): string {
  // The largest unit has to come first, since the first that fits takes the number apart: 1234 is
  // "one thousand" and then the words of 234.
  for (const [value, name] of units) {
    if (number < value) continue;
    const rest = number % value;
    const head = `${englishCardinal(Math.floor(number / value))} ${name}`;
    return rest > 0 ? `${head} ${englishCardinal(rest)}` : head;
  }
  if (number < 20) return ones[number] ?? "";
  // The list starts at twenty, so 40 to 49 find "forty" at index 2.
  const ten = tens[Math.floor(number / 10) - 2] ?? "";
  return number % 10 > 0 ? `${ten}-${ones[number % 10]}` : ten;
}

/**
 * Only the last word changes, and a hyphen ends it too: "twenty-one" becomes "twenty-first",
 * "twenty" goes by "twentie" to "twentieth", and "one hundred" becomes "one hundredth".
 */
export function englishOrdinal(number: number): string {
  return englishCardinal(number).replace(
    /[a-z]+$/,
    (last) => irregular.get(last) ?? `${last.replace(/y$/, "ie")}th`,
  );
}
