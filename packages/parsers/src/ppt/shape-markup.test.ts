/*
 * Builds shapes by hand from record bytes, passes them to slideShapeMarkup and checks single
 * elements or attributes of the XML that comes back. The shared shape and sources are nearly
 * empty, and a test spreads its own facts over them, so that what it checks follows from the few
 * bytes it adds. Numbers within those bytes are little-endian, as the readers expect them. Tests
 * about a title's text, its frame or its line go through one helper, while the others call
 * slideShapeMarkup themselves.
 */
import { expect, test } from "vitest";
import { MadeElements } from "../compound/made-elements.ts";
import { ArtProperties } from "../office-art/art-properties.ts";
import { artType } from "../office-art/art-records.ts";
import type { ArtShape } from "../office-art/art-shapes.ts";
import { descendant } from "../xml/xml-element.ts";
import { pptType } from "./ppt-records.ts";
import { type ShapeSources, slideShapeMarkup } from "./shape-markup.ts";
import { textKind } from "./text-levels.ts";

const sources: ShapeSources = {
  schemeColor: () => undefined,
  schemeHex: () => undefined,
  pictureAt: () => undefined,
  linkOf: () => undefined,
  soundOf: () => undefined,
  linkRecolored: (picture) => picture,
  // A size of 40 comes out as "4000", because sz counts hundredths of a point.
  levelsOf: () => [{ paragraph: {}, letters: { size: 40 } }],
  fields: { date: undefined, footer: undefined },
  fonts: [],
  made: new MadeElements(1, "slides"),
  addedBullets: [],
  bulletPictures: [],
  outline: [],
  outlineBullets: new Map(),
};

/**
 * The eight bytes before a nested record: version and instance 0, the type with its low byte
 * first, then the size. Type 3999, for one, is 0x0f9f and gives 0x9f, 0x0f. The size has a single
 * byte here, so content must stay below 256 bytes.
 */
const header = (type: number, size: number) => [0, 0, type & 0xff, type >> 8, size, 0, 0, 0];
const titled = [...header(pptType.textHeader, 4), textKind.title, 0, 0, 0];
/**
 * An outer record as already parsed, so its data starts without a header. Property tables override
 * the instance with 1, for their one entry of six bytes: two for the id, four for the value.
 */
const record = (type: number, content: readonly number[]) => ({
  type,
  instance: 0,
  version: 15,
  data: Uint8Array.from(content),
});

const usual: ArtShape = {
  id: 1,
  kind: 1,
  flipH: false,
  flipV: false,
  isDeleted: false,
  isBackground: false,
  isConnector: false,
  properties: new ArtProperties([]),
};

/** A shape with a title's text. */
function drawn(facts: Partial<ArtShape>) {
  // The text is the single letter "A", code 65.
  const title = record(artType.text, [...titled, ...header(pptType.narrowLetters, 1), 65]);
  const markup = slideShapeMarkup({ ...usual, text: title, ...facts }, sources);
  const text = descendant(markup, "p:txBody");
  return {
    line: descendant(markup, "p:spPr", "a:ln"),
    size: descendant(text, "a:lstStyle", "a:lvl1pPr", "a:defRPr")?.attributes.get("sz"),
    frame: descendant(text, "a:bodyPr"),
  };
}

/**
 * The fifth byte of the content is the kind of placeholder; 1 stands for "title".
 */
const title = record(artType.clientData, [...header(pptType.placeholder, 8), 0, 0, 0, 0, 1]);

test("a placeholder that has left its master has the line that it says nothing of", () => {
  // Property 0x0301 with the value 0: the shape names no master, so its look isn't filtered as
  // that of other placeholders is.
  const noMaster = { ...record(artType.properties, [0x01, 0x03, 0, 0, 0, 0]), instance: 1 };
  expect(drawn({ clientData: title }).line).toBeUndefined();
  const properties = new ArtProperties([noMaster]);
  expect(drawn({ clientData: title, properties }).line).toBeDefined();
});

test("a title in a plain box keeps the size that a placeholder has from its master", () => {
  // Without client data the shape is no placeholder and has no master to take a size from, so the
  // levels are written into its own list style.
  expect(drawn({}).size).toBe("4000");
  expect(drawn({ clientData: title }).size).toBeUndefined();
});

test("a picture that stands for a sound leads to it", () => {
  // The object's number is a 32-bit 7, which soundOf receives.
  const clientData = record(artType.clientData, [...header(pptType.embeddedObject, 4), 7, 0, 0, 0]);
  const shape = { ...usual, kind: 75, clientData };
  const markup = slideShapeMarkup(shape, { ...sources, soundOf: (object) => `sound/${object}` });
  const link = descendant(markup, "p:nvPicPr", "p:nvPr", "a:wavAudioFile");
  expect(link?.attributes.get("r:embed")).toBe("sound/7");
});

test("a shape that is filled with the background says so", () => {
  // Property 0x0180, the type of the fill, is 9 here, which means the background.
  const fill = { ...record(artType.properties, [0x80, 0x01, 9, 0, 0, 0]), instance: 1 };
  const markup = slideShapeMarkup({ ...usual, properties: new ArtProperties([fill]) }, sources);
  expect(markup?.attributes.get("useBgFill")).toBe("1");
});

test("a frame whose picture was taken apart into shapes isn't seen", () => {
  // Kind 75 is a picture frame. Unlike the one with a sound, this has no client data.
  expect(slideShapeMarkup({ ...usual, kind: 75 }, sources)).toBeUndefined();
});

test("a table within a group is as wide as its place there", () => {
  const square = (size: number) => ({ left: 0, top: 0, right: size, bottom: size });
  const isTable = { ...record(artType.properties, [0x9f, 0x03, 1, 0, 0, 0]), instance: 1 };
  const table = {
    ...usual,
    properties: new ArtProperties([isTable]),
    childAnchor: square(50),
    group: { space: square(10), shapes: [{ ...usual, childAnchor: square(10) }] },
  };
  // The outer group spans 288 units of 1587.5 EMU, so 457200, over a space of 100. One unit in it
  // is thus 4572 EMU, and the table's 50 make 228600.
  const group = { space: square(100), shapes: [table] };
  const markup = slideShapeMarkup({ ...usual, childAnchor: square(288), group }, sources);
  const grid = descendant(
    markup,
    "p:graphicFrame",
    "a:graphic",
    "a:graphicData",
    "a:tbl",
    "a:tblGrid",
  );
  // The group is half an inch wide, and the table half as wide.
  expect(grid?.children[0]?.attributes.get("w")).toBe("228600");
});

test("a member of a group stands where it says, in whichever way it does", () => {
  const square = (size: number) => ({ left: 0, top: 0, right: size, bottom: size });
  // The top comes first.
  const clientAnchor = record(
    artType.clientAnchor,
    [1, 2, 5, 4].flatMap((side) => [side, 0]),
  );
  // The member has no child anchor, so its client anchor is read in the group's units and isn't
  // scaled to EMU. Its eight bytes are read as 16-bit sides: top 1, left 2, right 5, bottom 4,
  // hence an offset of 2 and 1 and an extent of 3 by 3.
  const group = { space: square(10), shapes: [{ ...usual, clientAnchor }] };
  const markup = slideShapeMarkup({ ...usual, childAnchor: square(10), group }, sources);
  const transform = descendant(markup, "p:sp", "p:spPr", "a:xfrm");
  const places = transform?.children.flatMap(({ attributes }) => [...attributes.values()]);
  expect(places).toEqual(["2", "1", "3", "3"]);
});

test("what a shape doesn't say of its text stays open, and the text turns as it says", () => {
  expect([...drawn({ flipV: true }).frame!.attributes]).toEqual([]);
  // Property 0x0089 with the value 2 picks the half turn, in 60000ths of a degree. The flip alone
  // adds no attribute.
  const turned = { ...record(artType.properties, [0x89, 0, 2, 0, 0, 0]), instance: 1 };
  const { frame } = drawn({ flipV: true, properties: new ArtProperties([turned]) });
  expect([...frame!.attributes]).toEqual([["rot", "10800000"]]);
});

test("a formula has the colours that its slide gives it", () => {
  // Doubles each part to 16 bits, of which the reader keeps the upper byte: 3 becomes 0x0303 and
  // is read as 3 again.
  const wide = (...color: readonly number[]) => color.flatMap((part) => [part, part]);
  // An entry has to fill 44 bytes, or the whole list is refused: 2 for the flag, 6 for the new
  // colour, 4 for the scheme index, 6 for the old colour and 26 of padding.
  const entry = (counts: number, to: readonly number[], scheme: number, from: readonly number[]) =>
    [counts, 0, ...wide(...to), scheme, 0, 0, 0, ...wide(...from)].concat(Array(26).fill(0));
  const entries = [
    ...entry(1, [0, 0, 0], 3, [0, 0, 0]),
    ...entry(1, [1, 2, 3], 0xfe, [255, 0, 0]),
    ...entry(0, [9, 9, 9], 0xfe, [0, 255, 0]),
  ];
  // A header of 12 bytes with the flag 1 and a count of 3, which must match the entries exactly:
  // 12 + 3 * 44 = 144.
  const stored = [1, 0, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, ...entries];
  const clientData = record(artType.clientData, [
    ...header(pptType.recoloring, stored.length),
    ...stored,
  ]);
  const formula = {
    link: "a",
    mimeType: "image/x-wmf",
    storedBytes: 0,
    read: () => new Uint8Array(),
  };
  let colors: unknown;
  const markup = slideShapeMarkup(
    { ...usual, kind: 75, clientData },
    {
      ...sources,
      schemeHex: (index) => (index === 3 ? "FFEE00" : undefined),
      pictureAt: () => formula,
      linkRecolored: (picture, exchange) => {
        colors = Object.fromEntries(exchange);
        return { ...picture, link: "b" };
      },
    },
  );
  // Red is the lowest byte. Index 3 takes FFEE00 from the scheme, giving 0x00eeff; 0xfe is no
  // scheme index, so 1, 2, 3 give 0x030201. The third entry has the flag 0 and is left out.
  expect(colors).toEqual({ 0: 0x00eeff, 255: 0x030201 });
  expect(descendant(markup, "p:blipFill", "a:blip")?.attributes.get("r:embed")).toBe("b");
});
