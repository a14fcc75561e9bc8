// What painting a slide depends on beside the slide itself. One record is made for each
// paint and handed to everything that draws.

import type { CjkLanguage } from "@orvane/core/fonts/cjk-language";
import type { NativeRouteProbe } from "@orvane/core/fonts/native-route-probe";
import type { FontNeed } from "@orvane/core/fonts/stand-in-fonts";
import type { PaintedWords } from "@orvane/core/painted-words";

/** A face that is drawn in place of the family that the deck names. */
export interface OfficeFontRoute {
  readonly family: string;
}

export interface FontSubstitution {
  readonly family: string;
  /** Only for text of this script. */
  readonly script?: string | undefined;
}

/** Fonts that come from elsewhere than the machine and the deck. */
export interface SlideFontSources {
  /** What stands in for a family, by the family's `fontFamilyKey`. */
  readonly substitutions?: ReadonlyMap<string, FontSubstitution> | undefined;
  /** Puts registered faces into a CSS list of families. */
  readonly rewriteFamilies?: ((families: string) => string) | undefined;
  /** Fetches the faces that texts need, as long as these can wait. */
  readonly ensure?: ((needs: Iterable<FontNeed>) => Promise<void>) | undefined;
  /** Leads from a family's key to the name of its registered faces. */
  readonly names?: ReadonlyMap<string, string> | undefined;
}

export interface SlidePaintContext {
  /** Device pixels to a unit of the canvas. */
  readonly dpr: number;
  readonly themeMajorFont?: string | undefined;
  readonly themeMinorFont?: string | undefined;
  readonly themeHlinkColor?: string | undefined;
  /** Faces that the deck brings along, by their families' `normalizeFamilyKey`. */
  readonly embeddedFontAliases?: ReadonlyMap<string, string> | undefined;
  /** Leads from such an alias back to the family that the author used. */
  readonly embeddedFontAuthoredFamilies?: ReadonlyMap<string, string> | undefined;
  /** The faces among them, as `embeddedFaceKey` writes them. */
  readonly embeddedFontTuples?: ReadonlySet<string> | undefined;
  /** Routes go by their `officeRouteKey`. */
  readonly officeFontRoutes?: ReadonlyMap<string, OfficeFontRoute> | undefined;
  /** Families of office applications that the machine has, by `normalizeFamilyKey`. */
  readonly officeInstalledFamilies?: ReadonlySet<string> | undefined;
  readonly symbolFaces?: Pick<NativeRouteProbe, "draws" | "segments"> | undefined;
  readonly cjkFallback?: CjkLanguage | undefined;
  readonly words?: PaintedWords | undefined;
  readonly fontSources?: SlideFontSources | undefined;
  /** A line that holds nothing but a tab to a left stop ends there. */
  readonly loneTabAtLeftStop?: boolean | undefined;
}
