// Digits into placeholders: each digit goes to its own place, what has none to the
// left joins the first, and literals may stand between them (000-00-0000). A missing
// digit prints as 0, as a blank for "?", and not at all for "#".

import type { Separators } from "../number-symbols/separators.ts";
import { roundDecimalText } from "./decimal-text.ts";
import { type FormattedText, noHeldBreaks } from "./formatted-text.ts";
import type { NumberToken } from "./number-tokens.ts";

export interface DigitPattern {
  readonly grouped: boolean;
  readonly decimals: number;
  /** Places before the point, with the literals among them. */
  readonly whole: readonly DigitPiece[];
  readonly wholePlaces: number;
  readonly fraction: readonly DigitPiece[];
  readonly hasPoint: boolean;
  /** Only "0" behind the point: the digits can be copied as they are. */
  readonly isPlain: boolean;
}

type DigitPiece =
  | { readonly kind: "place"; readonly mark: "0" | "#" | "?" }
  | { readonly kind: "literal"; readonly text: string };

/** The tokens reach from the first to the last run of placeholders. */
export function digitPattern(tokens: readonly NumberToken[]): DigitPattern {
  const whole: DigitPiece[] = [];
  const fraction: DigitPiece[] = [];
  let hasPoint = false;
  let commaAt = -1;
  let grouped = false;
  let wholePlaces = 0;
  for (const token of tokens) {
    const side = () => (hasPoint ? fraction : whole);
    if (token.kind === "lit") side().push({ kind: "literal", text: token.text });
    if (token.kind !== "num") continue;
    for (const mark of token.text) {
      if (mark === "0" || mark === "#" || mark === "?") {
        side().push({ kind: "place", mark });
        if (hasPoint) continue;
        wholePlaces += 1;
        // A comma groups between two places; behind the last one it divides.
        if (commaAt >= 0) grouped = true;
      } else if (mark === "," && !hasPoint && wholePlaces > 0) commaAt = wholePlaces;
      else if (mark === "." && hasPoint) fraction.push({ kind: "literal", text: mark });
      else if (mark === ".") hasPoint = true;
    }
  }
  const decimals = fraction.filter(({ kind }) => kind === "place").length;
  const isPlain =
    fraction.every((piece) => piece.kind === "place" && piece.mark === "0") &&
    whole.every(({ kind }) => kind === "place");
  return { grouped, decimals, whole, wholePlaces, fraction, hasPoint, isPlain };
}

/** `decimalText`: unsigned decimal digits without an exponent. */
export function formatDigitRun(
  decimalText: string,
  pattern: DigitPattern,
  separators: Separators,
): FormattedText {
  const fixed = roundDecimalText(decimalText, pattern.decimals);
  const point = pattern.decimals > 0 ? fixed.length - pattern.decimals - 1 : fixed.length;
  const whole = wholeDigits(fixed.slice(0, point), pattern, separators);
  if (!pattern.hasPoint) return whole;
  const fraction = fixed.slice(point + 1);
  const decimals = pattern.isPlain ? fraction : fractionDigits(fraction, pattern.fraction);
  return { text: whole.text + separators.decimal + decimals, heldBreaks: whole.heldBreaks };
}

function wholeDigits(
  rounded: string,
  { whole, wholePlaces, grouped, isPlain }: DigitPattern,
  { group }: Separators,
): FormattedText {
  const digits = rounded === "0" ? "" : rounded;
  if (isPlain && digits.length >= wholePlaces && !grouped)
    return { text: digits, heldBreaks: noHeldBreaks };

  let text = "";
  let heldBreaks: number[] | undefined;
  let left = Math.max(digits.length, wholePlaces);
  const print = (digit: string) => {
    text += digit;
    left -= 1;
    if (!grouped || left === 0 || left % 3 !== 0) return;
    heldBreaks ??= [];
    heldBreaks.push(text.length);
    text += group;
  };
  const digitsTo = (end: number) => {
    while (left > end) print(digits.charAt(digits.length - left));
  };
  if (wholePlaces === 0) digitsTo(0);
  let places = wholePlaces;
  for (const piece of whole) {
    if (piece.kind === "literal") {
      text += piece.text;
      continue;
    }
    places -= 1;
    if (digits.length > places) digitsTo(places);
    else if (piece.mark === "0") print("0");
    else {
      if (piece.mark === "?") text += " ";
      left -= 1;
      if (piece.mark === "?" && grouped && left > 0 && left % 3 === 0) text += " ";
    }
  }
  return { text, heldBreaks: heldBreaks ?? noHeldBreaks };
}

function fractionDigits(digits: string, pieces: readonly DigitPiece[]): string {
  let place = digits.length;
  let text = "";
  let isInside = false;
  for (const piece of pieces.toReversed()) {
    if (piece.kind === "literal") {
      text = piece.text + text;
      continue;
    }
    place -= 1;
    const digit = digits.charAt(place);
    isInside ||= digit !== "0" || piece.mark === "0";
    if (isInside) text = digit + text;
    else if (piece.mark === "?") text = ` ${text}`;
  }
  return text;
}
