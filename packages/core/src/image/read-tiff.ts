// Reads TIFF pictures, which browsers cannot.

import type { IFD } from "utif2";
import * as utif from "utif2";
import type { TiffCodec } from "./decode-image.ts";
import { fitWithinLimits } from "./image-targets.ts";

/**
 * Draws the first picture in the file. Samples are decoded, turned into RGBA, set upright and
 * scaled last, so the target size is that of the upright picture. Gives undefined when the file
 * holds no picture.
 */
export const renderTiff: TiffCodec["render"] = async (
  part,
  { targetWidthPx, targetHeightPx, maxRetainedPixels },
) => {
  // The copy has a buffer of exactly these bytes, whereas the original may be a view into a larger
  // one.
  const file = part.slice().buffer;
  const [picture] = utif.decode(file);
  if (!picture) return undefined;
  const samples = readSamples(file, picture, utif);
  // Decoding the samples sets the width and height, so they must not be read before.
  const own = { width: picture.width, height: picture.height };
  const colors = inColors(samples, picture) ?? utif.toRGBA8(picture);
  const { pixels, width, height } = upright(colors, own, numberOf(picture, tags.orientation, 1));
  const size = fitWithinLimits(
    { width: targetWidthPx ?? width, height: targetHeightPx ?? height },
    maxRetainedPixels,
  );
  return createImageBitmap(new ImageData(pixels, width, height), {
    resizeWidth: size.width,
    resizeHeight: size.height,
    resizeQuality: "high",
  });
};

const tags = {
  bits: "t258",
  compression: "t259",
  colors: "t262",
  strips: "t273",
  orientation: "t274",
  samples: "t277",
  stripSizes: "t279",
  planes: "t284",
  tiles: "t324",
  tileSizes: "t325",
  extraSamples: "t338",
} as const;
type Tag = (typeof tags)[keyof typeof tags];

const JPEG = 7;
const GREY = 1;
const RGB = 2;
const CMYK = 5;
const LAST_KNOWN_COLORS = 6;

/**
 * Takes the first value of a tag, so for bits that of the first channel. A missing or empty tag
 * gives `missing`.
 */
function numberOf(picture: IFD, tag: Tag, missing: number): number {
  return Number((picture[tag] as ArrayLike<number> | undefined)?.[0] ?? missing);
}

type Decoder = Pick<typeof import("utif2"), "decodeImage"> & {
  readonly JpegDecoder?: {
    readonly prototype: { getData(options: Readonly<Record<string, unknown>>): Uint8Array };
  };
};

/** Those of one pixel stand side by side, though the file may have each kind in a plane of its own. */
function readSamples(file: ArrayBuffer, picture: IFD, utif: Decoder): Uint8Array {
  const colors = numberOf(picture, tags.colors, RGB);
  if (colors > LAST_KNOWN_COLORS && colors < 0x8000) throw new Error("Unknown colours");
  if (numberOf(picture, tags.compression, 1) === JPEG && colors <= LAST_KNOWN_COLORS) {
    if (colors === CMYK) return readInksOfPhoto(file, picture, utif);
    // Photos within the file come out in red, green and blue, whatever they are stored in.
    Object.assign(picture, { [tags.colors]: [RGB], [tags.samples]: [3], [tags.bits]: [8, 8, 8] });
  }
  const count = numberOf(picture, tags.samples, 1);
  if (numberOf(picture, tags.planes, 1) !== 2 || count === 1) {
    utif.decodeImage(file, picture);
    return picture.data;
  }
  const places = picture[tags.tiles]
    ? ([tags.tiles, tags.tileSizes] as const)
    : ([tags.strips, tags.stripSizes] as const);
  const lists = places.map((tag) =>
    Array.from((picture[tag] as ArrayLike<number> | undefined) ?? []),
  );
  // 16 bits give 2 bytes. 12 bits would give 1.5, which is refused because bytes are moved whole
  // below.
  const bytes = numberOf(picture, tags.bits, 8) / 8;
  // The file lists all pieces of one plane before those of the next: 12 strips for 3 samples are 4
  // per plane.
  const perPlane = lists[0]!.length / count;
  if (!Number.isInteger(perPlane) || !Number.isInteger(bytes)) throw new Error("Unknown planes");
  let samples = new Uint8Array();
  for (let plane = 0; plane < count; plane++) {
    const own = lists.map((list) => list.slice(plane * perPlane, (plane + 1) * perPlane));
    const single = {
      ...picture,
      [tags.samples]: [1],
      [tags.planes]: [1],
      [places[0]]: own[0]!,
      [places[1]]: own[1]!,
    };
    utif.decodeImage(file, single);
    const { data, width, height } = single;
    // The decoder sets the size on the copy, but later steps read it from the picture.
    Object.assign(picture, { width, height });
    if (plane === 0) samples = new Uint8Array(data.length * count);
    for (let at = 0; at < data.length; at++) {
      const pixel = Math.floor(at / bytes);
      // With 3 samples of 2 bytes, byte 5 of plane 1 belongs to pixel 2 and goes to (2 × 3 + 1) ×
      // 2 + 1 = 15.
      samples[(pixel * count + plane) * bytes + (at % bytes)] = data[at]!;
    }
  }
  // The decoder's own conversion to RGBA reads the samples from here.
  picture.data = samples;
  return samples;
}

/** Unless it is told otherwise, the decoder takes the inks of photos for their opposites. */
function readInksOfPhoto(file: ArrayBuffer, picture: IFD, utif: Decoder): Uint8Array {
  const decoder = utif.JpegDecoder?.prototype;
  if (!decoder) throw new Error("Photos in inks can't be read");
  const usual = decoder.getData;
  // This changes the prototype that all decoders share, so it has to be put back even if decoding
  // throws. Decoding is synchronous, so no other picture can run in between.
  decoder.getData = function (options) {
    return usual.call(this, { ...options, forceRGB: false, isSourcePDF: true });
  };
  try {
    utif.decodeImage(file, picture);
  } finally {
    decoder.getData = usual;
  }
  return picture.data;
}

/** Undefined for kinds of colours that the decoder itself knows. */
function inColors(samples: Uint8Array, picture: IFD): Uint8Array | undefined {
  const colors = numberOf(picture, tags.colors, RGB);
  const count = numberOf(picture, tags.samples, 1);
  const bytes = numberOf(picture, tags.bits, 8) / 8;
  const inks = colors === CMYK ? 4 : 1;
  const isOwn = colors === CMYK || (colors === GREY && count > 1);
  // What is left here goes to the decoder's own conversion, including CMYK with fewer than four
  // samples.
  if (!isOwn || count < inks || (bytes !== 1 && bytes !== 2)) return undefined;
  const hasAlpha = count > inks && numberOf(picture, tags.extraSamples, 0) > 0;
  const rgba = new Uint8Array(picture.width * picture.height * 4);
  /** The upper byte of larger samples comes last. */
  let from = bytes - 1;
  // Data that ends early reads as 0 instead of failing.
  const sample = (index: number) => samples[from + index * bytes] ?? 0;
  for (let at = 0; at < rgba.length; at += 4) {
    const light = colors === CMYK ? 1 - sample(3) / 255 : 1;
    for (let color = 0; color < 3; color++) {
      // A cyan of 55 with a black of 51 gives red (255 - 55) × 0.8 = 160. Grey repeats its one
      // sample in all three channels.
      rgba[at + color] = colors === CMYK ? (255 - sample(color)) * light : sample(0);
    }
    rgba[at + 3] = hasAlpha ? sample(inks) : 255;
    from += count * bytes;
  }
  return rgba;
}

/** As the camera or the scanner was held. */
function upright(rgba: Uint8Array, size: { width: number; height: number }, orientation: number) {
  const { width, height } = size;
  // Written so that 1, values out of range and NaN all leave the picture as it is.
  if (!(orientation > 1 && orientation <= 8)) {
    return { pixels: new Uint8ClampedArray(rgba), width, height };
  }
  const isTurned = orientation >= 5;
  const fromRight = [2, 3, 7, 8].includes(orientation);
  const fromBottom = [3, 4, 6, 7].includes(orientation);
  const [across, down] = isTurned ? [height, width] : [width, height];
  // Views each pixel as one number, so its four bytes move together. The copy makes the buffer
  // start at the first pixel, which a view into a larger one need not do.
  const from = new Uint32Array(new Uint8Array(rgba).buffer);
  const to = new Uint32Array(from.length);
  for (let y = 0, at = 0; y < down; y++) {
    for (let x = 0; x < across; x++, at++) {
      // Walks the upright picture and looks up the source of each pixel. At orientation 6, a
      // picture of 3 × 2 becomes 2 × 3, and its bottom left pixel comes to the top left.
      const [column, row] = isTurned ? [y, x] : [x, y];
      const sourceX = fromRight ? width - 1 - column : column;
      const sourceY = fromBottom ? height - 1 - row : row;
      to[at] = from[sourceY * width + sourceX]!;
    }
  }
  return { pixels: new Uint8ClampedArray(to.buffer), width: across, height: down };
}
