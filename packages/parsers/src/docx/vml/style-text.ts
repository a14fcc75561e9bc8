// The `style` attribute of older vector markup: declarations as in style sheets.

import { roundPoints } from "../word-values.ts";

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

const pointsPerUnit: Readonly<Record<string, number>> = {
  "": 0.75,
  px: 0.75,
  pt: 1,
  in: 72,
  cm: 72 / 2.54,
  mm: 7.2 / 2.54,
  pc: 12,
  pi: 12,
  emu: 1 / 12_700,
};

/** Points; a bare number counts pixels, or the unit that is given. */
export function lengthOf(text: string | undefined, bareUnit = ""): number | undefined {
  const [, amount, unit = ""] = /^([+-]?[\d.]+)\s*([a-z]*)$/i.exec(text?.trim() ?? "") ?? [];
  const factor = pointsPerUnit[(unit || bareUnit).toLowerCase()];
  const points = Number(amount) * (factor ?? Number.NaN);
  return Math.abs(points) < 1_000_000 ? roundPoints(points) : undefined;
}
