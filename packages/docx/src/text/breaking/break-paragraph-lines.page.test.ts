/*
 * Breaks a sentence with widths from a real canvas and checks the lines with a second canvas of
 * its own. Each line must fit the width, and must have had no room for the word that follows it.
 */
import { expect, test } from "vitest";
import { buildSegments } from "../segments/build-segments.ts";
import { segmentEnvironment, textRun } from "../segments/segments-of.fixture.ts";
import { createLayoutServices } from "../shaping/create-layout-services.ts";
import { breakParagraphLines } from "./break-paragraph-lines.ts";
import { breakRequest, lineText } from "./break-request.fixture.ts";

const text =
  "However little known the feelings or views of such a man may be on his first entering a " +
  "neighbourhood, this truth is so well fixed in the minds of the surrounding families, that " +
  "he is considered the rightful property of some one or other of their daughters.";

test("lines of drawn text hold as many words as fit", () => {
  const context = new OffscreenCanvas(1, 1).getContext("2d")!;
  const layoutServices = createLayoutServices({}, { context });
  const segments = buildSegments(
    [textRun(text, { fontFamily: "serif", fontSize: 11 })],
    segmentEnvironment({ layoutServices }),
  );
  const lines = breakParagraphLines({
    ...breakRequest(segments, { maxWidth: 200 }),
    layoutServices,
  });

  // The ruler repeats family and size of the run, so that both measure the same type.
  const ruler = new OffscreenCanvas(1, 1).getContext("2d")!;
  ruler.font = "11px serif";
  ruler.fontKerning = "none";
  ruler.textRendering = "geometricPrecision";
  // Spaces at the end of a line may hang beyond the margin and do not count.
  const widthOf = (part: string) => ruler.measureText(part.trimEnd()).width;
  const texts = lines.map(lineText);
  expect(texts.join("")).toBe(text);
  expect(texts.length).toBeGreaterThan(4);
  for (const [index, line] of texts.entries()) {
    // A tenth of a point is left for rounding, here and below.
    expect(widthOf(line)).toBeLessThan(200.1);
    // The last line has no successor, so nextWord is undefined there and the check is left out.
    const [nextWord] = texts[index + 1]?.split(" ") ?? [];
    if (nextWord) expect(widthOf(line + nextWord)).toBeGreaterThan(199.9);
  }
});
