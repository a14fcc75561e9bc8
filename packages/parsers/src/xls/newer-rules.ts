// The rules of newer programs: shades, bars and icons that follow the values of the cells, as
// the markup of newer files tells them, and tests that older programs know as formulas.

import type { CellChange, CellTest, ConditionalRule } from "@orvane/core/models/workbook";
import { plainTheme } from "../drawing/theme.ts";
import { CellColors } from "../xlsx/cell-colors.ts";
import { readScale } from "../xlsx/conditional-formats.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readChange } from "./rule-looks.ts";
import { comparison, PARAMETER_BYTES, templateTest } from "./rule-tests.ts";
import { type Palette, paletteColor, rgbHex } from "./xls-colors.ts";
import type { XlsGlobals } from "./xls-globals.ts";
import { RecordReader } from "./xls-records.ts";

export interface NewerRule {
  readonly rule?: ConditionalRule;
  readonly test?: CellTest;
  readonly change?: CellChange;
}

export const ruleKind = { comparison: 1, scale: 3, bar: 4, icons: 6 } as const;

export function readNewerRule(
  reader: RecordReader,
  { edition, palette }: Pick<XlsGlobals, "edition" | "palette">,
): NewerRule {
  const kind = reader.u8();
  const operator = reader.u8();
  const sizes = [reader.u16(), reader.u16()];
  const lookBytes = reader.u32();
  const look = new RecordReader({ data: reader.bytes(lookBytes), rest: [] });
  if (lookBytes === 0) reader.skip(2);
  const formulas = sizes.filter(Boolean).map((size) => reader.bytes(size));
  // When the rule is active, and its place among others.
  reader.skip(reader.u16());
  reader.skip(3);
  const template = reader.u16();
  reader.skip(1);
  const parameters = new RecordReader({ data: reader.bytes(PARAMETER_BYTES), rest: [] });
  const scale = scaleOf(kind, reader, palette);
  const rule = scale && readScale(scale, new CellColors(plainTheme, undefined));
  if (rule) return { rule };
  const test =
    kind === ruleKind.comparison
      ? comparison(operator, formulas, edition)
      : templateTest(template, parameters, formulas[0], edition);
  return test ? { test, change: readChange(look, palette) } : {};
}

function scaleOf(kind: number, reader: RecordReader, palette: Palette): XmlElement | undefined {
  switch (kind) {
    case ruleKind.scale:
      return scaleMarkup(reader, palette);
    case ruleKind.bar:
      return barMarkup(reader, palette);
    case ruleKind.icons:
      return iconsMarkup(reader);
    default:
      return undefined;
  }
}

function scaleMarkup(reader: RecordReader, palette: Palette): XmlElement {
  reader.skip(3);
  const [pointCount, colorCount] = [reader.u8(), reader.u8()];
  reader.skip(1);
  const points = listOf(pointCount, () => {
    const point = pointMarkup(reader);
    reader.skip(8);
    return point;
  });
  const colors = listOf(colorCount, () => {
    reader.skip(8);
    return colorMarkup(reader, palette);
  });
  return element("x:colorScale", {}, [...points, ...colors]);
}

function barMarkup(reader: RecordReader, palette: Palette): XmlElement {
  reader.skip(3);
  const showValue = (reader.u8() & 0x2) !== 0;
  reader.skip(2);
  const color = colorMarkup(reader, palette);
  return element("x:dataBar", { showValue }, [pointMarkup(reader), pointMarkup(reader), color]);
}

const iconSets = `3Arrows 3ArrowsGray 3Flags 3TrafficLights1 3TrafficLights2 3Signs 3Symbols
3Symbols2 4Arrows 4ArrowsGray 4RedToBlack 4Rating 4TrafficLights 5Arrows 5ArrowsGray 5Rating
5Quarters`.split(/\s+/);

function iconsMarkup(reader: RecordReader): XmlElement {
  reader.skip(3);
  const count = reader.u8();
  const iconSet = iconSets[reader.u8()];
  const flags = reader.u8();
  const points = listOf(count, () => {
    const point = pointMarkup(reader);
    const gte = reader.u8() !== 0;
    reader.skip(4);
    return { ...point, attributes: new Map([...point.attributes, ["gte", gte ? "1" : "0"]]) };
  });
  const [reverse, showValue] = [(flags & 0x4) !== 0, (flags & 0x1) === 0];
  return element("x:iconSet", { iconSet, reverse, showValue }, points);
}

function listOf(count: number, read: () => XmlElement): XmlElement[] {
  return Array.from({ length: count }, read);
}

const pointTypes = [undefined, "num", "min", "max", "percent", "percentile"];

/** One with a formula has no value, and no type that is known. */
function pointMarkup(reader: RecordReader): XmlElement {
  const type = reader.u8();
  const formulaBytes = reader.u16();
  reader.skip(formulaBytes);
  const isStated = formulaBytes === 0 && type !== 2 && type !== 3;
  const val = isStated ? reader.float() : undefined;
  return element("x:cfvo", { type: formulaBytes === 0 ? pointTypes[type] : "formula", val });
}

const colorKind = { palette: 1, rgb: 2, theme: 3 } as const;

function colorMarkup(reader: RecordReader, palette: Palette): XmlElement {
  const kind = reader.u32();
  const value = reader.u32();
  const tint = reader.float();
  const rgb =
    kind === colorKind.rgb
      ? rgbHex(value)
      : kind === colorKind.palette
        ? (paletteColor(palette, value) ?? undefined)
        : undefined;
  return element("x:color", { rgb, theme: kind === colorKind.theme ? value : undefined, tint });
}
