// What the Unicode Character Database says of a character: how it takes part in
// mixed-direction text, in cursive joining, in line breaking and in vertical text.

import { bidiClassRuns } from "./bidi-class-data.ts";
import { joiningTypeRuns } from "./joining-type-data.ts";
import { lineBreakRuns } from "./line-break-data.ts";
import { createClassTable } from "./run-table.ts";
import { verticalOrientationRuns } from "./vertical-orientation-data.ts";

/**
 * Classes stand in the order of the bidirectional algorithm's own table. The index is the
 * class code.
 */
export const bidiClasses = [
  "L",
  "R",
  "AL",
  "EN",
  "ES",
  "ET",
  "AN",
  "CS",
  "NSM",
  "BN",
  "B",
  "S",
  "WS",
  "ON",
  "LRE",
  "LRO",
  "RLE",
  "RLO",
  "PDF",
  "LRI",
  "RLI",
  "FSI",
  "PDI",
] as const;
export type BidiClass = (typeof bidiClasses)[number];

const joiningTypes = ["U", "C", "D", "L", "R", "T"] as const;
export type JoiningType = (typeof joiningTypes)[number];

const verticalOrientations = ["U", "R", "Tu", "Tr"] as const;
export type VerticalOrientation = (typeof verticalOrientations)[number];

/** Classes that are resolved before pairs are looked at are not among them. */
const lineBreakClasses = (
  "AK AL AP AS B2 BA BB BK CB CL CM CP CR EB EM EX GL H2 H3 HH HL HY " +
  "ID IN IS JL JT JV LF NL NS NU OP PO PR QU RI SP SY VF VI WJ ZW ZWJ"
).split(" ");

/** These are for those who ask for every character of a text. */
export const bidiClassTable = createClassTable(bidiClassRuns);
const joiningTable = createClassTable(joiningTypeRuns);
const verticalTable = createClassTable(verticalOrientationRuns);
const lineBreakTable = createClassTable(lineBreakRuns);

export function bidiClassOf(codePoint: number): BidiClass {
  return bidiClasses[bidiClassTable(codePoint)[codePoint] ?? 0]!;
}

export function joiningTypeOf(codePoint: number): JoiningType {
  return joiningTypes[joiningTable(codePoint)[codePoint] ?? 0]!;
}

/** Whether the character joins to the one after it. */
export function joinsToNext(codePoint: number): boolean {
  const type = joiningTypeOf(codePoint);
  return type === "D" || type === "L" || type === "C";
}

/** Whether the character joins to the one before it. */
export function joinsToPrevious(codePoint: number): boolean {
  const type = joiningTypeOf(codePoint);
  return type === "D" || type === "R" || type === "C";
}

export function lineBreakClassOf(codePoint: number): string {
  return lineBreakClasses[lineBreakTable(codePoint)[codePoint] ?? 0]!;
}

export function verticalOrientationOf(codePoint: number): VerticalOrientation {
  return verticalOrientations[verticalTable(codePoint)[codePoint] ?? 0]!;
}
