// The rules of newer programs: shades, bars and icons that follow the values of the cells, as
// the markup of newer files tells them, and tests that older programs know as formulas.

import type { CellChange, CellTest, ConditionalRule } from "@orvane/core/models/workbook";
import { plainTheme } from "../drawing/theme.ts";
import { CellColors } from "../xlsx/cell-colors.ts";
import { readScale } from "../xlsx/conditional-formats.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readChange } from "./rule-looks.ts";
import { type Palette, paletteColor, rgbHex } from "./xls-colors.ts";
import { firstText } from "./xls-formulas.ts";
import type { XlsGlobals } from "./xls-globals.ts";
import { RecordReader } from "./xls-records.ts";
import type { TextEdition } from "./xls-text.ts";

export interface NewerRule {
  readonly rule?: ConditionalRule;
  readonly test?: CellTest;
  readonly change?: CellChange;
}

const ruleKind = { scale: 3, bar: 4, icons: 6 } as const;
const parameterBytes = 16;

export function readNewerRule(
  reader: RecordReader,
  { edition, palette }: Pick<XlsGlobals, "edition" | "palette">,
): NewerRule {
  const kind = reader.u8();
  reader.skip(1);
  const [formulaBytes, secondBytes] = [reader.u16(), reader.u16()];
  const lookBytes = reader.u32();
  const look = new RecordReader({ data: reader.bytes(lookBytes), rest: [] });
  if (lookBytes === 0) reader.skip(2);
  const formula = reader.bytes(formulaBytes);
  reader.skip(secondBytes);
  // When the rule is active, and its place among others.
  reader.skip(reader.u16());
  reader.skip(3);
  const template = reader.u16();
  reader.skip(1);
  const parameters = new RecordReader({ data: reader.bytes(parameterBytes), rest: [] });
  const scale = scaleOf(kind, reader, palette);
  const rule = scale && readScale(scale, new CellColors(plainTheme, undefined));
  if (rule) return { rule };
  const test = testOf(template, parameters, formula, edition);
  return test ? { test, change: readChange(look, palette) } : {};
}

/** What an older rule tests for newer programs, behind the number of that rule. */
export function readStandIn(
  reader: RecordReader,
  formula: Uint8Array,
  edition: TextEdition,
): CellTest | undefined {
  reader.skip(1);
  const template = reader.u8();
  reader.skip(3);
  const hasLook = reader.u8() !== 0;
  if (hasLook) reader.skip(reader.u32() || 2);
  return reader.u8() === parameterBytes ? testOf(template, reader, formula, edition) : undefined;
}

const texts = ["containsText", "notContainsText", "beginsWith", "endsWith"];

function testOf(
  template: number,
  parameters: RecordReader,
  formula: Uint8Array,
  edition: TextEdition,
): CellTest | undefined {
  switch (template) {
    case 0x05: {
      const flags = parameters.u8();
      const [bottom, percent] = [(flags & 0x1) === 0, (flags & 0x2) !== 0];
      return { kind: "top", rank: parameters.u16(), percent, bottom };
    }
    case 0x07:
    case 0x1b:
      return { kind: "duplicates", unique: template === 0x07 };
    case 0x08: {
      const operator = texts[parameters.u16()];
      const text = firstText(formula, edition);
      return operator && text ? { kind: "text", operator, text } : undefined;
    }
    case 0x19:
    case 0x1a:
    case 0x1d:
    case 0x1e:
      return { kind: "average", above: (template & 0x1) !== 0, equal: template > 0x1b };
    default:
      return undefined;
  }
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
