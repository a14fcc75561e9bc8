// Workbooks store no data with the newer charts, only names of cells, mostly hidden ones such
// as `_xlchart.v1.0`. Before such a chart is read, its markup gets the points themselves.

import { element } from "../xml/build-element.ts";
import { attribute, child, type XmlElement } from "../xml/xml-element.ts";
import { type CellPoint, type CellReader, isOld, levelsOf, pointName } from "./cell-points.ts";

/**
 * Goes down only through `cx:chartSpace` and `cx:chartData`; other parts come back as the same
 * objects. The tree that was given is not changed, so callers have to go on with the root returned
 * here.
 */
export function withExtendedPoints(root: XmlElement, cells: CellReader): XmlElement {
  const fill = (part: XmlElement): XmlElement => {
    if (part.name === "cx:data") return filledData(part, cells);
    const isAround = part.name === "cx:chartSpace" || part.name === "cx:chartData";
    return isAround ? { ...part, children: part.children.map(fill) } : part;
  };
  return fill(root);
}

const isOfNames = (list: XmlElement) => attribute(list, "type") === "cat";

function filledData(data: XmlElement, cells: CellReader): XmlElement {
  const values = data.children.find((list) => list.name === "cx:numDim" && !isOfNames(list));
  const children = data.children.map((list) => {
    const formula = child(list, "cx:f")?.text;
    const stored = child(list, "cx:lvl");
    // Stored points stay if the first level has at least one and `isOld` does not object. A list
    // without a formula stays too, as there are no cells to ask.
    const isKept = stored && child(stored, "cx:pt") && !isOld(stored, formula ?? "", cells);
    if (formula === undefined || isKept) return list;
    const columns = visiblePoints(formula, cells);
    if (columns.length === 0) return list;
    if (!isOfNames(list)) return withLevels(list, [columns.flat()]);
    // `levelsOf` needs the number of visible values to arrange several columns of names. With one
    // column, or when it finds no levels, all names form a single level.
    const count = visiblePoints(child(values, "cx:f")?.text ?? "", cells).flat().length;
    const levels = (columns.length > 1 && levelsOf(columns, count)) || [columns.flat()];
    const asShown = (point: CellPoint) => ({
      ...point,
      text: pointName(point, cells.usesDate1904),
    });
    // The level that comes last goes first, since the markup lists the innermost level first.
    return withLevels(
      list,
      levels.toReversed().map((level) => level.map(asShown)),
    );
  });
  return { ...data, children };
}

/** What a filter hides is no part of these charts. */
function visiblePoints(formula: string, cells: CellReader): readonly (readonly CellPoint[])[] {
  // The flags match cells by column and place, so they must be applied before empty columns are
  // dropped.
  const hidden = cells.readHidden(formula);
  return cells
    .read(formula)
    .map((points, column) => points.filter((_, at) => !hidden[column]?.[at]))
    .filter(({ length }) => length > 0);
}

function withLevels(list: XmlElement, levels: readonly (readonly CellPoint[])[]): XmlElement {
  // Blank cells count but write no point: "5", blank, "7" give a `ptCount` of 3 and points at 0
  // and 2. The new levels replace all children, the formula too, so a second pass leaves the list
  // alone.
  const nodes = levels.map((points) => {
    const formatCode = points.find(({ text }) => text !== undefined)?.formatCode;
    const written = points.map(({ text }, idx) =>
      text === undefined ? undefined : element("cx:pt", { idx }, text),
    );
    return element("cx:lvl", { ptCount: points.length, formatCode }, written);
  });
  return { ...list, children: nodes };
}
