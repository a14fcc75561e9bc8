// Punctuation of East Asian text, by what the layout does with it: let it hang past the
// end of a line, take away the blank half of its cell, or keep pairs of it together.

const characters = (text: string): ReadonlySet<string> => new Set(text);

export const closingPunctuation = characters("。、．，」』）】〉》〕｝");
/** What may follow a closing mark for the two to share their blank halves. */
export const closingPairFollowers = characters("」』）】〉》〕｝、。「『（【〈《〔｛");

/** Marks that fill half their cell, and keep that half when they are compressed. */
export const cellRulePunctuation = characters("。、．，」』）】〉》〕］｝〗〙");
export const compressiblePunctuation: ReadonlySet<string> = new Set([
  ...cellRulePunctuation,
  ..."「『（【〈《〔［｛〖〘・：；！？’”",
]);

/** Marks that may stand beyond the right margin, by the language of the text. */
const japanese = characters(",.’”、。」』】），．］｝｡､");
const simplifiedChinese = characters(
  "!%),.:;>?]}¢°·ˇ’”‰′″℃∶、。〃〉》」』】〕〗〞﹚﹜﹞！＂％＇），．：；？］｝￠",
);
const traditionalChinese = characters("!),.:;?]}’”′、。〉》」』】〕〞﹚﹜﹞！），．：；？］｝");
const korean = characters("!%),.:;?]}¢°’”′″℃〉》」』】〕！％），．：；？］｝￠");

export const hangingPunctuation = {
  japanese,
  simplifiedChinese,
  traditionalChinese,
  korean,
  eastAsian: new Set([...japanese, ...simplifiedChinese, ...traditionalChinese, ...korean]),
  latin: characters(".,"),
} satisfies Record<string, ReadonlySet<string>>;
