/*
 * Measures segment building and line breaking together, once for left-aligned and once for
 * justified text. Both variants share the same texts, width and environment, so that their
 * difference shows what justification costs.
 */
import { bench } from "vitest";
import type { BreakRequest } from "../lines/line-records.ts";
import { buildSegments } from "../segments/build-segments.ts";
import { segmentEnvironment, textRun } from "../segments/segments-of.fixture.ts";
import { breakParagraphLines } from "./break-paragraph-lines.ts";
import { breakRequest } from "./break-request.fixture.ts";

const words = "the quick brown fox jumps over a lazy dog while seven wizards mix potions".split(
  " ",
);
/**
 * The factor 7 against 14 words gives two starting points, word 0 and word 7, by turns.
 */
const paragraphs = Array.from({ length: 1000 }, (_, paragraph) =>
  Array.from({ length: 100 }, (_, at) => words[(paragraph * 7 + at * 5) % words.length]).join(" "),
);
const environment = segmentEnvironment();
const { layoutServices } = environment;

const justified: Partial<BreakRequest> = {
  isJustified: true,
  justifiedCompression: { admissionOnly: false, lineEndIdeographicSpaceHangs: true },
};

for (const [name, settings] of [
  ["left-aligned", {}],
  ["justified", justified],
] as const) {
  bench(`breaks 1,000 ${name} paragraphs of 100 words`, () => {
    for (const text of paragraphs) {
      // Built anew for each paragraph in each round, because the breaker puts these very objects
      // on its lines and writes to them.
      const segments = buildSegments([textRun(text)], environment);
      const request = breakRequest(segments, { maxWidth: 450, ...settings });
      breakParagraphLines({ ...request, layoutServices });
    }
  });
}
