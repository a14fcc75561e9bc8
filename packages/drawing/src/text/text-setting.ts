// What the paragraphs of a text body have in common, and what their runs take where they
// do not say.

import { colorToCss } from "@orvane/core/drawingml/colours";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import type { DrawableImage } from "@orvane/core/image/content-frame";
import type { SlideParagraph } from "@orvane/core/models/slide";
import type { SlidePaintContext } from "../slide-paint-context.ts";
import type { TextRuler } from "./text-ruler.ts";

export interface TextSetting {
  readonly ruler: TextRuler;
  readonly paint: SlidePaintContext;
  /** Pixels to an EMU. */
  readonly scale: number;
  /** What autofit leaves of the text's size. */
  readonly fontScale: number;
  readonly slideNumber?: number | undefined;
  readonly bulletImage?: ((imagePath: string) => DrawableImage | undefined) | undefined;
}

export interface ParagraphLook {
  readonly sizePx: number;
  /** CSS. */
  readonly color: string;
}

const DEFAULT_FONT_SIZE = 18;

/** The size of text that is `points` high in the file. */
export function textPixels(points: number, { scale, fontScale }: TextSetting): number {
  return points * EMU_PER_POINT * scale * fontScale;
}

export function defaultTextSize({ defFontSize = DEFAULT_FONT_SIZE }: SlideParagraph): number {
  return defFontSize;
}

export function paragraphLook(
  paragraph: SlideParagraph,
  color: string,
  setting: TextSetting,
): ParagraphLook {
  return {
    sizePx: textPixels(defaultTextSize(paragraph), setting),
    color: paragraph.defColor ? colorToCss(paragraph.defColor) : color,
  };
}
