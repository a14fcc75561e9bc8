// Numbers as fractions: "2 1/2". The numerator stands in the placeholders right
// before the bar, the whole part in those further left, when there are any.

import type { Separators } from "../number-symbols/separators.ts";
import { expandExponent } from "./decimal-text.ts";
import { digitPattern, formatDigitRun } from "./digit-run.ts";
import { type FormattedText, joinFormattedText } from "./formatted-text.ts";
import type { NumberToken } from "./number-tokens.ts";

export interface FractionProgram {
  readonly kind: "fraction";
  /**
   * The numerator is taken from the token right before the slash and the denominator from the one
   * right behind it, so the three must stay adjacent.
   */
  readonly tokens: readonly NumberToken[];
}

export function formatFractionSection(
  value: number,
  { tokens }: FractionProgram,
  separators: Separators,
): FormattedText {
  const slash = tokens.findIndex(({ kind }) => kind === "slash");
  const numeratorAt = slash - 1;
  const wholeAt = tokens.findIndex(({ kind }) => kind === "num");
  const hasWhole = wholeAt < numeratorAt;
  const below = tokens[slash + 1];

  let whole = hasWhole ? Math.floor(value) : 0;
  let [numerator, denominator] = asFraction(value - whole, below?.kind === "den" ? below.text : "");
  // Rounding can fill the fraction up: 0.999 as "# ?/4" gives 4/4, which becomes a whole 1 with
  // nothing left over.
  if (hasWhole && numerator >= denominator) {
    whole += 1;
    numerator -= denominator;
  }
  // A whole part of 0 is left out beside a fraction, so 0.25 is "1/4", but it stays when there is
  // no fraction, or 0 would print nothing.
  const showWhole = hasWhole && (whole !== 0 || numerator === 0);
  const showFraction = !hasWhole || numerator !== 0;

  return joinFormattedText(
    tokens.map((token, at) => {
      if (hasWhole && at === wholeAt) {
        if (!showWhole) return "";
        if (whole === 0) return "0";
        const digits = tokens.slice(0, numeratorAt).filter(({ kind }) => kind === "num");
        return formatDigitRun(expandExponent(String(whole)), digitPattern(digits), separators);
      }
      // Literals between whole part and numerator only separate the two, so 2 as "# ?/?" ends
      // without a trailing blank.
      if (hasWhole && at > wholeAt && at < numeratorAt) {
        return token.kind === "lit" && showWhole && showFraction ? token.text : "";
      }
      if (at === numeratorAt) return showFraction ? String(numerator) : "";
      if (token.kind === "slash") return showFraction ? "/" : "";
      if (token.kind === "den") return showFraction ? String(denominator) : "";
      return token.kind === "lit" ? token.text : "";
    }),
  );
}

function asFraction(part: number, places: string): [numerator: number, denominator: number] {
  // A denominator in digits is kept and never reduced: 1.75 as "0 ?/8" is "1 6/8". Otherwise its
  // length sets the limit, so "??" allows up to 99.
  const fixed = /^\d+$/.test(places) ? Number(places) : 0;
  if (fixed > 0) return [Math.floor(part * fixed + 0.5), fixed];
  return bestFraction(part, 10 ** Math.min(places.length, 7) - 1);
}

/** The fraction nearest to `value` among those with a denominator up to `largest`. */
export function bestFraction(
  value: number,
  largest: number,
): [numerator: number, denominator: number] {
  // Continued fraction: each term gives a closer fraction built from the two before it. 2.5 runs
  // through 2/1 to 5/2.
  let [beforeTop, beforeBottom, top, bottom] = [0, 1, 1, 0];
  let rest = value;
  for (let term = 0; term < 64; term += 1) {
    const whole = Math.floor(rest);
    const nextBottom = beforeBottom + whole * bottom;
    if (nextBottom > largest) break;
    [beforeTop, beforeBottom, top, bottom] = [top, bottom, beforeTop + whole * top, nextBottom];
    // So small a rest counts as rounding noise; its reciprocal would be a huge or infinite next
    // term.
    if (rest - whole < 1e-12) return [top, bottom];
    rest = 1 / (rest - whole);
  }
  // The next term would pass the limit, but a smaller one may still fit. For pi up to 99 the loop
  // stops at 22/7; 14 steps from 3/1 give 311/99, which is nearer.
  const steps = Math.floor((largest - beforeBottom) / bottom);
  const between: [number, number] = [beforeTop + steps * top, beforeBottom + steps * bottom];
  const nearer = Math.abs(between[0] / between[1] - value) < Math.abs(top / bottom - value);
  return nearer ? between : [top, bottom];
}
