// Measures texts on a canvas. That is dear, and so is setting a font, so neither is done
// twice: nobody else may change the context's font or spacing while a ruler is in use.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { endsWithJoiner, hasJoinedLetters } from "@orvane/core/text/joined-letters";
import { measureText } from "@orvane/core/text/shown-texts";

export class TextRuler {
  #font: string | undefined;
  #letterSpacing = 0;
  /** The known widths, by letter spacing and font. */
  readonly #widths = new Map<string, Map<string, number>>();

  readonly #context: Context2d;

  constructor(context: Context2d) {
    this.#context = context;
  }

  measure(text: string, font: string, letterSpacingPx = 0): TextMetrics {
    if (font !== this.#font) {
      this.#context.font = font;
      this.#font = font;
    }
    if (letterSpacingPx !== this.#letterSpacing) {
      this.#context.letterSpacing = `${letterSpacingPx}px`;
      this.#letterSpacing = letterSpacingPx;
    }
    return measureText(this.#context, text);
  }

  /** The spacing behind the last letter doesn't count. */
  width(text: string, font: string, letterSpacingPx = 0): number {
    if (text === "") return 0;
    const key = letterSpacingPx === 0 ? font : `${letterSpacingPx}|${font}`;
    const widths = this.#widths.get(key) ?? new Map<string, number>();
    this.#widths.set(key, widths);
    let width = widths.get(text);
    if (width === undefined) {
      // A canvas leaves letters that are written in one stroke together.
      const isJoined = endsWithJoiner(text) || hasJoinedLetters(text.slice(-1));
      const behindLast = isJoined ? 0 : letterSpacingPx;
      width = this.measure(text, font, letterSpacingPx).width - behindLast;
      widths.set(text, width);
    }
    return width;
  }
}
