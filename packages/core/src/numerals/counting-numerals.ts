// Numbers as they are spoken in East Asia: digits with a word for ten, hundred, thousand
// and ten thousand between them.

interface CountingWords {
  /** Zero to nine; zero is spoken only where `marksGaps` says so. */
  readonly digits: string;
  /** Ten, hundred, thousand, ten thousand and, where numbers may be larger, its square. */
  readonly units: string;
  /** A unit that stands for itself: "ten" instead of "one ten". */
  readonly bareUnits: "tenAtStart" | "belowTenThousand" | "never";
  /** Skipped places are spoken as one zero. */
  readonly marksGaps: boolean;
}

const chinese = { bareUnits: "tenAtStart", marksGaps: true } as const;
const chineseAmount = { bareUnits: "never", marksGaps: true } as const;

const languages = {
  chineseCountingThousand: { digits: "零一二三四五六七八九", units: "十百千万", ...chinese },
  taiwaneseCountingThousand: { digits: "零一二三四五六七八九", units: "十百千萬", ...chinese },
  chineseLegalSimplified: {
    digits: "零壹贰叁肆伍陆柒捌玖",
    units: "拾佰仟萬",
    bareUnits: "never",
    marksGaps: true,
  },
  ideographLegalTraditional: {
    digits: "零壹貳參肆伍陸柒捌玖",
    units: "拾佰仟萬",
    bareUnits: "never",
    marksGaps: true,
  },
  japaneseCounting: {
    digits: "〇一二三四五六七八九",
    units: "十百千万",
    bareUnits: "belowTenThousand",
    marksGaps: false,
  },
  japaneseLegal: {
    digits: "〇壱弐参四伍六七八九",
    units: "拾百阡萬",
    bareUnits: "never",
    marksGaps: false,
  },
  koreanCounting: {
    digits: "영일이삼사오육칠팔구",
    units: "십백천만억",
    bareUnits: "belowTenThousand",
    marksGaps: false,
  },
  // Spreadsheets count with other signs than word processors do.
  chineseInCells: { digits: "〇一二三四五六七八九", units: "十百千万亿", ...chineseAmount },
  chineseLegalInCells: { digits: "零壹贰叁肆伍陆柒捌玖", units: "拾佰仟万亿", ...chineseAmount },
  taiwaneseInCells: { digits: "〇一二三四五六七八九", units: "十百千萬億", ...chineseAmount },
  taiwaneseLegalInCells: { digits: "零壹貳參肆伍陸柒捌玖", units: "拾佰仟萬億", ...chineseAmount },
  japaneseInCells: {
    digits: "〇一二三四五六七八九",
    units: "十百千万億",
    bareUnits: "belowTenThousand",
    marksGaps: false,
  },
  japaneseLegalInCells: {
    digits: "〇壱弐参四伍六七八九",
    units: "拾百阡萬億",
    bareUnits: "never",
    marksGaps: false,
  },
} satisfies Record<string, CountingWords>;

export type CountingLanguage = keyof typeof languages;

/** Zero to nine, as the language writes them where digits follow each other. */
export function countingDigits(language: CountingLanguage): string {
  return languages[language].digits;
}

/** Numbers reach from 1 to 99,999,999, or far beyond where a language has a word for more. */
export function countingNumeral(number: number, language: CountingLanguage): string {
  return counted(number, languages[language], true);
}

function counted(number: number, words: CountingWords, isStart: boolean): string {
  if (number < 10_000) return belowTenThousand(number, words, isStart);
  const [size, place] = number < 100_000_000 ? [10_000, 3] : [100_000_000, 4];
  const rest = number % size;
  const head = counted(Math.floor(number / size), words, isStart) + (words.units[place] ?? "");
  if (rest === 0) return head;
  const gap = words.marksGaps && rest < size / 10 ? words.digits[0] : "";
  return head + gap + counted(rest, words, false);
}

function belowTenThousand(number: number, words: CountingWords, isStart: boolean): string {
  let text = "";
  let hasGap = false;
  for (let place = 3; place >= 0; place--) {
    const digit = Math.floor(number / 10 ** place) % 10;
    if (digit === 0) {
      hasGap = text !== "";
      continue;
    }
    if (hasGap && words.marksGaps) text += words.digits[0];
    hasGap = false;
    const standsBare =
      digit === 1 &&
      place > 0 &&
      (words.bareUnits === "belowTenThousand" ||
        (words.bareUnits === "tenAtStart" && place === 1 && text === "" && isStart));
    if (!standsBare) text += words.digits[digit];
    if (place > 0) text += words.units[place - 1];
  }
  return text;
}
