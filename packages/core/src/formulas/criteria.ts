// What a cell has to fit: ">=5", "done", "<>", "north*".

import {
  compareValues,
  isError,
  isReadInManyWays,
  manyWays,
  numberInText,
  type Reckoner,
  type Value,
} from "./values.ts";
import { isLike, readWildcards, stepsOfLikeness } from "./wildcards.ts";

/** Parts of a list may have numbers such as "1.2.3", which are none of these. */
const shortDay = /^\s*\d\d?([-/.])\d\d?\1\d{4}\s*$/;
const signedWish = /^(<=|>=|<>|<|>|=)?([\s\S]*)$/;

/** What all fitting cells are like, where a wish is for nothing but equals. */
export function sampleOf(given: Value, asItStands = false): Value | undefined {
  const wanted = given ?? 0;
  if (typeof wanted !== "string") return isError(wanted) ? undefined : wanted;
  const [, sign = "=", rest = ""] = asItStands
    ? ["", "=", wanted]
    : (signedWish.exec(wanted) ?? []);
  const isPlain = rest.trim() !== "" && !/[*?~]/.test(rest) && !shortDay.test(rest);
  return sign === "=" && isPlain ? rest : undefined;
}

/**
 * Signs of comparison don't count where a value is looked for as it stands. An empty cell asks
 * for zeros.
 */
export function matches(
  given: Value,
  sheet: Pick<Reckoner, "spend">,
  asItStands = false,
): (value: Value) => boolean {
  const wanted = given ?? 0;
  if (typeof wanted !== "string") return (value) => !isError(value) && isSame(value, wanted);
  const [, sign = "", rest = ""] = (!asItStands && signedWish.exec(wanted)) || ["", "", wanted];
  const number = numberInText(rest.trim());
  const sought: Value = Number.isNaN(number) || asItStands ? rest : number;
  // "<3/4/2026" asks for another day here than there.
  const isUnclear = typeof sought === "string" && !asItStands && isReadInManyWays(rest.trim());
  const isUnclearDay = isUnclear && shortDay.test(rest);
  const isAlike = typeof sought === "string" ? pattern(sought, sheet) : undefined;
  const equals = (value: Value) => {
    if (isError(value)) return false;
    if (isUnclearDay && typeof value === "number") throw manyWays(rest);
    if (sought === "") return value === null || value === "";
    if (isAlike) return typeof value === "string" && isAlike(value);
    // Numbers may have been typed as texts.
    return typeof value === "string" ? value.trim() === rest.trim() : isSame(value, sought);
  };
  switch (sign) {
    case "":
    case "=":
      return equals;
    case "<>":
      return (value) => !equals(value);
    default:
      return (value) => {
        if (isUnclear && typeof value === "number") throw manyWays(rest);
        if (isError(value) || typeof value !== typeof sought) return false;
        const order = compareValues(value, sought);
        return (
          (sign.startsWith("<") ? order < 0 : order > 0) || (sign.endsWith("=") && order === 0)
        );
      };
  }
}

export const isSame = (value: Value, other: Value) =>
  value !== null && typeof value === typeof other && compareValues(value, other) === 0;

/** Tests texts for a pattern with wildcards. Capital letters don't matter. */
function pattern(text: string, sheet: Pick<Reckoner, "spend">): (value: string) => boolean {
  const wanted = readWildcards(text);
  const [only, ...others] = wanted;
  if (!only || others.length > 0 || only.includes(undefined))
    return (value) => {
      sheet.spend(stepsOfLikeness(value, wanted));
      return isLike(value, wanted);
    };
  const plain = only.join("");
  return (value) => value.toLowerCase() === plain;
}
