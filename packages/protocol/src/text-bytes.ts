// The text of a file that somebody made, wherever. Its mark at the start tells the encoding.
// Without one it is UTF-8, or what the file says, or what older programs write in their own
// country.

/** Those of the languages that share no letters with their neighbours. */
const ownEncodings: Readonly<Record<string, string>> = {
  ja: "shift_jis",
  ko: "euc-kr",
  "zh-HK": "big5",
  th: "windows-874",
};

/** Their letters take two bytes each, and half of most is a zero. */
function wideEncoding(bytes: Uint8Array): string | undefined {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return "utf-16le";
  if (first === 0xfe && second === 0xff) return "utf-16be";
  // Some programs leave the mark out. A table has commas and digits in any language.
  const end = Math.min(bytes.length, HEAD_BYTES) & ~1;
  const plainLetters = [0, 0];
  for (let at = 0; at < end; at += 1) {
    if (bytes[at] !== 0) continue;
    if (!isPlainSign(bytes[at ^ 1])) return undefined;
    plainLetters[at % 2]! += 1;
  }
  const [high = 0, low = 0] = plainLetters;
  if (Math.min(high, low) > 0 || high + low < Math.max(LEAST_LETTERS, end / 8)) return undefined;
  return low > 0 ? "utf-16le" : "utf-16be";
}

const LEAST_LETTERS = 4;
const isPlainSign = (byte = 0) => (byte >= 0x20 && byte < 0x7f) || (byte >= 9 && byte <= 13);

/** Whether the bytes can be a text at all, and not a picture or a program. */
export function areText(bytes: Uint8Array): boolean {
  return wideEncoding(bytes) !== undefined || !bytes.includes(0);
}

/** `locale` is the reader's. The start of a file may end within a letter. */
export function decodeTextBytes(bytes: Uint8Array, locale: string, isStart = false): string {
  const as = { stream: isStart };
  const wide = wideEncoding(bytes);
  if (wide) return new TextDecoder(wide).decode(bytes, as);
  const text = new TextDecoder().decode(bytes, as);
  if (isMostlyWhole(text)) return text;
  const stated = statedEncoding(bytes);
  if (stated) return decodeLetters(bytes, stated, isStart);
  const own = ownEncodings[locale];
  try {
    if (own) return new TextDecoder(own, { fatal: true }).decode(bytes, as);
  } catch {
    // It comes from elsewhere.
  }
  const eastern = easternEncoding(bytes);
  if (eastern) return new TextDecoder(eastern).decode(bytes, as);
  const among = hasLettersOfOneByte(bytes) ? encodingOfAccents(bytes) : "gb18030";
  return decodeLetters(bytes, encodingOfWords(bytes) ?? among, isStart);
}

/**
 * Japanese and Korean bytes are mostly sound Chinese ones, too, and the other way round. Read
 * rightly, their letters stand together, and are those that they have in common.
 */
function easternEncoding(bytes: Uint8Array): string | undefined {
  const start = bytes.subarray(0, MOST_JUDGED);
  const read = (encoding: string) => {
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(start, { stream: true });
    } catch {
      return "";
    }
  };
  const count = (text: string, letters: RegExp) => text.match(letters)?.length ?? 0;
  const japanese = read("shift_jis");
  const letters = count(japanese, /[^\0-\x7f]/g);
  // Accents among plain letters look like single signs, and Chinese like letters of half width.
  const words = count(japanese, /[^\0-\x7f]+/g);
  if (letters >= 2 * words && letters > 5 * count(japanese, /[\uff61-\uff9f]/g) && letters > 0)
    return "shift_jis";
  const korean = read("euc-kr");
  const hangul = count(korean, /[가-힣]/g);
  const isKorean =
    hangul > 0.9 * count(korean, /[^\0-\x7f]/g) &&
    count(korean, /[이다는을의에고한지사서리하기인자정보대시원부수]/g) > 0.2 * hangul;
  return isKorean ? "euc-kr" : undefined;
}

/** Some releases of Node lose the quotation marks of the West, unless more bytes may follow. */
function decodeLetters(bytes: Uint8Array, encoding: string, isStart: boolean): string {
  const decoder = new TextDecoder(encoding);
  return decoder.decode(bytes, { stream: isStart || decoder.encoding === "windows-1252" });
}

/** Read as the West writes, "mała", "při městě" and "ışığı" are "ma³a", "pøi mìstì" and "ýþýðý". */
function encodingOfAccents(bytes: Uint8Array): string {
  const text = new TextDecoder("windows-1252").decode(bytes.subarray(0, MOST_JUDGED));
  if (/\p{Ll}[¹³¿]\p{Ll}/u.test(text) || (text.includes("ø") && text.includes("ì")))
    return "windows-1250";
  // Icelanders, who have these letters, have others as well.
  const isTurkish = text.includes("ý") && /[þð]/.test(text) && !/[áíóæ]/.test(text);
  return isTurkish ? "windows-1254" : "windows-1252";
}

/** Browsers look no further for it either. */
const HEAD_BYTES = 1024;

/** Web pages and XML can name their encoding, and some name one that they don't have. */
function statedEncoding(bytes: Uint8Array): string | undefined {
  const head = new TextDecoder("windows-1252").decode(bytes.subarray(0, HEAD_BYTES));
  const [, ofXml, ofPage] =
    /^\s*<\?xml[^>]*\sencoding=["']([\w-]+)|<meta[^>]*[\s;"']charset\s*=\s*["']?([\w-]+)/i.exec(
      head,
    ) ?? [];
  try {
    const { encoding } = new TextDecoder(ofXml ?? ofPage);
    return encoding.startsWith("utf-") ? undefined : encoding;
  } catch {
    return undefined;
  }
}

const MOST_JUDGED = 1_000_000;

/** A log may be cut within a letter, or hold a few bytes of something else. */
function isMostlyWhole(text: string): boolean {
  if (!text.includes("\ufffd")) return true;
  const start = text.slice(0, MOST_JUDGED);
  const count = (letters: RegExp) => start.match(letters)?.length ?? 0;
  return count(/[\u0080-\ufffc]/g) > 4 * count(/\ufffd/g);
}

/** The most frequent letters of those whose words are written without Latin ones. */
const frequentLetters = {
  "windows-1251": /[оеаинтсрвл]/g,
  "windows-1253": /[αοιετσνυρς]/g,
  "windows-1255": /[יוהלארתבשמ]/g,
  "windows-1256": /[اليمونرتبه]/g,
};

/** They are half of a text that is read rightly, and a seventh of a Chinese one read so. */
const SHARE_OF_FREQUENT = 0.38;

/** Common Chinese letters and signs, as the West reads their bytes. */
const commonChinese = /[¡-£°-×][¡-ÿ]/g;

function encodingOfWords(bytes: Uint8Array): string | undefined {
  // A few of them may look like a word of another script.
  const western = new TextDecoder("windows-1252").decode(bytes.subarray(0, MOST_JUDGED));
  if (!/[^\0-\x7f]/.test(western.replace(commonChinese, ""))) return undefined;
  let found: string | undefined;
  let most = SHARE_OF_FREQUENT;
  for (const [encoding, frequent] of Object.entries(frequentLetters)) {
    const text = new TextDecoder(encoding).decode(bytes.subarray(0, MOST_JUDGED));
    // Letters with accents stand among plain ones.
    const words = text.match(/[\u0080-\uffff]{3,}/g)?.join("") ?? "";
    const letters = text.match(/[\u0080-\uffff]/g)?.length ?? 0;
    const share = (words.match(frequent)?.length ?? 0) / letters;
    if (share > most) [found, most] = [encoding, share];
  }
  return found;
}

/**
 * Chinese letters take two bytes each, and stand together. Those with accents take one, and stand
 * among plain ones: at most two follow each other, as in "ação".
 */
function hasLettersOfOneByte(bytes: Uint8Array): boolean {
  const end = Math.min(bytes.length, MOST_JUDGED);
  let single = 0;
  let paired = 0;
  let run = 0;
  for (let at = 0; at <= end; at += 1) {
    const byte = at < end ? (bytes[at] ?? 0) : 0;
    if (byte >= 0x80) {
      run += 1;
      continue;
    }
    if (run % 2 === 1 || (run === 2 && isPlainLetter(bytes[at - run - 1]))) single += 1;
    else if (run > 0) paired += 1;
    run = 0;
  }
  // Rare Chinese letters end in a plain byte.
  return single * 2 > paired;
}

const isPlainLetter = (byte = 0) => /[a-z]/i.test(String.fromCharCode(byte));
