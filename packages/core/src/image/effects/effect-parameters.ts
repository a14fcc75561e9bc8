// What each kind of effect must carry. Recipes come out of documents; what passes
// here may be computed with as it stands.

import type { PictureEffect } from "../../drawingml/effect-records.ts";
import { isCount, isRecord } from "../../errors/record-checks.ts";

/**
 * The checks answer yes or no and do not throw, so they can be nested freely; a failure deep
 * inside a record makes the whole effect invalid.
 */
type Check = (value: unknown) => boolean;

/**
 * Unlike the global isFinite, this does not convert: the string "5" fails, as do NaN and the
 * infinities.
 */
const isNumber: Check = Number.isFinite;
const isBoolean = oneOf(true, false);
/**
 * At least one character. The s flag lets a line break count as one; the empty string fails.
 */
const isText = matching(/./s);
const isRgb = matching(/^[0-9a-f]{6}$/i);
const isColor = matching(/^(?:[0-9a-f]{6}|[0-9a-f]{8})$/i);
const isShare = between(0, 1);
const isSigned = between(-1, 1);
/**
 * The upper bound is there to keep out Infinity, which would pass a mere test for being at least
 * 0.
 */
const isLength = between(0, Number.MAX_VALUE);
const isCorner = oneOf("tl", "t", "tr", "l", "ctr", "r", "bl", "b", "br");
const isFlip = oneOf("none", "x", "y", "xy");
const isBlendMode = oneOf("over", "mult", "screen", "darken", "lighten");

/**
 * Compares with `includes`, so `oneOf(undefined)` demands that a member be absent or undefined.
 * These helpers must stay function declarations: the constants above call them while the module
 * loads, which works only because declarations are hoisted.
 */
function oneOf(...known: readonly unknown[]): Check {
  return (value) => known.includes(value);
}

/**
 * Patterns must not carry the g or y flag: `test` would then remember its position, and the same
 * value could pass once and fail the next time.
 */
function matching(pattern: RegExp): Check {
  return (value) => typeof value === "string" && pattern.test(value);
}

/**
 * Both ends are included. NaN fails, as every comparison with it is false.
 */
function between(least: number, most: number): Check {
  return (value) => typeof value === "number" && value >= least && value <= most;
}

/**
 * Only undefined counts as absent; null goes on to the check.
 */
function maybe(check: Check): Check {
  return (value) => value === undefined || check(value);
}

/**
 * An empty list fails, so whoever reads the stops or shadows can rely on a first entry.
 */
function listOf(check: Check, most = Number.POSITIVE_INFINITY): Check {
  return (value) =>
    Array.isArray(value) && value.length > 0 && value.length <= most && value.every(check);
}

/**
 * Members that are not listed are ignored, not refused. A missing one is read as undefined and
 * fails unless its check allows that, which is what `maybe` is for.
 */
function record(members: Readonly<Record<string, Check>>): Check {
  const checks = Object.entries(members);
  return (value) => isRecord(value) && checks.every(([name, check]) => check(value[name]));
}

/**
 * Gives several members the same check, to be spread into a larger record: `each(isNumber, "tx",
 * "ty")` is `{ tx: isNumber, ty: isNumber }`.
 */
function each(check: Check, ...names: readonly string[]): Readonly<Record<string, Check>> {
  return Object.fromEntries(names.map((name) => [name, check]));
}

const isEdges = record(each(maybe(isNumber), "l", "t", "r", "b"));
/**
 * Both colours are required here, whereas the duotone effect in the rules below may lack either.
 */
export const isDuotone = record(each(isColor, "clr1", "clr2"));

const placement = {
  ...each(isLength, "blur", "dist"),
  ...each(isNumber, "dir"),
  ...each(maybe(isNumber), "sx", "sy", "kx", "ky"),
  algn: maybe(isCorner),
  rotWithShape: maybe(isBoolean),
};
/**
 * The colour has six digits only, since opacity has a member of its own.
 */
const shadow = { ...placement, color: isRgb, alpha: isShare };
/** No inner shadow keeps upright while its picture turns. */
const innerShadow = { ...shadow, rotWithShape: maybe(oneOf(true)) };
const isOuter = record({ inner: oneOf(false), shadow: record(shadow) });
const isInner = record({ inner: oneOf(true), shadow: record(innerShadow) });

const image = {
  ...each(isText, "imagePath", "mimeType"),
  srcRect: maybe(record(each(isNumber, "l", "t", "r", "b"))),
  fillRect: maybe(isEdges),
  dpi: maybe(isNumber),
  alpha: maybe(isShare),
  duotone: maybe(isDuotone),
  rotWithShape: maybe(isBoolean),
  svgImagePath: maybe(isText),
};
const tile = { ...each(maybe(isNumber), "sx", "sy", "tx", "ty"), algn: maybe(isCorner) };
/**
 * An image fill is either tiled or stretched. Each form demands that the other's member be
 * undefined, so a fill with both, or with neither, is refused.
 */
const isTiled = record({
  ...image,
  tile: record({ ...tile, flip: maybe(isFlip) }),
  stretch: oneOf(undefined),
});
const isStretched = record({ ...image, stretch: oneOf(true), tile: oneOf(undefined) });

/**
 * A map keyed by unknown can be asked for whatever the document holds as fill type, and finds no
 * inherited names as a plain object would.
 */
const fills = new Map<unknown, Check>([
  ["none", isRecord],
  ["solid", record({ color: isColor })],
  ["pattern", record({ ...each(isColor, "fg", "bg"), preset: isText })],
  [
    "gradient",
    record({
      stops: listOf(record({ color: isColor, position: isShare })),
      gradType: oneOf("linear", "radial"),
      angle: isNumber,
      path: maybe(oneOf("rect", "circle", "shape")),
      flip: maybe(isFlip),
      ...each(maybe(isBoolean), "scaled", "rotWithShape"),
      ...each(maybe(isEdges), "fillToRect", "tileRect"),
    }),
  ],
  ["image", (fill) => isTiled(fill) || isStretched(fill)],
]);
const isFill: Check = (fill) => isRecord(fill) && (fills.get(fill.fillType)?.(fill) ?? false);

/** Containers and the effects in them are looked at one by one. */
const rules: { readonly [Type in PictureEffect["type"]]: Check } = {
  grayscale: isRecord,
  biLevel: record({ thresh: isShare }),
  colorReplace: record({ color: isRgb }),
  colorChange: record({
    ...each(isRgb, "from", "to"),
    ...each(isShare, "fromAlpha", "toAlpha"),
    useAlpha: isBoolean,
  }),
  duotone: record(each(maybe(isColor), "clr1", "clr2")),
  luminance: record(each(isSigned, "bright", "contrast")),
  hsl: record({ hue: isNumber, ...each(isSigned, "sat", "lum") }),
  tint: record({ hue: isNumber, amt: isSigned }),
  alphaCeiling: isRecord,
  alphaFloor: isRecord,
  alphaBiLevel: record({ thresh: isShare }),
  alphaInv: record({ color: maybe(isColor) }),
  alphaModFix: record({ amt: isLength }),
  alphaRepl: record({ alpha: isShare }),
  alphaMod: isRecord,
  alphaOutset: record({ radius: isNumber }),
  blur: record({ radius: isLength, grow: isBoolean }),
  softEdge: record({ radius: isLength }),
  glow: record({ glow: record({ color: isRgb, radius: isLength, alpha: isShare }) }),
  // Two whole records are tried because the rule for rotWithShape depends on `inner`; an inner
  // shadow with rotWithShape false matches neither.
  shadow: (effect) => isOuter(effect) || isInner(effect),
  presetShadow: record({ shadows: listOf(record(shadow), 2) }),
  reflection: record({
    reflection: record({
      ...placement,
      ...each(isShare, "stA", "stPos", "endA", "endPos"),
      ...each(isNumber, "sx", "sy"),
      fadeDir: maybe(isNumber),
    }),
  }),
  relativeOffset: record(each(isNumber, "tx", "ty")),
  transform: record(each(isNumber, "sx", "sy", "kx", "ky", "tx", "ty")),
  fill: record({ fill: isFill }),
  fillOverlay: record({ fill: isFill, blend: isBlendMode }),
  container: isRecord,
  blend: record({ blend: isBlendMode }),
  reference: record({ reference: isText }),
  definitions: record({ work: isCount }),
  // These two kinds stand for failures, so no parameters can make them valid.
  unsupported: () => false,
  effectCountLimit: () => false,
};

/**
 * The type may be any string at run time. Without the test for an own member, a name such as
 * "toString" would find an inherited function and call it as a rule.
 */
export function hasValidParameters(effect: PictureEffect): boolean {
  return Object.hasOwn(rules, effect.type) && rules[effect.type](effect);
}
