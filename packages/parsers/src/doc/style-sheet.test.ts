/*
 * Lays out stored style sheets byte by byte, reads them with `StoredStyles`, and hands the markup
 * to `StyleSheet` to check the result. The helpers nest: `style` puts its parts into `counted`
 * blocks, and a test sets the facts of the whole list before its styles. A style's number is its
 * place in that list, so the order of the `style` calls decides what the expectations refer to.
 */
import { expect, test } from "vitest";
import { StreamBytes } from "../compound/stream-bytes.ts";
import { StyleSheet } from "../docx/styles/style-sheet.ts";
import { plainTheme, standardColorMap } from "../drawing/theme.ts";
import { StoredStyles } from "./style-sheet.ts";

/**
 * The low byte comes first: 0xffe becomes 0xfe, 0x0f.
 */
const word = (value: number) => [value & 0xff, value >> 8];
const counted = (bytes: readonly number[]) => [...word(bytes.length), ...bytes];
const long = (bytes: readonly number[]) => [...word(bytes.length), 0, 0, ...bytes];

/** `parts` of a table style are its table, its paragraphs and its letters. */
function style(
  kind: number,
  basis: number,
  parts: readonly (readonly number[])[],
  purpose = 0xffe,
) {
  // These are ten bytes, which is why both tests state 10 as the place where the name begins. Kind
  // 1 on basis 0xfff gives 0xfff1.
  const facts = [...word(purpose), ...word(kind | (basis << 4)), ...word(parts.length), 0, 0, 0, 0];
  const name = [...word(1), 0x41, 0, 0, 0];
  return counted([
    ...facts,
    ...name,
    ...parts.flatMap((part) => [...counted(part), ...part.slice(0, part.length % 2)]),
  ]);
}

const names = { font: () => undefined, author: () => undefined, characterStyle: () => undefined };
const colors = { scheme: plainTheme.colors, colorMap: standardColorMap };

test("a heading is one in every language, and is found by the name that its author sees", () => {
  const facts = [...word(1), ...word(10), ...Array(16).fill(0)];
  const stored = [...counted(facts), ...style(1, 0xfff, [[0, 0], []], 2)];
  const styles = new StoredStyles(new StreamBytes(Uint8Array.from(stored)));
  const sheet = new StyleSheet(styles.markup(names), "styles", colors);
  expect(sheet.nameOf("0")).toBe("heading 2");
  expect(sheet.paragraphStyleNamed("A")).toBe("0");
});

test("reads what lies below all styles, and what a table style says of some cells", () => {
  // One hint of four bytes stands behind the 20 fixed bytes and a word, so the defaults begin at
  // 26.
  const facts = [...word(4), ...word(10), 0, 0, ...word(1), ...Array(12).fill(0), 4, 0, 0, 0, 0, 0];
  // Letters of 12 points; 6 points behind each paragraph.
  const defaults = [...long([0x43, 0x4a, 24, 0]), ...long([0x14, 0xa4, 120, 0])];
  const bold = [0x35, 0x08, 1];
  // The value is a word for the place, here 1 for the first row, and then modifiers of its own.
  const firstRow = [0x85, 0xca, 2 + bold.length, 1, 0, ...bold];
  const stored = [
    ...counted([...facts, ...defaults]),
    ...style(1, 0xfff, [[0, 0], bold]),
    // Turns over what the style below it says.
    ...style(1, 0, [
      [1, 0],
      [0x35, 0x08, 0x81],
    ]),
    ...style(3, 0xfff, [[], [2, 0], firstRow]),
    ...style(2, 0xfff, [bold]),
  ];
  const styles = new StoredStyles(new StreamBytes(Uint8Array.from(stored)));
  const sheet = new StyleSheet(styles.markup(names), "styles", colors);
  expect(sheet.defaultRun.fontSize).toBe(12);
  expect(sheet.defaultParagraph).toMatchObject({ spaceAfter: { points: 6 } });
  expect(sheet.defaultParagraph.widowControl).not.toBe(false);
  expect([sheet.paragraphStyle("0").run.bold, sheet.paragraphStyle("1").run.bold]).toEqual([
    true,
    false,
  ]);
  // A bold style of letters turns over what their paragraph's style says.
  const isBold = (paragraph: number, letters?: number) => styles.isOn(paragraph, 0x0835, letters);
  // Style 1 is off, since 0x81 turns over the bold of style 0. Style 3 is bold, so it turns style
  // 0 off and style 1 on.
  expect([isBold(1), isBold(0, 3), isBold(1, 3)]).toEqual([false, false, true]);
  expect(sheet.tableStyle("2").parts.get("firstRow")?.run).toEqual({ bold: true });
});
