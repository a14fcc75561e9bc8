// Sections that print digits: plain numbers, exponents and fractions. Literals keep
// their places, also among the digits.

import type { Separators } from "../number-symbols/separators.ts";
import { expandExponent, hundredfold, placePoint, roundDecimalText } from "./decimal-text.ts";
import { type DigitPattern, digitPattern, formatDigitRun } from "./digit-run.ts";
import { type FormattedText, joinFormattedText } from "./formatted-text.ts";
import { type FractionProgram, formatFractionSection } from "./fraction-section.ts";
import {
  literalText,
  type NumberToken,
  type NumberTokens,
  readNumberTokens,
} from "./number-tokens.ts";
import { type SectionNumerals, sectionNumerals } from "./section-numerals.ts";

interface PlainProgram {
  readonly kind: "plain";
  readonly before: FormattedText;
  readonly pattern: DigitPattern;
  readonly after: FormattedText;
}

interface ExponentProgram {
  readonly kind: "exponent";
  readonly tokens: readonly NumberToken[];
  readonly pattern: DigitPattern;
  /** The exponent moves in steps of this many digits. */
  readonly step: number;
}

/**
 * Holds only what the section says and nothing of a value, so one program can format any number of
 * values.
 */
export interface NumberProgram {
  readonly percent: boolean;
  readonly numerals: SectionNumerals | undefined;
  readonly shape:
    | { readonly kind: "text"; readonly text: FormattedText }
    | PlainProgram
    | ExponentProgram
    | FractionProgram;
}

export function compileNumberSection(section: string): NumberProgram {
  const read = readNumberTokens(section);
  return { percent: read.percent, numerals: sectionNumerals(section), shape: shapeOf(read) };
}

function shapeOf({ tokens, shape }: NumberTokens): NumberProgram["shape"] {
  const first = tokens.findIndex(({ kind }) => kind === "num");
  // Without a digit placeholder the section prints its literals alone, whatever the value is.
  if (first < 0) return { kind: "text", text: literalText(tokens) };
  if (shape === "fraction") return { kind: "fraction", tokens };
  const last = tokens.findLastIndex(({ kind }) => kind === "num");
  if (shape === "exponent") {
    const pattern = digitPattern(tokens.filter(({ kind }) => kind === "num"));
    // A pattern such as ".00E+0" may have no whole places. The step must still be 1, since
    // formatExponent divides by it.
    return { kind: "exponent", tokens, pattern, step: Math.max(1, pattern.wholePlaces) };
  }
  // Literals between the first and the last placeholder stay in the pattern, so the dash of
  // "000-0000" is placed among the digits. Only the outer ones become plain text.
  return {
    kind: "plain",
    before: literalText(tokens.slice(0, first)),
    pattern: digitPattern(tokens.slice(first, last + 1)),
    after: literalText(tokens.slice(last + 1)),
  };
}

/** `magnitude` is not negative. */
export function formatNumberSection(
  magnitude: number,
  { percent, numerals, shape }: NumberProgram,
  separators: Separators,
): FormattedText {
  // Fractions and exponents take this product. The plain case moves the point in the decimal text
  // instead, because 0.07 * 100 is 7.000000000000001 in floating point.
  const value = percent ? magnitude * 100 : magnitude;
  switch (shape.kind) {
    case "text":
      return shape.text;
    case "fraction":
      return formatFractionSection(value, shape, separators);
    case "exponent":
      return formatExponent(value, shape, separators);
    case "plain": {
      const text = expandExponent(String(magnitude));
      const run = formatDigitRun(percent ? hundredfold(text) : text, shape.pattern, separators);
      // Only the digit run is respelt; digits in the literals around it stay as written.
      const digits = numerals ? { ...run, text: numerals.spell(run.text) } : run;
      const { before, after } = shape;
      // A fill has empty text of its own, so it is tested apart from the text, or this shortcut
      // would lose it.
      if (before.text === "" && after.text === "" && !before.fill && !after.fill) return digits;
      return joinFormattedText([before, digits, after]);
    }
  }
}

function formatExponent(
  value: number,
  { tokens, pattern, step }: ExponentProgram,
  separators: Separators,
): FormattedText {
  const [mantissa = "0", power = "0"] = value.toExponential().split("e");
  const digits = mantissa.replace(".", "");
  const magnitude = Number(power);
  // Rounds down below zero too: 0.00012 has magnitude -4, which with step 3 gives exponent -6 and
  // prints as 120E-6.
  let exponent = Math.floor(magnitude / step) * step;
  const shifted = () => placePoint(digits, 1 + magnitude - exponent);
  // This text only serves to measure the whole part after rounding; the digits to print are made
  // below.
  const rounded = roundDecimalText(shifted(), pattern.decimals).split(".", 1)[0] ?? "";
  // 9.99 may round to 10.0, which belongs to the next exponent.
  if (rounded.length > step) exponent += step;
  // Calls shifted again because the exponent may have grown. With step 3 and one decimal, 999.96
  // rounds to 1000.0, so the exponent goes from 0 to 3 and the run is made from 0.99996, giving
  // 1.0E+3.
  const run = formatDigitRun(shifted(), pattern, separators);

  let printed = false;
  // The pattern covers the placeholders of all "num" tokens together, so the whole run is printed
  // at the first one and later ones add nothing.
  return joinFormattedText(
    tokens.map((token) => {
      switch (token.kind) {
        case "lit":
          return token.text;
        case "exp": {
          // "E-" shows a sign for negative exponents only, "E+" for the others as well.
          const sign = exponent < 0 ? "-" : token.plus ? "+" : "";
          return `E${sign}${String(Math.abs(exponent)).padStart(token.digits, "0")}`;
        }
        case "num":
          if (printed) return "";
          printed = true;
          return run;
        default:
          return "";
      }
    }),
  );
}
