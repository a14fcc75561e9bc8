// What the fields in a data label stand for. Files keep only the names of such fields, so
// their texts are made here, as the labels of the chart would write them.

import { formatNumberText, formatTextValue } from "@orvane/core/excel-number-format/format-number";
import { readNumber } from "./chart-values.ts";
import type { StoredPoints } from "./stored-points.ts";

/** The facts of a series that its labels may show. */
export interface LabelFacts {
  readonly name?: string;
  readonly categories: StoredPoints;
  readonly values: StoredPoints;
  readonly bubbleSizes: StoredPoints;
  /** Texts that the author took from cells of the worksheet. */
  readonly cells: readonly string[];
  readonly date1904: boolean;
  /** The sum of all values, whatever their signs. */
  readonly whole: number;
}

/** Nothing for a field that the chart knows nothing about. */
export function labelFieldText(
  facts: LabelFacts,
  field: string | undefined,
  index: number,
  formatCode?: string,
): string | undefined {
  const pointText = ({ texts, isNumeric, formatCode: ownCode }: StoredPoints, code = ownCode) => {
    const text = texts[index];
    if (!text || !isNumeric) return text;
    return formatTextValue(text, code, facts.date1904);
  };
  switch (field) {
    case "CELLRANGE":
      return facts.cells[index];
    case "SERIESNAME":
      return facts.name;
    case "CATEGORYNAME":
    case "XVALUE":
      return pointText(facts.categories);
    case "VALUE":
    case "YVALUE":
      return pointText(facts.values, formatCode);
    case "BUBBLESIZE":
      return pointText(facts.bubbleSizes, formatCode);
    case "PERCENTAGE": {
      const value = Math.abs(readNumber(facts.values.texts[index]) ?? 0);
      const code = formatCode?.includes("%") ? formatCode : "0%";
      return formatNumberText(value / (facts.whole || 1), code);
    }
    default:
      return undefined;
  }
}
