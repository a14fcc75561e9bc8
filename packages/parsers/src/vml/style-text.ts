// The `style` attribute of older vector markup and of web pages: declarations as in style sheets.

import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { entryOf } from "@orvane/core/entry-of";
import type { Frame } from "../drawing/frames.ts";
import { roundPoints, wholeTurnsOff } from "../drawing/measures.ts";

export type StyleText = ReadonlyMap<string, string>;

export function readStyleText(text: string | undefined): StyleText {
  return new Map(
    (text ?? "").split(";").flatMap((declaration) => {
      const colon = declaration.indexOf(":");
      if (colon < 0) return [];
      const name = declaration.slice(0, colon).trim().toLowerCase();
      return [[name, declaration.slice(colon + 1).trim()] as const];
    }),
  );
}

const MOST_AMOUNT = 1e9;

/** Whatever unit stands behind it; none where nobody could draw it. */
export function amountOf(text: string | undefined): number {
  const amount = Number.parseFloat(text ?? "");
  return Math.abs(amount) < MOST_AMOUNT ? amount : 0;
}

/** Degrees, or 65,536ths of one with "fd" behind them. */
export function angleOf(text: string | undefined): number {
  return wholeTurnsOff(amountOf(text) / (text?.endsWith("fd") ? 65_536 : 1));
}

/** Older drawings are mirrored after they have turned, newer ones before. */
export function turnOf(style: StyleText): Pick<Frame, "rotation" | "flipH" | "flipV"> {
  const flip = style.get("flip") ?? "";
  const [flipH, flipV] = [flip.includes("x"), flip.includes("y")];
  const turn = angleOf(style.get("rotation"));
  return { rotation: flipH === flipV ? turn : (360 - turn) % 360, flipH, flipV };
}

const pointsPerUnit: Readonly<Record<string, number>> = {
  px: 0.75,
  pt: 1,
  in: 72,
  cm: 72 / 2.54,
  mm: 7.2 / 2.54,
  pc: 12,
  pi: 12,
  emu: 1 / EMU_PER_POINT,
};

/** A length of the style in EMU, or 0 where it has none. */
export function emuLengthOf(style: StyleText, name: string): number {
  return Math.round((lengthOf(style.get(name)) ?? 0) * EMU_PER_POINT);
}

/** Points; a bare number counts pixels, or as many points as are given. */
export function lengthOf(text: string | undefined, barePt = 0.75): number | undefined {
  const [, amount, unit = ""] = /^([+-]?[\d.]+)\s*([a-z]*)$/i.exec(text?.trim() ?? "") ?? [];
  const factor = unit ? entryOf(pointsPerUnit, unit.toLowerCase()) : barePt;
  const points = Number(amount) * (factor ?? Number.NaN);
  return Math.abs(points) < 1_000_000 ? roundPoints(points) : undefined;
}
