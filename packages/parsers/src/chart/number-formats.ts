// Format codes of axes and labels. Many follow the format of the data that they show.

import type { SectionDivisors } from "@orvane/core/chart/chart-model";
import { formatDivisors } from "@orvane/core/excel-number-format/format-divisors";
import { attribute, booleanAttribute, child, type XmlElement } from "../xml/xml-element.ts";

/** Of an axis or a label; nothing when it follows the data. */
export function readFormatCode(owner: XmlElement | undefined): string | undefined {
  const format = child(owner, "c:numFmt");
  return booleanAttribute(format, "sourceLinked") ? undefined : attribute(format, "formatCode");
}

interface Format {
  readonly formatCode?: string;
  readonly formatDivisors?: SectionDivisors;
}

/** Most codes divide nothing, which goes without saying. */
export function formatMembers(formatCode: string | undefined): Format {
  if (!formatCode) return {};
  const divisors = formatDivisors(formatCode);
  const isDivided = divisors.some((divisor) => divisor !== 1);
  return { formatCode, ...(isDivided && { formatDivisors: divisors }) };
}
