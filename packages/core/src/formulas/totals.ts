// What a list of numbers comes to.

import { cellError, Failed, type Reckoner, type Value } from "./values.ts";

export type Total = (numbers: readonly number[]) => number;

/** The last digits, which halves of tenths leave behind, are cut off. */
export const exact = (number: number) => Number(number.toPrecision(15));

export const sum: Total = (numbers) => exact(numbers.reduce((total, number) => total + number, 0));

export const product: Total = (numbers) =>
  numbers.length === 0 ? 0 : numbers.reduce((total, number) => total * number, 1);

export function mean(numbers: readonly number[]): number {
  if (numbers.length === 0) throw new Failed(cellError("#DIV/0!"));
  return sum(numbers) / numbers.length;
}

/** The sum of the squares of what lies between the numbers and their middle. */
export function spread(numbers: readonly number[]): number {
  const middle = mean(numbers);
  return numbers.reduce((total, number) => total + (number - middle) ** 2, 0);
}

export const variance =
  (isSample: boolean): Total =>
  (numbers) => {
    const count = numbers.length - (isSample ? 1 : 0);
    if (count < 1) throw new Failed(cellError("#DIV/0!"));
    return spread(numbers) / count;
  };

export const deviation =
  (isSample: boolean): Total =>
  (numbers) =>
    Math.sqrt(variance(isSample)(numbers));

export const highest: Total = (numbers) =>
  numbers.reduce((most, number) => Math.max(most, number), numbers[0] ?? 0);
export const lowest: Total = (numbers) =>
  numbers.reduce((least, number) => Math.min(least, number), numbers[0] ?? 0);

export function sorted(numbers: readonly number[], sheet: Reckoner): Float64Array {
  sheet.spend(numbers.length * Math.ceil(Math.log2(numbers.length + 1) / 4));
  return Float64Array.from(numbers).sort();
}

export function median(sorted: Float64Array): number {
  if (sorted.length === 0) throw new Failed(cellError("#NUM!"));
  const half = Math.floor(sorted.length / 2);
  const upper = sorted[half] ?? 0;
  return sorted.length % 2 === 1 ? upper : (upper + (sorted[half - 1] ?? 0)) / 2;
}

/** The answer may lie between two of the numbers. Places count from 0. */
function numberAt(sorted: Float64Array, place: number): Value {
  const [below, above] = [sorted[Math.floor(place)], sorted[Math.ceil(place)]];
  if (below === undefined || above === undefined) return cellError("#NUM!");
  return exact(below + (above - below) * (place % 1));
}

export const percentile = (sorted: Float64Array, share: number): Value =>
  numberAt(sorted, share * (sorted.length - 1));

/** Neither the least nor the greatest number is at 0% or 100%: there may be others. */
export const percentileBetween = (sorted: Float64Array, share: number): Value =>
  share <= 0 || share >= 1
    ? cellError("#NUM!")
    : numberAt(sorted, exact(share * (sorted.length + 1)) - 1);

/** The one that stands there most often, and the first of those. */
export function mostFrequent(numbers: readonly number[]): Value {
  const counts = new Map<number, number>();
  for (const number of numbers) counts.set(number, (counts.get(number) ?? 0) + 1);
  let [found, most] = [0, 1];
  for (const [number, count] of counts) if (count > most) [found, most] = [number, count];
  return most === 1 ? cellError("#N/A") : found;
}
