// A stored picture and the recipe that changes it before it is shown. The two effects
// that nearly every recipe consists of, opacity and duotone, go into members of their
// own, because painters apply them at little cost; the rest becomes a list of nodes.

import type { Duotone, ImageFill } from "@orvane/core/drawingml/drawing-records";
import type {
  BlendMode,
  Blur,
  EffectContainer,
  FillOverlay,
  PictureEffect,
} from "@orvane/core/drawingml/effect-records";
import { extensionOf } from "../xml/extensions.ts";
import { attribute, booleanAttribute, child, type XmlElement } from "../xml/xml-element.ts";
import { colorHex, colorOf, opaqueHex, readColor, readHex } from "./colours.ts";
import type { DrawingContext } from "./drawing-context.ts";
import { readGlow, readReflection, readShadow, readSoftEdge } from "./effects.ts";
// biome-ignore lint/suspicious/noImportCycles: a picture's effects have fills, which can be pictures
import { readFill } from "./fills.ts";
import { angleAttribute, clamp, emuAttribute, fractionAttribute, oneOf } from "./measures.ts";

/**
 * The count includes effects nested at any depth, and exactly 64 are still read.
 */
const MOST_EFFECTS = 64;

export type Blip = Pick<
  ImageFill,
  "imagePath" | "mimeType" | "svgImagePath" | "alpha" | "duotone" | "blipEffects"
>;

/** Nothing when the package does not hold the picture. */
export function readBlip(blip: XmlElement | undefined, context: DrawingContext): Blip | undefined {
  // The raster picture is preferred and the vector one goes along as svgImagePath. When only the
  // vector is found, it becomes the picture itself and svgImagePath is left out.
  const raster = context.findPicture(attribute(blip, "r:embed"));
  const vector = context.findPicture(attribute(extensionOf(blip, "asvg:svgBlip"), "r:embed"));
  const picture = raster ?? vector;
  if (!blip || !picture) return undefined;
  return {
    ...picture,
    ...(raster && vector && { svgImagePath: vector.imagePath }),
    ...readRecipe(blip, context),
  };
}

function readRecipe(
  blip: XmlElement,
  context: DrawingContext,
): Pick<Blip, "alpha" | "duotone" | "blipEffects"> {
  // Counting comes before any reading, so an oversized recipe costs no more than a walk through
  // its elements. It is then replaced as a whole by one node that carries the count, without alpha
  // or duotone.
  const observed = countEffects(blip);
  if (observed > MOST_EFFECTS) return { blipEffects: [{ type: "effectCountLimit", observed }] };

  let alpha = 1;
  const effects: PictureEffect[] = [];
  for (const element of blip.children) {
    const isFactor = element.name === "a:alphaModFix";
    const factor = isFactor ? (fractionAttribute(element, "amt") ?? 1) : undefined;
    // Factors from 0 to 1 multiply into one opacity: two of "50000" give 0.5 * 0.5 = 0.25. A
    // factor outside that range, such as 1.5 from "150000", stays in the list as an effect of its
    // own.
    if (factor !== undefined && factor >= 0 && factor <= 1) alpha *= factor;
    else effects.push(...readEffect(element, context).filter(changesPicture));
  }
  const [only] = effects;
  // Duotone gets its own member only when it is the single effect left after the opacity factors
  // are taken out. Beside any other effect it stays in the list, which keeps the order of the
  // markup. An alpha of 1 is not written.
  return {
    ...(alpha < 1 && { alpha }),
    ...(effects.length === 1 && only?.type === "duotone"
      ? { duotone: readDuotone(child(blip, "a:duotone"), context) }
      : effects.length > 0 && { blipEffects: effects }),
  };
}

/** Programs write these, too, where nobody has moved their sliders. */
const sliders: ReadonlySet<PictureEffect["type"]> = new Set(["luminance", "hsl", "tint", "blur"]);

/**
 * Only the slider types can be dropped, and only when all their numbers are 0: a luminance with
 * bright 0 and contrast 0 goes, one with contrast 0.2 stays. Flags such as the blur's "grow" don't
 * count as amounts. readRecipe applies this to the top level only; effects inside containers are
 * kept as read.
 */
function changesPicture(effect: PictureEffect): boolean {
  const amounts = Object.values(effect).filter((value) => typeof value === "number");
  return !sliders.has(effect.type) || amounts.some((amount) => amount !== 0);
}

/**
 * Descends into every child, including elements that are no effects themselves, so effects inside
 * a nested fill or blend count too. "a:cont" is named separately because it has no entry in the
 * readers.
 */
function countEffects(element: XmlElement): number {
  return element.children.reduce(
    (count, effect) =>
      count + (readers.has(effect.name) || effect.name === "a:cont" ? 1 : 0) + countEffects(effect),
    0,
  );
}

/**
 * An empty list means that the element lacks something it needs, and the effect is left out.
 */
type EffectReader = (
  element: XmlElement,
  context: DrawingContext,
) => PictureEffect | readonly PictureEffect[];

/**
 * Out-of-range values are pulled to the nearest bound, so "150000" gives 1. `missing` is the value
 * for an absent or unreadable attribute.
 */
function share(element: XmlElement, name: string, missing = 0): number {
  return clamp(fractionAttribute(element, name) ?? missing, 0, 1);
}

function signedShare(element: XmlElement, name: string): number {
  return clamp(fractionAttribute(element, name) ?? 0, -1, 1);
}

/**
 * The keys do double duty: they choose the reader, and countEffects uses them to recognise an
 * effect. An effect added here therefore also counts towards MOST_EFFECTS.
 */
const readers: ReadonlyMap<string, EffectReader> = new Map(
  Object.entries<EffectReader>({
    "a:grayscl": () => ({ type: "grayscale" }),
    "a:alphaCeiling": () => ({ type: "alphaCeiling" }),
    "a:alphaFloor": () => ({ type: "alphaFloor" }),
    "a:biLevel": (element) => ({ type: "biLevel", thresh: share(element, "thresh") }),
    "a:alphaBiLevel": (element) => ({ type: "alphaBiLevel", thresh: share(element, "thresh") }),
    "a:alphaModFix": (element) => ({
      type: "alphaModFix",
      amt: Math.max(0, fractionAttribute(element, "amt") ?? 1),
    }),
    "a:alphaRepl": (element) => ({ type: "alphaRepl", alpha: share(element, "a", 1) }),
    "a:alphaInv": (element, context) => {
      const color = readHex(element, context);
      return { type: "alphaInv", ...(color !== undefined && { color }) };
    },
    "a:alphaOutset": (element) => ({
      type: "alphaOutset",
      radius: emuAttribute(element, "rad") ?? 0,
    }),
    "a:clrRepl": (element, context) => {
      const color = readColor(element, context);
      return color ? { type: "colorReplace", color: opaqueHex(color) } : [];
    },
    "a:clrChange": (element, context) => {
      // Both colours are required. Their alphas travel in members of their own beside the hex
      // values, and useAlpha is true unless the markup says otherwise.
      const from = readColor(child(element, "a:clrFrom"), context);
      const to = readColor(child(element, "a:clrTo"), context);
      if (!from || !to) return [];
      return {
        type: "colorChange",
        from: opaqueHex(from),
        to: opaqueHex(to),
        useAlpha: booleanAttribute(element, "useA") ?? true,
        fromAlpha: from.alpha,
        toAlpha: to.alpha,
      };
    },
    "a:duotone": (element, context) => {
      const duotone = readDuotone(element, context);
      return duotone ? { type: "duotone", ...duotone } : [];
    },
    "a:lum": (element) => ({
      type: "luminance",
      bright: signedShare(element, "bright"),
      contrast: signedShare(element, "contrast"),
    }),
    "a:hsl": (element) => ({
      type: "hsl",
      hue: angleAttribute(element, "hue") ?? 0,
      sat: signedShare(element, "sat"),
      lum: signedShare(element, "lum"),
    }),
    "a:tint": (element) => ({
      type: "tint",
      hue: angleAttribute(element, "hue") ?? 0,
      amt: signedShare(element, "amt"),
    }),
    "a:blur": (element) => ({ type: "blur", ...readBlur(element) }),
    "a:softEdge": (element) => ({ type: "softEdge", ...readSoftEdge(element) }),
    "a:relOff": (element) => ({
      type: "relativeOffset",
      tx: fractionAttribute(element, "tx") ?? 0,
      ty: fractionAttribute(element, "ty") ?? 0,
    }),
    "a:xfrm": (element) => ({
      type: "transform",
      sx: fractionAttribute(element, "sx") ?? 1,
      sy: fractionAttribute(element, "sy") ?? 1,
      kx: angleAttribute(element, "kx") ?? 0,
      ky: angleAttribute(element, "ky") ?? 0,
      tx: emuAttribute(element, "tx") ?? 0,
      ty: emuAttribute(element, "ty") ?? 0,
    }),
    "a:glow": (element, context) => ({ type: "glow", glow: readGlow(element, context) }),
    "a:outerShdw": (element, context) => ({
      type: "shadow",
      shadow: readShadow(element, context),
      inner: false,
    }),
    "a:innerShdw": (element, context) => {
      // Takes rotWithShape off the shared shadow record, so that inner shadows carry only the
      // remaining members.
      const { rotWithShape: _, ...shadow } = readShadow(element, context);
      return { type: "shadow", shadow, inner: true };
    },
    "a:prstShdw": (element, context) => ({
      type: "presetShadow",
      shadows: [readShadow(element, context)],
    }),
    "a:reflection": (element) => ({ type: "reflection", reflection: readReflection(element) }),
    "a:fill": (element, context) => {
      const fill = readFill(element, context);
      return fill ? { type: "fill", fill } : [];
    },
    "a:fillOverlay": (element, context) => {
      const overlay = readFillOverlay(element, context);
      return overlay ? { type: "fillOverlay", ...overlay } : [];
    },
    "a:blend": (element, context) => {
      // A blend without an "a:cont" still yields an effect, with an empty container of kind "sib".
      const container = readContainer(child(element, "a:cont"), context);
      return { type: "blend", blend: readBlend(element), container };
    },
    "a:alphaMod": (element, context) => ({
      type: "alphaMod",
      container: readContainer(child(element, "a:cont"), context),
    }),
    "a:effect": (element) => {
      const reference = attribute(element, "ref");
      return reference ? { type: "reference", reference } : [];
    },
  }),
);

/**
 * Containers are handled here and unknown names give an empty list. Flattening lets readers return
 * one effect or several, and callers can always spread the result. It recurs through
 * readContainer, so depth is bounded only by the count that readRecipe checks first.
 */
function readEffect(element: XmlElement, context: DrawingContext): readonly PictureEffect[] {
  if (element.name === "a:cont") {
    return [{ type: "container", container: readContainer(element, context) }];
  }
  const effect = readers.get(element.name)?.(element, context);
  return effect === undefined ? [] : [effect].flat();
}

/**
 * Any type but "tree", including a missing one, is read as "sib". The effects keep the order of
 * the markup, and an empty name is left out.
 */
function readContainer(element: XmlElement | undefined, context: DrawingContext): EffectContainer {
  const name = attribute(element, "name");
  return {
    kind: attribute(element, "type") === "tree" ? "tree" : "sib",
    effects: element?.children.flatMap((effect) => readEffect(effect, context)) ?? [],
    ...(name && { name }),
  };
}

/**
 * A missing or negative radius becomes 0, and "grow" counts as true unless stated. Effect lists of
 * shapes are read with this too, so a change here reaches both.
 */
export function readBlur(element: XmlElement): Blur {
  const radius = Math.max(0, emuAttribute(element, "rad") ?? 0);
  return { radius, grow: booleanAttribute(element, "grow") ?? true };
}

export function readFillOverlay(
  element: XmlElement,
  context: DrawingContext,
): FillOverlay | undefined {
  const fill = readFill(element, context);
  return fill && { fill, blend: readBlend(element) };
}

/**
 * A missing or unknown mode falls back to "over".
 */
function readBlend(element: XmlElement): BlendMode {
  const blend = attribute(element, "blend");
  return oneOf(blend, ["mult", "screen", "darken", "lighten"]) ?? "over";
}

function readDuotone(
  element: XmlElement | undefined,
  context: DrawingContext,
): Duotone | undefined {
  // Takes the first two colours that can be read. An unreadable entry is skipped and the next one
  // moves up; further colours are ignored. With fewer than two there is no duotone, since neither
  // end has a default.
  const [clr1, clr2] =
    element?.children.flatMap((entry) => {
      const color = colorOf(entry, context);
      return color ? [colorHex(color)] : [];
    }) ?? [];
  return clr1 !== undefined && clr2 !== undefined ? { clr1, clr2 } : undefined;
}
