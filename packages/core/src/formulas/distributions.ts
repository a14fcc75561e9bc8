// The curves of chance that tests of samples go by. Each function gives the share of all that
// lies on one side of a place. They rest on two integrals, which have no plain formula.

/** Terms of a sum or a fraction; those of samples of millions come to rest long before. */
const MOST_TERMS = 10_000;
const FINE = 1e-16;
/** Stands for zero where something is divided by it. */
const TINY = 1e-300;

const gammaTerms = [
  676.5203681218851, -1259.1392167224028, 771.32342877765313, -176.61502916214059,
  12.507343278686905, -0.13857109526572012, 9.9843695780195716e-6, 1.5056327351493116e-7,
] as const;

/** The logarithm of what "number - 1" has for a factorial, also between whole numbers. */
function logGamma(number: number): number {
  if (number < 0.5)
    return Math.log(Math.PI / Math.abs(Math.sin(Math.PI * number))) - logGamma(1 - number);
  const series = gammaTerms.reduce(
    (sum, term, at) => sum + term / (number + at),
    0.99999999999980993,
  );
  const shifted = number + 6.5;
  return (
    Math.log(2 * Math.PI) / 2 + (number - 0.5) * Math.log(shifted) - shifted + Math.log(series)
  );
}

/** Follows a fraction of fractions until it no longer changes. */
function fractionOf(
  first: number,
  next: (step: number) => readonly [above: number, below: number],
) {
  let value = first || TINY;
  let [upper, lower] = [value, 0];
  for (let step = 1; step < MOST_TERMS; step += 1) {
    const [above, below] = next(step);
    lower = 1 / (below + above * lower || TINY);
    upper = below + above / upper || TINY;
    value *= upper * lower;
    if (Math.abs(upper * lower - 1) < FINE * 8) break;
  }
  return value;
}

/** What lies below and above a place in a gamma distribution with a scale of 1. */
function gammaSides(shape: number, place: number): readonly [below: number, above: number] {
  if (place <= 0) return [0, 1];
  const weight = Math.exp(shape * Math.log(place) - place - logGamma(shape));
  if (place > shape + 1) {
    const fraction = fractionOf(place + 1 - shape, (step) => [
      step * (shape - step),
      place + 1 - shape + 2 * step,
    ]);
    return [1 - weight / fraction, weight / fraction];
  }
  let [term, total] = [1 / shape, 1 / shape];
  for (let step = 1; step < MOST_TERMS && term > total * FINE; step += 1) {
    term *= place / (shape + step);
    total += term;
  }
  return [weight * total, 1 - weight * total];
}

/** What lies below a place between 0 and 1 in a beta distribution. */
function betaShare(one: number, other: number, place: number): number {
  if (place <= 0 || place >= 1) return place <= 0 ? 0 : 1;
  // The fraction comes to rest soon on this side of the middle.
  if (place > (one + 1) / (one + other + 2)) return 1 - betaShare(other, one, 1 - place);
  const weight = Math.exp(one * Math.log(place) + other * Math.log1p(-place) - logBeta(one, other));
  const fraction = fractionOf(1, (step) => {
    const half = Math.floor(step / 2);
    const around = (one + step - 1) * (one + step);
    const factor = step % 2 === 0 ? half * (other - half) : -(one + half) * (one + other + half);
    return [(factor * place) / around, 1];
  });
  return weight / (one * fraction);
}

const logBeta = (one: number, other: number) =>
  logGamma(one) + logGamma(other) - logGamma(one + other);

/** Student's, for the means of small samples. */
export function studentAbove(place: number, freedom: number): number {
  const outside = betaShare(freedom / 2, 0.5, freedom / (freedom + place ** 2)) / 2;
  return place < 0 ? 1 - outside : outside;
}

export const studentDensity = (place: number, freedom: number) =>
  Math.exp((-(freedom + 1) / 2) * Math.log1p(place ** 2 / freedom) - logBeta(freedom / 2, 0.5)) /
  Math.sqrt(freedom);

/** For sums of squares. */
export const squaresBelow = (place: number, freedom: number) =>
  gammaSides(freedom / 2, place / 2)[0];
export const squaresAbove = (place: number, freedom: number) =>
  gammaSides(freedom / 2, place / 2)[1];

export const squaresDensity = (place: number, freedom: number) =>
  Math.exp((freedom / 2 - 1) * Math.log(place / 2) - place / 2 - logGamma(freedom / 2)) / 2;

/** Fisher's, for two variances, one by the other. */
export const ratioBelow = (place: number, one: number, other: number) =>
  betaShare(one / 2, other / 2, (one * place) / (one * place + other));
export const ratioAbove = (place: number, one: number, other: number) =>
  betaShare(other / 2, one / 2, other / (one * place + other));

export function ratioDensity(place: number, one: number, other: number): number {
  const share = (one * place) / (one * place + other);
  const size = (one / 2) * Math.log(share) + (other / 2) * Math.log1p(-share);
  return Math.exp(size - logBeta(one / 2, other / 2)) / place;
}

/** Where it ends that places lie before what is looked for. */
export function endOf(isBefore: (place: number) => boolean, start: number, end: number): number {
  let [low, high] = [start, end];
  for (;;) {
    const middle = (low + high) / 2;
    // No number lies between the two any more.
    if (middle <= low || middle >= high) return middle;
    if (isBefore(middle)) low = middle;
    else high = middle;
  }
}
