// Which face a family of a deck is really drawn with: one that the deck brings along,
// one that stands in for a font of the office applications, or one of the machine. Only
// faces of the office applications have metrics that lines can be built on.

import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import { fontWeightFromName } from "@orvane/core/fonts/family-weight";
import { isFamilyInstalled } from "@orvane/core/fonts/installed-family";
import { localRouteKey } from "@orvane/core/fonts/local-font-faces";
import { standInFamilies } from "@orvane/core/fonts/stand-in-fonts";
import type { OfficeFontRoute, SlidePaintContext } from "../slide-paint-context.ts";
import { resolveFontFamily } from "./font-family.ts";
import {
  resolveProfileWeight,
  type SlideFaceMetrics,
  slideFaceMetrics,
} from "./slide-face-metrics.ts";

export const genericFamilies: ReadonlySet<string> = new Set([
  "serif",
  "sans-serif",
  "monospace",
  "cursive",
  "fantasy",
  "system-ui",
]);

export interface SlideFaceRoute {
  /** The name that the author used. */
  readonly authoredFamily: string;
  /** The deck brings the face along. */
  readonly embedded: boolean;
  readonly officeRoute?: OfficeFontRoute | undefined;
}

export function embeddedFaceKey(family: string, weight: number, italic: boolean): string {
  return `${family.toLowerCase()}:${weight}:${italic ? "italic" : "normal"}`;
}

export function officeRouteKey(family: string, weight: number, italic: boolean): string {
  return localRouteKey(family, weight, italic ? "italic" : "normal");
}

export function authoredFamilyOf(family: string, context: SlidePaintContext): string {
  return context.embeddedFontAuthoredFamilies?.get(family) ?? family;
}

export function routeSlideFace(
  family: string,
  bold: boolean,
  italic: boolean,
  context: SlidePaintContext,
): SlideFaceRoute {
  const { embeddedFontAuthoredFamilies, embeddedFontTuples, officeFontRoutes } = context;
  const authoredFamily = authoredFamilyOf(family, context);
  const embedded = embeddedFontAuthoredFamilies?.has(family) ?? false;
  const weight = bold || fontWeightFromName(authoredFamily) === 700 ? 700 : 400;
  if (
    !officeFontRoutes ||
    embeddedFontTuples?.has(embeddedFaceKey(authoredFamily, weight, italic))
  ) {
    return { authoredFamily, embedded };
  }
  const routedWeight = resolveProfileWeight(authoredFamily, bold, italic);
  const officeRoute = officeFontRoutes.get(officeRouteKey(authoredFamily, routedWeight, italic));
  return { authoredFamily, embedded, officeRoute };
}

/** The fonts that come along for some of them are cut alike, as are those that machines have. */
function isOfficeInstalledFamily(family: string, context: SlidePaintContext): boolean {
  const { officeInstalledFamilies: installed } = context;
  if (!installed) return false;
  return (
    installed.has(normalizeFamilyKey(family)) ||
    standInFamilies(family).length > 0 ||
    isFamilyInstalled(family)
  );
}

/** Nothing for faces that must be measured on the canvas. */
export function lineMetricFor(
  family: string,
  bold: boolean,
  italic: boolean,
  context: SlidePaintContext,
): SlideFaceMetrics | undefined {
  if (genericFamilies.has(family)) return undefined;
  const resolved = resolveFontFamily(family, context);
  const { authoredFamily, embedded, officeRoute } = routeSlideFace(resolved, bold, italic, context);
  const isOfficeFace =
    officeRoute !== undefined || (!embedded && isOfficeInstalledFamily(authoredFamily, context));
  return isOfficeFace ? slideFaceMetrics(authoredFamily, bold, italic) : undefined;
}
