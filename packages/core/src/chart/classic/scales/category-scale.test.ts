/*
 * Checks where points land along an axis, as fractions of the plot, for evenly spaced categories
 * and for dates, and how far a smoothed line swings beyond its points. The expected numbers follow
 * from counting units: a point stands in the middle of its unit, so the first of four is at 0.5 /
 * 4.
 */
import { describe, expect, test } from "vitest";
import { dateToSerial } from "../../../excel-number-format/date-serials.ts";
import { asFormatted } from "../../../excel-number-format/formatted-text.ts";
import { categoryScale } from "./category-scale.ts";
import { dateAxisPlacement } from "./date-axis.ts";
import { smoothedLineExtent } from "./smoothed-extent.ts";

describe("categories", () => {
  // Gives the places of the first and last of four points, going through xOf as painters must,
  // since x counts from 1.
  const places = (options: Parameters<typeof categoryScale>[2]) => {
    const scale = categoryScale(4, () => asFormatted(""), options);
    return [0, 3].map((index) => scale.fractionOf(scale.xOf(index)));
  };
  test.each([
    ["stand in the middle of their room", { isFlipped: false }, [0.125, 0.875]],
    ["can run backwards", { isFlipped: true }, [0.875, 0.125]],
    ["can reach from edge to edge", { isFlipped: false, isMidCategory: true }, [0, 1]],
  ])("%s", (_name, options, expected) => {
    expect(places(options)).toEqual(expected);
  });
});

describe("dates", () => {
  const serial = (text: string) => dateToSerial(new Date(`${text}T00:00:00Z`));
  const place = (dates: string[], mostLabels = 12) =>
    dateAxisPlacement(dates.map(serial), {}, mostLabels)!;

  test("stand as far apart as they are in time", () => {
    // The gaps let months be the unit. January to April makes four, and April, the last, stands at
    // 3.5 / 4.
    const { fractionOf, bandFraction } = place(["2024-01-01", "2024-02-01", "2024-04-01"]);
    expect(bandFraction).toBe(0.25);
    expect(fractionOf(serial("2024-04-01"))).toBe(0.875);
  });

  // Month ends are clamped, so the 31st becomes February 29 and then the 31st again. In the second
  // case 335 days at three months a step give about 3.7, the first below 4.
  test.each([
    ["each month", ["2024-01-31", "2024-02-29", "2024-03-31"], 12, ["01-31", "02-29", "03-31"]],
    [
      "only as many as there is room for",
      ["2024-01-01", "2024-12-01"],
      4,
      ["01-01", "04-01", "07-01", "10-01"],
    ],
  ])("label %s", (_name, dates, mostLabels, expected) => {
    const year = serial("2024-01-01");
    const labels = place(dates, mostLabels).majorTicks.map((tick) =>
      new Date(Date.UTC(2024, 0, 1 + tick.serial - year)).toISOString().slice(5, 10),
    );
    expect(labels).toEqual(expected);
  });

  // From 10 to 19 there are ten days, so the ends stand at 0.5 / 10 and 9.5 / 10. A minimum of 30
  // lies beyond 19, so both bounds are dropped and the dates 12 to 16 fill five days.
  test.each([
    ["as far as the author says", 10, 19, [0.05, 0.95]],
    ["as far as the dates where an end lies beyond the other", 30, 19, [0.1, 0.9]],
  ])("reach %s", (_name, min, max, expected) => {
    const { fractionOf } = dateAxisPlacement([12, 16], { min, max }, 5)!;
    const ends = min < max ? [min, max] : [12, 16];
    expect(ends.map(fractionOf)).toEqual(expected);
  });

  test("have one place of a curve in each month, also behind the last", () => {
    const dates = ["2024-01-31", "2024-02-29", "2024-03-31"].map(serial);
    const months = dateAxisPlacement(dates, {}, 12, { freePlaces: 2 })!;
    // Three months and two free ones make five units, each sampled at its middle.
    const places = months.curvePlaces!(dates[0]!, dates[2]!, 0, 2).map(months.fractionOf);
    expect(places).toEqual([0.1, 0.3, 0.5, 0.7, 0.9]);
  });

  test("have room between them for the hours of a curve", () => {
    const { fractionOf } = dateAxisPlacement([12, 15], {}, 5)!;
    // Half a day moves the place by half a band of 0.25, from 0.125 to 0.25.
    expect([12, 12.5, 15].map(fractionOf)).toEqual([0.125, 0.25, 0.875]);
  });

  test("that are none give no axis", () => {
    expect(dateAxisPlacement([Number.NaN], {}, 5)).toBeUndefined();
  });
});

// The 11.25 is the middle of a cubic between the two tens with slopes 5 and -5: 10 + 10 / 8.
test.each([
  ["swings out beyond a plateau", [[0, 10, 10, 0]], undefined, [0, 11.25]],
  ["is flat at a single peak", [[0, 10, 0]], undefined, [0, 10]],
  ["does not bend between two points", [[0, 10]], undefined, undefined],
  ["has no place for zero on a logarithmic axis", [[0, 10, 10, 1]], 10, undefined],
])("a smoothed line %s", (_name, runs, logBase, expected) => {
  expect(smoothedLineExtent(runs, logBase)).toEqual(expected);
});
