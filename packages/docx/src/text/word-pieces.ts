// Text as words, each with the space behind it. A line may end at every space but the
// no-break ones, which are letters here; at the space without width; and behind a dash.

const spaces = "\\t-\\r \\u1680\\u2000-\\u2006\\u2008-\\u200b\\u2028\\u2029\\u205f\\u3000";
const dashes = "\\u2010\\u2012-\\u2014";
const space = new RegExp(`[${spaces}]`);
const words = new RegExp(`(?=[^])[^${spaces}${dashes}]*[${dashes}]*[${spaces}]*`, "g");
const numbersAndText = /\d+(?:[.,:/]\d+)*|\D+/g;

/** Chapters without a space are cut between two ideographs, so that no line looks at all of one. */
const mostAtOnce = 200;
const stretches = new RegExp(`[^]{${mostAtOnce},}?[一-鿿](?=[一-鿿])|[^]+`, "g");

export interface WordOptions {
  /** They run from left to right in text that runs the other way. */
  readonly cutsNumbers?: boolean;
  /** Spaces as wide as an ideograph are not like the others. */
  readonly cutsWideSpaces?: boolean;
}

export function wordPieces(text: string, options: WordOptions = {}): readonly string[] {
  let pieces: readonly string[] = text.match(words) ?? [];
  if (text.length > mostAtOnce) pieces = pieces.flatMap((word) => word.match(stretches)!);
  if (options.cutsWideSpaces) pieces = pieces.flatMap((word) => word.match(/\u3000+|[^\u3000]+/g)!);
  if (options.cutsNumbers) pieces = pieces.flatMap((word) => word.match(numbersAndText)!);
  return pieces;
}

export function startsWithSpace(text: string): boolean {
  return space.test(text.charAt(0));
}

export function endsWithSpace(text: string): boolean {
  return space.test(text.charAt(text.length - 1));
}
