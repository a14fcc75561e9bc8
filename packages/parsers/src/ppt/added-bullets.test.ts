/*
 * Checks how added bullets are read from records and what they do to a paragraph. The same three
 * samples, a picture, a number and none, pass through both readers, with the words that each
 * expects around them. The last test hands such bullets to paragraphMarkup directly.
 */
import { expect, test } from "vitest";
import { type AddedBullet, readAddedBullets, readLevelBullets } from "./added-bullets.ts";
import { paragraphMarkup } from "./format-markup.ts";
import { pptType } from "./ppt-records.ts";

const record = (...words: readonly number[]) => ({
  type: pptType.addedBullets,
  instance: 0,
  version: 0,
  data: new Uint8Array(Uint16Array.from(words).buffer),
});
const noMore = [0, 0];
const picture = [0, 0x80, 2, ...noMore];
/**
 * The mask's low word comes first, so 0x380 sets bits 23, 24 and 25: no picture (0xffff), numbered
 * (1), then scheme 3 and start 5.
 */
const number = [0, 0x380, 0xffff, 1, 3, 5, ...noMore];
const open = [0, 0, ...noMore];
const expected = [{ picture: 2 }, { numbering: { scheme: 3, start: 5 } }, undefined];

test("pictures and numbers are read for texts, and for the levels of a master", () => {
  const languages = [0, 0];
  const all = [picture, number, open];
  expect(readAddedBullets(record(...all.flatMap((one) => [...one, ...languages])))).toEqual(
    expected,
  );
  expect(readLevelBullets(record(3, ...all.flat()), false)).toEqual(expected);
  const named = all.flatMap((one, level) => [level, ...one]);
  expect(readLevelBullets(record(3, ...named), true)).toEqual(expected);
});

test("a paragraph keeps the picture of its level until it takes a sign instead", () => {
  const dot = { link: "dot", mimeType: "image/png", storedBytes: 1, read: () => new Uint8Array() };
  const sources = {
    fonts: [],
    schemeColor: () => undefined,
    schemeHex: () => undefined,
    bulletPictures: [dot],
  };
  const below = { paragraph: { hasBullet: true }, added: { picture: 0 } };
  const bulletOf = (added?: AddedBullet) =>
    paragraphMarkup("a:pPr", { bulletSize: 80 }, below, sources, { added }).children.at(-1)?.name;
  // Undefined inherits the picture from below, while an empty object ends it.
  expect(bulletOf()).toBe("a:buBlip");
  expect(bulletOf({})).toBe("a:buChar");
});
