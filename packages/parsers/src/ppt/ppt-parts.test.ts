/*
 * Runs a stored deck through PptParts and the reader of newer slides, and looks at the slides that
 * come out. Where a case needs a deck that the fixture is not, the test copies its bytes, changes
 * records in place and writes the stream back into the copy. Such changes keep the length of each
 * record, so that the places of all others stay valid. The last tests cover random damage and a
 * very low limit.
 */
import { readFileSync } from "node:fs";
import type { Slide } from "@orvane/core/models/slide";
import { expect, test } from "vitest";
import { compoundFile } from "../compound/compound-file.fixture.ts";
import { CompoundFile } from "../compound/compound-file.ts";
import { artRecords, artType } from "../office-art/art-records.ts";
import { PptxSource } from "../pptx/pptx-source.ts";
import { asSent } from "../source/as-sent.fixture.ts";
import { PptParts } from "./ppt-parts.ts";
import { pptType } from "./ppt-records.ts";

const stored = readFileSync(new URL("./fixtures/plans.ppt", import.meta.url));
/**
 * Spreading runs the reader to its end, so errors of any slide come up here.
 */
const readAll = (bytes: Uint8Array): Slide[] => [
  ...new PptxSource(new PptParts(bytes, 1)).readPieces(0),
];

test("slides have their texts, lists, links, tables, notes, comments and grounds", () => {
  // The deck stores 5760 by 4320 units, each of 1587.5 EMU.
  expect(new PptxSource(new PptParts(stored, 1)).readFrame()).toMatchObject({
    slideCount: 2,
    slideWidth: 9_144_000,
    slideHeight: 6_858_000,
  });
  const [first, second] = asSent(readAll(stored));
  const [title, list, table] = first!.elements;
  const run = { text: "Plans", bold: true, fontSize: 36, color: "AA2200", lang: "en-US" };
  expect(title).toMatchObject({
    textBody: { paragraphs: [{ alignment: "ctr", runs: [run] }] },
  });
  expect(list).toMatchObject({
    textBody: {
      paragraphs: [
        { bullet: { type: "autoNum", numType: "arabicPeriod" }, runs: [{ text: "One" }] },
        { lvl: 1, bullet: { type: "char" }, runs: [{ text: "Sub" }] },
        {
          runs: [
            { text: "Site", hyperlink: { kind: "external", url: "https://example.com/a" } },
            { text: ", third", hyperlink: { kind: "internal", ref: "slide/2" } },
          ],
        },
      ],
    },
  });
  expect(table).toMatchObject({
    type: "table",
    rows: [{ cells: [{ borderB: { color: "888888" } }, { gridSpan: 2 }, {}] }, {}],
  });
  expect(first).toMatchObject({
    notes: "Say this.",
    comments: [{ author: "Ann", text: "Really?", date: "2024-02-03T04:05:06" }],
  });
  expect(second).toMatchObject({ hidden: true, background: { color: "113355" } });
});

test("a deck for readers of 1995 as well shows its later edition, and one for them alone says so", () => {
  const later = CompoundFile.open(stored)!;
  // These streams hold only zeros, as being there is enough: the check for older editions comes
  // before any of them is read.
  const older = {
    "PowerPoint Document": new Uint8Array(9),
    "Current User": new Uint8Array(28),
    "PersistentStorage Directory": new Uint8Array(9),
  };
  const inside = ["PowerPoint Document", "Current User", "Pictures"].map((name) => [
    `PP97_DUALSTORAGE/${name}`,
    later.read(name) ?? new Uint8Array(),
  ]);
  // With the later edition inside, the file is read from that storage, where the stream that marks
  // an older deck is not found.
  expect(readAll(compoundFile({ ...older, ...Object.fromEntries(inside) }))).toHaveLength(2);
  expect(() => readAll(compoundFile(older))).toThrow("older than 1997");
  expect(() => readAll(compoundFile({ PP40: new Uint8Array(9) }))).toThrow("older than 1997");
});

test("a deck brings its fonts along, each in the face that its file tells", () => {
  // A copy, as the fixture is shared by all tests and the stream is written back into these bytes.
  const bytes = new Uint8Array(stored);
  const file = CompoundFile.open(bytes)!;
  const deck = file.read("PowerPoint Document")!;
  // The data of the first record of a type among the direct children; without one the test fails
  // here.
  const inside = (data: Uint8Array, type: number) =>
    [...artRecords(data)].find((record) => record.type === type)!.data;
  const list = inside(
    inside(inside(deck, pptType.document), pptType.environment),
    pptType.fontList,
  );
  const [first, second] = [...artRecords(list)];
  // The second font becomes a file of the first.
  const at = second!.data.byteOffset - deck.byteOffset;
  // A record's header is eight bytes: two for version and instance, two for the type, four for the
  // length. The type thus starts six before the data.
  new DataView(deck.buffer, deck.byteOffset).setUint16(at - 6, pptType.fontFile, true);
  deck.fill(0, at, at + second!.data.length);
  // Byte 27 makes the font italic, and the two after it hold the weight, lowest byte first: 700 is
  // 188 and 2. This must follow the clearing above.
  deck.set([1, 700 & 255, 700 >> 8], at + 27);
  file.overwrite("PowerPoint Document", deck);
  const source = new PptxSource(new PptParts(bytes, 1));
  // The name takes up to 32 UTF-16 units and ends at the first zero. The `s` flag lets the cut run
  // over line breaks in what follows.
  const family = new TextDecoder("utf-16le")
    .decode(first!.data.subarray(0, 64))
    .replace(/\0.*/s, "");
  const [font, ...others] = source.readFrame().embeddedFonts ?? [];
  expect([font, others]).toMatchObject([{ family, weight: 700, style: "italic" }, []]);
  expect(source.readFont(font!.id)).toEqual(new Uint8Array(second!.data));
  expect(source.writtenSigns().has(0x6f22)).toBe(true);
});

test("a cell of a table is filled with the picture that is stored in it", () => {
  const bytes = new Uint8Array(stored);
  const file = CompoundFile.open(bytes)!;
  const deck = file.read("PowerPoint Document")!;
  const view = new DataView(deck.buffer, deck.byteOffset);
  // Goes byte by byte and not by records, so it finds a type at any depth. The result is the place
  // of the type field, two bytes before the length.
  const typeAfter = (type: number, start: number) =>
    deck.findIndex((_, at) => at > start && view.getUint16(at, true) === type);
  // The properties of the first cell follow those of the table.
  const at = typeAfter(artType.properties, typeAfter(artType.thirdProperties, 0)) + 2;
  const size = view.getUint32(at, true);
  // Version 3 in the lowest four bits and instance 3 above them, the instance being the number of
  // properties that follow.
  view.setUint16(at - 4, 0x33, true);
  // Three entries of six bytes take 18, and the rest of the record's data, size - 18, is left for
  // the picture that the second entry announces.
  const properties = [
    [0x0180, 3],
    [0xc186, size - 18],
    [0x01bf, 0x100010],
  ] as const;
  // Each entry is a number of two bytes and a value of four, from the start of the data at `at +
  // 4` on.
  for (const [index, [id, value]] of properties.entries()) {
    view.setUint16(at + 4 + 6 * index, id, true);
    view.setUint32(at + 6 + 6 * index, value, true);
  }
  const picture = at + 4 + 18;
  // One write for two fields: lowest byte first, 0x6e00 lands in version and instance and 0xf01e
  // in the type.
  view.setUint32(picture, 0xf01e6e00, true);
  // The length leaves out the picture's own header of eight bytes.
  view.setUint32(picture + 4, size - 18 - 8, true);
  deck.fill(7, picture + 8, at + 4 + size);
  file.overwrite("PowerPoint Document", deck);
  const parts = new PptParts(bytes, 1);
  const [slide] = [...new PptxSource(parts).readPieces(0)];
  const table = slide!.elements.find((element) => element.type === "table");
  const fill = table?.rows[0]?.cells[0]?.fill;
  expect(fill).toMatchObject({ fillType: "image", mimeType: "image/png", stretch: true });
  const imagePath = fill?.fillType === "image" ? fill.imagePath : "";
  // The record's data begin with 17 bytes that are not part of the picture, so the part is that
  // much shorter.
  expect(parts.read(imagePath)).toEqual(new Uint8Array(size - 18 - 8 - 17).fill(7));
});

test("a slide lacks an empty footer, and a title that of the deck where it is for other slides", () => {
  // Gives the number of elements on the first slide after it was made a title slide that takes its
  // footers from the deck.
  const count = (isForOthers: number, isEmpty = false) => {
    const bytes = new Uint8Array(stored);
    const file = CompoundFile.open(bytes)!;
    const deck = file.read("PowerPoint Document")!;
    const inside = (data: Uint8Array, type: number) =>
      [...artRecords(data)].find((record) => record.type === type)!.data;
    const slide = inside(deck, pptType.slide);
    // Byte 37 tells whether title slides go without the footers of the deck.
    inside(inside(deck, pptType.document), pptType.documentFacts)[37] = isForOthers;
    inside(slide, pptType.slideFacts)[0] = 0;
    // A slide without footers of its own has those of the deck.
    deck[inside(slide, pptType.footers).byteOffset - deck.byteOffset - 6] = 0;
    // The place for lists on the master becomes that for the footer.
    const place = [0xc3, 0x0b, 8, 0, 0, 0, 1, 0, 0, 0, 2];
    // The place is known only by its bytes, so they are searched for in the whole stream; the last
    // of the eleven is the kind that becomes 9.
    const at = deck.findIndex((_, start) =>
      place.every((byte, next) => deck[start + next] === byte),
    );
    deck[at + 10] = 9;
    // Letters of a type that is none are not read.
    if (isEmpty) deck[deck.indexOf(pptType.letters & 0xff, at)] = 0;
    file.overwrite("PowerPoint Document", deck);
    return readAll(bytes)[0]!.elements.length;
  };
  // The title, the list and the table make three. The footer is the fourth, and is missing where
  // title slides lack it or where its text is gone.
  expect([count(0), count(1), count(0, true)]).toEqual([4, 3, 3]);
});

test("a damaged file has an error or slides, and never costs more than a whole one", () => {
  let seed = 7;
  const random = (below: number) => {
    // A fixed seed damages the files in the same way on each run, so a failure can be repeated.
    // The product stays below 2 to the 53rd and is exact.
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  let readable = 0;
  for (let file = 0; file < 300; file += 1) {
    const bytes = new Uint8Array(stored);
    // One to 20 bytes change. The first 512 are spared, as damage to the header of the compound
    // file would mostly end the reading before any record is seen.
    for (let changes = random(20); changes >= 0; changes -= 1)
      bytes[512 + random(bytes.length - 512)] = random(256);
    try {
      readable += readAll(bytes).length > 0 ? 1 : 0;
    } catch (failure) {
      expect(failure).toBeInstanceOf(Error);
      // A RangeError would mean that a read past the end, a huge array or endless recursion got
      // through to the caller.
      expect(failure).not.toBeInstanceOf(RangeError);
    }
  }
  // Without this the test would also pass if every damaged file were refused.
  expect(readable).toBeGreaterThan(50);
});

test("a slide that stands for more than a file may hold says so itself", () => {
  // The tiny scale makes the limit so low that both slides go over it.
  const parts = new PptParts(stored, 1e-4);
  const slides = [...new PptxSource(parts).readPieces(0)];
  expect(slides).toHaveLength(2);
  // The error belongs to each slide; the reader itself must not throw, or the count above would
  // not be reached.
  for (const { parseError, elements } of slides) {
    expect(parseError).toBeTruthy();
    expect(elements).toEqual([]);
  }
});
