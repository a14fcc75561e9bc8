/*
 * Checks how a run of linked text boxes becomes markup, from stored property bytes to the finished
 * element. A helper packs the properties into a record, passes the shape through wordShapeMarkup
 * and returns the text element's name, id and child count. Three boxes cover the first of a row,
 * one that continues it, and one that stands alone.
 */
import { expect, test } from "vitest";
import { ArtProperties, artProperty } from "../office-art/art-properties.ts";
import { artType } from "../office-art/art-records.ts";
import { element } from "../xml/build-element.ts";
import { wordShapeMarkup } from "./drawing-markup.ts";

test("the text of a box goes on in the box that follows it", () => {
  const blocks = [element("w:p")];
  const boxOf = (id: number, stated: readonly (readonly [property: number, value: number])[]) => {
    // Each entry takes six bytes, little-endian: a word for the property and a signed long for its
    // value.
    const data = new Uint8Array(stated.length * 6);
    const view = new DataView(data.buffer);
    for (const [index, [property, value]] of stated.entries()) {
      view.setUint16(index * 6, property, true);
      view.setInt32(index * 6 + 2, value, true);
    }
    const record = { type: artType.properties, instance: stated.length, version: 3, data };
    const isNothing = { flipH: false, flipV: false, isDeleted: false, isBackground: false };
    const shape = { id, kind: 202, isConnector: false, ...isNothing };
    const { children } = wordShapeMarkup(
      { ...shape, properties: new ArtProperties([record]) },
      { left: 0, top: 0, width: 9, height: 9 },
      {
        schemeColor: () => undefined,
        pictureAt: () => undefined,
        textOf: () => (id === 2 ? undefined : blocks),
      },
    );
    // The pattern ignores case because the continuing element is spelled linkedTxbx.
    const text = children.find(({ name }) => /txbx/i.test(name));
    return [text?.name, text?.attributes.get("id"), text?.children.length];
  };
  const { textPlace, nextBox } = artProperty;
  // The upper half of textPlace is the row and the lower half the place in it: 0x40001 gives row
  // 4, place 1. Box 3 names no next box, so its row 5 is left out.
  expect([
    boxOf(1, [
      [textPlace, 0x40000],
      [nextBox, 2],
    ]),
    boxOf(2, [[textPlace, 0x40001]]),
    boxOf(3, [[textPlace, 0x50000]]),
  ]).toEqual([
    ["wps:txbx", "4", 1],
    ["wps:linkedTxbx", "4", 0],
    ["wps:txbx", undefined, 1],
  ]);
});
