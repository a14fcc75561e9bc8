// Looks that depend on what stands in the cells. The viewer computes the formulas of rules.

import { columnName } from "@orvane/core/formulas/column-names";
import { firstPlace } from "@orvane/core/models/cell-ranges";
import type {
  CellRange,
  CellTest,
  ConditionalFormat,
  ConditionalRule,
  ConditionIcon,
  ScalePoint,
} from "@orvane/core/models/workbook";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import type { CellColors } from "./cell-colors.ts";
import { readCellRange } from "./cell-places.ts";
import { readChange } from "./cell-styles.ts";
import { readDataBar } from "./data-bars.ts";
import { usualFormula } from "./rule-formulas.ts";
import { extensionId, rangesText, readExtensions } from "./sheet-extensions.ts";

/** The rules of a sheet may have so many. Each counts the ranges that it shares with others. */
export const MOST_RANGES = 100_000;

/**
 * Joins the rules of the sheet with those of its extensions and sorts them by priority. A rule
 * that comes in two halves gives one format, at the place of its older half.
 */
export function readConditionalFormats(root: XmlElement, colors: CellColors): ConditionalFormat[] {
  const added = readExtensions(root, "conditionalFormattings").flatMap((list) =>
    childrenOf(list, "x:conditionalFormatting"),
  );
  const newerRules = new Map(
    added
      .flatMap((formatting) => childrenOf(formatting, "x:cfRule"))
      .map((rule) => [attribute(rule, "id"), rule]),
  );
  // Newer halves that were found through an older rule; the loop must not read them a second time.
  const replaced = new Set<XmlElement>();
  const formats: { readonly priority: number; readonly format: ConditionalFormat }[] = [];
  let room = MOST_RANGES;
  // The older ones have to come first, because their rules mark the newer halves that are skipped
  // when the loop reaches the added ones.
  for (const formatting of [...childrenOf(root, "x:conditionalFormatting"), ...added]) {
    const ranges = rangesText(formatting)
      .split(/\s+/)
      .map(readCellRange)
      .filter((range): range is CellRange => range !== undefined);
    const { row, column } = firstPlace(ranges);
    const place = `${columnName(column)}${row}`;
    // Each rule pays for all ranges of its formatting, and at least 1. With 400 ranges, 250 rules
    // use up the room of 100,000. A rule that is too dear is skipped, but a cheaper one behind it
    // may still fit.
    const cost = Math.max(1, ranges.length);
    for (const element of childrenOf(formatting, "x:cfRule")) {
      if (replaced.has(element) || cost > room) continue;
      room -= cost;
      const newer = newerRules.get(extensionId(element));
      if (newer) replaced.add(newer);
      const rule = readRule(newer ? extended(element, newer) : element, colors, place);
      // Priority and stopping are read from the older half, even if a newer one was merged in.
      const priority = numberAttribute(element, "priority") ?? 0;
      const stops = booleanAttribute(element, "stopIfTrue") && { stopsIfTrue: true };
      if (rule) formats.push({ priority, format: { ranges, rule, ...stops } });
    }
  }
  // The lowest number comes first, and a missing one counts as 0. Sorting is stable, so equal
  // priorities keep the order of the file.
  return formats.sort((one, other) => one.priority - other.priority).map(({ format }) => format);
}

/** The newer half of a bar may leave its colour to the older one, and that it hides the number. */
function extended(rule: XmlElement, newer: XmlElement): XmlElement {
  const [older, bar] = [child(rule, "x:dataBar"), child(newer, "x:dataBar")];
  // If either half isn't a bar, the older rule stands alone; the newer one is already marked as
  // replaced and isn't read.
  if (!older || !bar) return rule;
  // Later entries win, so the newer half overrides attributes that both have, while one that only
  // the older has, such as showValue, is kept.
  const attributes = new Map([...older.attributes, ...bar.attributes]);
  const merged = {
    ...bar,
    attributes,
    children: [...bar.children, ...childrenOf(older, "x:color")],
  };
  return { ...rule, children: [merged] };
}

function readRule(
  element: XmlElement,
  colors: CellColors,
  place: string,
): ConditionalRule | undefined {
  const scale =
    child(element, "x:colorScale") ?? child(element, "x:dataBar") ?? child(element, "x:iconSet");
  if (scale) return readScale(scale, colors);
  const test = readTest(element, place);
  const dxfId = numberAttribute(element, "dxfId");
  const own = child(element, "x:dxf");
  // The look may be a number into the workbook's list of changes, or stand in the rule itself.
  // Both are passed on if both are there.
  return (
    test && {
      ...test,
      ...(dxfId !== undefined && { dxfId }),
      ...(own && { change: readChange(own, colors) }),
    }
  );
}

/** Reads an `x:colorScale`, `x:dataBar` or `x:iconSet`. */
export function readScale(scale: XmlElement, colors: CellColors): ConditionalRule | undefined {
  const stated = childrenOf(scale, "x:cfvo");
  const points = stated.map(readPoint).filter((point) => point !== undefined);
  // One unreadable point rejects the whole scale, because colours and icons belong to points by
  // position and would slip.
  if (points.length < stated.length) return undefined;
  const hidesValue = booleanAttribute(scale, "showValue") === false;
  if (scale.name === "x:iconSet") {
    return {
      kind: "icons",
      points,
      set: attribute(scale, "iconSet") ?? "3TrafficLights1",
      ...(booleanAttribute(scale, "custom") && { chosen: readChosenIcons(scale) }),
      ...(booleanAttribute(scale, "reverse") && { isReversed: true }),
      ...(hidesValue && { hidesValue }),
    };
  }
  if (scale.name === "x:dataBar") return readDataBar(scale, points, colors);
  // An unreadable colour turns black instead of being dropped, which keeps the later shades beside
  // their points.
  const shades = childrenOf(scale, "x:color").map((color) => colors.read(color) ?? "000000");
  const stops = points.flatMap((point, at) => {
    const color = shades[at];
    return color ? [{ ...point, color }] : [];
  });
  // Points without a shade are gone by now, and a scale needs two ends to blend between.
  return stops.length > 1 ? { kind: "scale", stops } : undefined;
}

function readChosenIcons(scale: XmlElement): (ConditionIcon | undefined)[] {
  // "NoIcons" leaves an undefined entry, so that later icons keep their positions.
  return childrenOf(scale, "x:cfIcon").map((icon) => {
    const set = attribute(icon, "iconSet") ?? "NoIcons";
    return set === "NoIcons" ? undefined : { set, place: numberAttribute(icon, "iconId") ?? 0 };
  });
}

function readPoint(element: XmlElement): (ScalePoint & { isBeyond?: true }) | undefined {
  const type = attribute(element, "type");
  const written = attribute(element, "val") ?? child(element, "x:formula")?.text;
  const number = Number(written);
  // A val of "5" gives the value 5. "$A$1" isn't a number, so the value is 0 and the text goes on
  // as a formula.
  const value = written?.trim() && Number.isFinite(number) ? number : undefined;
  // Only a stated false counts; without the attribute, a number equal to the point belongs to it.
  const isBeyond = booleanAttribute(element, "gte") === false;
  const point = {
    value: value ?? 0,
    ...(value === undefined && written && { formula: written }),
    ...(isBeyond && { isBeyond }),
  };
  switch (type) {
    case "min":
    case "max":
    case "autoMin":
    case "autoMax":
      // The ends of the data need no number, so whatever is written in val is ignored.
      return { type, value: 0, ...(isBeyond && { isBeyond }) };
    case "num":
    case "percent":
    case "percentile":
      return { type, ...point };
    case "formula":
      // A formula that is a plain number, such as "10", ends up as an ordinary number point.
      return { type: "num", ...point };
    default:
      return undefined;
  }
}

function readTest(element: XmlElement, place: string): CellTest | undefined {
  const type = attribute(element, "type");
  // Some programs write an empty one behind them.
  const formulas = childrenOf(element, "x:formula").flatMap(({ text }) => text.trim() || []);
  const [formula] = formulas;
  switch (type) {
    case "cellIs": {
      const operator = attribute(element, "operator") ?? "";
      // Needs one operand, but keeps all of them, as operators such as "between" take two.
      return formula === undefined ? undefined : { kind: "compare", operator, operands: formulas };
    }
    case "top10":
      return {
        kind: "top",
        rank: numberAttribute(element, "rank") ?? 10,
        percent: booleanAttribute(element, "percent") ?? false,
        bottom: booleanAttribute(element, "bottom") ?? false,
      };
    case "aboveAverage": {
      const deviations = numberAttribute(element, "stdDev");
      return {
        kind: "average",
        above: booleanAttribute(element, "aboveAverage") ?? true,
        equal: booleanAttribute(element, "equalAverage") ?? false,
        ...(deviations && { deviations }),
      };
    }
    case "duplicateValues":
    case "uniqueValues":
      return { kind: "duplicates", unique: type === "uniqueValues" };
    default: {
      // Programs may leave out the formula that others of their kind read. Older ones write one
      // for months that fails at the end of a year.
      const usual = usualFormula(type, element, place);
      const known = type === "timePeriod" ? (usual ?? formula) : (formula ?? usual);
      // With neither a stored nor a usual formula, the rule is left out.
      return known === undefined ? undefined : { kind: "formula", formula: known };
    }
  }
}
