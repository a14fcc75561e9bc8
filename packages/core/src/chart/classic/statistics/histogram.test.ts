/*
 * Runs binHistogram on small lists and compares the labels of the bins together with their counts.
 * The table covers the width, the closed side and the thresholds; the tests after it cover the
 * limits on size and the way edges are written. The language is passed wherever labels are
 * compared, so that they do not depend on the machine.
 */
import { expect, test } from "vitest";
import { binHistogram, type HistogramBinning } from "./histogram.ts";

test.each<[string, number[], HistogramBinning, Record<string, number>]>([
  ["by Scott's rule when nothing is set", [1, 2, 3, 4], {}, { "[1, 3.8)": 3, "[3.8, 6.6]": 1 }],
  [
    "with edges that belong to the bin below",
    [1, 2, 3, 4],
    { intervalClosed: "r", binSize: 1 },
    { "[1, 2]": 2, "(2, 3]": 1, "(3, 4]": 1 },
  ],
  ["of the width that is wanted", [1, 2, 3, 4], { binSize: 2 }, { "[1, 3)": 2, "[3, 5]": 2 }],
  [
    "without the noise of binary fractions",
    [0, 0.1, 0.25],
    { binSize: 0.1 },
    { "[0, 0.1)": 1, "[0.1, 0.2)": 1, "[0.2, 0.3]": 1 },
  ],
  [
    "with everything beyond two thresholds together",
    [1, 5, 6, 7, 20],
    { underflow: 5, overflow: 10, binCount: 1 },
    { "< 5": 1, "[5, 10)": 3, "≥ 10": 1 },
  ],
  [
    "without thresholds that leave nothing between them",
    [1, 9],
    { underflow: 5, overflow: 5, binCount: 1 },
    { "[1, 9]": 2 },
  ],
  ["of values that are all alike", [7, 7, 7], {}, { "[7, 12]": 3 }],
  ["of nothing at all", [Number.NaN], {}, {}],
])("bins %s", (_name, values, binning, expected) => {
  const bins = binHistogram(values, binning, undefined, false, "en-US");
  if (bins.kind !== "bins") throw new Error(bins.kind);
  // Pairs labels with counts by place. Two bins with the same label would fall together here, and
  // the order of the bins is not compared.
  expect(Object.fromEntries(bins.categories.map((name, at) => [name, bins.counts[at]]))).toEqual(
    expected,
  );
});

test("there are never more than 512 bins, nor more values than a sheet has rows", () => {
  const bins = binHistogram([0, 1], { binCount: 1000 }, undefined, false, "en-US");
  expect(bins.kind === "bins" && bins.counts.length).toBe(512);
  // One value more than 1,048,576 is refused by length alone, before anything is counted.
  expect(binHistogram(new Array(1_048_577).fill(0), {}).kind).toBe("tooManyInputPoints");
});

test("edges are written as their values are, in the reader's language", () => {
  const label = (code: string | undefined, language: string) => {
    const bins = binHistogram([0, 0.5], { binCount: 1 }, code, false, language);
    return bins.kind === "bins" && bins.categories[0];
  };
  expect(label(undefined, "de-DE")).toBe("[0, 0,5]");
  expect(label("0%", "en-US")).toBe("[0%, 50%]");
});
