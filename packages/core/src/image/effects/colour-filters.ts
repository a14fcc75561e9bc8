// Effects that change each pixel by itself. Most need only a table that tells what
// each value of a channel becomes.

import { parseColor } from "../../drawingml/colours.ts";
import type { PictureEffect } from "../../drawingml/effect-records.ts";
import { luminance } from "../pixel-pass.ts";

/**
 * Picks the one record with this `type` out of the union, so that a helper can read its fields
 * without checking again.
 */
type Effect<Type extends PictureEffect["type"]> = Extract<PictureEffect, { type: Type }>;

/** False for effects that need more than a pixel, whose image is left as it is. */
export function filterColours(data: Uint8ClampedArray, effect: PictureEffect): boolean {
  switch (effect.type) {
    case "grayscale":
      // The weights of the channels add up to a little less than 1.
      setGrey(data, (light) => Math.floor(light * 255 + 1e-6));
      return true;
    case "biLevel":
      // The threshold itself already counts as light.
      setGrey(data, (light) => (light >= effect.thresh ? 255 : 0));
      return true;
    case "colorChange":
      changeColour(data, effect);
      return true;
    case "hsl":
      shiftHsl(data, effect);
      return true;
    default: {
      const tables = channelTables(effect);
      // Without tables nothing is written, and the false returned below tells the caller that the
      // effect is still to be done.
      if (tables) applyTables(data, tables);
      return tables !== undefined;
    }
  }
}

/**
 * `greyOf` receives the luminance as a share of 1 and returns a channel value. Alpha stays as it
 * is.
 */
function setGrey(data: Uint8ClampedArray, greyOf: (light: number) => number): void {
  for (let at = 0; at < data.length; at += 4) {
    const grey = greyOf(luminance(data[at]!, data[at + 1]!, data[at + 2]!));
    data[at] = grey;
    data[at + 1] = grey;
    data[at + 2] = grey;
  }
}

/** The tables are for red, green, blue and alpha. */
type ChannelTables = readonly [Uint8Array, Uint8Array, Uint8Array, Uint8Array];

function channelTables(effect: PictureEffect): ChannelTables | undefined {
  switch (effect.type) {
    case "colorReplace":
      return [...replacingTables(effect.color), unchanged];
    case "luminance": {
      const table = tableOf(luminanceCurve(effect));
      return [table, table, table, unchanged];
    }
    case "tint": {
      // Moves a channel by the share `amt` of its distance to the pure hue; a negative `amt` moves
      // it away. For hue 240 and 0.5, a blue of 100 becomes 100 + 155 * 0.5 = 177.5, stored as
      // 178, and a red of 100 becomes 50.
      const towards = (tint: number) =>
        tableOf((value) => value + (tint * 255 - value) * effect.amt);
      const [red, green, blue] = [0, 8, 4].map((shift) => hueChannel(effect.hue, 1, 0.5, shift));
      return [towards(red!), towards(green!), towards(blue!), unchanged];
    }
    case "alphaBiLevel":
      // At a threshold of 0.5, an alpha of 128 is 0.502 and becomes opaque, while 127 is 0.498 and
      // disappears.
      return alphaTable((alpha) => (alpha / 255 >= effect.thresh ? 255 : 0));
    case "alphaCeiling":
      return alphaTable((alpha) => (alpha > 0 ? 255 : 0));
    case "alphaFloor":
      return alphaTable((alpha) => (alpha === 255 ? 255 : 0));
    case "alphaModFix":
      // May exceed 255, as 100 * 3 does; `tableOf` cuts it off.
      return alphaTable((alpha) => alpha * effect.amt);
    case "alphaRepl":
      return alphaTable(() => 255 * effect.alpha);
    case "alphaInv": {
      const inverted = tableOf((alpha) => 255 - alpha);
      return effect.color
        ? [...replacingTables(effect.color), inverted]
        : [unchanged, unchanged, unchanged, inverted];
    }
    default:
      return undefined;
  }
}

/**
 * Clamping has to come before the value is stored, as a `Uint8Array` wraps around: 300 would
 * become 44. It also turns the infinities of full contrast into 0 and 255.
 */
function tableOf(change: (value: number) => number): Uint8Array {
  return Uint8Array.from({ length: 256 }, (_, value) =>
    Math.min(255, Math.max(0, Math.round(change(value)))),
  );
}

/**
 * One table shared by all effects that leave a channel alone, so it must not be written to.
 */
const unchanged = tableOf((value) => value);

function alphaTable(change: (alpha: number) => number): ChannelTables {
  return [unchanged, unchanged, unchanged, tableOf(change)];
}

/**
 * Every entry is the same, whatever the channel held. An alpha within the colour is not used.
 */
function replacingTables(color: string): [Uint8Array, Uint8Array, Uint8Array] {
  const { r, g, b } = parseColor(color);
  return [tableOf(() => r), tableOf(() => g), tableOf(() => b)];
}

function applyTables(data: Uint8ClampedArray, [red, green, blue, alpha]: ChannelTables): void {
  for (let at = 0; at < data.length; at += 4) {
    data[at] = red[data[at]!]!;
    data[at + 1] = green[data[at + 1]!]!;
    data[at + 2] = blue[data[at + 2]!]!;
    data[at + 3] = alpha[data[at + 3]!]!;
  }
}

/**
 * Half of the brightness is added before the slope and half after it, so without contrast the sum
 * is simply value plus `bright`. A contrast of -1 gives slope 0 and puts everything on `middle`; a
 * contrast of 1 divides by zero and gives Infinity.
 */
function luminanceCurve({ bright, contrast }: Effect<"luminance">): (value: number) => number {
  const middle = 0.5 + bright / 2;
  const slope = contrast <= 0 ? 1 + contrast : 1 / (1 - contrast);
  return (value) => {
    // Zero is treated apart because Infinity * 0 is NaN.
    const light = value / 255 + bright / 2 - 0.5;
    // Full contrast is infinitely steep, and leaves the middle in the middle.
    return 255 * (light === 0 ? middle : slope * light + middle);
  };
}

/**
 * Needs its own loop: whether a pixel changes depends on its channels together, which a table for
 * each channel cannot tell.
 */
function changeColour(data: Uint8ClampedArray, effect: Effect<"colorChange">): void {
  const [from, to] = [parseColor(effect.from), parseColor(effect.to)];
  const fromAlpha = Math.round(effect.fromAlpha * 255);
  const toAlpha = Math.round(effect.toAlpha * 255);
  for (let at = 0; at < data.length; at += 4) {
    const isSame = data[at] === from.r && data[at + 1] === from.g && data[at + 2] === from.b;
    // The match is exact, without tolerance. Alpha is compared only with `useAlpha`, yet a
    // matching pixel is given `toAlpha` either way.
    if (!isSame || (effect.useAlpha && data[at + 3] !== fromAlpha)) continue;
    data[at] = to.r;
    data[at + 1] = to.g;
    data[at + 2] = to.b;
    data[at + 3] = toAlpha;
  }
}

function shiftHsl(data: Uint8ClampedArray, effect: Effect<"hsl">): void {
  for (let at = 0; at < data.length; at += 4) {
    const [red, green, blue] = [data[at]! / 255, data[at + 1]! / 255, data[at + 2]! / 255];
    const most = Math.max(red, green, blue);
    const least = Math.min(red, green, blue);
    const spread = most - least;
    const light = (most + least) / 2;
    // Greys have no spread. Without this case black and white would divide 0 by 0.
    const saturation = spread === 0 ? 0 : spread / (1 - Math.abs(2 * light - 1));
    const hue = spread === 0 ? 0 : 60 * hueSector(red, green, blue, most, spread);

    // May leave the range of 0 to 360 in either direction; `hueChannel` brings it back.
    const shiftedHue = hue + effect.hue;
    // Changes are relative: -1 removes all saturation and 0 keeps it. A grey has none to multiply,
    // so it stays grey.
    const shiftedSaturation = clampShare(saturation * (1 + effect.sat));
    const shiftedLight = clampShare(light * (1 + effect.lum));
    data[at] = 255 * hueChannel(shiftedHue, shiftedSaturation, shiftedLight, 0);
    data[at + 1] = 255 * hueChannel(shiftedHue, shiftedSaturation, shiftedLight, 8);
    data[at + 2] = 255 * hueChannel(shiftedHue, shiftedSaturation, shiftedLight, 4);
  }
}

/**
 * Tells where on the wheel the hue lies, in sixths of a turn. `spread` must not be 0. When red
 * leads and blue exceeds green the result is negative: 200, 0, 100 gives -0.5, or -30 degrees.
 */
function hueSector(red: number, green: number, blue: number, most: number, spread: number): number {
  if (most === red) return (green - blue) / spread;
  return most === green ? (blue - red) / spread + 2 : (red - green) / spread + 4;
}

function clampShare(value: number): number {
  return Math.min(1, Math.max(0, value));
}

/** The channels follow one curve around the colour wheel; red is shifted by 0, green by 8, blue by 4. */
function hueChannel(hue: number, saturation: number, light: number, shift: number): number {
  // The remainder is taken twice because `%` keeps the sign. For red at hue -480, -16 % 12 is -4,
  // and adding 12 gives 8.
  const place = (((shift + hue / 30) % 12) + 12) % 12;
  // Bounded by the nearer of black and white, so that the channel stays between 0 and 1.
  const amplitude = saturation * Math.min(light, 1 - light);
  return light - amplitude * Math.max(-1, Math.min(place - 3, 9 - place, 1));
}
