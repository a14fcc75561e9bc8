// Which East Asian characters the substitutes for missing fonts can draw. The Japanese
// faces hold the characters of their country's standards, which the platform's own
// decoders know; the Chinese ones are lists of ranges.

type Ranges = readonly (readonly [first: number, last: number])[];

const mingLiuRanges: Ranges = [
  [0x3000, 0x3003],
  [0x3005, 0x3012],
  [0x3014, 0x3015],
  [0x301c, 0x301e],
  [0x3021, 0x3029],
  [0x3030, 0x3030],
  [0x3041, 0x3093],
  [0x309b, 0x309e],
  [0x30a1, 0x30f6],
  [0x30fb, 0x30fe],
  [0x3105, 0x3129],
  [0x3192, 0x319f],
  [0x31c0, 0x31cf],
  [0x3231, 0x3231],
  [0x32a3, 0x32a3],
  [0x338e, 0x338f],
  [0x339c, 0x339e],
  [0x33a1, 0x33a1],
  [0x33c4, 0x33c4],
  [0x33ce, 0x33ce],
  [0x33d1, 0x33d2],
  [0x33d5, 0x33d5],
  [0x3400, 0x4db5],
  [0x4e00, 0x9fb3],
  [0x9fc7, 0x9fcb],
  [0xf900, 0xfa2d],
  [0xff01, 0xff5e],
  [0xff61, 0xff9f],
  [0xffe0, 0xffe5],
  [0xffed, 0xffed],
];

const jhengHeiRanges: Ranges = [
  [0x3000, 0x303f],
  [0x3041, 0x3096],
  [0x3099, 0x30ff],
  [0x3105, 0x312b],
  [0x3190, 0x31b7],
  [0x31c0, 0x31cf],
  [0x31f0, 0x31ff],
  [0x3231, 0x3231],
  [0x32a3, 0x32a3],
  [0x338e, 0x338f],
  [0x339c, 0x339e],
  [0x33a1, 0x33a1],
  [0x33c4, 0x33c4],
  [0x33ce, 0x33ce],
  [0x33d1, 0x33d2],
  [0x33d5, 0x33d5],
  [0x3400, 0x4db5],
  [0x4e00, 0x9fb3],
  [0xf900, 0xfa2d],
  [0xff01, 0xffbe],
  [0xffc2, 0xffc7],
  [0xffca, 0xffcf],
  [0xffd2, 0xffd7],
  [0xffda, 0xffdc],
  [0xffe0, 0xffe6],
  [0xffe8, 0xffee],
];

function isWithin(ranges: Ranges, codePoint: number): boolean {
  return ranges.some(([first, last]) => codePoint >= first && codePoint <= last);
}

const draws: Readonly<Record<string, (codePoint: number) => boolean>> = {
  "MS Mincho": isJapaneseCharacter,
  "MS Gothic": isJapaneseCharacter,
  PMingLiU: (codePoint) => isWithin(mingLiuRanges, codePoint),
  "Microsoft JhengHei": (codePoint) => isWithin(jhengHeiRanges, codePoint),
};

/** Only the faces above are known to draw anything but white space. */
export function coversEastAsianText(face: string, text: string): boolean {
  for (const character of text) {
    if (!/\s/.test(character) && !draws[face]?.(character.codePointAt(0)!)) return false;
  }
  return true;
}

/** Each code point has an entry, which is 1 for Japanese characters. */
let japaneseCharacters: Uint8Array | undefined;

function isJapaneseCharacter(codePoint: number): boolean {
  japaneseCharacters ??= readJapaneseCharacters();
  return japaneseCharacters[codePoint] === 1;
}

const FIRST_BYTE = 0xa1;
const LAST_BYTE = 0xfe;
/** This byte stands before a character of the supplementary set. */
const SUPPLEMENTARY = 0x8f;

function readJapaneseCharacters(): Uint8Array {
  const bytes: number[] = [];
  for (let row = FIRST_BYTE; row <= LAST_BYTE; row++) {
    for (let cell = FIRST_BYTE; cell <= LAST_BYTE; cell++) {
      bytes.push(row, cell, SUPPLEMENTARY, row, cell);
    }
  }
  // Half-width katakana have codes of their own.
  for (let code = 0xff61; code <= 0xff9f; code++) bytes.push(0x8e, code - 0xff61 + FIRST_BYTE);

  const characters = new Uint8Array(0x10000);
  for (const character of new TextDecoder("euc-jp").decode(new Uint8Array(bytes))) {
    const codePoint = character.codePointAt(0)!;
    if (codePoint >= 0x3000 && codePoint < 0xfff0) characters[codePoint] = 1;
  }
  return characters;
}
