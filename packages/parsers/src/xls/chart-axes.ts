// The axes of a chart, in the markup of newer charts. Each pair of them has its series.

import { dateToSerial } from "@orvane/core/excel-number-format/date-serials";
import { element, valueElement } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type ChartSurroundings, chartLookMarkup, textLookMarkup } from "./chart-looks.ts";
import { type ChartNode, chartType, nodeOf, nodesOf, numberAt, valuesOf } from "./chart-records.ts";

export interface AxisPair {
  /** Holds the axes, their titles and their series. */
  readonly node: ChartNode;
  readonly isSecondary: boolean;
  /** Categories run down the side. */
  readonly isHorizontal: boolean;
  /** Both axes show numbers. */
  readonly isScatter: boolean;
}

/**
 * The first number goes to the category axis and the second to the value axis, and each names the
 * other in `c:crossAx`. A secondary pair takes 3 and 4, so that its axes can't be mistaken for 1
 * and 2 of a primary pair.
 */
export function axisIds({ isSecondary }: AxisPair): readonly [first: number, second: number] {
  return isSecondary ? [3, 4] : [1, 2];
}

const lineKind = { axis: 0, majorGrid: 1, minorGrid: 2 } as const;
const SHOWS_AXIS = 0x4;
/** What titles are linked to. */
const titled = { value: 2, category: 3 } as const;

/**
 * Gives the category axis and then the value axis, both found under the node of the pair. In a
 * scatter chart the first is a value axis as well, and takes its scale from a value range instead
 * of a category range.
 */
export function axesMarkup(
  pair: AxisPair,
  titleOf: (parent: ChartNode, link: number) => XmlElement | undefined,
  surroundings: ChartSurroundings,
): XmlElement[] {
  const { node, isSecondary, isHorizontal, isScatter } = pair;
  const [firstId, secondId] = axisIds(pair);
  const axes = nodesOf(node, chartType.axis);
  const [category, value] = [0, 1].map((kind) => axes.find((axis) => numberAt(axis, 0) === kind));
  // If just one is stored, both are still written, since each refers to the other by number. The
  // one that is missing comes out with `c:delete` set.
  if (!category && !value) return [];
  const sides = isSecondary ? ["t", "r"] : ["b", "l"];
  // With categories down the side, a primary pair has them at "l" and its values at "b"; otherwise
  // the two change places.
  const [across, upward] = isHorizontal ? sides.toReversed() : sides;
  const common = (axis: ChartNode | undefined, link: number) => {
    const grid = (kind: number, name: string) => {
      const line = lineOf(axis, kind);
      return line && element(name, {}, [chartLookMarkup(line, surroundings)]);
    };
    const format = nodeOf(axis, chartType.numberFormat);
    const formatCode = format && surroundings.formatOf(numberAt(format, 0));
    return [
      grid(lineKind.majorGrid, "c:majorGridlines"),
      grid(lineKind.minorGrid, "c:minorGridlines"),
      titleOf(node, link),
      format && element("c:numFmt", { formatCode, sourceLinked: false }),
      ...ticksMarkup(nodeOf(axis, chartType.ticks)),
      chartLookMarkup(lineOf(axis, lineKind.axis), surroundings),
      textLookMarkup(axis, surroundings, turnOfLabels(nodeOf(axis, chartType.ticks))),
    ];
  };
  const dates = nodeOf(category, chartType.dateRange);
  const isDate = (numberAt(dates, 16) & 0x10) !== 0;
  // Some programs say so of each axis that would show dates if its cells had any.
  const isAsked = isDate && (numberAt(dates, 16) & 0x80) !== 0;
  // Flags of 0x10 give `c:dateAx`. Flags of 0x90 give `c:catAx` with `c:auto` set, and the ends
  // and steps of the dates are still written with it.
  const firstName = isScatter ? "c:valAx" : isDate && !isAsked ? "c:dateAx" : "c:catAx";
  const ends = isDate ? endsOfDates(dates, surroundings.date1904) : [];
  return [
    element(firstName, {}, [
      valueElement("c:axId", firstId),
      ...(isScatter ? valueScale(category) : categoryScale(category, ends)),
      ...(isDate ? stepsOfDates(dates) : []),
      valueElement("c:delete", !isDrawn(category)),
      valueElement("c:axPos", across),
      ...common(category, titled.category),
      valueElement("c:auto", isAsked),
      valueElement("c:crossAx", secondId),
      ...crossing(nodeOf(value, chartType.valueRange)),
    ]),
    element("c:valAx", {}, [
      valueElement("c:axId", secondId),
      ...valueScale(value),
      valueElement("c:delete", !isDrawn(value)),
      valueElement("c:axPos", upward),
      ...common(value, titled.value),
      valueElement("c:crossAx", firstId),
      valueElement("c:crossBetween", isBetween(category) ? "between" : "midCat"),
      ...(isSecondary
        ? [valueElement("c:crosses", "max")]
        : isScatter
          ? crossing(nodeOf(category, chartType.valueRange))
          : []),
    ]),
  ];
}

/** Axes that the author has deleted are stored, too. Only their lines tell. */
function isDrawn(axis: ChartNode | undefined): boolean {
  const line = nodeOf(lineOf(axis, lineKind.axis), chartType.line);
  // An axis that isn't stored counts as not drawn, but one without a line record counts as drawn:
  // it takes a line whose bit is cleared to hide an axis.
  return axis !== undefined && (!line || (numberAt(line, 8) & SHOWS_AXIS) !== 0);
}

/** A line follows the record that says what it is for. */
function lineOf(axis: ChartNode | undefined, kind: number): ChartNode | undefined {
  const children = axis?.children ?? [];
  const at = children.findIndex(
    (child) => child.record.type === chartType.axisLine && numberAt(child, 0) === kind,
  );
  const mark = children[at];
  const line = children[at + 1];
  // Where no mark fits, `at` is -1 and `line` is the first child, whatever that is. Leaving here
  // keeps it from being taken for the line of this kind.
  if (!mark) return undefined;
  // The line becomes the one child of a copy of its mark, so that `nodeOf` and `chartLookMarkup`
  // find it as they would in any node with formats. A mark that another record follows gets no
  // children.
  return { ...mark, children: line?.record.type === chartType.line ? [line] : [] };
}

const marks = ["none", "in", "out", "cross"];
const labelPlaces = ["none", "low", "high", "nextTo"];

function ticksMarkup(ticks: ChartNode | undefined): (XmlElement | undefined)[] {
  // The three bytes are read one after the other, so the order of the elements below is also the
  // order in the record.
  const values = valuesOf(ticks);
  if (!values) return [];
  return [
    valueElement("c:majorTickMark", marks[values.u8()]),
    valueElement("c:minorTickMark", marks[values.u8()]),
    valueElement("c:tickLblPos", labelPlaces[values.u8()]),
  ];
}

const TURNS_BY_ITSELF = 0x20;
const TURN_AT = 28;

/**
 * The turn takes two bytes at 28, so a record needs at least 30 to state one. Shorter records, and
 * those that leave the turn to the program, give `undefined`, and the labels then get no turn of
 * their own.
 */
function turnOfLabels(ticks: ChartNode | undefined): number | undefined {
  const isStated = ticks && ticks.record.data.length >= TURN_AT + 2;
  return isStated && (numberAt(ticks, 24) & TURNS_BY_ITSELF) === 0
    ? numberAt(ticks, TURN_AT)
    : undefined;
}

function orientation(isReversed: boolean): XmlElement {
  return valueElement("c:orientation", isReversed ? "maxMin" : "minMax");
}

/**
 * Tells whether the value axis crosses between two categories or in the middle of one. Without a
 * category range it is between.
 */
function isBetween(category: ChartNode | undefined): boolean {
  const range = nodeOf(category, chartType.categoryRange);
  return !range || (numberAt(range, 6) & 0x1) !== 0;
}

const timeUnits = ["days", "months", "years"];

/** Each has a bit that says it is automatic. They are counted in the unit of the axis. */
function endsOfDates(dates: ChartNode | undefined, date1904: boolean): XmlElement[] {
  // Days are serials already. Months and years count from January of the first year: in the 1900
  // system, 14 months become 1 March 1901, and 5 years become 60 months and so 1 January 1905.
  const serialOf = (count: number) => {
    const unit = numberAt(dates, 12);
    if (unit === 0) return count;
    const month = unit === 1 ? count : count * 12;
    return dateToSerial(new Date(Date.UTC(date1904 ? 1904 : 1900, month)), date1904);
  };
  // The index picks both the bit and the place: the lower end has bit 0x1 and stands at 0, the
  // upper one has 0x2 and stands at 2. An automatic end is left out.
  return ["c:min", "c:max"].flatMap((name, index) =>
    numberAt(dates, 16) & (1 << index)
      ? []
      : [valueElement(name, serialOf(numberAt(dates, index * 2)))],
  );
}

function stepsOfDates(dates: ChartNode | undefined): XmlElement[] {
  const flags = numberAt(dates, 16);
  // A step is a count with its unit two bytes after it, so the major one takes 4 and 6, the minor
  // one 8 and 10.
  const step = (name: string, at: number) => [
    valueElement(`c:${name}Unit`, numberAt(dates, at)),
    valueElement(`c:${name}TimeUnit`, timeUnits[numberAt(dates, at + 2)]),
  ];
  return [
    ...(flags & 0x20 ? [] : [valueElement("c:baseTimeUnit", timeUnits[numberAt(dates, 12)])]),
    ...(flags & 0x4 ? [] : step("major", 4)),
    ...(flags & 0x8 ? [] : step("minor", 8)),
  ];
}

function categoryScale(axis: ChartNode | undefined, ends: readonly XmlElement[]): XmlElement[] {
  const range = nodeOf(axis, chartType.categoryRange);
  // Skips of 0 or 1 leave nothing out, so they aren't written below.
  const [labels, ticks] = [numberAt(range, 2), numberAt(range, 4)];
  return [
    element("c:scaling", {}, [orientation((numberAt(range, 6) & 0x4) !== 0), ...ends]),
    ...(labels > 1 ? [valueElement("c:tickLblSkip", labels)] : []),
    ...(ticks > 1 ? [valueElement("c:tickMarkSkip", ticks)] : []),
  ];
}

/** Ends, steps and crossing. Where each step is ten times the one before, they are powers. */
function valuesOfScale(range: ChartNode | undefined): readonly number[] {
  // The order is lower end, upper end, major step, minor step, crossing, and callers pick by that
  // index. On a scale of powers, a stored 2 stands for 100. Without a range all are 0, which
  // callers must not write.
  const values = valuesOf(range);
  const numbers = Array.from({ length: 5 }, () => values?.float() ?? 0);
  return numberAt(range, 40) & 0x20 ? numbers.map((power) => 10 ** power) : numbers;
}

/** Each value has a bit that says it is automatic. */
function valueScale(axis: ChartNode | undefined): XmlElement[] {
  const range = nodeOf(axis, chartType.valueRange);
  const numbers = valuesOfScale(range);
  // Without a range, 0xf marks both ends and both steps as automatic, which keeps the zeros of
  // `valuesOfScale` out of the markup.
  const flags = range ? numberAt(range, 40) : 0xf;
  const own = (index: number, name: string) =>
    flags & (1 << index) ? [] : [valueElement(name, numbers[index])];
  return [
    element("c:scaling", {}, [
      ...(flags & 0x20 ? [valueElement("c:logBase", 10)] : []),
      orientation((flags & 0x40) !== 0),
      ...own(1, "c:max"),
      ...own(0, "c:min"),
    ]),
    ...own(2, "c:majorUnit"),
    ...own(3, "c:minorUnit"),
  ];
}

/**
 * Where an axis is crossed is stored with that axis, but the markup wants it on the one that
 * crosses. So callers pass the range of the other axis.
 */
function crossing(range: ChartNode | undefined): XmlElement[] {
  const flags = numberAt(range, 40);
  // This bit goes first: flags of 0x90 give "max", though the automatic bit is set too.
  if (flags & 0x80) return [valueElement("c:crosses", "max")];
  if (!range || flags & 0x10) return [valueElement("c:crosses", "autoZero")];
  return [valueElement("c:crossesAt", valuesOfScale(range)[4])];
}
