// The colour of text that has none of its own, or one that depends on its ground.

import { parseColor } from "@orvane/core/drawingml/colours";
import type { RetainedLine, TextColor } from "./placement-records.ts";
import type { SegmentStyle } from "./segment-records.ts";

const black = "#000000";
const white = "#FFFFFF";

export function textColorOf({
  color,
  colorAuto,
}: Pick<SegmentStyle, "color" | "colorAuto">): TextColor {
  if (color) return { kind: "explicit", color: `#${color}` };
  return colorAuto ? { kind: "auto" } : { kind: "default" };
}

export function resolveTextColor(color: TextColor): string {
  switch (color.kind) {
    case "explicit":
      return color.color;
    case "auto":
      return autoTextColor(color.background ?? white);
    case "default":
      return black;
  }
}

/** Black, unless the ground is too dark for it. */
function autoTextColor(background: string): string {
  const { r, g, b } = parseColor(background);
  return 0.299 * r + 0.587 * g + 0.114 * b < 60 ? white : black;
}

/** Text without a colour of its own stays readable on whatever is painted behind it. */
export function applyAutoTextColors(
  lines: readonly RetainedLine[],
  shadingColor: string | undefined,
  fallbackColor: string | undefined,
): readonly RetainedLine[] {
  return lines.map((line) => {
    let isChanged = false;
    const placements = line.placements.map((placement) => {
      if (placement.kind !== "text" || placement.color.kind === "explicit") return placement;
      const ground = placement.highlight ?? placement.background ?? shadingColor ?? fallbackColor;
      if (!ground) return placement;
      isChanged = true;
      const background = ground.startsWith("#") ? ground : `#${ground}`;
      return { ...placement, color: { kind: "auto", background } as const };
    });
    return isChanged ? { ...line, placements } : line;
  });
}
