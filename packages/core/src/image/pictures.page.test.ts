/*
 * Takes pictures from their bytes to painted pixels in a real browser canvas. Most sources are
 * stripes of plain colour, encoded to a blob and handed to the decoder by a loader, or drawn
 * directly. One row of the result is then read back as letters, so that an expected picture is a
 * short string. The cache tests look at a bitmap's width instead, because a closed ImageBitmap
 * reports 0.
 */
import { describe, expect, test } from "vitest";
import { acquireDecodedImage, probeImageHeader } from "./acquire-image.ts";
import { contentFrameOf, setContentFrame } from "./content-frame.ts";
import { type DecodeOptions, decodeImageBlob } from "./decode-image.ts";
import { DecodedImageCache } from "./decoded-image-cache.ts";
import { drawCroppedImage, type HostTransform } from "./draw-cropped-image.ts";
import { drawSvg } from "./draw-svg.ts";
import { paintPictureTiles } from "./paint-picture-tiles.ts";
import { planPictureTiles, type TiledPicture } from "./picture-tiles.ts";
import { applyDuotone, transformImagePixels } from "./pixel-pass.ts";
import { isImageFormatUnavailable } from "./unavailable-picture.ts";

function canvas(width: number, height: number) {
  const context = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No 2D context");
  return context;
}

/** Stripes of equal width. */
function stripes(width: number, height: number, ...colors: string[]) {
  const context = canvas(width, height);
  for (const [index, color] of colors.entries()) {
    context.fillStyle = color;
    // Three colours over 120 pixels start at 0, 40 and 80. Each width used here divides evenly by
    // its colours, since an edge within a pixel would blend two of them.
    context.fillRect((index * width) / colors.length, 0, width / colors.length, height);
  }
  return context.canvas;
}

/**
 * Matches are exact, so a pixel that is blended or slightly off in colour becomes "?" and fails
 * the comparison.
 */
const letters = new Map([
  ["255,0,0,255", "r"],
  ["0,0,255,255", "b"],
  ["0,0,0,0", "."],
]);

/** The pixels along the row, as letters. */
function row(context: OffscreenCanvasRenderingContext2D, y: number): string {
  const { data, width } = context.getImageData(0, y, context.canvas.width, 1);
  return Array.from({ length: width }, (_, x) => {
    return letters.get(data.slice(4 * x, 4 * x + 4).join()) ?? "?";
  }).join("");
}

/**
 * Each character gives one byte and loses what lies above 255, so the text may hold only codes up
 * to \xff.
 */
function bytesOf(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(text, (letter) => letter.charCodeAt(0));
}

async function turnedJpeg(): Promise<Blob> {
  const jpeg = await stripes(64, 32, "red").convertToBlob({ type: "image/jpeg" });
  const exif = "Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0";
  // The segment's length counts its own two bytes but not the marker. Its upper byte is fixed at
  // 0, so the content must stay below 254 characters.
  const segment = bytesOf(`\xff\xe1\0${String.fromCharCode(exif.length + 2)}${exif}`);
  // The first two bytes of a JPEG are its start marker, which has to stay in front of the inserted
  // segment.
  return new Blob([jpeg.slice(0, 2), segment, jpeg.slice(2)]);
}

/** Its only frame lies outside the 1 × 1 pixel that it announces. */
const wideGif = bytesOf(
  "GIF89a\x01\0\x01\0\x80\0\0\0\0\0\xff\xff\xff!\xfe\x02hi\0,\x02\0\x03\0\x01\0\x01\0\0\x02\x02L\x01\0;",
);
const downwardBmp = bytesOf(
  `BM:\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\x01\0\0\0\xff\xff\xff\xff\x01\0\x18\0${"\0".repeat(24)}\x01\x02\x03\0`,
);

const smallAvif =
  "AAAAHGZ0eXBhdmlmAAAAAGF2aWZtaWYxbWlhZgAAAOptZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAAA5waXRtAAAAAAABAAAAImlsb2MAAAAAREAAAQABAAAAAAEOAAEAAAAAAAAAHAAAACNpaW5mAAAAAAABAAAAFWluZmUCAAAAAAEAAGF2MDEAAAAAamlwcnAAAABLaXBjbwAAABNjb2xybmNseAACAAIABoAAAAAMYXYxQ4EADAAAAAAUaXNwZQAAAAAAAAAYAAAAEAAAABBwaXhpAAAAAAMICAgAAAAXaXBtYQAAAAAAAAABAAEEgYIDhAAAACRtZGF0EgAKBhgQ7+wIQDIQGwAaaaaEAAHgCDVeiKFjZA==";

/** The icon holds a PNG, as large icons do. */
function iconOf(png: Blob): Blob {
  // The length is written lower byte first: 300 bytes become 44 and 1. It has room for two bytes,
  // so the PNG must be smaller than 64 KiB.
  const size = String.fromCharCode(png.size & 255, png.size >> 8);
  return new Blob([bytesOf(`\0\0\x01\0\x01\0\x30\x20\0\0\x01\0\x20\0${size}\0\0\x16\0\0\0`), png]);
}

describe("a decoded picture", () => {
  test.each<[string, () => Promise<Blob>]>([
    ["PNG", () => stripes(64, 32, "red").convertToBlob()],
    ["WebP", () => stripes(64, 32, "red").convertToBlob({ type: "image/webp" })],
    ["photo taken with the camera turned", turnedJpeg],
    ["GIF that is larger than it says", async () => new Blob([wideGif])],
    ["bitmap with rows from the top", async () => new Blob([downwardBmp])],
    ["AVIF", async () => new Blob([bytesOf(atob(smallAvif))])],
    ["icon", async () => iconOf(await stripes(48, 32, "red").convertToBlob())],
  ])("has the size that its header told: %s", async (_name, make) => {
    const part = await make();
    const load = async () => part;
    // Neither the path nor the empty type names a format, so the bytes alone have to tell it.
    const { dimensions } = await probeImageHeader("picture", "", load);
    const image = await acquireDecodedImage("picture", "", load);
    // A missing image gives undefined sides, which don't equal the header's numbers, so it fails
    // here too.
    expect(dimensions).toEqual({ width: image?.width, height: image?.height });
  });

  test("is a photo as the sensor saw it, since documents turn its frame", async () => {
    const photo = await acquireDecodedImage("photo", "image/jpeg", turnedJpeg);
    // Turning the photo while decoding would swap the sides to 32 × 64, and a document that turns
    // the frame would then turn it twice.
    expect(photo).toMatchObject({ width: 64, height: 32 });
  });

  test("is refused before it is decoded when it would fill the memory", async () => {
    const png = await stripes(1, 1, "red").convertToBlob();
    // Two big-endian numbers of four bytes: "u0" is 117 × 256 + 48 = 30,000.
    const hugeSize = bytesOf("\0\0u0\0\0u0");
    // Bytes 16 to 23 of a PNG hold its width and height. The pixel data still belongs to a single
    // pixel, so the expected count of 900,000,000 can come only from the header.
    const load = async () => new Blob([png.slice(0, 16), hugeSize, png.slice(24)]);
    await expect(acquireDecodedImage("picture", "image/png", load)).rejects.toMatchObject({
      metric: "image-pixels",
      observed: 30_000 ** 2,
    });
  });

  test("is fetched and decoded once for all that show it at about the same size", async () => {
    let fetches = 0;
    const load = async () => {
      fetches++;
      return stripes(64, 32, "red", "blue").convertToBlob();
    };
    // Probing goes through the same loader, so the count below also shows that the header and the
    // pixels share one fetch.
    await probeImageHeader("picture", "image/png", load);
    const acquire = (targetWidthPx: number, targetHeightPx: number) =>
      acquireDecodedImage("picture", "image/png", load, { targetWidthPx, targetHeightPx });
    // Both requests start before either is done. The smaller one has to receive the very bitmap
    // made for 16 × 8 rather than a second one.
    const [one, other] = await Promise.all([acquire(16, 8), acquire(10, 5)]);
    expect([one?.width, one?.height]).toEqual([16, 8]);
    expect(other).toBe(one);
    expect(fetches).toBe(1);
    // The bitmap of 16 × 8 is too small for this request, so a larger one has to be made. The
    // fetches are not counted again after it.
    expect(await acquire(64, 32)).toMatchObject({ width: 64, height: 32 });
  });

  test("is reduced by a worker when it is large, which a damaged one leaves alive", async () => {
    const photo = await stripes(2048, 1024, "red", "blue").convertToBlob();
    const acquire = (part: Blob) =>
      acquireDecodedImage("photo", "image/png", async () => part, {
        targetWidthPx: 16,
        targetHeightPx: 8,
      });
    // The first 33 bytes are the PNG's signature (8) and header chunk (25): the size can be read,
    // but there are no pixels. Both run at once, and allSettled waits for the good one although
    // the other rejects.
    const [damaged, whole] = await Promise.allSettled([
      acquire(photo.slice(0, 33)),
      acquire(photo),
    ]);
    expect(damaged.status).toBe("rejected");
    expect(whole).toMatchObject({ value: { width: 16, height: 8 } });
  });

  test("is whole although its file lacks its end", async () => {
    const png = await stripes(4, 4, "red").convertToBlob();
    // The closing chunk of a PNG takes 12 bytes and holds no pixels, so the picture's data is
    // still complete.
    const load = async () => png.slice(0, -12);
    expect((await acquireDecodedImage("cut.png", "image/png", load))?.width).toBe(4);
  });

  test("is drawn anew at each size when it is an SVG, also a compressed one", async () => {
    const svg = new Blob([
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 1"><path d="M0 0h1v1H0z" fill="red"/></svg>`,
    ]);
    // The packed bytes keep the plain SVG type below, so the compression has to be noticed from
    // the content.
    const packed = new Response(svg.stream().pipeThrough(new CompressionStream("gzip"))).blob();
    // The viewBox is twice as wide as high, so a width of 8 needs a height of 4, more than the
    // target asks for.
    const target = { targetWidthPx: 8, targetHeightPx: 1 };
    const image = await acquireDecodedImage("a.svg", "image/svg+xml", () => packed, target);
    const context = canvas(8, 4);
    // Drawn without a size, so that a bitmap made too small would leave row 3 empty instead of
    // being stretched over it.
    context.drawImage(image!, 0, 0);
    expect(row(context, 3)).toBe("rrrr....");
  });

  test("is whole when it is an SVG that says nothing of its size", async () => {
    // The squares cover 800 × 800. A browser's default of 300 × 150 would lie within the red one,
    // so blue appears only if the extent is taken from the shapes.
    const svg = `<svg xmlns="http://www.w3.org/2000/svg"><path d="M0 0h400v400H0z" fill="red"/><path d="M400 0h400v400H400z" fill="blue"/></svg>`;
    const target = { targetWidthPx: 8, targetHeightPx: 4 };
    const load = async () => new Blob([svg]);
    const image = await acquireDecodedImage("a.svg", "image/svg+xml", load, target);
    const context = canvas(8, 4);
    context.drawImage(image!, 0, 0, 8, 4);
    expect(row(context, 3)).toBe("rrrrbbbb");
  });

  test.each([
    ["in its style", `style="fill: red; width: 40px; height: 20px" viewBox="0 0 4 2"`, false],
    ["behind a comment that speaks of another", `width="40" height="20"`, false],
    ["as a share of its room", `width="100%" style="max-width: 9px" viewBox="0 0 300 150"`, true],
  ])("has the size that an SVG states %s", async (_name, attributes, fillsRoom) => {
    // The comment holds a tag with a viewBox of its own. Taking the first "<svg" in the text would
    // find that one.
    const before = `<?xml version="1.0"?><!-- <svg viewBox="0 0 1 1"> --><!DOCTYPE svg>`;
    const svg = `${before}<svg xmlns="http://www.w3.org/2000/svg" ${attributes}><path d="M0 0h1v1"/></svg>`;
    const drawn = await drawSvg(new Blob([svg]), {});
    // A percentage has no pixels, so the natural size comes from the viewBox there, and max-width
    // must not pass for a width. In the first case the style's 40 × 20 wins over the viewBox of 4
    // × 2.
    const natural = fillsRoom ? { width: 300, height: 150 } : { width: 40, height: 20 };
    expect(drawn).toMatchObject({ fillsRoom, natural });
  });

  test("has text without serifs when it is an SVG in a missing font that has none", async () => {
    // Gives all bytes of the rendered text as one string, so two fonts count as equal only if
    // every pixel agrees.
    const pixelsIn = async (family: string, weight = "bold") => {
      const text = `<text y="20" font-size="20" style="font-family: ${family}; font-weight: ${weight}">Serif</text>`;
      const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="60" height="30">${text}</svg>`;
      const image = await acquireDecodedImage(
        "a.svg",
        "image/svg+xml",
        async () => new Blob([svg]),
      );
      const context = canvas(60, 30);
      context.drawImage(image!, 0, 0);
      return context.getImageData(0, 0, 60, 30).data.join();
    };
    const plain = await pixelsIn("Arial, 'Liberation Sans', sans-serif");
    const isPlain = async (family: string, weight?: string) =>
      (await pixelsIn(family, weight)) === plain;
    expect(await isPlain("'Unheard Grotesk'")).toBe(true);
    // The reference is bold while this text asks for normal weight, so they agree only if "Black"
    // in the family's name makes the text bold.
    expect(await isPlain("'Unheard Black'", "normal")).toBe(true);
    // The quotes are written as entities because the attribute itself stands in double quotes.
    // This family names a generic font of its own, so the plain one must not replace it.
    expect(await isPlain("&quot;Unheard Roman&quot;, fantasy")).toBe(false);
  });

  test("has its own letters when it is an SVG that is written in another encoding", async () => {
    const pixelsOf = async (encoding: string, encode: (text: string) => BlobPart) => {
      const text = `<text y="20" font-size="20">é</text>`;
      const svg = `<?xml version="1.0" encoding="${encoding}"?><svg xmlns="http://www.w3.org/2000/svg" width="20" height="30">${text}</svg>`;
      const part = async () => new Blob([encode(svg)]);
      // The encoding is part of the path, which keeps the three drawings apart as different
      // pictures.
      const image = await acquireDecodedImage(`${encoding}.svg`, "image/svg+xml", part);
      const context = canvas(20, 30);
      context.drawImage(image!, 0, 0);
      return context.getImageData(0, 0, 20, 30).data.join();
    };
    // A Blob stores strings as UTF-8, so the text needs no conversion here.
    const inUtf8 = await pixelsOf("utf-8", (text) => text);
    // "é" becomes the single byte 0xE9, which is invalid in UTF-8 before "<", so only the declared
    // encoding gives the letter.
    expect(await pixelsOf("iso-8859-1", (text) => bytesOf(text))).toBe(inUtf8);
    // The mark in front tells the byte order, since a Uint16Array stores its numbers in the order
    // of the machine.
    const inUtf16 = (text: string) => Uint16Array.from(`\ufeff${text}`, (one) => one.charCodeAt(0));
    expect(await pixelsOf("utf-16", inUtf16)).toBe(inUtf8);
  });

  test("needs a codec when it is a TIFF, and tells its failures from others", async () => {
    const size = "\x01\0\0\x03\0\0\0\x01\0\x04\0\0\x01\x01\0\x03\0\0\0\x01\0\x04\0\0";
    const tiff = new Blob([bytesOf(`MM\0*\0\0\0\x08\0\x02${size}`)]);
    // Turns a rejection into a value to inspect. If decoding succeeded, the result would fail the
    // checks below.
    const failure = (options?: DecodeOptions) =>
      decodeImageBlob(tiff, options).catch((error) => error);
    expect(isImageFormatUnavailable(await failure(), "tiff")).toBe(true);
    const cause = new Error("Unknown compression");
    const codec = { render: () => Promise.reject(cause) };
    // With a codec at hand, its own error has to be kept as the cause under another code, so that
    // a broken file isn't taken for a missing codec.
    expect(await failure({ tiff: codec })).toMatchObject({ code: "ooxml-tiff-decode", cause });
  });
});

/**
 * Shares of the picture's sides. Positive values cut off, negative ones add an empty margin.
 */
const uncropped = { l: 0, t: 0, r: 0, b: 0 };

// With l = -0.25 the box shows 1.25 widths of the picture, so 10 pixels hold a margin of 2 and a
// picture of 8. Flipping turns the box with its margin, which then lies on the right.
test.each<[string, Partial<typeof uncropped>, HostTransform, string]>([
  ["whole", {}, {}, "rrrrrbbbbb"],
  ["in the right four fifths", { l: -0.25 }, {}, "..rrrrbbbb"],
  ["in its middle only", { l: 0.25, r: 0.25 }, {}, "rrrrrbbbbb"],
  ["mirrored, margin and all", { l: -0.25 }, { flipH: true }, "bbbbrrrr.."],
  ["upside down", { r: 0.5 }, { rotation: 180 }, "rrrrrrrrrr"],
  ["not at all when the crop leaves nothing", { l: 0.5, r: 0.5 }, {}, ".........."],
])("a picture is shown %s", (_name, crop, transform, expected) => {
  const context = canvas(10, 4);
  const image = stripes(40, 8, "red", "blue");
  drawCroppedImage(context, image, { ...uncropped, ...crop }, 0, 0, 10, 4, { transform });
  expect(row(context, 2)).toBe(expected);
});

test("what effects add lies around the picture's rectangle, and a crop cuts it off", () => {
  const image = stripes(120, 40, "blue", "red", "blue");
  // Marks the red middle as the picture itself; the blue on both sides stands for what an effect
  // added.
  setContentFrame(image, { x: 40, y: 0, width: 40, height: 40 });
  const context = canvas(12, 4);
  // The crop takes half of the frame's 40 pixels, not of the bitmap's 120. The remaining 20 red
  // ones fill the box, and the blue is gone.
  drawCroppedImage(context, image, { ...uncropped, l: 0.5 }, 4, 0, 4, 4);
  expect(row(context, 2)).toBe("....rrrr....");
  // Without a crop the frame's 40 pixels land on 4, and the blue sides are scaled alike, 4 pixels
  // each beyond the box.
  drawCroppedImage(context, image, undefined, 4, 0, 4, 4);
  expect(row(context, 2)).toBe("bbbbrrrrbbbb");
});

test.each<[string, TiledPicture, string]>([
  ["as they are", {}, "rrbbrrbbrrbb"],
  ["mirrored by turns", { tile: { flip: "x" } }, "rrbbbbrrrrbb"],
  ["of a cropped picture", { srcRect: { ...uncropped, l: 0.5, r: -0.5 } }, "bb..bb..bb.."],
])("tiles repeat %s", (_name, fill, expected) => {
  const image = stripes(4, 4, "red", "blue");
  const context = canvas(12, 8);
  // At 96 dpi, 96 / 72 units per point make one unit per pixel, so tiles are 4 × 4. The crop's 0.5
  // and -0.5 cancel out and keep that width: blue first, then two empty pixels.
  const tiles = planPictureTiles(fill, image, { width: 12, height: 8 }, 96 / 72);
  expect(paintPictureTiles(context, image, fill.srcRect, tiles!, 0, 0)).toBe(true);
  // Row 6 lies in the second row of tiles, so it also shows that they repeat downwards.
  expect(row(context, 6)).toBe(expected);
});

describe("the cache", () => {
  // At four bytes a pixel, a side of 32 takes 4 KiB.
  const bitmap = (side: number) => createImageBitmap(canvas(side, side).canvas);
  const kibibyte = 1024;

  test("closes what it gives up only when no paint needs it any more", async () => {
    const cache = new DecodedImageCache();
    const endFirst = cache.lease(5 * kibibyte);
    const endSecond = cache.lease(64 * kibibyte);
    const first = await cache.acquire("first", () => bitmap(32));
    const second = await cache.acquire("second", () => bitmap(32));
    // Two bitmaps take 8 KiB, more than the 5 of the first lease. The entry is dropped, but its
    // bitmap stays open for the paints under way.
    expect([cache.has("first"), first?.width]).toEqual([false, 32]);
    endFirst();
    // Ending a lease twice must count once. Otherwise the second call could end the other lease
    // and close the bitmap too early.
    endFirst();
    expect([cache.retainedLimit, first?.width]).toEqual([64 * kibibyte, 32]);
    // Somebody paints at any time while the reader scrolls.
    const endThird = cache.lease(64 * kibibyte);
    // The third lease began after the entry was dropped, so it can't need that bitmap and must not
    // delay its closing.
    endSecond();
    expect([first?.width, second?.width]).toEqual([0, 32]);
    endThird();
  });

  test("keeps a bitmap while one of its entries is left", async () => {
    const cache = new DecodedImageCache();
    const source = await cache.acquire("source", () => bitmap(32));
    // A second key for the same bitmap, as when an effect changes nothing. Dropping one entry must
    // not close what the other still gives out.
    await cache.acquire("unchanged by its effects", async () => source);
    // 5 KiB have room for one bitmap of 4 KiB but not for two.
    cache.lease(5 * kibibyte)();
    await cache.acquire("source", () => bitmap(32));
    expect(source?.width).toBe(32);
  });

  test("leaves a bitmap to whoever holds it", async () => {
    const cache = new DecodedImageCache();
    const image = await cache.acquire("first", () => bitmap(32));
    const letGo = cache.hold(image!);
    // A limit of one byte drops the entry at once, and no lease remains. Only the hold keeps the
    // bitmap open, until it is let go.
    cache.lease(1)();
    expect([cache.has("first"), image?.width]).toEqual([false, 32]);
    letGo();
    expect(image?.width).toBe(0);
  });

  test("tries again after a failure", async () => {
    const cache = new DecodedImageCache();
    // If the rejected promise stayed under its key, the next request would get the same failure
    // without trying.
    await expect(cache.acquire("a", () => Promise.reject(new Error("Offline")))).rejects.toThrow();
    expect(await cache.acquire("a", () => bitmap(1))).toBeDefined();
  });
});

describe("a pass over a picture's pixels", () => {
  test("recolours from dark to light", async () => {
    // Black has luminance 0 and takes the first colour, white has 1 and takes the second, so the
    // result is pure blue and red.
    const image = await createImageBitmap(stripes(4, 1, "black", "white"));
    const recoloured = await transformImagePixels(image, (pixels) =>
      applyDuotone(pixels, "0000FF", "FF0000"),
    );
    const context = canvas(4, 1);
    context.drawImage(recoloured, 0, 0);
    expect(row(context, 0)).toBe("bbrr");
  });

  test("may enlarge it, and keeps the picture's place when the result is reduced", async () => {
    const image = await createImageBitmap(stripes(4, 4, "red"));
    // The new pixels are 16 × 8 and the target halves them, so the frame has to shrink with them,
    // from 6, 2, 4, 4 to 3, 1, 2, 2.
    const grown = await transformImagePixels(
      image,
      () => ({
        data: new Uint8ClampedArray(16 * 8 * 4),
        width: 16,
        height: 8,
        frame: { x: 6, y: 2, width: 4, height: 4 },
      }),
      { targetWidthPx: 8, targetHeightPx: 4 },
    );
    expect([grown.width, grown.height]).toEqual([8, 4]);
    expect(contentFrameOf(grown)).toEqual({ x: 3, y: 1, width: 2, height: 2 });
  });
});
