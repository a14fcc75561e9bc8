// Functions that tell how likely what samples show is chance, and the curves that they go by.

import { type Call, flat, gridOf, numbersIn, single, withNumbers, withResults } from "./calls.ts";
import {
  endOf,
  ratioAbove,
  ratioBelow,
  ratioDensity,
  squaresAbove,
  squaresBelow,
  squaresDensity,
  studentAbove,
  studentDensity,
} from "./distributions.ts";
import { normalShare } from "./normal-distribution.ts";
import { deviation, mean, variance } from "./totals.ts";
import { cellError, Failed, missing, numberFrom, type Result, widthOf } from "./values.ts";

const noNumber = cellError("#NUM!");
const noQuotient = cellError("#DIV/0!");

/** The number as a whole one, if it is at least 1. */
function freedomFrom(number = 0): number {
  // 3.9 becomes 3, while 0.5 becomes 0 and fails, as does a number that is left out. It throws, so
  // callers can use the result without a check.
  const freedom = Math.trunc(number);
  if (freedom < 1 || freedom > 1e10) throw new Failed(noNumber);
  return freedom;
}

/** The place above which so much lies. */
function placeWith(share: number, shareAbove: (place: number) => number): number {
  if (share <= 0 || share > 1) throw new Failed(noNumber);
  let end = 1;
  // Doubles the end until no more than the share lies above it, which works because that part
  // shrinks as the place grows. The bound stops the doubling before the end becomes infinite.
  while (shareAbove(end) > share && end < 1e300) end *= 2;
  // The test holds below the wanted place and fails beyond it, and the place lies between 0 and
  // the end just found.
  return endOf((place) => shareAbove(place) > share, 0, end);
}

function studentPlace(above: number, freedom: number): number {
  // The curve is the same on both sides of 0, and placeWith only looks upward from there. So 0.9
  // is searched as 0.1 and the place is negated. A share of 0 or 1 leaves 0 to search for, which
  // fails with #NUM!.
  const place = placeWith(Math.min(above, 1 - above), (at) => studentAbove(at, freedom));
  return above > 0.5 ? -place : place;
}

/** Gives what lies on one side of a place that can't be below zero. */
const ofPositive = (shareOf: (place: number, ...freedoms: readonly number[]) => number): Call =>
  withNumbers((place = 0, ...freedoms) =>
    place < 0 ? noNumber : shareOf(place, ...freedoms.map(freedomFrom)),
  );

/** The last number tells whether all that lies below the place is wanted. */
const ofCurve = (
  count: 1 | 2,
  shareBelow: (place: number, one: number, other: number) => number,
  densityAt: typeof shareBelow,
): Call =>
  withNumbers((place = 0, ...rest) => {
    if (place < 0) return noNumber;
    // Only the first count numbers are freedoms. The flag comes right after them, and nothing but
    // a 0 there picks the density.
    const [one = 0, other = 0] = rest.slice(0, count).map(freedomFrom);
    return (rest[count] === 0 ? densityAt : shareBelow)(place, one, other);
  });

/**
 * The share is split between both ends: 0.05 asks for the place with 0.025 above it.
 */
const studentInBoth: Call = withNumbers((share = 0, freedom) =>
  studentPlace(share / 2, freedomFrom(freedom)),
);
const squaresPlace: Call = withNumbers((share = 0, freedom) => {
  // The freedom is checked once, before a search that uses it at many places.
  const own = freedomFrom(freedom);
  return placeWith(share, (place) => squaresAbove(place, own));
});
const ratioPlace: Call = withNumbers((share = 0, one, other) => {
  const [first, second] = [freedomFrom(one), freedomFrom(other)];
  return placeWith(share, (place) => ratioAbove(place, first, second));
});

/**
 * The spread here is the sample variance, already divided by count - 1, and not a bare sum of
 * squares.
 */
interface Sample {
  readonly middle: number;
  readonly spread: number;
  readonly count: number;
}

function sampleOf(range: Result): Sample {
  const numbers = numbersIn([gridOf(range)]);
  return { middle: mean(numbers), spread: variance(true)(numbers), count: numbers.length };
}

/** How far two means lie apart, counted in how far they do by chance. */
interface Distance {
  readonly place: number;
  readonly freedom: number;
}

/** Each value of one sample belongs to one of the other. */
function distanceOfPairs(one: Result, other: Result): Distance {
  const [left, right] = [flat(one), flat(other)];
  if (left.length !== right.length) throw new Failed(missing);
  // A pair in which either side is no number is dropped as a whole, so the others stay matched.
  const steps = left.flatMap((value, at) => {
    const partner = right[at];
    return typeof value === "number" && typeof partner === "number" ? [value - partner] : [];
  });
  // Steps of 1, 2, 3 have a mean of 2 and a deviation of 1, so the width is 0.577 and the place
  // 3.46 with a freedom of 2. Equal steps have a width of 0, and the place is then not finite,
  // which testOfMeans looks for.
  const width = deviation(true)(steps) / Math.sqrt(steps.length);
  return { place: mean(steps) / width, freedom: steps.length - 1 };
}

function distanceOfSamples(one: Sample, other: Sample, haveSameSpread: boolean): Distance {
  const apart = one.middle - other.middle;
  const [free, otherFree] = [one.count - 1, other.count - 1];
  if (haveSameSpread) {
    const freedom = free + otherFree;
    // Both variances are joined, weighted by their freedoms: 4 from five values and 10 from three
    // give (4 * 4 + 10 * 2) / 6 = 6.
    const spread = (one.spread * free + other.spread * otherFree) / freedom;
    return { place: apart / Math.sqrt(spread / one.count + spread / other.count), freedom };
  }
  const [share, otherShare] = [one.spread / one.count, other.spread / other.count];
  const sum = share + otherShare;
  // Without a common variance the freedom is estimated and seldom whole: the same two samples give
  // about 2.99. It is passed on unrounded.
  const freedom = sum ** 2 / (share ** 2 / free + otherShare ** 2 / otherFree);
  return { place: apart / Math.sqrt(sum), freedom };
}

const testOfMeans: Call = withResults((one = null, other = null, sides = null, kind = null) => {
  const tails = Math.trunc(numberFrom(single(sides)));
  const way = Math.trunc(numberFrom(single(kind)));
  if (tails < 1 || tails > 2 || way < 1 || way > 3) return noNumber;
  const { place, freedom } =
    way === 1
      ? distanceOfPairs(one, other)
      : distanceOfSamples(sampleOf(one), sampleOf(other), way === 2);
  // Only the size of the distance matters, not which mean is higher. For two sides the part above
  // is doubled.
  return Number.isFinite(place) ? tails * studentAbove(Math.abs(place), freedom) : noQuotient;
});

const testOfSpreads: Call = withResults((one = null, other = null) => {
  const [left, right] = [sampleOf(one), sampleOf(other)];
  if (left.spread === 0 || right.spread === 0) return noQuotient;
  const above = ratioAbove(left.spread / right.spread, left.count - 1, right.count - 1);
  // The smaller end is doubled, so it does not matter which sample comes first.
  return 2 * Math.min(above, 1 - above);
});

const testOfCounts: Call = withResults((found = null, expected = null) => {
  const [rows, columns] = [gridOf(found).length, widthOf(gridOf(found))];
  const wanted = flat(expected);
  // With equal rows and an equal number of values, the columns agree as well.
  const isSame = gridOf(expected).length === rows && wanted.length === rows * columns;
  if (!isSame || rows * columns < 2) return missing;
  const distance = flat(found).reduce<number>((sum, value, at) => {
    const usual = numberFrom(wanted[at] ?? null);
    if (usual === 0) throw new Failed(noQuotient);
    // A count of 12 where 10 was expected adds 2 * 2 / 10 = 0.4.
    return sum + (numberFrom(value) - usual) ** 2 / usual;
  }, 0);
  const isTable = rows > 1 && columns > 1;
  // A table of 2 by 3 has a freedom of 1 * 2 = 2, a single row of 5 has 4. At least two values are
  // needed, or it would be 0.
  return squaresAbove(distance, isTable ? (rows - 1) * (columns - 1) : rows * columns - 1);
});

const testOfMean: Call = withResults((range = null, wanted = null, width) => {
  const { middle, spread, count } = sampleOf(range);
  // If no width is given, the sample's own deviation takes its place.
  const usual = width === undefined ? Math.sqrt(spread) : numberFrom(single(width));
  if (usual <= 0) return noQuotient;
  // Tests one side only: a mean of 5.5 against 5, with 16 values and a width of 2, lies 1 above,
  // which leaves about 0.159.
  return 1 - normalShare(((middle - numberFrom(single(wanted))) * Math.sqrt(count)) / usual);
});

const certainty: Call = withNumbers((error = 0, width = 0, count = 0) => {
  if (error <= 0 || error >= 1 || width <= 0) return noNumber;
  // The freedom is one less than the count and goes to studentPlace without freedomFrom, so it has
  // to be at least 1 here.
  if (Math.trunc(count) < 2) return noQuotient;
  return (studentPlace(error / 2, Math.trunc(count) - 1) * width) / Math.sqrt(Math.trunc(count));
});

/**
 * The curve for T is even, which two entries rely on: what lies above -place equals what lies
 * below place, and T.INV negates a place with the share above it to get the one with the share
 * below.
 */
export const testFunctions: Readonly<Record<string, Call>> = {
  TTEST: testOfMeans,
  "T.TEST": testOfMeans,
  FTEST: testOfSpreads,
  "F.TEST": testOfSpreads,
  CHITEST: testOfCounts,
  "CHISQ.TEST": testOfCounts,
  ZTEST: testOfMean,
  "Z.TEST": testOfMean,
  "CONFIDENCE.T": certainty,

  TDIST: withNumbers((place = 0, freedom, tails = 0) =>
    place < 0 || (tails !== 1 && tails !== 2)
      ? noNumber
      : tails * studentAbove(place, freedomFrom(freedom)),
  ),
  "T.DIST": withNumbers((place = 0, freedom, isSum = 1) =>
    isSum === 0
      ? studentDensity(place, freedomFrom(freedom))
      : studentAbove(-place, freedomFrom(freedom)),
  ),
  "T.DIST.RT": withNumbers((place = 0, freedom) => studentAbove(place, freedomFrom(freedom))),
  "T.DIST.2T": ofPositive((place, freedom = 0) => 2 * studentAbove(place, freedom)),
  "T.INV": withNumbers((share = 0, freedom) => -studentPlace(share, freedomFrom(freedom))),
  TINV: studentInBoth,
  "T.INV.2T": studentInBoth,

  CHIDIST: ofPositive((place, freedom = 0) => squaresAbove(place, freedom)),
  "CHISQ.DIST.RT": ofPositive((place, freedom = 0) => squaresAbove(place, freedom)),
  "CHISQ.DIST": ofCurve(1, squaresBelow, squaresDensity),
  CHIINV: squaresPlace,
  "CHISQ.INV.RT": squaresPlace,
  "CHISQ.INV": withNumbers((share = 0, freedom) => {
    const own = freedomFrom(freedom);
    // The share lies below the place here, but placeWith wants what lies above. A share of 1
    // leaves nothing above and fails with #NUM!.
    return placeWith(1 - share, (place) => squaresAbove(place, own));
  }),

  FDIST: ofPositive((place, one = 0, other = 0) => ratioAbove(place, one, other)),
  "F.DIST.RT": ofPositive((place, one = 0, other = 0) => ratioAbove(place, one, other)),
  "F.DIST": ofCurve(2, ratioBelow, ratioDensity),
  FINV: ratioPlace,
  "F.INV.RT": ratioPlace,
  "F.INV": withNumbers((share = 0, one, other) => {
    const [first, second] = [freedomFrom(one), freedomFrom(other)];
    return placeWith(1 - share, (place) => ratioAbove(place, first, second));
  }),
};
