// Effects of shapes, text and pictures as the parsers deliver them. Lengths are
// EMU, angles degrees clockwise, opacities 0 to 1.

import type { Fill, TileCorner } from "./drawing-records.ts";

export interface Shadow {
  readonly color: string;
  readonly alpha: number;
  /** The edge of the shadow fades over this length. */
  readonly blur: number;
  /** How far the shadow is moved, in the direction `dir`. */
  readonly dist: number;
  readonly dir: number;
  /**
   * The shadow is scaled by `sx` and `sy`, and slanted by `kx` and `ky`, about the corner
   * that `algn` names.
   */
  readonly sx?: number;
  readonly sy?: number;
  readonly kx?: number;
  readonly ky?: number;
  readonly algn?: TileCorner;
  readonly rotWithShape?: boolean;
}
export interface Glow {
  readonly color: string;
  readonly radius: number;
  readonly alpha: number;
}
export interface SoftEdge {
  readonly radius: number;
}
export interface Reflection
  extends Pick<Shadow, "blur" | "dist" | "dir" | "kx" | "ky" | "algn" | "rotWithShape"> {
  /**
   * The reflection fades from the opacity `stA` at `stPos` to `endA` at `endPos`. Both
   * places are fractions of its length.
   */
  readonly stA: number;
  readonly endA: number;
  readonly stPos: number;
  readonly endPos: number;
  readonly sx: number;
  readonly sy: number;
  /** The direction in which the reflection fades. */
  readonly fadeDir?: number;
}

export interface Blur {
  readonly radius: number;
  /** What is blurred grows beyond its bounds. */
  readonly grow: boolean;
}
export interface FillOverlay {
  readonly fill: Fill;
  readonly blend: BlendMode;
}

export interface ShapeEffects {
  /** Laid over all that is painted of the shape. */
  readonly fillOverlay?: FillOverlay;
  readonly blur?: Blur;
  readonly shadow?: Shadow;
  readonly innerShadow?: Shadow;
  readonly glow?: Glow;
  readonly softEdge?: SoftEdge;
  readonly reflection?: Reflection;
}

/** How a picture is laid over what is behind it. */
export type BlendMode = "over" | "mult" | "screen" | "darken" | "lighten";

/** Effects with an outcome of their own; other effects may refer to it by the name. */
export interface EffectContainer {
  /** "tree": one after the other. "sib": each on its own copy, the results laid over each other. */
  readonly kind: "tree" | "sib";
  readonly effects: readonly PictureEffect[];
  /** No other container of the picture has the same name. */
  readonly name?: string;
}

/**
 * One step of a picture's recipe. Each step replaces the picture: a shadow alone leaves
 * only the shadow. To show both, a "sib" container holds the shadow and a "reference" to
 * "fill", the picture as it was.
 */
export type PictureEffect =
  | { readonly type: "grayscale" }
  /** Light pixels turn white, the others black. */
  | { readonly type: "biLevel"; readonly thresh: number }
  | { readonly type: "colorReplace"; readonly color: string }
  | {
      readonly type: "colorChange";
      readonly from: string;
      readonly to: string;
      /** Only pixels with `fromAlpha` change. */
      readonly useAlpha: boolean;
      readonly fromAlpha: number;
      readonly toAlpha: number;
    }
  /** A duotone without colours of its own takes those of the recipe. */
  | { readonly type: "duotone"; readonly clr1?: string; readonly clr2?: string }
  /** −1 to 1 each. */
  | { readonly type: "luminance"; readonly bright: number; readonly contrast: number }
  | { readonly type: "hsl"; readonly hue: number; readonly sat: number; readonly lum: number }
  | { readonly type: "tint"; readonly hue: number; readonly amt: number }
  | { readonly type: "alphaCeiling" }
  | { readonly type: "alphaFloor" }
  | { readonly type: "alphaBiLevel"; readonly thresh: number }
  | { readonly type: "alphaInv"; readonly color?: string }
  /** A factor: 1 changes nothing. */
  | { readonly type: "alphaModFix"; readonly amt: number }
  | { readonly type: "alphaRepl"; readonly alpha: number }
  | { readonly type: "alphaMod"; readonly container: EffectContainer }
  /** Shrinks when the radius is negative. */
  | { readonly type: "alphaOutset"; readonly radius: number }
  | ({ readonly type: "blur" } & Blur)
  | { readonly type: "softEdge"; readonly radius: number }
  | { readonly type: "glow"; readonly glow: Glow }
  | { readonly type: "shadow"; readonly shadow: Shadow; readonly inner: boolean }
  /** One or two. */
  | { readonly type: "presetShadow"; readonly shadows: readonly Shadow[] }
  | { readonly type: "reflection"; readonly reflection: Reflection }
  /** Fractions of the picture's size. */
  | { readonly type: "relativeOffset"; readonly tx: number; readonly ty: number }
  | {
      readonly type: "transform";
      readonly sx: number;
      readonly sy: number;
      /** Degrees of skew. */
      readonly kx: number;
      readonly ky: number;
      readonly tx: number;
      readonly ty: number;
    }
  | { readonly type: "fill"; readonly fill: Fill }
  | ({ readonly type: "fillOverlay" } & FillOverlay)
  | { readonly type: "container"; readonly container: EffectContainer }
  | { readonly type: "blend"; readonly blend: BlendMode; readonly container: EffectContainer }
  /** A container's name, or "fill", "fillLine", "line" or "children". */
  | { readonly type: "reference"; readonly reference: string }
  /** Containers to refer to, and the work that reading them took. */
  | {
      readonly type: "definitions";
      readonly containers: readonly EffectContainer[];
      readonly work: number;
    }
  /** An effect that the parsers know only by name. */
  | { readonly type: "unsupported"; readonly effect: string }
  /** The parsers stopped counting at so many effects. */
  | { readonly type: "effectCountLimit"; readonly observed: number };
