// What a canvas has to be given for a text, so that it is as wide alone as among the others
// of its line. Whoever draws it measures the same.

import type { Context2d } from "../canvas/context-2d.ts";
import { inFullCells } from "./full-cells.ts";
import { endsWithJoiner, hasJoinedLetters, joinsLetters, withJoiners } from "./joined-letters.ts";

/** The texts of a line that are drawn one by one; "" stands for an object among them. */
export function shownTexts(texts: readonly string[]): readonly string[] {
  if (texts.length < 2 || !texts.some(hasJoinedLetters)) return texts.map(inFullCells);
  const joins = texts.map((text, index) => joinsLetters(text, texts[index + 1] ?? ""));
  return texts.map((text, index) =>
    withJoiners(inFullCells(text), { joinsPrevious: joins[index - 1], joinsNext: joins[index] }),
  );
}

export function measureText(context: Context2d, text: string): TextMetrics {
  const shown = inFullCells(text);
  if (!endsWithJoiner(text)) return context.measureText(shown);
  // In text from left to right the joiner would not reach its letter.
  const { direction, textAlign } = context;
  context.direction = "rtl";
  context.textAlign = "left";
  const metrics = context.measureText(shown);
  context.direction = direction;
  context.textAlign = textAlign;
  return metrics;
}
