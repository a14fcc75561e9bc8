/*
 * Makes groups of bare shapes and checks when `tableMarkup` takes them for a table and how it
 * scales them. `shape` fills in a member and its table mark; `tableOf` puts the members in a group
 * space of 100 by 100, shown in a frame of 200 by 300.
 */
import { expect, test } from "vitest";
import { ArtProperties, artProperty } from "../office-art/art-properties.ts";
import { artType } from "../office-art/art-records.ts";
import type { ArtRect, ArtShape } from "../office-art/art-shapes.ts";
import { tableMarkup } from "./table-markup.ts";

function shape(facts: Partial<ArtShape>, isTable = false): ArtShape {
  // One stored property: two bytes of id, then four of value.
  const data = new DataView(new ArrayBuffer(6));
  data.setUint16(0, artProperty.tableSwitches, true);
  data.setUint32(2, isTable ? 1 : 0, true);
  const record = { type: artType.properties, instance: 1, version: 3 };
  return {
    id: 1,
    kind: 1,
    flipH: false,
    flipV: false,
    isDeleted: false,
    isBackground: false,
    isConnector: false,
    properties: new ArtProperties([{ ...record, data: new Uint8Array(data.buffer) }]),
    ...facts,
  };
}

function tableOf(cells: readonly ArtRect[]) {
  const shapes = cells.map((childAnchor) => shape({ childAnchor }));
  const group = { space: { left: 0, top: 0, right: 100, bottom: 100 }, shapes };
  const frame = { left: 0, top: 0, width: 200, height: 300 };
  const surroundings = { schemeColor: () => undefined, pictureAt: () => undefined };
  return tableMarkup(shape({ group }, true), frame, surroundings, () => undefined);
}

test("a group that calls itself a table is one only where its members lie as cells do", () => {
  const sideBySide = [
    { left: 0, top: 0, right: 50, bottom: 100 },
    { left: 50, top: 0, right: 100, bottom: 100 },
  ];
  const table = tableOf(sideBySide);
  expect(table?.name).toBe("a:tbl");
  const [grid, row] = table?.children ?? [];
  // The group is shown twice as wide as it was drawn, and three times as high.
  expect(grid?.children[0]?.attributes.get("w")).toBe("100");
  expect(row?.attributes.get("h")).toBe("300");
  // Edges at 0, 50 and 100 make two places in one row, but the four cells claim five, as the one
  // from 0 to 100 takes two.
  const oneOverAnother = sideBySide.map((cell) => ({ ...cell, right: 100 }));
  expect(tableOf([...oneOverAnother, ...sideBySide])).toBeUndefined();
  // Each would add a row and a column to a table of a hundred million cells.
  const scattered = Array.from({ length: 10_000 }, (_, at) => ({
    left: at * 2,
    top: at * 2,
    right: at * 2 + 1,
    bottom: at * 2 + 1,
  }));
  // This gives 20,000 edges each way, so the group is turned down before its cells are placed.
  expect(tableOf(scattered)).toBeUndefined();
});
