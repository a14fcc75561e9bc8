// Which face a family, weight and style come to: one that the document or an office
// application brought along, or whatever the machine draws for the family's name. A
// route is the CSS family list that asks the canvas for that face.

import { type CjkLanguage, regionOfLanguage } from "@orvane/core/fonts/cjk-language";
import { cssString } from "@orvane/core/fonts/css-family";
import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import { standInWeight } from "@orvane/core/fonts/family-weight";
import type { FaceStyle } from "@orvane/core/fonts/font-metric-profile";
import { getOrMake } from "@orvane/core/get-or-make";
import type {
  FaceSource,
  FontRoute,
  FontRouteRequest,
  FontRouteResolver,
  ResolvedFace,
} from "./shaping-records.ts";

export function makeFontRoute(
  familyList: string,
  scope: FontRoute["scope"],
  lang?: string,
): FontRoute {
  return { familyList, scope, fingerprint: `${scope}|${lang ?? ""}|${familyList}`, lang };
}

/** Every word asks for its own, so each is made once. */
const routesInLanguages = new WeakMap<FontRoute, Map<string | undefined, FontRoute>>();

export function pinRouteLanguage(route: FontRoute, lang?: string): FontRoute {
  const known = getOrMake(routesInLanguages, route, () => new Map<string | undefined, FontRoute>());
  return getOrMake(known, lang, () => {
    const { familyList, scope, leastWeight } = route;
    return {
      ...makeFontRoute(familyList, scope, lang),
      ...(leastWeight && { leastWeight }),
    };
  });
}

export function languageFreeRoute(route: FontRoute): FontRoute {
  return route.lang === undefined ? route : pinRouteLanguage(route);
}

export function sameFontRoute(one: FontRoute, other: FontRoute): boolean {
  return one === other || one.fingerprint === other.fingerprint;
}

/** A canvas "px" stands for the unit of the caller's lengths. */
export function routeCanvasFont(
  { familyList, leastWeight = 0 }: FontRoute,
  size: number,
  weight: number,
  style: FaceStyle,
): string {
  return `${style} ${Math.max(weight, leastWeight)} ${size}px ${familyList}`;
}

/** A face that the page's font set holds under a name of its own. */
export interface RegisteredFace {
  readonly requestedFamily: string;
  readonly resolvedFamily: string;
  readonly source: Extract<FaceSource, "embedded" | "local">;
  readonly resourceIdentity?: string;
  readonly weight: number;
  readonly style: FaceStyle;
}

export interface FontRouteSources {
  readonly faces?: readonly RegisteredFace[];
  /** The family and what stands in for it, for text of the region if one is given. */
  readonly familyList: (family: string, region?: CjkLanguage) => string;
  /** Names of families that the machine is known to have. */
  readonly installedFamilies?: readonly string[];
}

const RESOLUTIONS_KEPT = 4096;
const officeFace = "office-local:";

export function createFontRouteResolver({
  faces = [],
  familyList,
  installedFamilies = [],
}: FontRouteSources): FontRouteResolver {
  const registered = groupFaces(faces);
  const installed = new Set(installedFamilies.map(normalizeFamilyKey));
  for (const face of faces) {
    if (isOfficeFace(face)) installed.add(normalizeFamilyKey(face.requestedFamily));
  }
  const resolutions = new Map<string, ResolvedFace>();

  function resolveAnew(request: FontRouteRequest): ResolvedFace {
    const { language, cjkFallback, style = "normal", genericFamily = "sans-serif" } = request;
    const requestedFamily = request.requestedFamily?.trim() || undefined;
    const family = requestedFamily ?? genericFamily;
    const weight = normalizeFontWeight(request.weight);
    const list = familyList(family, regionOfLanguage(language) ?? cjkFallback);
    const common = { requestedFamily: family, weight, style, genericFamily };

    const face = closestFace(registered.get(normalizeFamilyKey(family)), weight, style);
    if (face) {
      const { resolvedFamily, source, resourceIdentity } = face;
      const route = makeFontRoute(`${cssString(resolvedFamily)}, ${list}`, "registered");
      return { ...common, face, resolvedFamily, route, source, resourceIdentity };
    }
    if (!requestedFamily) {
      const route = makeFontRoute(list, "generic");
      return { ...common, resolvedFamily: genericFamily, route, source: "generic" };
    }
    const leastWeight = standInWeight(family);
    const route = { ...makeFontRoute(list, "native"), ...(leastWeight && { leastWeight }) };
    const native = { resolvedFamily: family, route };
    const installedFamily = installed.has(normalizeFamilyKey(family)) || undefined;
    return { ...common, ...native, source: "native", installedFamily };
  }

  return {
    fingerprint: [...registered.values()]
      .flat()
      .map((face) => `${face.resolvedFamily}:${face.weight}:${face.style}`)
      .concat([...installed].sort())
      .join("|"),
    resolve(request) {
      const { requestedFamily, genericFamily, weight, style, language, cjkFallback } = request;
      const key = `${requestedFamily ?? ""}|${genericFamily}|${weight}|${style}|${language}|${cjkFallback}`;
      let resolution = resolutions.get(key);
      if (!resolution) {
        resolution = resolveAnew(request);
        if (resolutions.size >= RESOLUTIONS_KEPT) resolutions.clear();
        resolutions.set(key, resolution);
      }
      return resolution;
    },
  };
}

/** Faces are found by the family that documents ask for. Those of the document itself go first. */
function groupFaces(faces: readonly RegisteredFace[]): Map<string, RegisteredFace[]> {
  const groups = new Map<string, RegisteredFace[]>();
  for (const source of ["embedded", "local"] as const) {
    for (const face of faces) {
      if (face.source !== source) continue;
      const key = normalizeFamilyKey(face.requestedFamily);
      const group = getOrMake(groups, key, () => []);
      group.push({ ...face, weight: normalizeFontWeight(face.weight) });
    }
  }
  return groups;
}

/** Documents embed one face of fonts that have no other. */
function closestFace(
  faces: readonly RegisteredFace[] = [],
  weight: number,
  style: FaceStyle,
): RegisteredFace | undefined {
  const distance = (face: RegisteredFace) =>
    Math.abs(face.weight - weight) + (face.style === style ? 0 : 1000);
  return faces.reduce<RegisteredFace | undefined>(
    (best, face) => (best && distance(best) <= distance(face) ? best : face),
    undefined,
  );
}

export function isOfficeFace({
  source,
  resourceIdentity,
}: Pick<ResolvedFace, "source" | "resourceIdentity">): boolean {
  return source === "local" && (resourceIdentity?.startsWith(officeFace) ?? false);
}

/** Weights are whole hundreds, of which there are nine. */
function normalizeFontWeight(weight = 400): number {
  return Math.min(900, Math.max(100, Math.round(weight / 100) * 100));
}
