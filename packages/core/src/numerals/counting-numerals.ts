// Numbers as they are spoken in East Asia: digits with a word for ten, hundred, thousand
// and ten thousand between them.

interface CountingWords {
  /** Zero to nine; zero is spoken only where `marksGaps` says so. */
  readonly digits: string;
  /** Ten, hundred, thousand, ten thousand. */
  readonly units: string;
  /** A unit that stands for itself: "ten" instead of "one ten". */
  readonly bareUnits: "tenAtStart" | "belowTenThousand" | "never";
  /** Skipped places are spoken as one zero. */
  readonly marksGaps: boolean;
}

const chinese = { bareUnits: "tenAtStart", marksGaps: true } as const;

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
    units: "십백천만",
    bareUnits: "belowTenThousand",
    marksGaps: false,
  },
} satisfies Record<string, CountingWords>;

export type CountingLanguage = keyof typeof languages;

/** Numbers reach from 1 to 99,999,999. */
export function countingNumeral(number: number, language: CountingLanguage): string {
  const words: CountingWords = languages[language];
  const high = Math.floor(number / 10_000);
  const low = number % 10_000;
  if (high === 0) return belowTenThousand(low, words, true);
  const head = belowTenThousand(high, words, true) + (words.units[3] ?? "");
  if (low === 0) return head;
  const gap = words.marksGaps && low < 1000 ? words.digits[0] : "";
  return head + gap + belowTenThousand(low, words, false);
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
