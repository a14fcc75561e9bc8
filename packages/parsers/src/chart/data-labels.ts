// Data labels of a series and of single points. A label lists what it shows, or it has a
// text of its own, which may hold fields for the facts of its point.

import type {
  ChartSeries,
  DataLabelOverride,
  DataLabels,
  LabelPosition,
} from "@orvane/core/chart/series-model";
import { extensionOf } from "../xml/extensions.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  descendant,
  type XmlElement,
} from "../xml/xml-element.ts";
import { readBoxStyle } from "./chart-look.ts";
import type { ChartScope } from "./chart-scope.ts";
import {
  commonStyle,
  plainTextOf,
  readRichRuns,
  readTextStyle,
  textProperties,
} from "./chart-text.ts";
import { asIndex, choiceValue, isSwitchedOn, numberValue } from "./chart-values.ts";
import { type LabelFacts, labelFieldText } from "./label-facts.ts";
import { readManualLayout } from "./manual-layout.ts";
import { readFormatCode } from "./number-formats.ts";
import { readLabelRotation } from "./titles.ts";

/**
 * The names as `c:dLblPos` stores them. Any other value leaves the position undefined.
 */
export const labelPositions: readonly LabelPosition[] = [
  "bestFit",
  "outEnd",
  "inEnd",
  "inBase",
  "ctr",
  "l",
  "r",
  "t",
  "b",
];

type Labels = Pick<ChartSeries, "seriesDataLabels" | "dataLabelOverrides">;

/** Reads the `c:dLbls` of a series or, where it has none, of its group. */
export function readDataLabels(
  labels: XmlElement | undefined,
  facts: LabelFacts,
  scope: ChartScope,
): Labels {
  // Deleting the labels of the series ends it here, so labels of single points inside the same
  // element are not read either.
  if (!labels || isSwitchedOn(labels, "c:delete")) return {};
  const shared = readLabel(labels, scope);
  // Keyed by point, so each point has at most one override. Texts from cells go in first, and a
  // label written for the same point then replaces them.
  const overrides = new Map<number, DataLabelOverride>();
  if (showsCells(labels)) {
    for (const idx of facts.cells.keys()) {
      overrides.set(idx, { idx, text: textWithCells(shared, facts, idx) });
    }
  }
  for (const label of childrenOf(labels, "c:dLbl")) {
    const idx = asIndex(numberValue(label, "c:idx"));
    // Without a usable index the label belongs to no point and is skipped.
    if (idx === undefined) continue;
    overrides.set(
      idx,
      isSwitchedOn(label, "c:delete")
        ? { idx, deleted: true }
        : readPointLabel(label, idx, shared, facts, scope),
    );
  }
  // Labels that show nothing are dropped only when no point has an override. Otherwise the shared
  // labels go along, whatever they show.
  if (overrides.size === 0) return showsAnything(shared) ? { seriesDataLabels: shared } : {};
  return { seriesDataLabels: shared, dataLabelOverrides: [...overrides.values()] };
}

/**
 * The legend key does not count: labels with nothing but the key switched on are treated as
 * showing nothing.
 */
function showsAnything(labels: DataLabels): boolean {
  const { showVal, showCatName, showSerName, showPercent, showBubbleSize } = labels;
  return [showVal, showCatName, showSerName, showPercent, showBubbleSize].includes(true);
}

/**
 * Serves the labels of a series and those of a point alike. It knows nothing of the series when it
 * reads a point, which is why `fontLike` and `shownLike` fill in from the shared labels
 * afterwards.
 */
function readLabel(label: XmlElement, scope: ChartScope): DataLabels {
  const { isOn, text, context } = scope;
  const look = readTextStyle(textProperties(child(label, "c:txPr")), text, context);
  const [showVal, showPercent] = [isOn(label, "c:showVal"), isOn(label, "c:showPercent")];
  const leaderLines = extensionOf(label, "c15:showLeaderLines");
  return {
    showVal,
    showPercent,
    showCatName: isOn(label, "c:showCatName"),
    showSerName: isOn(label, "c:showSerName"),
    // Some programs leave this one out although they mean it to be off.
    showBubbleSize: isSwitchedOn(label, "c:showBubbleSize"),
    showLegendKey: isOn(label, "c:showLegendKey"),
    formatCode: readFormatCode(label) || undefined,
    // A label with value and share has its format for the value alone.
    ...(showVal && showPercent && { percentFormatCode: "0%" }),
    separator: child(label, "c:separator")?.text ?? (showPercent && !showVal ? "\n" : ", "),
    position: choiceValue(label, "c:dLblPos", labelPositions),
    fontColor: look.color,
    fontSizeHpt: look.fontSizeHpt,
    fontBold: look.bold,
    fontFace: look.fontFace,
    rotation: readLabelRotation(descendant(label, "c:txPr", "a:bodyPr")),
    labelBox: readBoxStyle(child(label, "c:spPr"), context),
    showLeaderLines: leaderLines
      ? booleanAttribute(leaderLines, "val") !== false
      : isOn(label, "c:showLeaderLines"),
  };
}

/** A label that was only moved looks like the others. */
function fontLike(label: XmlElement, shared: DataLabels): Partial<DataLabels> {
  // Text properties of its own keep the whole look of the label; nothing is mixed in from the
  // series.
  if (child(label, "c:txPr")) return {};
  const { fontColor, fontSizeHpt, fontBold, fontFace, rotation } = shared;
  return { fontColor, fontSizeHpt, fontBold, fontFace, rotation };
}

/** A label that only changes how it looks shows what the others do. */
function shownLike(label: XmlElement, shared: DataLabels): Partial<DataLabels> {
  // A single switch is enough for the label to speak for itself. One that holds only `c:showVal`
  // takes neither the other switches nor the separator from the series.
  if (label.children.some(({ name }) => name.startsWith("c:show"))) return {};
  const { showVal, showPercent, showCatName, showSerName, showBubbleSize } = shared;
  const { showLegendKey, separator } = shared;
  const facts = { showVal, showPercent, showCatName, showSerName, showBubbleSize };
  return { ...facts, showLegendKey, separator };
}

/**
 * The text comes from the first source that exists: a linked cell, then rich text, then the range
 * of cells. Without any of them the override has no text and only its switches and look.
 */
function readPointLabel(
  label: XmlElement,
  idx: number,
  shared: DataLabels,
  facts: LabelFacts,
  scope: ChartScope,
): DataLabelOverride {
  const manualLayout = readManualLayout(label);
  const rich = descendant(label, "c:tx", "c:rich");
  // The order matters: members taken from the shared labels must come later to replace the
  // defaults that `readLabel` filled in.
  const look = { ...readLabel(label, scope), ...fontLike(label, shared) };
  // The rotation inside the rich text beats that of the label, and it is set after both spreads so
  // that they cannot undo it.
  const rotation = readLabelRotation(child(rich, "a:bodyPr")) ?? look.rotation;
  const own = { idx, ...look, ...shownLike(label, shared), rotation, manualLayout };
  const linked = descendant(label, "c:tx", "c:strRef", "c:strCache", "c:pt", "c:v");
  if (linked) return { ...own, text: linked.text };
  if (!rich) return showsCells(label) ? { ...own, text: textWithCells(own, facts, idx) } : own;
  const style = {
    fontSizeHpt: own.fontSizeHpt,
    fontFace: own.fontFace,
    bold: own.fontBold,
    color: own.fontColor,
  };
  // Fields are resolved for this one point while the runs are read, so the record holds finished
  // text.
  const runs = readRichRuns(rich, style, scope.context, (field) =>
    labelFieldText(facts, attribute(field, "type"), idx, own.formatCode),
  );
  const common = commonStyle(runs);
  // Without a common style the runs are kept beside the plain text. With one, the plain text
  // suffices, and the style moves into the members of the label, where the label's own values fill
  // its gaps.
  if (!common) return { ...own, text: plainTextOf(runs), richRuns: runs };
  return {
    ...own,
    text: plainTextOf(runs),
    fontSizeHpt: common.fontSizeHpt ?? own.fontSizeHpt,
    fontFace: common.fontFace ?? own.fontFace,
    fontBold: common.bold ?? own.fontBold,
    fontColor: common.color ?? own.fontColor,
  };
}

/**
 * The element alone switches the cells on; only an explicit false turns them off.
 */
function showsCells(label: XmlElement): boolean {
  const element = extensionOf(label, "c15:showDataLabelsRange");
  return element !== undefined && booleanAttribute(element, "val") !== false;
}

/** The record has no switch for texts from cells, so the whole label becomes a text. */
function textWithCells(labels: DataLabels, facts: LabelFacts, index: number): string {
  // The order of this list is the order in the label. The text of the cell always leads, with no
  // switch to ask.
  const fields = [
    "CELLRANGE",
    labels.showSerName && "SERIESNAME",
    labels.showCatName && "CATEGORYNAME",
    labels.showVal && "VALUE",
    labels.showPercent && "PERCENTAGE",
  ];
  // Fields that are off or have no text vanish before joining, so no separator is left over. A
  // cell "A" and a value "5" give "A, 5" with the separator ", ", and without the cell just "5".
  return fields
    .flatMap((field) => (field && labelFieldText(facts, field, index, labels.formatCode)) || [])
    .join(labels.separator);
}
