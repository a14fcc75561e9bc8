// Numbers of lists, pages and notes in the formats of word-processing documents. Numbers
// below 1 are decimal in nearly every format; beyond a format's largest number there is
// no label at all.

import { type CountingLanguage, countingDigits, countingNumeral } from "./counting-numerals.ts";
import { englishCardinal, englishOrdinal } from "./english-numerals.ts";
import { romanNumeral } from "./roman-numeral.ts";
import { shortOrdinal } from "./short-ordinals.ts";

/**
 * Gets a whole number from 1 up to the format's largest; formatNumber sees to that before the
 * call.
 */
type Numeral = (number: number) => string;

interface NumberFormat {
  readonly numeral: Numeral;
  readonly largest?: number;
}

/**
 * Holds for formats that set no largest number of their own. Above it even decimal gives an empty
 * text.
 */
const LARGEST_NUMBER = 2_147_483_647;
const LARGEST_COUNTED = 99_999_999;

/** Words are known in English alone: in other languages, formats of words are decimal. */
export function formatNumber(number: number, format = "decimal", language = "en"): string {
  // Comes first, so that fractions and negative numbers are left out as well.
  if (format === "none") return "";
  // Fractions, NaN and integers too large to be exact skip the format: 2.5 stays "2.5". The
  // numerals below index lists and count rounds, which needs whole numbers.
  if (!Number.isSafeInteger(number)) return String(number);
  // "ordinal" has no entry in the maps, so 0 and below fall through to decimal.
  if (format === "ordinal" && number >= 1) return shortOrdinal(number, language);
  // The word boundary accepts "en" and "en-GB", but not a longer word that merely begins with
  // these letters.
  const words = /^en\b/i.test(language) ? englishWords.get(format) : undefined;
  // A name that neither map knows ends as decimal, and so do the formats of words outside English.
  const { numeral, largest = LARGEST_NUMBER } = words ?? formats.get(format) ?? decimal;
  if (number > largest) return "";
  // The numerals compute `number - 1` as an index or start from the first sign, so 0 and negative
  // numbers must not reach them.
  return number < 1 ? String(number) : numeral(number);
}

const decimal: NumberFormat = { numeral: String };

/** The last letter is followed by the first one twice: y, z, aa, bb. */
function repeating(alphabet: string): NumberFormat {
  // Spreading splits by code point, so a letter of two UTF-16 units would still count as one.
  const letters = [...alphabet];
  return {
    numeral: (number) => {
      // With 26 letters, 28 gives index 27 % 26 = 1, which is "b", and ceil(28 / 26) = 2 copies:
      // "bb".
      const letter = letters[(number - 1) % letters.length] ?? "";
      return letter.repeat(Math.ceil(number / letters.length));
    },
    largest: 30 * letters.length,
  };
}

/** The last sign is followed by the first one. */
function revolving(alphabet: string): NumberFormat {
  const signs = [...alphabet];
  // With 14 signs, 15 gives index 14 % 14 = 0 and so the first sign again.
  return { numeral: (number) => signs[(number - 1) % signs.length] ?? "" };
}

/** Beyond the last sign, numbers are decimal. */
function ending(signs: string): NumberFormat {
  const list = [...signs];
  return { numeral: (number) => list[number - 1] ?? String(number) };
}

/**
 * The signs must stand in the order 0 to 9, since each decimal digit is the index of its
 * replacement. A digit without a sign stays as it is.
 */
function digits(signs: string): NumberFormat {
  const list = [...signs];
  return {
    numeral: (number) => String(number).replace(/\d/g, (digit) => list[Number(digit)] ?? digit),
  };
}

function counting(language: CountingLanguage): NumberFormat {
  return { numeral: (number) => countingNumeral(number, language), largest: LARGEST_COUNTED };
}

/** Up to 99 with a word for ten, then digit by digit. */
function shortCounting(signs: string): NumberFormat {
  // Serves numbers from 100 on: 101 becomes "一〇一", while 11 is counted as "十一".
  const positional = digits(signs);
  return {
    numeral: (number) =>
      number < 100
        ? countingNumeral(number, "chineseCountingThousand")
        : positional.numeral(number),
  };
}

/** So many characters in a row, each of which holds a number. */
function enclosed(first: string, largestEnclosed: number): NumberFormat {
  const start = first.codePointAt(0) ?? 0;
  // Builds the signs from consecutive code points and leaves the rest to `ending`: after ⒈ and its
  // 19 followers, 21 is written "21".
  return ending(
    String.fromCodePoint(...Array.from({ length: largestEnclosed }, (_, at) => start + at)),
  );
}

/**
 * Raises the first letter alone, so "twenty-one" becomes "Twenty-one".
 */
function capitalized(numeral: Numeral): NumberFormat {
  return { numeral: (number) => numeral(number).replace(/^./, (letter) => letter.toUpperCase()) };
}

const ideographicDigits = countingDigits("japaneseCounting");
const heavenlyStems = "甲乙丙丁戊己庚辛壬癸";
const earthlyBranches = "子丑寅卯辰巳午未申酉戌亥";
const latinAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";
const russianAlphabet = "абвгдежзиклмнопрстуфхцчшщыэюя";
const hebrewAlphabet = "אבגדהוזחטיכלמנסעפצקרשת";
const thaiAlphabet = "กขคงจฉชซฌญฎฏฐฑฒณดตถทธนบปผฝพฟภมยรลวศษสหฬอฮ";

/** Both go on with each number, and meet again after sixty. */
function stemAndBranch(number: number): string {
  // For 11 the stem has index 10 % 10 = 0 and the branch 10 % 12 = 10, which gives "甲戌".
  const [stem, branch] = [heavenlyStems, earthlyBranches].map(
    (signs) => signs[(number - 1) % signs.length],
  );
  return `${stem}${branch}`;
}

/**
 * Values must fall from 400 to 1, because hebrewNumeral takes the largest that fits first.
 */
const hebrewValues: readonly (readonly [value: number, letters: string])[] = [
  ...[..."תשרק"].map((letter, index) => [400 - 100 * index, letter] as const),
  ...[..."צפעסנמלכי"].map((letter, index) => [90 - 10 * index, letter] as const),
  ...[..."טחזוהדגבא"].map((letter, index) => [9 - index, letter] as const),
];

/** Letters by their value; 15 and 16 avoid spelling a holy name. */
function hebrewNumeral(number: number): string {
  let rest = number;
  let text = "";
  for (const [value, letter] of hebrewValues) {
    // Asked before each value is taken, so the remainder is caught before 10 is split off. 116
    // takes 100 first, and the 16 left ends as 9 + 7: "קטז".
    if (rest === 15 || rest === 16) return `${text}ט${rest === 15 ? "ו" : "ז"}`;
    for (; rest >= value; rest -= value) text += letter;
  }
  return text;
}

/** The last letter stands for each full round of the alphabet. */
function hebrewLetters(number: number): string {
  // Subtracting 1 after rounding up keeps 22 in the first round, as a single last letter. 23 has
  // one full round behind it and index 0 left: "תא".
  const rounds = Math.ceil(number / hebrewAlphabet.length) - 1;
  return "ת".repeat(rounds) + (hebrewAlphabet[number - 1 - rounds * hebrewAlphabet.length] ?? "");
}

/**
 * Both lists are indexed by the digit itself, so the place for 0 must stay.
 */
const koreanOnes = ["", "하나", "둘", "셋", "넷", "다섯", "여섯", "일곱", "여덟", "아홉"];
const koreanTens = ["", "열", "스물", "서른", "마흔", "쉰", "예순", "일흔", "여든", "아흔"];

/**
 * Asked for English alone. These names have no entry in `formats`, which is what makes them
 * decimal elsewhere.
 */
const englishWords: ReadonlyMap<string, NumberFormat> = new Map<string, NumberFormat>([
  ["cardinalText", capitalized(englishCardinal)],
  ["ordinalText", capitalized(englishOrdinal)],
]);

/**
 * Filled while the module loads, so the alphabets and signs handed to the helpers here must be
 * declared above it. formatNumber can stand before it because it reads the map only when called.
 */
const formats: ReadonlyMap<string, NumberFormat> = new Map<string, NumberFormat>([
  ["upperRoman", { numeral: romanNumeral, largest: 32_767 }],
  ["lowerRoman", { numeral: (number) => romanNumeral(number).toLowerCase(), largest: 32_767 }],
  ["upperLetter", repeating(latinAlphabet)],
  ["lowerLetter", repeating(latinAlphabet.toLowerCase())],
  ["arabicAlpha", repeating("أبتثجحخدذرزسشصضطظعغفقكلمنهوي")],
  ["arabicAbjad", repeating("أبجدهوزحطيكلمنسعفصقرشتثخذضظغ")],
  ["russianLower", repeating(russianAlphabet)],
  ["russianUpper", repeating(russianAlphabet.toUpperCase())],
  ["thaiLetters", repeating(thaiAlphabet)],
  ["chicago", repeating("*†‡§")],
  ["hindiVowels", repeating("अआइईउऊऋऌऍऎएऐऑऒओऔ")],
  ["hindiConsonants", repeating("कखगघङचछजझञटठडढणतथदधनऩपफबभमयरऱलळऴवशषसह")],
  [
    "aiueoFullWidth",
    repeating(
      "アイウエオカキクケコサシスセソタチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワヲン",
    ),
  ],
  ["aiueo", revolving("ｱｲｳｴｵｶｷｸｹｺｻｼｽｾｿﾀﾁﾂﾃﾄﾅﾆﾇﾈﾉﾊﾋﾌﾍﾎﾏﾐﾑﾒﾓﾔﾕﾖﾗﾘﾙﾚﾛﾜｦﾝ")],
  ["ganada", revolving("가나다라마바사아자차카타파하")],
  ["chosung", revolving("ㄱㄴㄷㄹㅁㅂㅅㅇㅈㅊㅋㅌㅍㅎ")],
  ["iroha", revolving("ｲﾛﾊﾆﾎﾍﾄﾁﾘﾇﾙｦﾜｶﾖﾀﾚｿﾂﾈﾅﾗﾑｳヰﾉｵｸﾔﾏｹﾌｺｴﾃｱｻｷﾕﾒﾐｼヱﾋﾓｾｽ")],
  [
    "irohaFullWidth",
    revolving(
      "イロハニホヘトチリヌルヲワカヨタレソツネナラムウヰノオクヤマケフコエテアサキユメミシヱヒモセス",
    ),
  ],
  ["decimalEnclosedCircle", enclosed("①", 20)],
  ["decimalEnclosedCircleChinese", enclosed("①", 10)],
  ["decimalEnclosedParen", enclosed("⑴", 20)],
  ["decimalEnclosedFullstop", enclosed("⒈", 20)],
  ["ideographEnclosedCircle", enclosed("㊀", 10)],
  ["ideographTraditional", ending(heavenlyStems)],
  ["ideographZodiac", ending(earthlyBranches)],
  ["ideographZodiacTraditional", { numeral: stemAndBranch }],
  ["hebrew1", { numeral: hebrewNumeral, largest: 392 }],
  ["hebrew2", { numeral: hebrewLetters, largest: 392 }],
  ["hex", { numeral: (number) => number.toString(16).toUpperCase() }],
  ["numberInDash", { numeral: (number) => `- ${number} -` }],
  ["decimalZero", { numeral: (number) => String(number).padStart(2, "0") }],
  ["decimalFullWidth", digits("０１２３４５６７８９")],
  ["decimalFullWidth2", digits("０１２３４５６７８９")],
  ["thaiNumbers", digits("๐๑๒๓๔๕๖๗๘๙")],
  ["hindiNumbers", digits("०१२३४५६७८९")],
  ["ideographDigital", digits(ideographicDigits)],
  ["japaneseDigitalTenThousand", digits(ideographicDigits)],
  ["koreanDigital", digits(countingDigits("koreanCounting"))],
  ["koreanDigital2", digits("零一二三四五六七八九")],
  ["taiwaneseDigital", digits("○一二三四五六七八九")],
  ["chineseCounting", shortCounting(ideographicDigits)],
  ["taiwaneseCounting", shortCounting("○一二三四五六七八九")],
  ["chineseCountingThousand", counting("chineseCountingThousand")],
  ["taiwaneseCountingThousand", counting("taiwaneseCountingThousand")],
  ["chineseLegalSimplified", counting("chineseLegalSimplified")],
  ["ideographLegalTraditional", counting("ideographLegalTraditional")],
  ["japaneseCounting", counting("japaneseCounting")],
  ["japaneseLegal", counting("japaneseLegal")],
  ["koreanCounting", counting("koreanCounting")],
  [
    "koreanLegal",
    {
      // 24 joins tens[2] and ones[4] to "스물넷". The limit of 99 keeps the index of the tens within
      // the list.
      numeral: (number) =>
        (koreanTens[Math.floor(number / 10)] ?? "") + (koreanOnes[number % 10] ?? ""),
      largest: 99,
    },
  ],
]);
