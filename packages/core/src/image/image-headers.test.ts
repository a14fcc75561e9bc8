/*
 * Builds tiny picture files byte by byte and checks what readImageHeader makes of them. The
 * helpers stack up: numbers and letters become bytes, bytes become chunks, segments or
 * directories, and these become files that are read through a Blob. The first table looks at size
 * and resolution, the second at the whole header, including whether the picture moves. Files with
 * very many pieces check that the reader gives up instead of walking through them all.
 */
import { expect, test } from "vitest";
import { readImageHeader } from "./image-headers.ts";
import { openPart } from "./part-reader.ts";

type Piece = string | readonly number[];

function bytes(...pieces: Piece[]): number[] {
  // A letter becomes one byte, so strings may hold only characters below 256, such as "\x1a".
  return pieces.flatMap((piece) =>
    typeof piece === "string" ? [...piece].map((letter) => letter.charCodeAt(0)) : [...piece],
  );
}

function u16(value: number): number[] {
  // High byte first: 300 gives 1 and 44.
  return [value >> 8, value & 255];
}

function u32(value: number): number[] {
  return [...u16(value >>> 16), ...u16(value & 0xffff)];
}

function pngChunk(type: string, data: readonly number[]): number[] {
  // The checksum is left at 0, as the header reader steps over it without a check.
  return bytes(u32(data.length), type, data, u32(0));
}

function jpegSegment(code: number, ...data: Piece[]): number[] {
  const content = bytes(...data);
  // The length counts its own two bytes, so "ICC" is announced as 5.
  return [0xff, code, ...u16(content.length + 2), ...content];
}

/** Entries are tag, type and value; rationals lie behind the directory. */
function tiff(entries: readonly (readonly [tag: number, type: number, value: Piece])[]): number[] {
  const rationals: number[] = [];
  const directory = entries.flatMap(([tag, type, value]) => {
    const content = bytes(value);
    // A short number sits at the front of the four-byte field and two zeros fill it up.
    if (type !== 5) return [...u16(tag), ...u16(type), ...u32(1), ...content, 0, 0];
    // Counted from the start of the TIFF: 8 bytes of header, 2 for the count and 12 an entry. With
    // five entries the first rational lies at 70, the second at 78.
    const at = 10 + entries.length * 12 + rationals.length;
    rationals.push(...content);
    return [...u16(tag), ...u16(type), ...u32(1), ...u32(at)];
  });
  return bytes("MM", u16(42), u32(8), u16(entries.length), directory, rationals);
}

const pngStart = bytes(
  [0x89],
  "PNG\r\n\x1a\n",
  pngChunk("IHDR", [...u32(64), ...u32(48), 8, 6, 0, 0, 0]),
);
/**
 * Times 0.0254 metres an inch, these come to about 300 and 150 dots.
 */
const dotsPerMetre = [...u32(11_811), ...u32(5906)];
const jpegStart = [0xff, 0xd8];
const frame = jpegSegment(0xc0, [8, ...u16(48), ...u16(64), 3]);
const scan = [0xff, 0xda];
/**
 * A rational, 300 / 2 = 150. Given per centimetre it becomes 150 * 2.54 = 381 per inch.
 */
const dots150 = [...u32(300), ...u32(2)];
const dots72 = [...u32(72), ...u32(1)];
const level = [64, 48] as const;

// A row without size or dots expects that none is found. Where Exif turns the photo, width and
// height change places, and so do the two resolutions. In the JPEG that claims to be an AVIF, the
// letters "ft" double as the segment's length, 0x6674; the 32 bytes written from there on are
// taken off the filling, so that the true frame follows exactly behind the segment.
test.each<[string, number[], size?: readonly number[], dotsPerInch?: readonly number[]]>([
  [
    "PNG in dots per metre",
    bytes(pngStart, pngChunk("pHYs", [...dotsPerMetre, 1]), pngChunk("IDAT", [])),
    level,
    [300, 150],
  ],
  [
    "PNG that gives only proportions",
    bytes(pngStart, pngChunk("pHYs", [...dotsPerMetre, 0])),
    level,
  ],
  [
    "PNG that gives them behind its pixels",
    bytes(pngStart, pngChunk("IDAT", []), pngChunk("pHYs", [...dotsPerMetre, 1])),
    level,
  ],
  [
    "TIFF in centimetres",
    tiff([
      [256, 3, u16(64)],
      [257, 3, u16(48)],
      [282, 5, dots150],
      [283, 5, dots72],
      [296, 3, u16(3)],
    ]),
    level,
    [381, 183],
  ],
  [
    "TIFF without an absolute unit",
    tiff([
      [282, 5, dots150],
      [283, 5, dots72],
      [296, 3, u16(1)],
    ]),
  ],
  [
    "JPEG whose Exif block follows the frame, and turns it",
    bytes(
      jpegStart,
      frame,
      jpegSegment(0xe2, "ICC"),
      jpegSegment(
        0xe1,
        "Exif\0\0",
        tiff([
          [274, 3, u16(6)],
          [282, 5, dots150],
          [283, 5, dots72],
        ]),
      ),
      scan,
    ),
    [48, 64],
    [72, 150],
  ],
  [
    "JPEG with a density of its own, and stray bytes",
    bytes(
      jpegStart,
      jpegSegment(0xe0, "JFIF\0", [1, 2, 1, ...u16(96), ...u16(120), 0, 0]),
      jpegSegment(0xe1, "Exif\0\0", tiff([[274, 3, u16(1)]])),
      [0x17, 0xff, 0xff, 0x00],
      frame,
      scan,
    ),
    level,
    [96, 120],
  ],
  [
    "JPEG that claims to be a small AVIF",
    bytes(
      jpegStart,
      [0xff, 0xe0],
      "ftypavif",
      [...u32(0), ...u32(20)],
      "ispe",
      [...u32(0), ...u32(8), ...u32(8)],
      Array(0x6674 - 32).fill(0),
      frame,
      scan,
    ),
    level,
  ],
  [
    "JPEG that ends within its frame",
    bytes(jpegStart, [0xff, 0xfe, 0, 12], Array(10).fill(0), frame.slice(0, 6)),
  ],
])("finds size and resolution of a %s", async (_name, part, size, dotsPerInch) => {
  const header = await readImageHeader(openPart(new Blob([new Uint8Array(part)])));
  const { dimensions, resolution } = header;
  // A missing size stays undefined here and so matches a row that gives none.
  expect(dimensions && [dimensions.width, dimensions.height]).toEqual(size);
  expect(resolution && [Math.round(resolution.dpiX), Math.round(resolution.dpiY)]).toEqual(
    dotsPerInch,
  );
});

test("A photo of nothing but empty segments is given up soon", async () => {
  // A sound frame lies behind the segments, so a header without a size shows that the reader
  // stopped before it.
  const segments = Array.from({ length: 100_000 }, () => jpegSegment(0xe5)).flat();
  const read = openPart(new Blob([new Uint8Array([...jpegStart, ...segments, ...frame])]));
  let reads = 0;
  const header = await readImageHeader((offset, length) => {
    reads++;
    return read(offset, length);
  });
  expect(header).toEqual({ format: "jpeg" });
  expect(reads).toBeLessThan(5000);
});

/**
 * The length takes a single byte, so the data must stay below 256 bytes. Odd data gets a zero
 * behind it that the length does not count.
 */
const chunkOf = (type: string, data: Piece): number[] => {
  const content = bytes(data);
  return bytes(type, [content.length, 0, 0, 0], content, content.length % 2 ? [0] : []);
};
const webp = (...chunks: number[][]) => bytes("RIFF", [0, 0, 0, 0], "WEBP", chunks.flat());
/**
 * The last chunk lies behind all frames, so looking for its turn means passing each of them: 9 are
 * passed, 5000 exceed the 4096 pieces allowed.
 */
const frames = (count: number) =>
  Array.from({ length: count }, () => chunkOf("ANMF", [])).concat([chunkOf("EXIF", [])]);
const remarks = (count: number) =>
  bytes([0x21, 0xfe], Array.from({ length: count }, () => [1, 65]).flat(), [0]);
/**
 * The frame of 8 by 8 fits within the screen of 64 by 48, so the screen gives the size.
 */
const gif = (remarked: number) =>
  bytes("GIF89a", [64, 0, 48, 0, 0, 0, 0], remarks(remarked), [0x2c, 0, 0, 0, 0, 8, 0, 8, 0], [0]);
const moving = { dimensions: { width: 64, height: 48 }, isMoving: true };

// In the first row two fields of 14 set bits stand for 16,383 each, and sizes are stored less one.
// The VP8X rows store 63 and 47 for the same reason.
test.each<[string, number[], object]>([
  [
    "a WebP of one colour, which is over at once",
    webp(chunkOf("VP8L", [0x2f, 0xff, 0xff, 0xff, 0x0f, 0, 0, 0])),
    { dimensions: { width: 16_384, height: 16_384 } },
  ],
  [
    "a WebP with some frames",
    webp(chunkOf("VP8X", [2, 0, 0, 0, 63, 0, 0, 47, 0, 0]), ...frames(9)),
    moving,
  ],
  [
    "a WebP with thousands of frames",
    webp(chunkOf("VP8X", [2, 0, 0, 0, 63, 0, 0, 47, 0, 0]), ...frames(5000)),
    {},
  ],
  ["a GIF with some remarks", gif(9), moving],
  ["a GIF whose first frame lies behind thousands of them", gif(5000), {}],
  [
    "a PNG with frames",
    bytes(pngStart, pngChunk("acTL", Array(8).fill(1)), pngChunk("IDAT", [])),
    moving,
  ],
])("what a page has to draw of %s", async (_name, part, known) => {
  const header = await readImageHeader(openPart(new Blob([new Uint8Array(part)])));
  // The whole header is compared, so a row with an empty object allows nothing besides the format.
  expect(header).toEqual({ format: expect.any(String), ...known });
});
