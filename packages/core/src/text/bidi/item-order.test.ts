/*
 * Checks the ordering of items on lines short enough to work out by hand. Each piece carries its
 * own marks, and the shared options read them back, so a test states its whole input in the list
 * of pieces. Expected orders list the items' indices from left to right, while cells show the
 * levels from which such an order follows. The isolating options extend the plain ones, which lets
 * one test compare both on the same line.
 */
import { describe, expect, test } from "vitest";
import {
  type BidiItemOptions,
  bidiItemCells,
  hasRtlItems,
  isRtlAmbiguousCharacter,
  reorderBidiItems,
} from "./item-order.ts";

interface Piece {
  readonly text?: string;
  readonly tab?: boolean;
  readonly marked?: boolean;
  readonly arabicDigits?: boolean;
}

const tab: Piece = { tab: true };
const isTab = (piece: Piece) => piece.tab === true;
const pieces = (...texts: (string | Piece)[]) =>
  texts.map((text) => (typeof text === "string" ? { text } : text));

const lineOptions: BidiItemOptions<Piece> = Object.freeze({
  isTab,
  isRtlMarked: (piece: Piece) => piece.marked === true,
  digitsAsAN: (piece: Piece) => piece.arabicDigits === true,
  isRtlAmbiguous: isRtlAmbiguousCharacter,
  preserveRtlNumericCS: true,
  directionFromAnyOdd: true,
});
const isolatingOptions: BidiItemOptions<Piece> = Object.freeze({
  ...lineOptions,
  // In a right-to-left line only the answer "ltr" sets a piece apart, so unmarked pieces are
  // isolated there and marked ones are not. Neighbours that are set apart share one isolate.
  isolateDirection: (piece: Piece) => (piece.marked ? "rtl" : "ltr"),
  isolateRequiresUniformSlices: true,
});

describe("the full order", () => {
  test("a tab parts the directions around it", () => {
    const items = pieces("abc", tab, "אבג");
    expect(reorderBidiItems(items, false, { isTab })).toEqual({
      order: [0, 1, 2],
      rtl: [false, false, true],
    });
    expect(reorderBidiItems(items, true, { isTab }).order).toEqual([2, 1, 0]);
  });

  test("cells are the runs of equal levels, digits of Arabic text among them", () => {
    // The space stands between Latin and Hebrew and takes the line's level 0, so the first cell
    // has three units.
    expect(bidiItemCells(pieces("ab אב"), false, {})).toEqual([
      { parentIndex: 0, startUTF16: 0, endUTF16: 3, level: 0 },
      { parentIndex: 0, startUTF16: 3, endUTF16: 5, level: 1 },
    ]);
    const digits = pieces("abc ", { text: "12", arabicDigits: true });
    // Arabic digits get level 2 even in a left-to-right line. That level is even, so the item
    // still keeps its place.
    expect(bidiItemCells(digits, false, lineOptions).map(({ level }) => level)).toEqual([0, 2]);
    expect(reorderBidiItems(digits, false, lineOptions).order).toEqual([0, 1]);
  });

  test("a separator between the digits of marked text stays in the number", () => {
    const marked = [{ text: "1,000", marked: true }];
    const levels = (preserveRtlNumericCS: boolean) =>
      bidiItemCells(marked, true, { ...lineOptions, preserveRtlNumericCS }).map(
        ({ level }) => level,
      );
    // The mark would turn the comma right-to-left. With digits on both sides it keeps its own
    // class instead and joins them at level 2; otherwise it stands at level 1 and cuts the number
    // in three.
    expect(levels(true)).toEqual([2]);
    expect(levels(false)).toEqual([2, 1, 2]);
  });

  test("an isolate keeps its text together, unless it runs both ways", () => {
    const items = pieces("אב ", "x", " 12", " אב");
    expect(reorderBidiItems(items, true, isolatingOptions).order).toEqual([3, 1, 2, 0]);
    const mixed = pieces("אב ", "x א 12", " אב");
    expect(reorderBidiItems(mixed, true, isolatingOptions)).toEqual(
      reorderBidiItems(mixed, true, lineOptions),
    );
  });

  test("only right-to-left text or a mark asks for an order", () => {
    expect(hasRtlItems(pieces("abc", tab, "123"))).toBe(false);
    expect(hasRtlItems(pieces("abc א"))).toBe(true);
    // The digit alone would not ask for an order; the mark does.
    expect(hasRtlItems([{ text: "1", marked: true }], lineOptions)).toBe(true);
  });
});
