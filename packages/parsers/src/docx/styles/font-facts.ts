// The fonts of a run as records have them: for each kind of script the family that holds,
// with references to the theme resolved.

import type { FontFacts, FontSlots, Slots } from "@orvane/core/models/word-text";
import { resolveTypeface, type Theme } from "../../drawing/theme.ts";
import type { FontChoice, RunLook } from "./run-look.ts";

export interface ThemeFonts {
  /**
   * Where the references to theme fonts are looked up.
   */
  readonly theme: Theme;
  /** The languages whose fonts a theme offers for other scripts. */
  readonly eastAsiaLanguage?: string;
  /**
   * Used for complex scripts alone; every other group is resolved with the East Asian language.
   */
  readonly bidiLanguage?: string;
}

/** Where a document says nothing about the size. */
export const DEFAULT_FONT_SIZE = 10;

/**
 * The ends of theme references and the group that each belongs to; Ascii and HAnsi share the Latin
 * one.
 */
const references: ReadonlyMap<string, string> = new Map([
  ["Ascii", "lt"],
  ["HAnsi", "lt"],
  ["EastAsia", "ea"],
  ["Bidi", "cs"],
]);

function themeFamily(choice: FontChoice | undefined, fonts: ThemeFonts): string | undefined {
  // Splits "minorEastAsia" into "minor" and "EastAsia", which then asks the theme for "+mn-ea".
  // Without a reference the script stays empty, no group is found, and the result is undefined.
  const [, set, script = ""] = /^(major|minor)(\w+)$/.exec(choice?.theme ?? "") ?? [];
  const group = references.get(script);
  if (!group) return undefined;
  const language = group === "cs" ? fonts.bidiLanguage : fonts.eastAsiaLanguage;
  return resolveTypeface(fonts.theme, `+${set === "major" ? "mj" : "mn"}-${group}`, language);
}

/**
 * Applies one reader to all four slots, so that the tables in fontFacts have the same keys. The
 * reader must accept a slot without a choice.
 */
function slots<Value>(
  look: RunLook,
  read: (choice: FontChoice | undefined) => Value,
): Slots<Value> {
  return {
    ascii: read(look.ascii),
    highAnsi: read(look.highAnsi),
    eastAsia: read(look.eastAsia),
    complexScript: read(look.complexScript),
  };
}

export function fontFacts(look: RunLook, fonts: ThemeFonts): FontFacts {
  const theme = slots(look, (choice) => themeFamily(choice, fonts) ?? null);
  const direct = slots(look, (choice) => choice?.name ?? null);
  const themePresent = slots(look, (choice) => choice?.theme !== undefined);
  const usesTheme = Object.values(themePresent).includes(true);
  // A theme reference beats a name in the same slot, even one that cannot be resolved: the family
  // is then undefined, and the name does not step in.
  const family = (slot: keyof FontSlots["direct"]) =>
    (themePresent[slot] ? theme[slot] : direct[slot]) ?? undefined;
  const ascii = family("ascii");
  const highAnsi = family("highAnsi");
  const { bold, italic, boldCs, italicCs, fontSize = DEFAULT_FONT_SIZE, kerning } = look;
  // Repeated values are left out: a highAnsi family equal to the ascii one, and a complex script
  // size equal to the main size. With no size stated, a complex script size of 10 is dropped,
  // since the default is 10 too.
  return {
    fontSize,
    fontSizeCs: look.fontSizeCs === fontSize ? undefined : look.fontSizeCs,
    fontFamily: ascii,
    fontFamilyHighAnsi: highAnsi === ascii ? undefined : highAnsi,
    fontFamilyEastAsia: family("eastAsia"),
    fontFamilyCs: family("complexScript"),
    fontSlots: usesTheme ? { direct, theme, themePresent } : undefined,
    fontHint: look.fontHint,
    bold: bold || undefined,
    italic: italic || undefined,
    boldCs: boldCs || undefined,
    italicCs: italicCs || undefined,
    rtl: look.rtl || undefined,
    cs: look.cs || undefined,
    lang: look.lang,
    langEastAsia: look.langEastAsia,
    langBidi: look.langBidi,
    kerning: kerning || undefined,
  };
}
