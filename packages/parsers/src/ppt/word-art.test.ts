/*
 * Packs two properties of a shape into bytes by hand, has word art markup made from them, and
 * checks the warp, the words and the colour of the result.
 */
import { expect, test } from "vitest";
import { ArtProperties, artProperty } from "../office-art/art-properties.ts";
import { artType } from "../office-art/art-records.ts";
import type { ArtShape } from "../office-art/art-shapes.ts";
import { wordArtMarkup } from "./word-art.ts";

test("word art keeps its words, in the colour that the shape is filled with", () => {
  const text = new Uint8Array([...new TextEncoder().encode("Hi")].flatMap((byte) => [byte, 0]));
  // Two entries of six bytes each, a number and a value, and then the text that the first of them
  // announces.
  const data = new Uint8Array(12 + text.length);
  const view = new DataView(data.buffer);
  // With the high bit set, the value is not the property itself but the length of its data after
  // the entries.
  view.setUint16(0, artProperty.wordArtText | 0x8000, true);
  view.setUint32(2, text.length, true);
  view.setUint16(6, artProperty.fillColor, true);
  // Red is the lowest byte here, so 0x0000ff is expected as FF0000 below.
  view.setUint32(8, 0x0000ff, true);
  data.set(text, 12);
  const record = { type: artType.properties, instance: 2, version: 3, data };
  const arched: ArtShape = {
    ...{ id: 1, kind: 144, flipH: false, flipV: false, isDeleted: false, isBackground: false },
    ...{ isConnector: false, properties: new ArtProperties([record]) },
  };
  const surroundings = { schemeColor: () => undefined, linkPicture: () => undefined };
  const [frame, paragraph] = wordArtMarkup(arched, surroundings)?.children ?? [];
  expect(frame?.children[0]?.attributes.get("prst")).toBe("textArchUp");
  const [letters, words] = paragraph?.children[0]?.children ?? [];
  expect(words?.text).toBe("Hi");
  expect(letters?.children[0]?.children[0]?.attributes.get("val")).toBe("FF0000");
});
