import { describe, expect, test } from "vitest";
import {
  type BidiItemOptions,
  bidiItemCells,
  hasRtlItems,
  isRtlAmbiguousCharacter,
  reorderBidiItems,
} from "./item-order.ts";
import { prepareBidiFastPath } from "./item-order-fast-path.ts";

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
    expect(bidiItemCells(pieces("ab אב"), false, {})).toEqual([
      { parentIndex: 0, startUTF16: 0, endUTF16: 3, level: 0 },
      { parentIndex: 0, startUTF16: 3, endUTF16: 5, level: 1 },
    ]);
    const digits = pieces("abc ", { text: "12", arabicDigits: true });
    expect(bidiItemCells(digits, false, lineOptions).map(({ level }) => level)).toEqual([0, 2]);
    expect(reorderBidiItems(digits, false, lineOptions).order).toEqual([0, 1]);
  });

  test("a separator between the digits of marked text stays in the number", () => {
    const marked = [{ text: "1,000", marked: true }];
    const levels = (preserveRtlNumericCS: boolean) =>
      bidiItemCells(marked, true, { ...lineOptions, preserveRtlNumericCS }).map(
        ({ level }) => level,
      );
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
    expect(hasRtlItems([{ text: "1", marked: true }], lineOptions)).toBe(true);
  });
});

describe("the fast path", () => {
  const options = Object.freeze({ isTab, directionFromAnyOdd: true });

  test.each([
    [pieces("אב", " ", "ab"), [2, 1, 0], [true, false, false]],
    [pieces("אב", " ", "ab", tab, "אב"), [4, 3, 2, 1, 0], [true, false, false, true, true]],
  ])("answers for whole words: %j", (items, order, rtl) => {
    expect(prepareBidiFastPath(items, true, options)).toEqual({ order, rtl });
  });

  test.each([
    ["a space between two Latin words", pieces("אב", "ab", " ", "cd")],
    ["a combining mark", pieces("א\u05b0ב")],
    ["an empty text", pieces("אב", "")],
    ["a bracket", pieces("אב", "(ab")],
  ])("leaves %s to the algorithm", (_name, items) => {
    expect(prepareBidiFastPath(items, true, options)).toBeUndefined();
  });

  test("relies on no option that can change", () => {
    const items = pieces("אב");
    expect(prepareBidiFastPath(items, false, options)).toBeUndefined();
    const changing = { ...options, preserveRtlNumericCS: true };
    expect(prepareBidiFastPath(items, true, changing)).toBeUndefined();
    expect(prepareBidiFastPath(items, true, Object.freeze(changing))).toBeDefined();
  });

  test("never differs from the algorithm", () => {
    const texts = [
      " ",
      "  ",
      "אב",
      "אב ",
      "سل",
      "ab",
      "ab ",
      "a1",
      "אב-1",
      "x $5",
      "5%",
      "אב!",
      "a,b",
      "1,5",
      "a-b 12",
      "\u3000",
    ];
    // A fixed sequence, so that a failure can be seen again.
    let state = 1;
    const next = (below: number) => {
      state = (state * 48271) % 0x7fffffff;
      return state % below;
    };
    let answered = 0;
    for (let round = 0; round < 60_000; round++) {
      const items = Array.from({ length: 1 + next(6) }, (): Piece => {
        if (next(8) === 0) return tab;
        const text = texts[next(texts.length)]!;
        return { text, marked: next(5) === 0, arabicDigits: next(9) === 0 };
      });
      const own = next(2) === 0 ? lineOptions : isolatingOptions;
      const fast = prepareBidiFastPath(items, true, own);
      if (!fast) continue;
      answered += 1;
      expect(fast, JSON.stringify(items)).toEqual(reorderBidiItems(items, true, own));
    }
    expect(answered).toBeGreaterThan(5_000);
  });
});
