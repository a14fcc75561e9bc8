/*
 * Feeds effect lists to the preflight, which gets only a picture's size and no pixels, and checks
 * how it refuses them. Malformed and cyclic recipes must fail with one code and an exact message,
 * oversized ones with another code and the metric of the limit they pass. The later tests ask the
 * same module family for the largest size at which a recipe may run, and whether effects may paint
 * outside the picture.
 */
import { describe, expect, test } from "vitest";
import type { ImageFill } from "../../drawingml/drawing-records.ts";
import type { EffectContainer, PictureEffect, Shadow } from "../../drawingml/effect-records.ts";
import { effectExtent } from "./effect-extent.ts";
import { largestEffectSize } from "./effect-size.ts";
import { preflightImageEffects } from "./plan.ts";
import type { ImageEffectRecipe } from "./recipe.ts";

const size = { width: 10, height: 10 };
const shadow: Shadow = { color: "000000", alpha: 1, blur: 0, dist: 0, dir: 0 };
const grayscale: PictureEffect = { type: "grayscale" };
/**
 * Valid as it stands. Rows break it by adding `tile` beside `stretch` or by taking `stretch` away,
 * so the fill mode is the only fault in them.
 */
const image: ImageFill = {
  fillType: "image",
  imagePath: "a.png",
  mimeType: "image/png",
  stretch: true,
};

function container(effects: readonly PictureEffect[], name?: string): EffectContainer {
  return { kind: "tree", effects, name };
}

/** A fill whose picture is filled with itself. */
function endlessFill(): PictureEffect {
  // The list has to exist before the effect that holds it, and gets the effect pushed in
  // afterwards. The walk then meets the same array again while it is still on its path, which is
  // how it tells a cycle from a list that is merely used twice.
  const blipEffects: PictureEffect[] = [];
  const effect: PictureEffect = { type: "fill", fill: { ...image, blipEffects } };
  blipEffects.push(effect);
  return effect;
}

const malformed = "Malformed image effect parameters";

// Columns are title, effects, message and further recipe members. JSON.parse brings in values that
// the types would reject. The container in itself refers to its own name, so the walk over nested
// lists ends normally, and the cycle shows only once references are followed. Where the effects
// are empty, the fault lies in the last column: a sampling of 0 fails `ex > 0`, and NaN is no
// finite rotation.
test.each<[string, readonly PictureEffect[], string, Partial<ImageEffectRecipe>?]>([
  [
    "a colour with alpha where none belongs",
    [{ type: "colorReplace", color: "00000000" }],
    malformed,
  ],
  [
    "an endless length",
    [{ type: "blur", radius: Number.POSITIVE_INFINITY, grow: true }],
    malformed,
  ],
  [
    "a picture both tiled and stretched",
    [{ type: "fill", fill: { ...image, tile: {} } }],
    malformed,
  ],
  [
    "a picture neither tiled nor stretched",
    [{ type: "fill", fill: { ...image, stretch: undefined } }],
    malformed,
  ],
  [
    "a gradient without colours",
    [{ type: "fill", fill: { fillType: "gradient", gradType: "linear", angle: 0, stops: [] } }],
    malformed,
  ],
  [
    "an inner shadow that keeps upright",
    [{ type: "shadow", inner: true, shadow: { ...shadow, rotWithShape: false } }],
    malformed,
  ],
  ["three shadows", [{ type: "presetShadow", shadows: [shadow, shadow, shadow] }], malformed],
  ["a duotone without colours", [{ type: "duotone" }], malformed],
  ["an effect that nobody knows", [JSON.parse('{"type":"toString"}')], malformed],
  [
    "an effect known by name",
    [{ type: "unsupported", effect: "xfrm" }],
    "Malformed CT_Blip effect: xfrm",
  ],
  ["a container that is none", [JSON.parse('{"type":"container"}')], "Invalid effect container"],
  ["a picture in itself", [endlessFill()], "Cyclic effect or image fill"],
  [
    "a container in itself",
    [{ type: "container", container: container([{ type: "reference", reference: "a" }], "a") }],
    "Cyclic effect container",
  ],
  [
    "a container that is missing",
    [{ type: "reference", reference: "a" }],
    "Invalid effect container reference",
  ],
  [
    "two containers of one name",
    [{ type: "definitions", work: 0, containers: [container([], "a"), container([], "a")] }],
    "Duplicate effect container name",
  ],
  ["pixels without a size", [], "Invalid effect sampling", { emuPerPixelX: 0 }],
  ["a shape turned by nothing", [], "Invalid host orientation", { hostRotation: Number.NaN }],
])("refuses %s", (_name, effects, message, more) => {
  expect(() => preflightImageEffects({ effects, ...more }, size)).toThrow(
    expect.objectContaining({ code: "unsupported-image-effect", message }),
  );
});

describe("limits", () => {
  const twice = (name: string): PictureEffect[] => [
    { type: "reference", reference: name },
    { type: "reference", reference: name },
  ];
  // Each container refers twice to the one before it. As written, the row below has only 13
  // effects, which the plain walk accepts. Followed through, "f" stands for 32 grayscales reached
  // by 62 further references, so the count must include what references lead to.
  const doubling: PictureEffect = {
    type: "definitions",
    work: 0,
    containers: ["a", "b", "c", "d", "e", "f"].map((name, index, names) =>
      container(index === 0 ? [grayscale] : twice(names[index - 1]!), name),
    ),
  };

  // Each row passes one limit while staying under the others. On the 10 by 10 picture, a scale of
  // 300 gives 3000 by 3000 pixels, 36,000,000 bytes and more than 2 ** 25. A scale of 4000 on one
  // axis gives 40,000 by 10, few bytes but too long a side.
  test.each<[string, string, readonly PictureEffect[]]>([
    ["effects", "image-effect-count", Array<PictureEffect>(65).fill(grayscale)],
    [
      "effects through references",
      "image-effect-count",
      [doubling, { type: "reference", reference: "f" }],
    ],
    ["effects in the file", "image-effect-count", [{ type: "effectCountLimit", observed: 65 }]],
    ["blur", "image-effect-work", [{ type: "blur", radius: 9525 * 1000, grow: true }]],
    [
      "enlargement",
      "image-pixels",
      [{ type: "transform", sx: 300, sy: 300, kx: 0, ky: 0, tx: 0, ty: 0 }],
    ],
    [
      "length",
      "image-dimension",
      [{ type: "transform", sx: 4000, sy: 1, kx: 0, ky: 0, tx: 0, ty: 0 }],
    ],
  ])("refuse too much %s", (_name, metric, effects) => {
    expect(() => preflightImageEffects({ effects }, size)).toThrow(
      expect.objectContaining({ code: "ooxml-decoded-image-limit", metric }),
    );
  });

  const photo = { width: 4000, height: 3000 };
  const brighter: ImageEffectRecipe = {
    effects: [{ type: "luminance", bright: 0.2, contrast: 0 }],
  };

  test("let a photo change its colours, at the largest size that they allow", () => {
    // The photo has 12,000,000 pixels and 2 ** 23 is 8,388,608, so both sides shrink by about
    // 0.836, to roughly 3344 by 2508. The lower bound below leaves room for rounding to whole
    // pixels, but not for a needlessly small picture.
    const { width, height } = largestEffectSize(brighter, photo, { widthPt: 400, heightPt: 300 });
    expect(width / height).toBeCloseTo(4 / 3, 3);
    expect(width * height).toBeLessThanOrEqual(2 ** 23);
    expect(width * height).toBeGreaterThan(0.999 * 2 ** 23);
  });

  test("hold for pictures whose size in pixels matters", () => {
    // With no size on the page there is nothing to scale down for, so the photo is refused
    // instead. A string given to toThrow need only occur somewhere in the message.
    expect(() => largestEffectSize(brighter, photo, {})).toThrow("active-decoded-bytes");
  });
});

test.each<[string, boolean, readonly PictureEffect[]]>([
  ["no effects", false, []],
  ["a blur within the picture", false, [{ type: "blur", radius: 1, grow: false }]],
  ["a glow", true, [{ type: "glow", glow: { color: "FFFFFF", radius: 1, alpha: 1 } }]],
  ["what may be anywhere", true, [{ type: "reference", reference: "fill" }]],
])("%s may reach beyond the picture: %s", (_name, expected, effects) => {
  // Only zero or not matters here, not how far the effects reach.
  expect(effectExtent(effects, 1) !== 0).toBe(expected);
});
