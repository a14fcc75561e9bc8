// What the painters of a slide's elements have in common, made once for each paint.
// Their lengths are pixels of the page, on a context that is scaled to the device.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { brightnessOf } from "@orvane/core/drawingml/colours";
import type { Fill, Rect } from "@orvane/core/drawingml/drawing-records";
import { applyHostTransform } from "@orvane/core/image/draw-cropped-image";
import type { ShownPictures } from "@orvane/core/image/shown-pictures";
import type { ElementBase } from "@orvane/core/models/slide";
import type { SlidePaintContext } from "../slide-paint-context.ts";
import type { PixelAllowance } from "./depth/pixel-allowance.ts";
import type { ElementTextRun } from "./element-text-run.ts";

export interface SlidePainting {
  /** Pixels to an EMU. */
  readonly scale: number;
  readonly paint: SlidePaintContext;
  /** CSS; for text that has no colour of its own. */
  readonly textColor: string;
  readonly slideNumber: number;
  readonly pictures: ShownPictures;
  readonly depthAllowance: PixelAllowance;
  /** Rows keep the heights that the file gives them, unless their table has room to spare. */
  readonly tableRowHeightRule?: "fixedUnlessSlack";
  /** Text in the cells of tables stands in one column. */
  readonly tableCellTextColumns?: "single" | undefined;
  readonly onTextRun?: ((run: ElementTextRun) => void) | undefined;
}

/** Text is readable if its brightness differs by so much from its ground's, out of 255. */
const LEAST_CONTRAST = 60;

/** Diagrams name no colour for text that is to be readable on whatever they stand on. */
export function diagramTextColor(usual: string, grounds: readonly (Fill | null | undefined)[]) {
  const ground = grounds.find((fill) => fill?.fillType === "solid");
  const brightness = ground?.fillType === "solid" ? brightnessOf(ground.color) : 255;
  if (Math.abs(brightnessOf(usual) - brightness) >= LEAST_CONTRAST) return usual;
  return brightness < 128 ? "#FFFFFF" : "#000000";
}

export function frameOf({ x, y, width, height }: ElementBase, scale: number): Rect {
  return { x: x * scale, y: y * scale, w: width * scale, h: height * scale };
}

/** After this the context draws as the element is turned and mirrored. */
export function enterElement(
  context: Context2d,
  { rotation, flipH, flipV }: Partial<ElementBase>,
  { x, y, w, h }: Rect,
): void {
  applyHostTransform(context, { rotation, flipH, flipV }, x + w / 2, y + h / 2);
}
