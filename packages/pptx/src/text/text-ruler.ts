// Measures texts on a canvas. Setting a font is dear, so it is only done when it changes:
// nobody else may change the context's font or spacing while a ruler is in use.

import type { Context2d } from "@orvane/core/canvas/context-2d";

export class TextRuler {
  #font: string | undefined;
  #letterSpacing = 0;

  constructor(private readonly context: Context2d) {}

  measure(text: string, font: string, letterSpacingPx = 0): TextMetrics {
    if (font !== this.#font) {
      this.context.font = font;
      this.#font = font;
    }
    if (letterSpacingPx !== this.#letterSpacing) {
      this.context.letterSpacing = `${letterSpacingPx}px`;
      this.#letterSpacing = letterSpacingPx;
    }
    return this.context.measureText(text);
  }

  /** Without the spacing behind the last letter. */
  width(text: string, font: string, letterSpacingPx = 0): number {
    return text === "" ? 0 : this.measure(text, font, letterSpacingPx).width - letterSpacingPx;
  }
}
