// Numbers of drawing markup in the units of the records. Both editions of the format
// are read: fractions as thousandths of a per cent or with "%", lengths as EMU or with
// a unit.

import type { TileCorner } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { attribute, numberAttribute, type XmlElement } from "../xml/xml-element.ts";

const emuPerUnit: ReadonlyMap<string, number> = new Map([
  ["in", 914_400],
  ["cm", 360_000],
  ["mm", 36_000],
  ["pt", EMU_PER_POINT],
  ["pc", 12 * EMU_PER_POINT],
  ["pi", 12 * EMU_PER_POINT],
]);

/** Reads a share, of which 1 is the whole. */
export function readFraction(text = ""): number | undefined {
  const [, amount = "", sign] = /^([^%]*)(%?)$/.exec(text.trim()) ?? [];
  const value = amount === "" ? Number.NaN : Number(amount);
  const isKnown = Math.abs(value) <= Number.MAX_SAFE_INTEGER;
  return isKnown ? value / (sign ? 100 : 100_000) : undefined;
}

export function fractionAttribute(
  element: XmlElement | undefined,
  name: string,
): number | undefined {
  return readFraction(attribute(element, name));
}

/** Reads an angle in degrees. */
export function angleAttribute(element: XmlElement | undefined, name: string): number | undefined {
  const value = numberAttribute(element, name);
  return value === undefined ? undefined : value / 60_000;
}

export function emuAttribute(element: XmlElement | undefined, name: string): number | undefined {
  const value = numberAttribute(element, name);
  if (value !== undefined) return value;
  const text = attribute(element, name)?.trim() ?? "";
  const factor = emuPerUnit.get(text.slice(-2));
  const amount = Number(text.slice(0, -2));
  return factor === undefined || !Number.isFinite(amount) ? undefined : amount * factor;
}

export function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}

const corners = ["tl", "t", "tr", "l", "ctr", "r", "bl", "b", "br"] as const;

/** Where tiles begin, and what stays in place when a shadow is stretched. */
export function readCorner(element: XmlElement): TileCorner | undefined {
  return oneOf(attribute(element, "algn"), corners);
}

/** Twentieths of a point divide badly; records read better without the last digits. */
export function roundPoints(points: number): number {
  return Math.round(points * 10_000) / 10_000;
}

/** The text when it is one of the known words. */
export function oneOf<const Word extends string>(
  text: string | undefined,
  words: readonly Word[],
): Word | undefined {
  return words.find((word) => word === text);
}

/** The same direction in degrees from 0 to 360. */
export function wholeTurnsOff(angle: number): number {
  return ((angle % 360) + 360) % 360;
}
