// The well-known fonts of a slide that the machine has. Its text is drawn with these very
// faces, and its lines are as high as office applications make them. The machine is asked
// once for each face of a deck.

import { releaseRegisteredFaces } from "@orvane/core/fonts/face-registry";
import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import {
  findInstalledFonts,
  type InstalledFontProbe,
  type OfficeFontRequest,
} from "@orvane/core/fonts/installed-fonts";
import type { TextBody } from "@orvane/core/models/slide";
import type { SlidePaintContext } from "../slide-paint-context.ts";
import { officeRouteKey } from "./face-routing.ts";
import { resolveFontFamily, type ThemeFonts } from "./font-family.ts";
import { resolveProfileWeight, slideFaceMetrics } from "./slide-face-metrics.ts";
import { slideDemandedFaces } from "./slide-font-demand.ts";

export type OfficeFontRoutes = Required<
  Pick<SlidePaintContext, "officeFontRoutes" | "officeInstalledFamilies">
>;

export type OfficeFontAnswer = Pick<InstalledFontProbe, "routes" | "installed">;
/** Each answer goes by what was asked for. */
export type OfficeFontAnswers = Map<string, Promise<OfficeFontAnswer>>;

export class OfficeFonts {
  readonly #answers: OfficeFontAnswers = new Map();
  readonly #faces: FontFace[] = [];
  #isReleased = false;

  routesFor(bodies: Iterable<TextBody>, theme: ThemeFonts): Promise<OfficeFontRoutes> {
    const requests = officeFontRequests(bodies, theme);
    return resolveOfficeFontRoutes(this.#answers, requests, (open) => this.find(open));
  }

  release(): void {
    this.#isReleased = true;
    releaseRegisteredFaces(this.#faces.splice(0));
  }

  /** The faces that are found stay until the release. */
  async find(requests: readonly OfficeFontRequest[]): Promise<OfficeFontAnswer> {
    const { faces, routes, installed } = await findInstalledFonts(requests);
    if (this.#isReleased) releaseRegisteredFaces(faces);
    else this.#faces.push(...faces);
    return { routes, ...(installed && { installed }) };
  }
}

/** What isn't in the cache is asked for in one go. */
export async function resolveOfficeFontRoutes(
  cache: OfficeFontAnswers,
  requests: readonly OfficeFontRequest[],
  resolve: (requests: readonly OfficeFontRequest[]) => Promise<OfficeFontAnswer>,
): Promise<OfficeFontRoutes> {
  const open = new Map<string, OfficeFontRequest>();
  for (const request of requests) {
    const key = requestKey(request);
    if (!cache.has(key) && !open.has(key)) open.set(key, request);
  }
  if (open.size > 0) {
    const answer = resolve([...open.values()]);
    for (const key of open.keys()) cache.set(key, answer);
  }
  const answers = await Promise.all(
    new Set(requests.map((request) => cache.get(requestKey(request))!)),
  );
  const routes = new Map(answers.flatMap((answer) => [...answer.routes]));
  const installed = new Set(answers.flatMap((answer) => answer.installed ?? []));

  const officeFontRoutes = new Map<string, { readonly family: string }>();
  const officeInstalledFamilies = new Set<string>();
  for (const request of requests) {
    const family = normalizeFamilyKey(request.family);
    const route = request.presenceOnly ? undefined : routes.get(routeKey(request));
    if (route) officeFontRoutes.set(routeKey(request), route);
    if (route || (request.presenceOnly && installed.has(family))) {
      officeInstalledFamilies.add(family);
    }
  }
  return { officeFontRoutes, officeInstalledFamilies };
}

function routeKey({ family, weight = 400, style }: OfficeFontRequest): string {
  return officeRouteKey(family, weight, style === "italic");
}

function requestKey(request: OfficeFontRequest): string {
  return request.presenceOnly ? `any ${normalizeFamilyKey(request.family)}` : routeKey(request);
}

/** Faces that nothing is known of are drawn and measured by their names alone. */
export function officeFontRequests(
  bodies: Iterable<TextBody>,
  theme: ThemeFonts,
): readonly OfficeFontRequest[] {
  const requests = new Map<string, OfficeFontRequest>();
  const ask = (request: OfficeFontRequest) => requests.set(requestKey(request), request);
  const seen = new Set<string>();
  for (const { family: name, bold, italic } of slideDemandedFaces(bodies)) {
    const face = `${bold} ${italic} ${name}`;
    if (seen.has(face)) continue;
    seen.add(face);
    const family = resolveFontFamily(name, theme);
    if (!slideFaceMetrics(family, bold, italic)) continue;
    ask({ family, presenceOnly: true });
    const weight = resolveProfileWeight(family, bold, italic);
    // If there are tables of another weight only, the page knows better which face to draw.
    if (weight === (bold ? 700 : 400)) ask({ family, weight, style: italic ? "italic" : "normal" });
  }
  return [...requests.values()];
}
