// How a piece of slide text looks. A run gives one style, or several where its characters
// need different faces. Lengths are pixels of the canvas.

import type { GradientFill, ImageFill, PatternFill } from "@orvane/core/drawingml/drawing-records";
import type { SlideTextRun } from "@orvane/core/models/slide";
import type { SlideFaceMetrics } from "../fonts/slide-face-metrics.ts";

export interface TextStyle
  extends Pick<
    SlideTextRun,
    | "noFill"
    | "underline"
    | "underlineStyle"
    | "underlineColor"
    | "underlineFill"
    | "underlineLine"
    | "underlineLineNoFill"
    | "strikethrough"
    | "strikeDouble"
    | "lang"
    | "baseline"
    | "glow"
    | "shadow"
    | "reflection"
    | "outline"
    | "hyperlink"
  > {
  /** The font in the size that is drawn. */
  readonly font: string;
  /** The size that counts for the line. */
  readonly sizePx: number;
  /** Smaller than that for text above or below the line. */
  readonly drawSizePx: number;
  /** CSS, as is the next. */
  readonly color: string;
  readonly highlight?: string | undefined;
  readonly patternFill?: PatternFill | undefined;
  /** Runs over the whole line. */
  readonly spreadFill?: GradientFill | ImageFill | undefined;
  readonly letterSpacingPx?: number | undefined;
  /** The index of its run. */
  readonly sourceRunId?: number | undefined;
  readonly faceFamily: string;
  readonly lineMetric?: SlideFaceMetrics | undefined;
  /** The run's own face, where the characters need another. */
  readonly faceFamilyLatin: string;
  readonly lineMetricLatin?: SlideFaceMetrics | undefined;
}

const plainMembers = [
  "font",
  "sizePx",
  "color",
  "highlight",
  "noFill",
  "underline",
  "underlineStyle",
  "underlineColor",
  "underlineLineNoFill",
  "strikethrough",
  "strikeDouble",
  "letterSpacingPx",
  "baseline",
  "lineMetric",
  "lineMetricLatin",
] as const satisfies readonly (keyof TextStyle)[];

const recordMembers = [
  "patternFill",
  "spreadFill",
  "underlineFill",
  "underlineLine",
  "glow",
  "shadow",
  "reflection",
  "outline",
  "hyperlink",
] as const satisfies readonly (keyof TextStyle)[];

/** Whether two pieces can be measured and drawn as one. */
export function sameTextStyle(left: TextStyle, right: TextStyle): boolean {
  return (
    left === right ||
    (plainMembers.every((member) => left[member] === right[member]) &&
      recordMembers.every((member) => areAlike(left[member], right[member])) &&
      (!left.letterSpacingPx || left.sourceRunId === right.sourceRunId))
  );
}

function areAlike(left: object | undefined, right: object | undefined): boolean {
  return left === right || (!!left && !!right && JSON.stringify(left) === JSON.stringify(right));
}
