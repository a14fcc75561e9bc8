/*
 * Measures building segments and breaking them into lines as one cost, over generated plain text.
 * The texts and the environment are made once outside the timed function, so only that work
 * counts.
 */
import { bench } from "vitest";
import { breakParagraphLines } from "./break-paragraph-lines.ts";
import { breakRequest } from "./break-request.fixture.ts";
import { buildSegments } from "./build-segments.ts";
import { segmentEnvironment, textRun } from "./segments-of.fixture.ts";

const words = "the quick brown fox jumps over a lazy dog while seven wizards mix potions".split(
  " ",
);
/**
 * Steps of 5 through 14 words meet each word before one returns: paragraph 0 begins "the over
 * seven". An even paragraph starts at word 0, an odd one at word 7.
 */
const paragraphs = Array.from({ length: 1000 }, (_, paragraph) =>
  Array.from({ length: 100 }, (_, at) => words[(paragraph * 7 + at * 5) % words.length]).join(" "),
);
const environment = segmentEnvironment();
const { layoutServices } = environment;

bench("breaks 1,000 paragraphs of 100 words", () => {
  for (const text of paragraphs) {
    const segments = buildSegments([textRun(text)], environment);
    breakParagraphLines({ ...breakRequest(segments, { maxWidth: 450 }), layoutServices });
  }
});
