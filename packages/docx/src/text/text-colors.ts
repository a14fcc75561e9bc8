// The colour of text that has none of its own, or one that depends on its ground.

import { parseColor } from "@orvane/core/drawingml/colours";
import type { TextColor } from "./placement-records.ts";
import type { SegmentStyle } from "./segment-records.ts";

const black = "#000000";
const white = "#FFFFFF";

/** Most text shares one of them. */
const automatic: TextColor = { kind: "auto" };
const inherited: TextColor = { kind: "default" };

export function textColorOf({
  color,
  colorAuto,
}: Pick<SegmentStyle, "color" | "colorAuto">): TextColor {
  if (color) return { kind: "explicit", color: `#${color}` };
  return colorAuto ? automatic : inherited;
}

/** On a ground of its own, only the author's colour counts; else the default may. */
export function resolveTextColor(color: TextColor, ground?: string, defaultColor = black): string {
  if (color.kind === "explicit") return color.color;
  if (ground) return autoTextColor(ground);
  return color.kind === "auto" ? autoTextColor(color.background ?? white) : defaultColor;
}

/** Black, unless the ground is too dark for it. */
function autoTextColor(background: string): string {
  const { r, g, b } = parseColor(background);
  return 0.299 * r + 0.587 * g + 0.114 * b < 60 ? white : black;
}
