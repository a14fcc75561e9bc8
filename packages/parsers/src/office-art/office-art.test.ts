/*
 * Builds the binary records of older office drawings by hand and checks the markup of newer
 * drawings that the readers make of them. Small helpers write numbers, records, properties and
 * shapes as bytes; these are parsed into records, read as shapes and turned into elements, which
 * `markup` flattens into one line for comparison. Shapes are wrapped in a group and the group in a
 * drawing, with a blank shape ahead, because the reader leaves the first shape of a group out of
 * its results. Counts and lengths are stated by the tests themselves, so they have to change along
 * with the content.
 */
import { joinBytes } from "@orvane/core/join-bytes";
import { zlibSync } from "fflate";
import { expect, test } from "vitest";
import { readHex } from "../drawing/colours.ts";
import { readPreset } from "../drawing/geometry.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { rgbMarkup } from "./art-colors.ts";
import { lookMarkup } from "./art-markup.ts";
import { readPictureList } from "./art-pictures.ts";
import { artRecords, artType } from "./art-records.ts";
import { readArtShapes, turnOfShape } from "./art-shapes.ts";
import { bodyMarkup, pictureParts, uprightFrame } from "./shape-parts.ts";

/**
 * Values are little-endian. The setters keep just the low bits, so a negative value such as -1,800
 * is stored as its two's complement; the tests of angles and handles rely on that.
 */
const numbers = (size: 2 | 4, ...values: readonly number[]) => {
  const bytes = new Uint8Array(values.length * size);
  const view = new DataView(bytes.buffer);
  for (const [index, value] of values.entries()) {
    if (size === 2) view.setUint16(index * 2, value, true);
    else view.setUint32(index * 4, value, true);
  }
  return bytes;
};
/**
 * Eight bytes of header stand ahead of the content: the instance above four bits that are set, the
 * type, and the length without the header. The length is taken from the joined data, so records
 * can be nested freely. An instance has twelve bits at most, as a larger one would lose its top in
 * the two bytes.
 */
const record = (type: number, instance: number, ...content: readonly Uint8Array[]) => {
  const data = joinBytes(content);
  return joinBytes([numbers(2, (instance << 4) | 15, type), numbers(4, data.length), data]);
};
const first = (bytes: Uint8Array) => [...artRecords(bytes)][0]!;
/**
 * An entry takes six bytes. Where its id has the bit 0x8000, the value is the length of a list
 * that follows after the entries.
 */
const property = (id: number, value: number) => joinBytes([numbers(2, id), numbers(4, value)]);
/**
 * The kind is stored as the instance of the facts, and `count` as that of the properties. It
 * counts the entries alone and not the lists behind them, which is how a reader can tell where the
 * entries end.
 */
const shape = (kind: number, count: number, ...content: readonly Uint8Array[]) =>
  record(
    artType.shape,
    0,
    record(artType.shapeFacts, kind, numbers(4, 7, 0)),
    record(artType.properties, count, ...content),
  );

/**
 * Attributes and children keep their order, so the expected strings also fix the order in which
 * elements are built.
 */
const markup = ({ name, attributes, children }: XmlElement): string => {
  const facts = [...attributes].map(([key, value]) => ` ${key}=${value}`).join("");
  return `${name}${facts}${children.length > 0 ? `(${children.map(markup).join(" ")})` : ""}`;
};
/**
 * The fixed colour shows that the scheme was asked: a fill of 0x08000004 comes out as 123456.
 */
const surroundings = { schemeColor: () => rgbMarkup("123456"), pictureAt: () => undefined };

test.each([
  ["", 0],
  [" that an older program called an arrow", 100],
])("reads a shape's own outline%s, whose lists count without their headers", (_name, kind) => {
  // Six bytes lead each list: its count, twice, and the size of an item. Three points of eight
  // bytes make the 24 that the property states, though the list takes 30. The first x, 0x80000000,
  // is no coordinate but refers to formula 0.
  const points = joinBytes([numbers(2, 3, 3, 8), numbers(4, 0x80000000, 0, 100, 0, 50, 100)]);
  // A move, two lines at once, a close and the end.
  const segments = joinBytes([numbers(2, 4, 4, 2), numbers(2, 0x4000, 2, 0x6000, 0x8000)]);
  // Adds 5 to property 0x147, which is 20 below. The first x is thus 25 in a space 100 wide, or
  // 25000 in the markup.
  const formulas = joinBytes([numbers(2, 1, 1, 8), numbers(2, 0x2000, 0x147, 5, 0)]);
  // Eight entries, then the three lists in the order of the entries that state their lengths.
  const own = shape(
    ...([kind, 8] as const),
    ...[property(0x142, 100), property(0x143, 100), property(0x147, 20)],
    ...[property(0x8145, 24), property(0x8146, 8), property(0x8156, 8)],
    ...[property(0x181, 0x08000004), property(0x1ff, 0x80000)],
    ...[points, segments, formulas],
  );
  const page = shape(0, 0);
  const drawing = first(record(artType.drawing, 1, record(artType.shapeGroup, 0, page, own)));
  const [read] = readArtShapes(drawing);
  expect(lookMarkup(read!, surroundings).map(markup)).toEqual([
    "a:custGeom(a:pathLst(a:path w=100000 h=100000(a:moveTo(a:pt x=25000 y=0) " +
      "a:lnTo(a:pt x=100000 y=0) a:lnTo(a:pt x=50000 y=100000) a:close)))",
    "a:solidFill(a:srgbClr val=123456)",
    "a:ln(a:noFill)",
  ]);
});

const fromHex = (text: string) =>
  Uint8Array.from(text.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16));
/**
 * Gives the outline alone, which is the first element of a look; fill and line come after it.
 */
const outlineOf = (count: number, ...content: readonly Uint8Array[]) => {
  const group = record(artType.shapeGroup, 0, shape(0, 0), shape(0xfff, count, ...content));
  const [own] = readArtShapes(first(record(artType.drawing, 1, group)));
  return markup(lookMarkup(own!, surroundings)[0]!);
};

test.each([
  ["a preset", "a509"],
  ["a flat one", "0200"],
])("knows %s that a converter retold without the space that it runs over", (_name, height) => {
  const points = "0400040008000000000000000000010000800000000001000080040000800300008004000080";
  const segments = "0400040002000040030000aa0080";
  // The same digits go into two places, so that both change together from case to case.
  const formulas = `0500050008000140c80d47010100012000040100ff7f0100${height}010002000000c80d000000000000${height}00000000`;
  // Both sides of the space are stated as 0. The lengths 32, 8 and 40 again leave out the six
  // bytes ahead of each list.
  const outline = outlineOf(
    6,
    ...[property(0x142, 0), property(0x143, 0), property(0x147, 30_000)],
    ...[property(0x8145, 32), property(0x8146, 8), property(0x8156, 40)],
    ...[points, segments, formulas].map(fromHex),
  );
  // The 30,000 comes out as it went in, because guides of a retold preset are not scaled by
  // `shareOf`.
  const value = "a:avLst(a:gd name=adj1 fmla=val 30000)";
  expect(outline).toBe(`a:prstGeom prst=bentConnector3(${value})`);
});

test.each([
  ["another space than their points need", 90_000],
  ["no space", 0],
])("outlines that state %s fill their shapes", (_name, side) => {
  // The points reach 100 across but 80 down, and each direction is stretched for itself: 50 of 100
  // becomes 50000, and 80 of 80 becomes 100000. Measured against 90,000 the outline would shrink
  // into a corner, and 0 cannot be divided by.
  const points = joinBytes([numbers(2, 3, 3, 8), numbers(4, 0, 0, 100, 0, 50, 80)]);
  const space = [property(0x142, side), property(0x143, side)];
  expect(outlineOf(3, ...space, property(0x8145, 24), points)).toContain(
    "a:lnTo(a:pt x=100000 y=0) a:lnTo(a:pt x=50000 y=100000)",
  );
});

test("a mirrored shape lies on its side by the turn that is stored", () => {
  const frame = { left: 0, top: 0, width: 90, height: 60 };
  // Property 4 holds the turn in 65,536ths of a degree. The flip is laid over the shape after
  // reading, since `shape` has no parameter for it.
  const framed = (degrees: number) => {
    const turned = shape(1, 1, property(4, degrees * 65_536));
    const group = record(artType.shapeGroup, 0, shape(0, 0), turned);
    const [own] = readArtShapes(first(record(artType.drawing, 1, group)));
    return uprightFrame({ ...own!, flipV: true }, frame).width;
  };
  // At 45 degrees the sides are swapped, so 90 by 60 becomes 60 wide; at 315 they stay. If the
  // mirrored angle were used, 45 would count as 315 and the two results would change places.
  expect([45, 315].map(framed)).toEqual([60, 90]);
});

/**
 * The link is what appears as `r:embed` in the expected markup; the bytes are not looked at.
 */
const skyAt = () => ({
  link: "sky",
  mimeType: "image/png",
  storedBytes: 0,
  read: () => new Uint8Array(),
});

test("a picture has the ground, line and shadow that it says it has, and no others", () => {
  const looks = (...switches: readonly Uint8Array[]) => {
    const own = shape(75, 1 + switches.length, property(0x104, 1), ...switches);
    const group = record(artType.shapeGroup, 0, shape(0, 0), own);
    const [picture] = readArtShapes(first(record(artType.drawing, 1, group)));
    const sources = { ...surroundings, pictureAt: skyAt };
    const frame = { left: 0, top: 0, width: 9, height: 9 };
    const [, properties] = pictureParts("p", picture!, frame, sources);
    // Leaves out the two children that come first, so that the list is empty unless a switch adds
    // something.
    return properties!.children.slice(2).map(({ name }) => name);
  };
  expect(looks()).toEqual([]);
  // A switch is two bits, sixteen apart: the upper one says that it is stated, the lower one
  // whether it is on. Here 0x100010 turns on the ground, 0x80008 the line and 0x20002 the shadow,
  // while 0x80000 would state that there is no line.
  const all = [property(0x1bf, 0x100010), property(0x1ff, 0x80008), property(0x23f, 0x20002)];
  expect(looks(...all)).toEqual(["a:solidFill", "a:ln", "a:effectLst"]);
});

test("a picture that fills a shape is as transparent as the shape says", () => {
  // Opacity counts up to 65,536, so 0x8000 is one half, or 50000 of 100,000.
  const own = shape(1, 3, property(0x180, 3), property(0x182, 0x8000), property(0x186, 1));
  const group = record(artType.shapeGroup, 0, shape(0, 0), own);
  const [filled] = readArtShapes(first(record(artType.drawing, 1, group)));
  const [, fill] = lookMarkup(filled!, { ...surroundings, pictureAt: skyAt });
  expect(markup(fill!.children[0]!)).toBe("a:blip r:embed=sky(a:alphaModFix amt=50000)");
});

test.each([
  ["stays upright in a turned shape", 0, 0],
  ["turns with its shape where that says so", 0x200020, 1],
])("a picture that fills a shape %s", (_name, switches, turns) => {
  // 0x200020 states the switch and turns it on. With 0 nothing is stated, and the picture stays
  // upright.
  const own = shape(1, 3, property(0x180, 3), property(0x186, 1), property(0x1bf, switches));
  const drawing = first(
    record(artType.drawing, 1, record(artType.shapeGroup, 0, shape(0, 0), own)),
  );
  const look = lookMarkup(readArtShapes(drawing)[0]!, { ...surroundings, pictureAt: skyAt });
  expect(markup(look[1]!)).toBe(`a:blipFill rotWithShape=${turns}(a:blip r:embed=sky a:stretch)`);
});

test("a later record of properties only changes the switches that it states", () => {
  const page = shape(0, 0);
  // Put together here because `shape` writes one record of properties, and this test needs two
  // that share the id 0x1bf.
  const own = record(
    ...([artType.shape, 0] as const),
    record(artType.shapeFacts, 1, numbers(4, 7, 0)),
    // No fill, and then something else about fills.
    record(artType.properties, 1, property(0x1bf, 0x1e000c)),
    record(artType.thirdProperties, 2, property(0x1bf, 0x600000), property(0x1ff, 0x80000)),
  );
  const drawing = first(record(artType.drawing, 1, record(artType.shapeGroup, 0, page, own)));
  // The first value states bit 0x10 and leaves it off, which means no fill. The later one states
  // other bits, so both must be merged bit by bit; if it replaced the first, nothing would say any
  // more that the fill is off.
  const look = lookMarkup(readArtShapes(drawing)[0]!, surroundings).map(markup);
  expect(look.slice(1)).toEqual(["a:noFill", "a:ln(a:noFill)"]);
});

test("unpacks metafiles, and finds pictures that lie in another stream", () => {
  const text = new TextEncoder().encode("a metafile, a metafile");
  const packed = zlibSync(text);
  // The unpacked length comes first, and the packed one after 24 bytes that stay zero. The reader
  // has to get past this header and the 16 bytes before it to reach the packed data.
  const header = joinBytes([
    ...[numbers(4, text.length), new Uint8Array(24)],
    ...[numbers(4, packed.length), Uint8Array.of(0, 0xfe)],
  ]);
  const metafile = record(0xf01a, 0x3d4, new Uint8Array(16), header, packed);
  // Here 33 bytes precede the picture itself, which is just 1, 2, 3.
  const png = record(0xf01e, 0x6e1, new Uint8Array(33), Uint8Array.of(1, 2, 3));
  // The offset comes after 28 bytes. It matters where no record lies inside the entry: the first
  // entry holds its metafile, the second has only its offset.
  const entry = (offset: number, ...inside: readonly Uint8Array[]) =>
    record(artType.pictureEntry, 6, new Uint8Array(28), numbers(4, offset, 0), ...inside);
  const group = record(0xf000, 0, record(artType.pictureStore, 2, entry(0, metafile), entry(5)));
  // Five bytes of padding put the picture where `entry(5)` looks for it.
  const elsewhere = joinBytes([new Uint8Array(5), png]);
  const pictures = readPictureList(first(group), elsewhere);
  expect(pictures.map((picture) => [picture?.mimeType, [...(picture?.read() ?? [])]])).toEqual([
    ["image/x-emf", [...text]],
    ["image/png", [1, 2, 3]],
  ]);
});

test("names patterns by their dots, and keeps others in the colours of the shape", () => {
  // An uncompressed bitmap of eight by eight dots, one bit each. Its header of 40 bytes is
  // followed by two colours, black for 0 and white for 1.
  const bitmap = (rows: readonly number[]) => {
    const header = joinBytes([
      numbers(4, 40, 8, 8),
      numbers(2, 1, 1),
      numbers(4, 0, 32, 0, 0, 2, 0),
    ]);
    const colors = numbers(4, 0, 0xffffff);
    // A row is padded to four bytes, which makes the 32 that the header states; its dots are in
    // the first.
    return joinBytes([header, colors, ...rows.map((row) => numbers(4, row))]);
  };
  const fillWith = (...rows: readonly number[]) => {
    const [picture] = readPictureList(
      first(
        record(
          0xf000,
          0,
          record(artType.pictureStore, 1, record(0xf01f, 0x7a8, new Uint8Array(17), bitmap(rows))),
        ),
      ),
    );
    // Colours keep red in their lowest byte, so 0x0000ff is FF0000. No second colour is stated,
    // and white is expected for it.
    const pattern = shape(1, 2, property(0x180, 1), property(0x181, 0x0000ff));
    const page = shape(0, 0);
    const drawing = first(record(artType.drawing, 1, record(artType.shapeGroup, 0, page, pattern)));
    // A picture from the list gets its link here, as the markup needs one to embed it.
    const pictureAt = () => picture && { ...picture, link: "dots" };
    return markup(lookMarkup(readArtShapes(drawing)[0]!, { ...surroundings, pictureAt })[1]!);
  };
  const colors = ["a:srgbClr val=FF0000", "a:srgbClr val=FFFFFF"];
  // These rows run from the lowest up, and begin elsewhere than usual.
  expect(fillWith(0x08, 0x10, 0x20, 0x40, 0x80, 0x01, 0x02, 0x04)).toBe(
    `a:pattFill prst=dnDiag(a:fgClr(${colors[0]}) a:bgClr(${colors[1]}))`,
  );
  // A hollow square has no name among the patterns, so the bitmap itself is tiled. The colours are
  // reversed because the duotone begins with the dark end: cleared dots are black and take the
  // second colour, set dots the first.
  expect(fillWith(0xff, 0x81, 0x81, 0x81, 0x81, 0x81, 0x81, 0xff)).toBe(
    `a:blipFill(a:blip r:embed=dots(a:duotone(${colors.toReversed().join(" ")})) a:tile)`,
  );
});

test("a gradient runs through all the colours that are listed", () => {
  // Pairs of a colour and its place, where 65,536 is the far end: 0, 32,768 and 65,536 become 0,
  // 50000 and 100000.
  const colors = [0x0000ff, 0x00ff00, 0xff0000].flatMap((color, at) => [color, at * 32_768]);
  const list = joinBytes([numbers(2, 3, 3, 8), numbers(4, ...colors)]);
  const rainbow = shape(
    ...([1, 4] as const),
    ...[property(0x180, 7), property(0x181, 0x0000ff), property(0x18c, 100)],
    ...[property(0x8197, 24), list],
  );
  const page = shape(0, 0);
  const drawing = first(record(artType.drawing, 1, record(artType.shapeGroup, 0, page, rainbow)));
  const fill = lookMarkup(readArtShapes(drawing)[0]!, surroundings)[1]!;
  const stops = fill.children[0]?.children.map(markup);
  expect(stops).toEqual([
    "a:gs pos=0(a:srgbClr val=FF0000)",
    "a:gs pos=50000(a:srgbClr val=00FF00)",
    "a:gs pos=100000(a:srgbClr val=0000FF)",
  ]);
});

test.each([
  ["none at all leads downwards", 0, "5400000", 0],
  ["to the right", -90, "0", 0],
  ["to the right, as others write it", 90, "0", 0],
  ["to the upper right", -45, "18900000", 0],
  ["to the lower right", -135, "2700000", 0],
  ["downwards on the page, in a shape on its side", 0, "0", 90],
])("the angle of a gradient: %s", (_name, angle, expected, rotation) => {
  // Both angles are stored in 65,536ths of a degree, while the markup counts in 60,000ths: 5400000
  // is 90 degrees, or downwards, and 18900000 is 315. In the last case the shape's own 90 degrees
  // are taken off, which leaves 0.
  const shaded = shape(
    ...([1, 3] as const),
    ...[property(0x180, 7), property(0x18b, angle * 65_536), property(4, rotation * 65_536)],
  );
  const drawing = first(
    record(artType.drawing, 1, record(artType.shapeGroup, 0, shape(0, 0), shaded)),
  );
  const fill = lookMarkup(readArtShapes(drawing)[0]!, surroundings)[1]!;
  expect(fill.children.find(({ name }) => name === "a:lin")?.attributes.get("ang")).toBe(expected);
});

test("shapes are mirrored after they have turned, and newer ones before", () => {
  const turned = shape(...([1, 1] as const), property(4, 30 * 65_536));
  const group = record(artType.shapeGroup, 0, shape(0, 0), turned);
  const [found] = readArtShapes(first(record(artType.drawing, 1, group)));
  const turns = [{}, { flipH: true }, { flipV: true }, { flipH: true, flipV: true }].map((flips) =>
    turnOfShape({ ...found!, ...flips }),
  );
  // One flip reverses the direction of the turn, and two cancel each other out.
  expect(turns).toEqual([30, -30, -30, 30]);
});

test.each([
  ["a darker one of the fill", 0x10_80_01_f0, "808000"],
  ["a lighter one of the fill", 0x10_80_02_f0, "FFFF7F"],
  ["one that refers to itself", 0x10_80_01_f5, "FFFFFF"],
])("a second colour: %s", (_name, value, expected) => {
  // The fill is yellow, FFFF00. The 0x80 in the second colour is an amount of 128: darker takes
  // 255 down to 128, which gives 808000, and lighter lifts the 0 of blue to 127, which gives
  // FFFF7F. A colour that refers to itself must end somewhere, and ends as white.
  const shaded = shape(
    ...([1, 3] as const),
    ...[property(0x180, 7), property(0x181, 0x00ffff), property(0x183, value)],
  );
  const drawing = first(
    record(artType.drawing, 1, record(artType.shapeGroup, 0, shape(0, 0), shaded)),
  );
  const [, fill] = lookMarkup(readArtShapes(drawing)[0]!, surroundings);
  const colors = fill!.children[0]!.children.map((stop) =>
    readHex(stop, { scheme: new Map(), colorMap: new Map() }),
  );
  expect(colors).toContain(expected);
});

const arrow: readonly Uint8Array[] = [property(0x147, 10_800), property(0x148, 2_700)];

// Expected corners are percentages of the shape. For the three heads, 7,200 leaves 14,400 of
// 21,600, so heights grow by one half: 9,000 becomes 13,500, or 62.5. The head of the circular
// arrow reaches 112.5, as it may stand out beyond the shape.
test.each([
  ["a trapezoid is narrow below", 8, [], "0,0 100,0 75,100 25,100"],
  [
    ...(["the head of an arrow takes its share of the width", 13] as const),
    ...([arrow, "0,12.5 50,12.5 50,0 100,50 50,100 50,87.5 0,87.5"] as const),
  ],
  [
    ...(["an arrow downwards is one to the right, turned", 67, []] as const),
    "25,0 25,75 0,75 50,100 100,75 75,75 75,0",
  ],
  [
    "an arrow may have three heads",
    182,
    [property(0x147, 7_200), property(0x148, 9_000), property(0x149, 8_100)],
    "50,0 33.333,37.5 41.667,37.5 41.667,62.5 25,62.5 25,50 0,75 25,100 25,87.5 75,87.5 75,100 100,75 75,50 75,62.5 58.333,62.5 58.333,37.5 66.667,37.5",
  ],
  [
    "an arc has its centre where its ends were moved to",
    19,
    [180 * 65_536, 270 * 65_536, 21_600, 21_600].map((value, at) => property(0x147 + at, value)),
    "0,100 0,44.772 44.772,0 100,0 100,100",
  ],
  [
    "an arrow that runs in a circle has a head",
    99,
    [],
    "0,50 0,22.386 22.386,0 50,0 77.614,0 100,22.386 100,50 112.5,50 87.5,75 62.5,50 75,50 75,36.193 63.807,25 50,25 36.193,25 25,36.193 25,50",
  ],
])("%s", (_name, kind, stated, expected) => {
  const page = shape(0, 0);
  const own = shape(kind, stated.length, ...stated);
  const drawing = first(record(artType.drawing, 1, record(artType.shapeGroup, 0, page, own)));
  const [outline] = lookMarkup(readArtShapes(drawing)[0]!, surroundings);
  // The list of paths is looked up by name because guides and a text rectangle can come before it.
  // Only the first path is compared; an arc has a second one for its line.
  const points = outline!.children
    .find(({ name }) => name === "a:pathLst")!
    .children[0]!.children.flatMap(({ children }) => children)
    .map(({ attributes }) => ["x", "y"].map((side) => Number(attributes.get(side)) / 1000).join());
  expect(points.join(" ")).toBe(expected);
});

// Each case gives the stored values, the size of the shape and the leading values expected, still
// in 21,600ths. A bracket three times as tall as wide turns 3,600 into 10,800, since newer files
// measure by the shorter side. A callout's values come out in reverse order.
test.each([
  ["the mouth of a face", 96, [16_000], [1, 1], [-515]],
  ["the point of a line callout", 47, [-5_400, 10_800, -1_800, 4_050], [1, 1], [4_050, -1_800]],
  ["the bend of a tall bracket", 85, [3_600], [1, 3], [10_800]],
  ["the thickness of a wide can's lid", 22, [2_700], [4, 1], [2_700]],
  ["the bend of an elbow line", 34, [4_669], [1, 1], [4_669]],
  ["each bend of a line that has two", 35, [4_669, 27_000], [1, 1], [4_669, 27_000]],
] as const)("%s lies where it was moved", (_name, kind, values, [width, height], expected) => {
  const moved = values.map((value, index) => property(0x147 + index, value));
  const drawing = record(artType.shapeGroup, 0, shape(0, 0), shape(kind, moved.length, ...moved));
  const [own] = readArtShapes(first(record(artType.drawing, 1, drawing)));
  const [outline] = lookMarkup(own!, surroundings, { width, height });
  // Only as many values are compared as are listed, so the callout's other two are left open.
  expect(readPreset(outline!).adjustments.slice(0, expected.length)).toEqual(
    expected.map((value) => Math.round((value / 21_600) * 100_000)),
  );
});

test("text that is centred as a whole stands between both sides as well", () => {
  const page = shape(0, 0);
  const own = shape(1, 1, property(0x87, 4));
  const drawing = first(record(artType.drawing, 1, record(artType.shapeGroup, 0, page, own)));
  const { attributes } = bodyMarkup("a:bodyPr", readArtShapes(drawing)[0]!.properties);
  expect([attributes.get("anchor"), attributes.get("anchorCtr")]).toEqual(["ctr", "1"]);
});

test("text that runs down keeps East Asian letters upright where the shape says so", () => {
  // The four stored values are checked in order, so the position in the expected list is the value
  // itself.
  const flowOf = (value: number) => {
    const group = record(artType.shapeGroup, 0, shape(0, 0), shape(202, 1, property(0x88, value)));
    const [own] = readArtShapes(first(record(artType.drawing, 1, group)));
    return bodyMarkup("a:bodyPr", own!.properties).attributes.get("vert");
  };
  expect([0, 1, 2, 3].map(flowOf)).toEqual(["horz", "eaVert", "vert270", "vert"]);
});
