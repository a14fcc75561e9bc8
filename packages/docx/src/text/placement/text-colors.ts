// The colour of text that has none of its own, or one that depends on its ground.

import { brightnessOf } from "@orvane/core/drawingml/colours";
import type { SegmentStyle } from "../segments/segment-records.ts";
import type { TextColor } from "./placement-records.ts";

const black = "#000000";
const white = "#FFFFFF";
/** Text is readable if its brightness differs by so much from its ground's, out of 255. */
const LEAST_CONTRAST = 60;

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

/** Files write colours as six digits alone. */
export function cssColor(color: string | null | undefined): string | undefined {
  return color ? `#${color}` : undefined;
}

/** The colour of text, if nothing around it decides about that. */
export function ownColorOf(color: TextColor): string | undefined {
  return color.kind === "explicit" ? color.color : undefined;
}

/** Underlines have the colour of their text, unless the file gives them another. */
export function underlineColorOf(
  { underlineColor }: Pick<SegmentStyle, "underlineColor">,
  textColor: TextColor,
): string | undefined {
  return underlineColor && underlineColor !== "auto"
    ? cssColor(underlineColor)
    : ownColorOf(textColor);
}

/** A default that can't be told from its ground gives way to one that can. */
export function resolveTextColor(color: TextColor, ground?: string, defaultColor?: string): string {
  if (color.kind === "explicit") return color.color;
  const isSeen =
    defaultColor &&
    (!ground || !(Math.abs(brightnessOf(defaultColor) - brightnessOf(ground)) < LEAST_CONTRAST));
  return color.kind === "default" && isSeen ? defaultColor : autoTextColor(ground ?? white);
}

/** Black, unless the ground is too dark for it. */
function autoTextColor(ground: string): string {
  return brightnessOf(ground) < LEAST_CONTRAST ? white : black;
}
