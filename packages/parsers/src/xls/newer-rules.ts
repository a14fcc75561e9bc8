// The rules of newer programs: shades, bars and icons that follow the values of the cells, as
// the markup of newer files tells them, and tests that older programs know as formulas.

import type { CellChange, CellTest, ConditionalRule } from "@orvane/core/models/workbook";
import { hexColor } from "../office-art/art-colors.ts";
import { readScale } from "../xlsx/conditional-formats.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readChange } from "./rule-looks.ts";
import { comparison, PARAMETER_BYTES, templateTest } from "./rule-tests.ts";
import { colorKind, type Palette, paletteColor } from "./xls-colors.ts";
import type { XlsGlobals } from "./xls-globals.ts";
import { RecordReader } from "./xls-records.ts";

/**
 * Turns a stored rule into either a finished scale, bar or icon rule, or a test with the change of
 * look it brings. One reader passes through all functions here, so each must take exactly the
 * bytes of its piece before the next begins. Scales are first built as the markup of newer files,
 * so that readScale can interpret both.
 */
type FormulaText = (formula: Uint8Array) => string | undefined;

/**
 * Holds either a rule or a test with its change; with neither, only the priority and the stop flag
 * could be told.
 */
export interface NewerRule {
  readonly rule?: ConditionalRule;
  readonly test?: CellTest;
  readonly change?: CellChange;
  readonly priority: number;
  readonly stopsIfTrue: boolean;
}

export const ruleKind = { comparison: 1, formula: 2, scale: 3, bar: 4, icons: 6 } as const;

export function readNewerRule(
  reader: RecordReader,
  { palette, colors }: Pick<XlsGlobals, "palette" | "colors">,
  textOf: FormulaText,
): NewerRule {
  const kind = reader.u8();
  const operator = reader.u8();
  const sizes = [reader.u16(), reader.u16()];
  const lookBytes = reader.u32();
  const look = new RecordReader({ data: reader.bytes(lookBytes), rest: [] });
  // Two more bytes stand here when the look is empty; without this step, every later field would
  // be read two bytes off.
  if (lookBytes === 0) reader.skip(2);
  // A size of 0 drops out, but a formula without text keeps its place as undefined.
  const formulas = sizes.filter(Boolean).map((size) => textOf(reader.bytes(size)));
  // When the rule is active.
  reader.skip(reader.u16());
  const stopsIfTrue = (reader.u8() & 0x2) !== 0;
  const priority = reader.u16();
  const template = reader.u16();
  reader.skip(1);
  // Taken whole into a reader of its own, so that the scale behind it is found however much
  // templateTest reads.
  const parameters = new RecordReader({ data: reader.bytes(PARAMETER_BYTES), rest: [] });
  const scale = scaleOf(kind, reader, palette, textOf);
  const rule = scale && readScale(scale, colors);
  if (rule) return { rule, priority, stopsIfTrue };
  const [formula] = formulas;
  // Outside comparisons the template goes first, and the plain formula counts only where the
  // template gives no test.
  const test =
    kind === ruleKind.comparison
      ? comparison(operator, formulas)
      : (templateTest(template, parameters) ?? (formula && { kind: "formula", formula }));
  return { priority, stopsIfTrue, ...(test && { test, change: readChange(look, palette) }) };
}

function scaleOf(
  kind: number,
  reader: RecordReader,
  palette: Palette,
  textOf: FormulaText,
): XmlElement | undefined {
  switch (kind) {
    case ruleKind.scale:
      return scaleMarkup(reader, palette, textOf);
    case ruleKind.bar:
      return barMarkup(reader, palette, textOf);
    case ruleKind.icons:
      return iconsMarkup(reader, textOf);
    default:
      return undefined;
  }
}

function scaleMarkup(reader: RecordReader, palette: Palette, textOf: FormulaText): XmlElement {
  reader.skip(3);
  const [pointCount, colorCount] = [reader.u8(), reader.u8()];
  reader.skip(1);
  // All points come before the first colour, each with 8 bytes behind it, while colours have 8
  // bytes in front.
  const points = Array.from({ length: pointCount }, () => {
    const point = pointMarkup(reader, textOf);
    reader.skip(8);
    return point;
  });
  const colors = Array.from({ length: colorCount }, () => {
    reader.skip(8);
    return colorMarkup(reader, palette);
  });
  return element("x:colorScale", {}, [...points, ...colors]);
}

function barMarkup(reader: RecordReader, palette: Palette, textOf: FormulaText): XmlElement {
  reader.skip(3);
  const flags = reader.u8();
  const [minLength, maxLength] = [reader.u8(), reader.u8()];
  // Stored ahead of both points but placed after them in the markup, so it is read before the list
  // is built.
  const color = colorMarkup(reader, palette);
  const showValue = (flags & 0x2) !== 0;
  const direction = flags & 0x1 ? "rightToLeft" : undefined;
  return element("x:dataBar", { showValue, direction, minLength, maxLength }, [
    pointMarkup(reader, textOf),
    pointMarkup(reader, textOf),
    color,
  ]);
}

/**
 * The order is the stored number: 0 is 3Arrows, 8 is 4Arrows and 16 is 5Quarters.
 */
const iconSets = `3Arrows 3ArrowsGray 3Flags 3TrafficLights1 3TrafficLights2 3Signs 3Symbols
3Symbols2 4Arrows 4ArrowsGray 4RedToBlack 4Rating 4TrafficLights 5Arrows 5ArrowsGray 5Rating
5Quarters`.split(/\s+/);

function iconsMarkup(reader: RecordReader, textOf: FormulaText): XmlElement {
  reader.skip(3);
  const count = reader.u8();
  const iconSet = iconSets[reader.u8()];
  const flags = reader.u8();
  const points = Array.from({ length: count }, () => {
    const point = pointMarkup(reader, textOf);
    const gte = reader.u8() !== 0;
    reader.skip(4);
    return { ...point, attributes: new Map([...point.attributes, ["gte", gte ? "1" : "0"]]) };
  });
  // A set bit hides the values here, whereas for bars it shows them: flags of 5 give a reversed
  // set without values.
  const [reverse, showValue] = [(flags & 0x4) !== 0, (flags & 0x1) === 0];
  return element("x:iconSet", { iconSet, reverse, showValue }, points);
}

const pointTypes = [undefined, "num", "min", "max", "percent", "percentile", undefined, "formula"];

function pointMarkup(reader: RecordReader, textOf: FormulaText): XmlElement {
  const type = reader.u8();
  const formulaBytes = reader.u16();
  const formula = formulaBytes > 0 ? textOf(reader.bytes(formulaBytes)) : undefined;
  // A number follows only where no formula does, and never for min (2) or max (3); reading one
  // there would eat into the next field.
  const isStated = formulaBytes === 0 && type !== 2 && type !== 3;
  const val = isStated ? reader.float() : formula;
  // Without its type, a point whose formula has no text can't pass for one that merely lacks a
  // value.
  const isUnknown = formulaBytes > 0 && formula === undefined;
  return element("x:cfvo", { type: isUnknown ? undefined : pointTypes[type], val });
}

function colorMarkup(reader: RecordReader, palette: Palette): XmlElement {
  // All three fields are read whatever the kind, so the reader ends at the same place even for a
  // colour that yields only its tint.
  const kind = reader.u32();
  const value = reader.u32();
  const tint = reader.float();
  const rgb =
    kind === colorKind.rgb
      ? hexColor(value)
      : kind === colorKind.palette
        ? (paletteColor(palette, value) ?? undefined)
        : undefined;
  return element("x:color", { rgb, theme: kind === colorKind.theme ? value : undefined, tint });
}
