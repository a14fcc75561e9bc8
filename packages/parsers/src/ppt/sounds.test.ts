/*
 * Builds a small deck from nested byte records and checks that `readSounds` joins its two lists:
 * objects that name a sound by number, and sounds that carry that number as text.
 */
import { expect, test } from "vitest";
import { PptRecord, pptType } from "./ppt-records.ts";
import { readSounds } from "./sounds.ts";

/**
 * The instance sits above the low four bits of the first word, so 2 is written as 0x20, 0.
 */
const record = (type: number, content: readonly number[], instance = 0): number[] => [
  ...[(instance << 4) & 0xff, instance >> 4, type & 0xff, type >> 8],
  ...[content.length & 0xff, content.length >> 8, 0, 0],
  ...content,
];
const object = (id: number, sound: number) =>
  record(pptType.soundObject, [
    ...record(pptType.mediaFacts, [id, 0, 0, 0, 0, 0, 0, 0]),
    ...record(pptType.soundFacts, [sound, 0, 0, 0, 0, 0, 0, 0]),
  ]);

test("an object of the deck has the sound that it names", () => {
  const sound = (id: string, data: number) =>
    record(pptType.sound, [
      ...record(pptType.text, [id.charCodeAt(0), 0], 2),
      ...record(pptType.soundData, [data]),
    ]);
  const document = [
    ...record(pptType.linkList, [...object(5, 2), ...object(6, 9)]),
    ...record(pptType.soundList, [...sound("1", 11), ...sound("2", 22)]),
  ];
  const data = Uint8Array.from(document);
  const sounds = readSounds(new PptRecord({ type: 0, instance: 0, version: 15, data }));
  // Object 6 names sound 9, which isn't listed, so only object 5 is kept.
  expect([...sounds].map(([id, file]) => [id, ...file])).toEqual([[5, 22]]);
});
