// What is drawn as a solid, as it is painted flat.

import type { Rect } from "@orvane/core/drawingml/drawing-records";
import type { LayerPainter } from "@orvane/core/drawingml/effect-layer";
import type { LitBevel } from "./bevel-light.ts";
import type { PixelAllowance } from "./pixel-allowance.ts";

export interface SolidContent {
  /** All that `paint` covers. */
  readonly measureInk: () => Rect;
  /** Units that the painters draw in to an EMU. */
  readonly scale: number;
  readonly paint: LayerPainter;
  readonly allowance: PixelAllowance;
  readonly bevel?: LitBevel | undefined;
  /** These are painted over the light on the bevels. */
  readonly paintEdges?: LayerPainter | undefined;
  /** How many pixels are painted for one that is seen, in each direction. */
  readonly fineness?: number;
  /** The colour of a body that reaches from one side to the other. */
  readonly bodyColor?: string | undefined;
}
