/*
 * Builds small WMF and EMF files in memory, exchanges black for white and red for blue, and
 * compares the result with a whole expected file.
 */
import { expect, test } from "vitest";
import { emfFile } from "./emf/emf-file.fixture.ts";
import { exchangeColors } from "./exchange-colors.ts";
import { brush, pen, wmfFile } from "./wmf/wmf-file.fixture.ts";

/**
 * Red is the lowest byte of a colour, so 0xff is red and 0xff0000 blue.
 */
const [black, white, red, blue] = [0, 0xffffff, 0xff, 0xff0000];
const exchange = new Map([
  [black, white],
  [red, blue],
]);

test("letters, lines and areas get their new colours, also where no record names the old one", () => {
  const wmf = wmfFile(pen(0, 1, 0, 0, 0), brush(255, 0, 0), brush(0, 255, 0));
  // Text starts out black without a record saying so, hence the new first record. Green is not in
  // the map and stays.
  expect(exchangeColors(wmf, exchange)).toEqual(
    wmfFile(
      ["SETTEXTCOLOR", 0xffff, 0xff],
      pen(0, 1, 255, 255, 255),
      brush(0, 0, 255),
      brush(0, 255, 0),
    ),
  );
  const records = (line: number, area: number) =>
    [
      [38, 1, 0, 1, 0, line],
      [95, 2, 0, 0, 0, 0, 0, 1, 0, line],
      [39, 3, 0, area, 0],
    ] as const;
  // Type 24 sets the text colour, here to the exchanged default.
  expect(exchangeColors(emfFile(records(black, red)), exchange)).toEqual(
    emfFile([[24, white], ...records(white, blue)]),
  );
});

test("what names no colour, or is cut off, stays as it is", () => {
  const png = Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0, 0, 0, 0);
  expect(exchangeColors(png, exchange)).toEqual(png);
  // Cut inside its records, the file must come back unchanged, without an error.
  const cut = wmfFile(brush(255, 0, 0)).subarray(0, 20);
  expect(exchangeColors(cut, exchange)).toEqual(cut);
});
