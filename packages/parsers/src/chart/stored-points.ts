// The points that a chart remembers of its worksheet: texts or numbers in a list that may
// have gaps. Nothing is ever computed from the worksheet itself.

import {
  attribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { hiddenPointsOf } from "./cell-points.ts";
import { numberValue, readNumber } from "./chart-values.ts";

export interface StoredPoints {
  /** Empty where there is none. */
  readonly texts: readonly string[];
  readonly isNumeric: boolean;
  readonly formatCode?: string;
  /** The format codes of single points; empty for points without one. */
  readonly formatCodes?: readonly string[];
  /** The names of the groups in which categories stand, the innermost first. */
  readonly outerLevels: readonly (readonly string[])[];
  /** Points whose cells are hidden, where any are. */
  readonly hidden?: readonly boolean[] | undefined;
}

/** More than any chart that is painted has, so that a longer one is known to be too long. */
export const MOST_POINTS = 200_001;
const MOST_LEVELS = 8;

const noPoints: StoredPoints = { texts: [], isNumeric: false, outerLevels: [] };

/** Reads a `c:cat`, `c:val` or their like, which hold the points or refer to them. */
export function readStoredPoints(owner: XmlElement | undefined, limit = MOST_POINTS): StoredPoints {
  const source = owner?.children[0];
  const hidden = hiddenPointsOf(source);
  const points = readSource(source, limit);
  return hidden ? { ...points, hidden } : points;
}

function readSource(source: XmlElement | undefined, limit: number): StoredPoints {
  switch (source?.name) {
    case "c:numRef":
      return readNumbers(child(source, "c:numCache"), limit);
    case "c:numLit":
      return readNumbers(source, limit);
    case "c:strRef":
      return { ...noPoints, texts: readPointTexts(child(source, "c:strCache"), limit) };
    case "c:strLit":
      return { ...noPoints, texts: readPointTexts(source, limit) };
    case "c:multiLvlStrRef": {
      const cache = child(source, "c:multiLvlStrCache");
      const count = numberValue(cache, "c:ptCount");
      const [texts = [], ...outerLevels] = childrenOf(cache, "c:lvl")
        .slice(0, MOST_LEVELS)
        .map((level) => listByPlace(childrenOf(level, "c:pt"), textOf, count, limit));
      return { ...noPoints, texts, outerLevels };
    }
    default:
      return noPoints;
  }
}

function readNumbers(list: XmlElement | undefined, limit: number): StoredPoints {
  const points = childrenOf(list, "c:pt");
  const formatOf = (point: XmlElement) => attribute(point, "formatCode") ?? "";
  return {
    texts: readPointTexts(list, limit),
    isNumeric: true,
    formatCode: child(list, "c:formatCode")?.text,
    ...(points.some(formatOf) && { formatCodes: listByPlace(points, formatOf, 0, limit) }),
    outerLevels: [],
  };
}

/** Reads the texts of an element with `c:pt` elements, each at its place. */
export function readPointTexts(list: XmlElement | undefined, limit = MOST_POINTS): string[] {
  return listByPlace(childrenOf(list, "c:pt"), textOf, numberValue(list, "c:ptCount"), limit);
}

function textOf(point: XmlElement): string {
  return child(point, "c:v")?.text ?? "";
}

/** Damaged counts and places must not make lists long. */
export function listByPlace(
  points: readonly XmlElement[],
  read: (point: XmlElement) => string,
  statedCount = 0,
  limit = MOST_POINTS,
): string[] {
  const places = points.map((point, index) => numberAttribute(point, "idx") ?? index);
  // A whole column of a worksheet has a million places, and a damaged count any number.
  const believed = statedCount < MOST_POINTS ? statedCount : 0;
  const count = places.reduce((most, place) => Math.max(most, place + 1), believed);
  const list = Array<string>(Math.min(limit, Math.max(0, Math.floor(count)))).fill("");
  for (const [index, point] of points.entries()) {
    const place = places[index]!;
    if (place in list) list[place] = read(point);
  }
  return list;
}

export function numbersOf({ texts }: Pick<StoredPoints, "texts">): (number | null)[] {
  return texts.map((text) => readNumber(text) ?? null);
}
