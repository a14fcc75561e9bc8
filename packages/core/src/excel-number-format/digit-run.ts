// Digits for one run of placeholders: decimals, padding and groups.

import type { Separators } from "../number-symbols/separators.ts";
import { roundDecimalText } from "./decimal-text.ts";
import { type FormattedText, noHeldBreaks } from "./formatted-text.ts";

export interface DigitPattern {
  readonly grouped: boolean;
  readonly decimals: number;
  readonly minimumWhole: number;
  /** How many places a zero leaves blank; 0 when it prints a digit. */
  readonly blanksForZero: number;
}

export function digitPattern(text: string): DigitPattern {
  const point = text.indexOf(".");
  const whole = point < 0 ? text : text.slice(0, point);
  const fraction = point < 0 ? "" : text.slice(point + 1);
  const places = text.replace(/[^0#?]/g, "");
  return {
    grouped: whole.includes(","),
    decimals: fraction.replace(/[^0#?]/g, "").length,
    minimumWhole: whole.replace(/[^0]/g, "").length,
    blanksForZero: /^\?+$/.test(places) ? places.length : 0,
  };
}

/** `decimalText`: unsigned decimal digits without an exponent. */
export function formatDigitRun(
  decimalText: string,
  pattern: DigitPattern,
  separators: Separators,
): FormattedText {
  const fixed = roundDecimalText(decimalText, pattern.decimals);
  if (pattern.blanksForZero > 0 && !/[1-9]/.test(fixed)) {
    return { text: " ".repeat(pattern.blanksForZero), heldBreaks: noHeldBreaks };
  }
  const point = pattern.decimals > 0 ? fixed.length - pattern.decimals - 1 : fixed.length;
  const whole = fixed.slice(0, point).padStart(pattern.minimumWhole, "0");
  const fraction = pattern.decimals > 0 ? separators.decimal + fixed.slice(point + 1) : "";
  if (!pattern.grouped || whole.length <= 3)
    return { text: whole + fraction, heldBreaks: noHeldBreaks };

  const heldBreaks: number[] = [];
  let text = whole.slice(0, whole.length % 3 || 3);
  for (let at = text.length; at < whole.length; at += 3) {
    heldBreaks.push(text.length);
    text += separators.group + whole.slice(at, at + 3);
  }
  return { text: text + fraction, heldBreaks };
}
