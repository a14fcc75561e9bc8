/*
 * Holds the signs written down for each usual region against the platform's own, by asking with
 * the bare tag and with a longer one that the table lacks.
 */
import { expect, test } from "vitest";
import { shortDateCode } from "../excel-number-format/built-in-dates.ts";
import { dateSeparator } from "../excel-number-format/date-names.ts";
import { numberSeparators } from "./separators.ts";
import { usualRegions } from "./usual-regions.ts";

test.each([...usualRegions.keys()])("the browser writes as %s does", (region) => {
  // An extension that changes nothing is in no list of ours.
  const asked = `${region}-u-co-standard`;
  // "es-ES" is found in the table, while "es-ES-u-co-standard" misses it and goes to
  // `Intl.NumberFormat`.
  expect(numberSeparators(region)).toEqual(numberSeparators(asked));
  expect(shortDateCode(region)).toBe(shortDateCode(asked));
  expect(dateSeparator(region)).toBe(dateSeparator(asked));
});
