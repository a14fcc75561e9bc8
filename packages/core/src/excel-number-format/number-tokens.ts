// What a number section is made of: literal texts, runs of digit placeholders,
// and either one exponent or one fraction.

import { asFormatted, type FormattedText, joinFormattedText } from "./formatted-text.ts";
import { currencyText, unitAt } from "./lexer.ts";

export type NumberToken =
  | { readonly kind: "lit" | "num" | "den" | "fill"; readonly text: string }
  | { readonly kind: "exp"; readonly plus: boolean; readonly digits: number }
  | { readonly kind: "slash" };

export interface NumberTokens {
  readonly tokens: readonly NumberToken[];
  readonly percent: boolean;
  readonly shape: "plain" | "exponent" | "fraction";
}

/**
 * Splits a section from left to right. The shape leaves "plain" at most once, so a second exponent
 * or fraction falls through to the literals. "# ?/16" becomes num "#", lit " ", num "?", slash and
 * den "16".
 */
export function readNumberTokens(section: string): NumberTokens {
  const tokens: NumberToken[] = [];
  let percent = false;
  let shape: NumberTokens["shape"] = "plain";
  for (let at = 0; at < section.length; ) {
    const rest = section.slice(at);
    const digits = /^[0#?.,]+/.exec(rest)?.[0];
    const exponent = /^[eE]([+-])([0#?]+)/.exec(rest);
    const fraction = /^\/((?=[0#?1-9])[0-9#?]+)/.exec(rest);
    if (digits) {
      tokens.push({ kind: "num", text: digits });
      at += digits.length;
    } else if (exponent && shape === "plain" && tokens.some(({ kind }) => kind === "num")) {
      const places = exponent[2] ?? "";
      // Only zeros count as places to pad: "E+00" prints 5 as E+05, while "E+##" pads nothing.
      tokens.push({
        kind: "exp",
        plus: exponent[1] === "+",
        digits: places.replace(/[^0]/g, "").length,
      });
      shape = "exponent";
      at += exponent[0].length;
    } else if (fraction && shape === "plain" && tokens.at(-1)?.kind === "num") {
      // The slash must follow a placeholder run directly. In "0 /4" a space stands between, so the
      // slash and the 4 are literals.
      tokens.push({ kind: "slash" }, { kind: "den", text: fraction[1] ?? "" });
      shape = "fraction";
      at += fraction[0].length;
    } else {
      const unit = unitAt(section, at);
      // Sets the flag and still goes on to become a literal below, so the sign is printed. A
      // quoted or escaped "%" is another kind of unit and doesn't scale the value.
      if (unit.kind === "char" && unit.text === "%") percent = true;
      // "_" followed by any character prints one plain space; the width of that character is not
      // kept.
      if (unit.kind === "space") tokens.push({ kind: "lit", text: " " });
      else if (unit.kind === "bracket") {
        const currency = currencyText(unit.text);
        if (currency) tokens.push({ kind: "lit", text: currency });
      } else tokens.push({ kind: unit.kind === "fill" ? "fill" : "lit", text: unit.text });
      at = unit.end;
    }
  }
  return { tokens, percent, shape };
}

/**
 * Placeholders add nothing here, so callers may pass any slice of tokens.
 */
export function literalText(tokens: readonly NumberToken[]): FormattedText {
  return joinFormattedText(
    tokens.map((token) => {
      if (token.kind === "fill") return { ...asFormatted(""), fill: { at: 0, text: token.text } };
      return token.kind === "lit" ? token.text : "";
    }),
  );
}
