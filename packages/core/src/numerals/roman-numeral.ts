/**
 * Builds a Roman numeral greedily from values in falling order; 900 must precede 500, so that 1994
 * becomes "MCMXCIV".
 */
const romanDigits = [
  [1000, "M"],
  [900, "CM"],
  [500, "D"],
  [400, "CD"],
  [100, "C"],
  [90, "XC"],
  [50, "L"],
  [40, "XL"],
  [10, "X"],
  [9, "IX"],
  [5, "V"],
  [4, "IV"],
  [1, "I"],
] as const;

/** Nothing for 0 and below. */
export function romanNumeral(number: number): string {
  let rest = number;
  let text = "";
  for (const [value, digits] of romanDigits) {
    for (; rest >= value; rest -= value) text += digits;
  }
  return text;
}
