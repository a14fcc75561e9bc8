/*
 * Checks that a row keeps its deletion and its hidden mark in the `w:trPr` that `tableMarkup`
 * makes, on whichever side the table stands.
 */
import { expect, test } from "vitest";
import { switchOf } from "../docx/word-values.ts";
import { child, childrenOf } from "../xml/xml-element.ts";
import type { RowFormat } from "./row-format.ts";
import { tableMarkup } from "./table-markup.ts";
import { setting } from "./word-markup.ts";

test.each(["left", "center", "right"])(
  "a deleted and hidden row of a table at the %s stays so",
  (side) => {
    const cell = { joining: 0, settings: new Map(), borders: new Map(), margins: new Map() };
    // The widths differ so that aligning has work to do: the row of 300 is moved by 300 in the
    // center and by 600 at the right, and its marks must outlast the copying.
    const rowOf = (width: number): RowFormat => ({
      cells: [{ ...cell, left: 0, right: width }],
      settings: new Map(),
      table: new Map([["jc", setting("jc", side)]]),
    });
    const deletion = new Map([["w:author", "Ann"]]);
    const stored = [
      { format: rowOf(900), cells: [[]] },
      { format: rowOf(300), cells: [[]], deletion, isHidden: true },
    ];
    const rows = childrenOf(tableMarkup(stored, false), "w:tr");
    expect(rows.map((row) => child(child(row, "w:trPr"), "w:del")?.attributes)).toEqual([
      undefined,
      deletion,
    ]);
    expect(rows.map((row) => switchOf(child(row, "w:trPr"), "w:hidden"))).toEqual([
      undefined,
      true,
    ]);
  },
);
