// Ordering 10,000 lines of 80 characters, with another engine on the same lines.

import bidiFactory from "bidi-js";
import { bench, describe } from "vitest";
import { reorderBidiItems } from "./item-order.ts";

const other = bidiFactory();
const latin = "The line that is laid out here holds some ordinary words, 12 of them in all. ";
const hebrew = "השורה שנערכת כאן מכילה כמה מילים רגילות, 12 מהן בסך הכול, וגם סימני פיסוק. ";
const mixed = "השורה holds both עברית and English words, 12 מהן with פיסוק, and (סוגריים) too. ";

for (const [name, words, isRtl] of [
  ["Latin", latin, false],
  ["Hebrew", hebrew, true],
  ["mixed", mixed, true],
] as const) {
  // The start shifts by one character per line and repeats after 40, so the lines hold at most 40
  // different texts, each cut to 80 UTF-16 units.
  const lines = Array.from({ length: 10_000 }, (_, index) =>
    (words.slice(index % 40) + words.repeat(2)).slice(0, 80),
  );
  // Blanks and words alternate as items and together cover the whole line. They are cut before the
  // benches start, so the cutting is not measured.
  const items = lines.map((line) => Array.from(line.match(/\s+|\S+/g)!, (text) => ({ text })));
  describe(`10,000 lines, ${name}`, () => {
    bench("this engine, as items", () => {
      for (const line of items) reorderBidiItems(line, isRtl, { directionFromAnyOdd: true });
    });
    bench("bidi-js, as text", () => {
      for (const line of lines) {
        // The levels come from the joined text here, with no grouping into items.
        const levels = other.getEmbeddingLevels(line, isRtl ? "rtl" : "ltr");
        other.getReorderSegments(line, levels);
      }
    });
  });
}
