// Ordinal numbers in digits: "1st" in English, "1er" in French, "1." in German.

type Ending = (number: number) => string;

const dot: Ending = () => ".";
const raised: Ending = () => "º";
const slavic: Ending = () => "-й";

/**
 * Keys are the first part of a language tag in lower case; shortOrdinal brings tags into that
 * shape.
 */
const endings: ReadonlyMap<string, Ending> = new Map<string, Ending>([
  ["en", (number) => (isTeen(number) ? "th" : (["th", "st", "nd", "rd"][number % 10] ?? "th"))],
  ["fr", (number) => (number === 1 ? "er" : "e")],
  ["nl", () => "e"],
  ["sv", (number) => (!isTeen(number) && [1, 2].includes(number % 10) ? ":a" : ":e")],
  ["ca", (number) => ["", "r", "n", "r", "t"][number] ?? "è"],
  ["el", () => "ος"],
  ...["es", "pt", "it", "gl"].map((language) => [language, raised] as const),
  ...["ru", "uk", "be"].map((language) => [language, slavic] as const),
  ...["de", "da", "no", "nb", "nn", "fi", "is", "et", "lv", "pl"].map(
    (language) => [language, dot] as const,
  ),
  ...["cs", "sk", "hu", "hr", "sl", "sr", "bs", "tr"].map((language) => [language, dot] as const),
]);

/** In languages that aren't known here, the number stands alone. */
export function shortOrdinal(number: number, language: string): string {
  // "de-CH" and "de_CH" both lead to "de", so regions share the ending of their language.
  const [primary = ""] = language.toLowerCase().split(/[-_]/);
  return `${number}${endings.get(primary)?.(number) ?? ""}`;
}

function isTeen(number: number): boolean {
  // Looks at the tens digit, not at the whole number: 112 gives 11 % 10 = 1 and so "112th", while
  // 122 gives 2 and goes on to "122nd".
  return Math.floor(number / 10) % 10 === 1;
}
