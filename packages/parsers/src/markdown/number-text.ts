// Numbers for those who read no colours and can't make a column wider.

import { formatCellNumber } from "@orvane/core/excel-number-format/format-number";
import { isGeneralCode } from "@orvane/core/excel-number-format/general-section";

export function numberText(value: number, code?: string, date1904 = false): string {
  // A cell without a format would show the number of an article as a power of ten.
  if (isGeneralCode(code) && Number.isSafeInteger(value)) return String(value);
  const shown = (number: number) => formatCellNumber(number, code, date1904, "en").text.trim();
  const text = shown(value);
  // "0;[Red]0" tells a loss from a gain by its colour alone.
  const isLoss = value < 0 && /[1-9]/.test(text) && text === shown(-value);
  return isLoss ? `-${text}` : text;
}
