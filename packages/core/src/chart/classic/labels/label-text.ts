// The text of a data label: what it shows, in a fixed order, with a separator between.

import { formatNumberWithCode } from "../../../excel-number-format/format-number.ts";
import {
  asFormatted,
  type FormattedText,
  formattedTextString,
  joinFormattedText,
} from "../../../excel-number-format/formatted-text.ts";
import { numberColor } from "../../../excel-number-format/section-choice.ts";

/**
 * The flags say which parts are wanted, the other fields supply them. A part that is wanted but
 * has no value is left out.
 */
export interface DataLabelTextInput {
  /** Stands for the whole label. */
  readonly customText?: string | undefined;
  readonly showCategory?: boolean | undefined;
  readonly showSeries?: boolean | undefined;
  readonly showValue?: boolean | undefined;
  readonly showPercent?: boolean | undefined;
  readonly showBubbleSize?: boolean | undefined;
  readonly category?: string | FormattedText | undefined;
  readonly seriesName?: string | undefined;
  readonly sourceValue?: number | undefined;
  /** The point's share of the whole, 0 to 1. */
  readonly percentRatio?: number | undefined;
  readonly bubbleSize?: number | undefined;
  /** Display units, for the value alone. */
  readonly valueDivisor?: number | undefined;
  /**
   * For the value and the bubble size, and for the percentage if that has no code of its own.
   */
  readonly formatCode?: string | undefined;
  readonly percentFormatCode?: string | undefined;
  readonly date1904?: boolean | undefined;
  readonly regionalFormat?: string | undefined;
  readonly separator?: string | undefined;
}

/** The colour that the format gives the number in the label. */
export function dataLabelColor(input: DataLabelTextInput): string | undefined {
  const { customText, showValue, sourceValue, formatCode, showPercent, percentRatio } = input;
  // A text of the author's own is not a formatted number, so no format colours it.
  if (customText !== undefined) return undefined;
  // The value goes before the percentage: where both are shown, its format decides the colour of
  // the label.
  if (showValue && sourceValue !== undefined && formatCode) {
    return numberColor(sourceValue / (input.valueDivisor ?? 1), formatCode);
  }
  const percentCode = input.percentFormatCode ?? formatCode;
  return showPercent && percentRatio !== undefined && percentCode
    ? numberColor(percentRatio, percentCode)
    : undefined;
}

/**
 * Collects the parts in the order category, series, value, percentage, bubble size, then joins
 * those that have any text.
 */
export function dataLabelText(input: DataLabelTextInput): FormattedText {
  if (input.customText !== undefined) return asFormatted(input.customText);
  const { formatCode, percentFormatCode, valueDivisor = 1 } = input;
  const parts: (string | FormattedText | undefined)[] = [];
  const format = (number: number | undefined, code: string | undefined) => {
    if (number === undefined) return;
    const { date1904, regionalFormat } = input;
    parts.push(formatNumberWithCode(number, code, date1904, regionalFormat));
  };

  if (input.showCategory) parts.push(input.category);
  if (input.showSeries) parts.push(input.seriesName);
  if (input.showValue && input.sourceValue !== undefined) {
    // Anything but a positive, finite divisor counts as 1. With a divisor of 1000, a value of 2500
    // is formatted as 2.5.
    const divisor = Number.isFinite(valueDivisor) && valueDivisor > 0 ? valueDivisor : 1;
    format(input.sourceValue / divisor, formatCode);
  }
  // Without any code, a ratio of 0.25 reads 25%.
  if (input.showPercent) format(input.percentRatio, percentFormatCode ?? formatCode ?? "0%");
  if (input.showBubbleSize) format(input.bubbleSize, formatCode);

  const separator = input.separator ?? " ";
  // Empty parts go before the separators are put in, so that none stands at an end or twice in a
  // row.
  const shown = parts.filter((part) => part !== undefined && formattedTextString(part) !== "");
  return joinFormattedText(
    shown.flatMap((part, index) => (index === 0 ? [part!] : [separator, part!])),
  );
}
