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

/** Equal for names that look the same to whoever glances at them. */
export const glanceOf = (name: string): string =>
  name
    .normalize("NFKD")
    .replace(likeLatin, (letter) => latin.get(letter) ?? letter)
    .replace(/[^\p{L}\p{N}]|\p{Default_Ignorable_Code_Point}/gu, "")
    .toLowerCase()
    .replace(/[i1]/g, "l")
    .replaceAll("0", "o");
