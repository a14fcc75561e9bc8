// The font families for the text of a metafile, and whether the machine has the face that
// the file names.

import type { Context2d } from "../../canvas/context-2d.ts";
import { cjkLanguageOfCharset } from "../../fonts/cjk-language.ts";
import { cssFamilyList, cssString } from "../../fonts/css-family.ts";
import type { FaceNames } from "../../fonts/face-names.ts";
import { normalizeFamilyKey } from "../../fonts/family-key.ts";
import {
  eastAsianFamilies,
  fallbackFamilies,
  familyList,
  genericFamilyOf,
} from "../../fonts/family-stack.ts";
import { findFontMetricProfiles } from "../../fonts/metric-profiles.ts";
import { standInFamilies } from "../../fonts/stand-in-fonts.ts";
import { withLoadedFaces } from "./loaded-faces.ts";
import type { LogicalFont } from "./logical-font.ts";

export type GenericFamily = "serif" | "sans-serif" | "monospace" | "cursive" | "fantasy";

const FAMILY_MASK = 0xf0;
const genericFamilies = new Map<number, GenericFamily>([
  [0x10, "serif"],
  [0x20, "sans-serif"],
  [0x30, "monospace"],
  [0x40, "cursive"],
  [0x50, "fantasy"],
]);

type FamilyFacts = Pick<LogicalFont, "face" | "pitchAndFamily">;

/**
 * The high four bits name a family and win when they are listed; otherwise the low two bits, then
 * the face name, decide. So 0x31 gives monospace through 0x30, 0x01 gives monospace through its
 * pitch, and 0x02 is left to the name.
 */
export function genericFamily({ face, pitchAndFamily }: FamilyFacts): GenericFamily {
  const named = genericFamilies.get(pitchAndFamily & FAMILY_MASK);
  if (named) return named;
  const isFixedPitch = (pitchAndFamily & 3) === 1;
  return isFixedPitch ? "monospace" : genericFamilyOf(face);
}

/** Symbols that are drawn as ordinary text take this one. */
export function symbolGenericFamily(font: LogicalFont): GenericFamily {
  // With no family bits set, neither the pitch nor the name is asked.
  return (font.pitchAndFamily & FAMILY_MASK) !== 0 ? genericFamily(font) : "serif";
}

export function authoredFamilyList(
  { face, charset }: LogicalFont,
  generic: GenericFamily,
  fontFamilies?: FaceNames,
): string {
  // An empty face adds no name, so the list then begins with the fallbacks.
  const names = face === "" ? [] : [face, ...standInFamilies(face)];
  // The same face under its English name.
  const known = findFontMetricProfiles(face)[0]?.family;
  // Keys are compared in normalized form, so a mere difference in spelling does not list the face
  // twice.
  if (known && normalizeFamilyKey(known) !== normalizeFamilyKey(face)) names.push(known);
  const language = cjkLanguageOfCharset(charset);
  const eastAsian = eastAsianFamilies(language, generic);
  // Fallbacks go last, because CSS takes the first family that has the character.
  names.push(...fallbackFamilies(generic, eastAsian, language !== undefined));
  return familyList(withLoadedFaces(names, fontFamilies), generic);
}

const missingFace = cssString("__ooxml_wmf_missing_face_control_5b2e__");

/** A face that is missing, or lacks the text, gives way to the same font as no face at all. */
export function faceDraws(
  context: Context2d,
  face: string,
  text: string,
  fontFamilies?: FaceNames,
): boolean {
  // Leaves its font set on the context, so callers must set their own again before they draw. The
  // large size makes small differences between fonts show in the numbers.
  const measure = (families: string) => {
    context.font = `1000px ${families}`;
    const metrics = context.measureText(text);
    return [
      metrics.width,
      metrics.actualBoundingBoxAscent,
      metrics.actualBoundingBoxDescent,
      metrics.actualBoundingBoxLeft,
      metrics.actualBoundingBoxRight,
    ];
  };
  const control = measure(`${missingFace}, serif`);
  const families = cssFamilyList(withLoadedFaces([face], fontFamilies));
  // Same tail as the control list, so any difference in the measures can come only from the face
  // being tested.
  const own = measure(`${families}, ${missingFace}, serif`);
  // One differing measure is enough, since two fonts may share a width and still differ in their
  // boxes.
  return own.some((value, index) => !Object.is(value, control[index]));
}
