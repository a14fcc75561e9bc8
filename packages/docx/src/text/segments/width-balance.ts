// Old East Asian documents give two characters of a single byte the room of one of two
// bytes. In their longer runs of spaces a space is half as wide as an ideograph.

import type { SegmentEnvironment } from "../runs/text-environment.ts";
import { standaloneShapeRequest } from "../shaping/shape-request.ts";
import type { TextLayoutService } from "../shaping/shaping-records.ts";
import { effectiveFontSize } from "./segment-advance.ts";
import type { MeasuredSegment, TextSegment } from "./segment-records.ts";

export function balanceWidths(
  segments: readonly MeasuredSegment[],
  { compat, layoutServices }: SegmentEnvironment,
): void {
  if (!compat.balanceSingleByteDoubleByteWidth) return;
  let sequence: TextSegment[] = [];
  let spaces = 0;
  const closeSequence = () => {
    if (spaces >= 2) for (const segment of sequence) widenSpaces(segment, layoutServices.text);
    sequence = [];
    spaces = 0;
  };
  for (const segment of segments) {
    if (segment.kind !== "text" || segment.script === "complexScript") {
      closeSequence();
      continue;
    }
    segment.widthBalanceGridDeltaFactor = gridDeltaFactor(segment);
    const trailing = / *$/.exec(segment.text)![0].length;
    if (trailing < segment.text.length) closeSequence();
    if (trailing > 0) sequence.push(segment);
    spaces += trailing;
  }
  closeSequence();
}

function widenSpaces(segment: TextSegment, service: TextLayoutService): void {
  const format = { ...segment.textShapeRequest, fontSizePt: effectiveFontSize(segment) };
  const ideograph = { ...standaloneShapeRequest(format, "一"), fontHint: "eastAsia" } as const;
  const cellPt = service.shape(ideograph).advancePt;
  const spacePt = service.shape(standaloneShapeRequest(format, " ")).advancePt;
  segment.spaceAdjustmentPt = cellPt / 2 - spacePt;
}

/** How much of a character grid's widening a character takes. */
function gridDeltaFactor({ text, script }: TextSegment): 0.5 | 1 | undefined {
  if (/^[ \u3000]+$/.test(text)) return 0.5;
  if (script === "eastAsia") return 1;
  return /^[\0-\x7f]*$/.test(text) ? 0.5 : undefined;
}
