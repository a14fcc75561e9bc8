// Letters of other scripts that look like Latin ones. By them an address or a name passes for
// another one.

const pairs = [
  ["ΑΒΕΖΗΙΚΜΝΟΡΤΥΧο", "ABEZHIKMNOPTYXo"],
  ["ЅІЈАВЕКМНОРСТХаеорсухѕіјһӏԁԛԝ", "SIJABEKMHOPCTXaeopcyxsijhldqw"],
  ["օ", "o"],
] as const;

const latin = new Map(
  pairs.flatMap(([others, letters]) =>
    [...others].map((other, index) => [other, letters.charAt(index)] as const),
  ),
);

export const likeLatin = new RegExp(`[${[...latin.keys()].join("")}]`, "g");

/** The name in Latin letters, as far as its own ones look like those. */
export const inLatin = (name: string): string =>
  name.replace(likeLatin, (letter) => latin.get(letter) ?? letter);

/** Equal for names that look the same to whoever glances at them. */
export const glanceOf = (name: string): string =>
  inLatin(name.normalize("NFKD"))
    .replace(/[^\p{L}\p{N}]|\p{Default_Ignorable_Code_Point}/gu, "")
    .toLowerCase()
    .replace(/[i1]/g, "l")
    .replaceAll("0", "o");

/** "Orvane Support" isn't us. */
export const posesAsUs = (name: string): boolean => glanceOf(name).includes("orvane");
