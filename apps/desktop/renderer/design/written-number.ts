// Numbers as people write them: a comma or a point comes before the fraction, and the other
// one, or a blank, may stand between thousands.

/** Digits with nothing between them, or in groups. */
const whole = /^(?:\d*|[1-9]\d{0,2}([.,])(?:\d{2,3}\1)*\d{3})$/;

/**
 * The number in a text, in the form that programs read; undefined if there is none. What could
 * be meant either way, as 1.234, is what it is in the language with this decimal sign.
 */
export function writtenNumber(text: string, decimalSign: string): string | undefined {
  const plain = text
    .normalize("NFKC")
    .replaceAll("−", "-")
    .replace(/(?<=\d)\s(?=\d)/g, "");
  const parts = /^\s*(?:(-)|\+)?([\d.,]*\d[.,]?)(e[+-]?\d+)?\s*$/i.exec(plain);
  const [, minus = "", digits = "", exponent = ""] = parts ?? [];
  const number = digits && withPoint(digits, decimalSign);
  return number ? `${minus}${number}${exponent}` : undefined;
}

function withPoint(digits: string, decimalSign: string): string | undefined {
  const at = Math.max(digits.lastIndexOf("."), digits.lastIndexOf(","));
  if (at < 0) return digits;
  const [before, sign, fraction] = [digits.slice(0, at), digits.charAt(at), digits.slice(at + 1)];
  const isGrouped = whole.test(digits);
  const canHaveFraction = whole.test(before) && !before.includes(sign);
  if (canHaveFraction && (sign === decimalSign || !isGrouped))
    return `${withoutSigns(before) || "0"}${fraction && `.${fraction}`}`;
  return isGrouped ? withoutSigns(digits) : undefined;
}

const withoutSigns = (digits: string) => digits.replace(/[.,]/g, "");
