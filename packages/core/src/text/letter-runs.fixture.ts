// Short texts in many scripts. Office files often change the look of a word from letter to
// letter: whatever shows them must show the same words as if each were of one piece.

const textsOfScripts = [
  ["Hebrew with Latin", "הקובץ report.pdf נשמר ב-Drive!"],
  ["Hebrew with numbers", "טל׳ 03-1234567, 10:30-12:45, 15%"],
  ["Arabic", "مدرسة اللغة العربية 2020."],
  ["Persian", "اهمیت کتاب‌ها در ایران"],
  ["Urdu", "میری کتاب بہت اچھی ہے ۱۲۳"],
  ["Hindi", "स्वतन्त्रता और विश्वविद्यालय"],
  ["Bengali", "স্বাধীনতা ও বিশ্ববিদ্যালয়"],
  ["Gujarati", "સ્વતંત્રતા અને વિદ્યાલય"],
  ["Tamil", "கொள்கை மற்றும் சுதந்திரம்"],
  ["Thai", "ทั้งหมดนี้ เป็นภาษาไทย"],
  ["Khmer", "ភាសាខ្មែរ ស្រុក"],
  ["Chinese", "注：直接「中国」，2020年。"],
  ["Japanese", "第12回、東京で。カタカナ"],
  ["Korean", "한국어 문장과 전화 02-123-4567"],
] as const;

export interface LetterRun {
  readonly text: string;
  /** Black to the eye, and yet another colour than that of the next letter. */
  readonly color: string;
}

export const letterRuns = textsOfScripts.map(([script, text]) => ({
  script,
  text,
  isRtl: /[\u0590-\u06ff]/.test(text),
  runs: Array.from(text, (own, at): LetterRun => ({ text: own, color: `00000${at % 2}` })),
}));

type Paint = (context: OffscreenCanvasRenderingContext2D, isCut: boolean) => void;

/**
 * A text and the same text cut into runs should have their ink in the same places. This is
 * the share of the ink that has none beside it.
 */
export function inkApart(paint: Paint, width = 700, height = 60): number {
  const inkOf = (isCut: boolean): ((x: number, y: number) => boolean) => {
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext("2d", { willReadFrequently: true })!;
    paint(context, isCut);
    const { data } = context.getImageData(0, 0, width, height);
    return (x, y) => data[4 * (y * width + x) + 3]! > 96;
  };
  const [whole, cut] = [inkOf(false), inkOf(true)];
  let [ink, apart] = [0, 0];
  for (const [one, other] of [
    [whole, cut],
    [cut, whole],
  ] as const) {
    for (let at = 0; at < width * height; at++) {
      const [x, y] = [at % width, Math.floor(at / width)];
      if (!one(x, y)) continue;
      ink += 1;
      // Letters of different runs are not kerned.
      if (![0, -1, 1, -2, 2].some((shift) => other(x + shift, y))) apart += 1;
    }
  }
  return ink === 0 ? 1 : apart / ink;
}

/** One letter. Browsers would take seconds to shape it. */
export const heapOfMarks = `e${"\u0301".repeat(8000)}`;

/** The length of the longest text that a canvas is given meanwhile, to measure or to draw. */
export function longestShaped(paint: (context: OffscreenCanvasRenderingContext2D) => void): number {
  const { prototype } = OffscreenCanvasRenderingContext2D;
  const { measureText, fillText } = prototype;
  let longest = 0;
  prototype.measureText = function (text) {
    longest = Math.max(longest, text.length);
    return measureText.call(this, text);
  };
  prototype.fillText = function (text, ...place) {
    longest = Math.max(longest, text.length);
    fillText.call(this, text, ...place);
  };
  try {
    paint(new OffscreenCanvas(700, 60).getContext("2d")!);
  } finally {
    Object.assign(prototype, { measureText, fillText });
  }
  return longest;
}
