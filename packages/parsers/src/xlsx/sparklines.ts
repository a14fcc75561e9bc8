// Small charts in cells, which newer programs add to a sheet.

import { entryOf } from "@orvane/core/entry-of";
import type { SparklineEnd, SparklineGroup, SparklineMark } from "@orvane/core/models/workbook";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import type { CellColors } from "./cell-colors.ts";
import { readCellPlace } from "./cell-places.ts";
import { readExtensions } from "./sheet-extensions.ts";

/** The elements of their colours, by the settings that show them. */
const marks: Readonly<Record<SparklineMark, string>> = {
  markers: "x:colorMarkers",
  high: "x:colorHigh",
  low: "x:colorLow",
  first: "x:colorFirst",
  last: "x:colorLast",
  negative: "x:colorNegative",
};

/**
 * Types missing here, or no type at all, come out as "line" in `readGroup`.
 */
const kinds: Readonly<Record<string, SparklineGroup["kind"]>> = {
  column: "column",
  stacked: "winLoss",
};

const USUAL_COLOR = "376092";

/**
 * Groups stay in the order of the sheet. One whose lines all lack a readable place or a formula is
 * dropped, so the groups returned have at least one cell.
 */
export function readSparklines(sheet: XmlElement, colors: CellColors): SparklineGroup[] {
  return readExtensions(sheet, "sparklineGroups")
    .flatMap((list) => childrenOf(list, "x:sparklineGroup"))
    .map((group) => readGroup(group, colors))
    .filter(({ cells }) => cells.length > 0);
}

function readGroup(group: XmlElement, colors: CellColors): SparklineGroup {
  // Used for each colour of the group, so one that can't be read falls back by itself and leaves
  // the others alone.
  const colorOf = (name: string) => colors.read(child(group, name)) ?? USUAL_COLOR;
  // Only settings that are switched on get an entry, so a key in `marks` is what tells that the
  // mark is shown. Its colour alone, without the setting, adds nothing.
  const shown = Object.entries(marks).filter(([name]) => booleanAttribute(group, name));
  const empty = attribute(group, "displayEmptyCellsAs");
  return {
    kind: entryOf(kinds, attribute(group, "type")) ?? "line",
    color: colorOf("x:colorSeries"),
    weight: numberAttribute(group, "lineWeight") ?? 0.75,
    marks: Object.fromEntries(shown.map(([name, element]) => [name, colorOf(element)])),
    ...(booleanAttribute(group, "displayXAxis") && { axisColor: colorOf("x:colorAxis") }),
    emptyCells: empty === "gap" || empty === "span" ? empty : "zero",
    least: readEnd(group, "minAxisType", "manualMin"),
    most: readEnd(group, "maxAxisType", "manualMax"),
    ...(booleanAttribute(group, "rightToLeft") && { isFromRight: true }),
    ...(booleanAttribute(group, "displayHidden") && { showsHidden: true }),
    cells: childrenOf(child(group, "x:sparklines"), "x:sparkline").flatMap((line) => {
      // A line needs both its cell and a formula that isn't empty. Otherwise it is left out, and
      // the rest of the group stays.
      const place = readCellPlace(child(line, "x:sqref")?.text.trim());
      const formula = child(line, "x:formula")?.text;
      return place && formula ? [{ ...place, formula }] : [];
    }),
  };
}

/**
 * Gives a number only for "custom". A custom end without a readable number counts as "own", while
 * a stored 0 is kept, since `??` replaces only what is missing.
 */
function readEnd(group: XmlElement, type: string, value: string): SparklineEnd {
  const kind = attribute(group, type);
  if (kind === "custom") return numberAttribute(group, value) ?? "own";
  return kind === "group" ? "group" : "own";
}
