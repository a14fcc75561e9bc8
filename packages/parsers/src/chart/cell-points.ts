// Charts that only name the cells of their data, as scripts write them: before such a
// chart is read, its markup gets the points that other files store beside the name. Where
// stored points include hidden cells, it learns which they are.

import { formatTextValue } from "@orvane/core/excel-number-format/format-number";
import { isGeneralCode } from "@orvane/core/excel-number-format/general-section";
import { element, valueElement } from "../xml/build-element.ts";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import { numberValue, readNumber } from "./chart-values.ts";

export interface CellPoint {
  /** Undefined for an empty cell. */
  readonly text: string | undefined;
  readonly isNumeric: boolean;
  readonly formatCode: string;
}

export interface CellReader {
  readonly usesDate1904?: boolean;
  /** The cells are yet to be computed as the file is opened, so that what charts keep is old. */
  readonly hasNewerPoints?: boolean;
  /** Reading these cells takes so long that charts do with what they keep, if it is anything. */
  areOfLongSheet?(formula: string): boolean;
  /** The cells that a formula names, column by column; empty when it names none. */
  read(formula: string): readonly (readonly CellPoint[])[];
  /** Which of them are hidden; empty when none is. Costs far less than reading them. */
  readHidden(formula: string): readonly (readonly boolean[])[];
  /** The number format of the first cell, where it can be had at little cost. */
  formatOf?(formula: string): string | undefined;
}

/**
 * An attribute of this reader's own, which a reference to cells gets: 1 for each hidden
 * point, 0 for the others.
 */
const hiddenPoints = "hidden";

const references = new Set(["c:numRef", "c:strRef", "c:multiLvlStrRef"]);
/** What is drawn as high, or as large, as its cells say. */
const drawnValues = new Set(["c:val", "c:yVal", "c:bubbleSize", "c:plus", "c:minus"]);

/** Series of which nothing is visible are left out, unless the chart shows hidden cells. */
export function withCellPoints(
  element: XmlElement,
  cells: CellReader,
  showsHidden: boolean,
  /** Whose categories the element belongs to, if to any. */
  series?: XmlElement,
): XmlElement {
  let isChanged = false;
  const children = element.children.flatMap((before) => {
    const owner = before.name === "c:cat" ? element : series;
    const after = references.has(before.name)
      ? filledReference(before, cells, showsHidden, series, element.name)
      : withCellPoints(before, cells, showsHidden, owner);
    isChanged ||= after !== before;
    return after.name === "c:ser" && isWhollyHidden(after) ? [] : [after];
  });
  return isChanged ? { ...element, children } : element;
}

function isWhollyHidden(series: XmlElement): boolean {
  const values = child(series, "c:val") ?? child(series, "c:yVal");
  return hiddenPointsOf(values?.children[0])?.every(Boolean) ?? false;
}

export function hiddenPointsOf(reference: XmlElement | undefined): readonly boolean[] | undefined {
  const marks = attribute(reference, hiddenPoints);
  return marks === undefined ? undefined : Array.from(marks, (mark) => mark === "1");
}

function filledReference(
  reference: XmlElement,
  cells: CellReader,
  showsHidden: boolean,
  series: XmlElement | undefined,
  ownerName: string,
): XmlElement {
  const formula = child(reference, "c:f");
  if (!formula) return reference;
  const cache = reference.children.find(({ name }) => name.endsWith("Cache"));
  const isUsable =
    cache && !isEmpty(cache) && !holdsWords(cache) && !isOld(cache, formula.text, cells);
  const stored = isUsable ? cache : undefined;
  const columns = stored ? [] : cells.read(formula.text);
  if (!stored && columns.flat().length === 0) return reference;
  const hidden = showsHidden ? [] : cells.readHidden(formula.text);
  const isSeen = columns.some((points, column) =>
    points.some(({ text }, at) => text !== undefined && !hidden[column]?.[at]),
  );
  // An empty cache is right where there is nothing to see.
  if (cache && !stored && !isSeen) return reference;
  const marks = reference.name === "c:multiLvlStrRef" ? (hidden[0] ?? []) : hidden.flat();
  const attributes = marks.includes(true)
    ? new Map([
        ...reference.attributes,
        [hiddenPoints, marks.map((isHidden) => (isHidden ? "1" : "0")).join("")],
      ])
    : reference.attributes;
  // Most programs store visible points alone.
  if (stored) {
    const marked =
      numberValue(stored, "c:ptCount") === marks.length ? { ...reference, attributes } : reference;
    return withFormat(marked, stored, () => cells.formatOf?.(formula.text));
  }
  const points = columns.flat();
  const asShown = (list: readonly CellPoint[]) =>
    list.map((point) => ({ ...point, text: pointName(point, cells.usesDate1904) }));
  const fill = (name: string, filled: XmlElement) => ({
    ...reference,
    name,
    attributes,
    children: [formula, filled],
  });
  const levels =
    (series && columns.length > 1 && levelsOf(columns, valueCount(series, cells))) ||
    (reference.name === "c:multiLvlStrRef" && columns);
  if (levels) {
    const innermostFirst = levels.toReversed();
    const nodes = innermostFirst.map((level) => element("c:lvl", {}, pointNodes(asShown(level))));
    const count = valueElement("c:ptCount", levels[0]!.length);
    return fill("c:multiLvlStrRef", element("c:multiLvlStrCache", {}, [count, ...nodes]));
  }
  const areDrawn = drawnValues.has(ownerName);
  // Some writers take every reference for one to numbers, whatever the cells hold.
  const isNumeric = points.every((point) => point.isNumeric || point.text === undefined);
  const count = valueElement("c:ptCount", points.length);
  if (!areDrawn && (reference.name === "c:strRef" || !isNumeric)) {
    // Among words, too, there may be numbers that say where points are.
    const texts = ownerName === "c:xVal" ? points : asShown(points);
    return fill("c:strRef", element("c:strCache", {}, [count, ...pointNodes(texts)]));
  }
  const format = element(
    "c:formatCode",
    {},
    points.find(({ text }) => text !== undefined)?.formatCode,
  );
  const numbers = areDrawn ? points.map(withoutWords) : points;
  return fill("c:numRef", element("c:numCache", {}, [format, count, ...pointNodes(numbers)]));
}

/** Words among values are drawn as zeros, and stored as such. */
function withoutWords(point: CellPoint): CellPoint {
  const isWord = point.text !== undefined && readNumber(point.text) === undefined;
  return isWord ? { ...point, text: "0" } : point;
}

/** Names may be days, as they stand above the columns of a plan. */
export function pointName(
  { text, isNumeric, formatCode }: CellPoint,
  date1904?: boolean,
): string | undefined {
  return text !== undefined && isNumeric ? formatTextValue(text, formatCode, date1904) : text;
}

/** Some programs store "General", whatever format the cells have. */
function withFormat(
  reference: XmlElement,
  cache: XmlElement,
  readFormat: () => string | undefined,
): XmlElement {
  if (cache.name !== "c:numCache") return reference;
  const stored = child(cache, "c:formatCode");
  if (!isGeneralCode(stored?.text)) return reference;
  const code = readFormat();
  if (isGeneralCode(code)) return reference;
  const rest = cache.children.filter((one) => one !== stored);
  const changed = { ...cache, children: [element("c:formatCode", {}, code), ...rest] };
  const children = reference.children.map((one) => (one === cache ? changed : one));
  return { ...reference, children };
}

/** Names in several columns, or rows, that are each as long as the values stand in groups. */
export function levelsOf(
  columns: readonly (readonly CellPoint[])[],
  count: number,
): readonly (readonly CellPoint[])[] | undefined {
  if (columns.every(({ length }) => length === count)) return columns;
  const height = columns[0]!.length;
  if (columns.length !== count || columns.some(({ length }) => length !== height)) return undefined;
  return columns[0]!.map((_, row) => columns.map((column) => column[row]!));
}

function valueCount(series: XmlElement, cells: CellReader): number {
  const values = child(series, "c:val")?.children[0];
  const stored = numberValue(child(values, "c:numCache"), "c:ptCount");
  return stored || cells.read(child(values, "c:f")?.text ?? "").flat().length;
}

/** Some writers put a cache without values beside a reference that they have not looked up. */
function isEmpty(cache: XmlElement): boolean {
  const hasValue = (point: XmlElement) => Boolean(child(point, "c:v")?.text);
  return !cache.children.some((point) => point.name === "c:lvl" || hasValue(point));
}

export function isOld(cache: XmlElement, formula: string, cells: CellReader): boolean {
  if (!cells.hasNewerPoints) return false;
  return !cells.areOfLongSheet?.(formula) || holdsOnlyZeros(cache);
}

/** Programs that compute nothing store these. */
function holdsOnlyZeros(cache: XmlElement): boolean {
  const points = childrenOf(cache, "c:pt");
  return points.length > 0 && points.every((point) => Number(child(point, "c:v")?.text) === 0);
}

/** Some keep days as they are written, "05/01/2024", where numbers have to be. */
function holdsWords(cache: XmlElement): boolean {
  if (cache.name !== "c:numCache") return false;
  return cache.children.some((point) => {
    const text = child(point, "c:v")?.text ?? "";
    // Cells with an error, or without a number, have these.
    return Number.isNaN(Number(text)) && !/^(?:#|nan$)/i.test(text);
  });
}

function pointNodes(points: readonly CellPoint[]): XmlElement[] {
  return points.flatMap(({ text }, idx) =>
    text === undefined ? [] : [element("c:pt", { idx }, [element("c:v", {}, text)])],
  );
}
