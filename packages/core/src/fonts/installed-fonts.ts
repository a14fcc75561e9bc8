// Finds out which of a document's fonts the machine has, before any is fetched.
// Two questions: is this very face there (then it stays registered, to draw with),
// and is any face of this family there. Both give up after a fixed time; what is
// not settled by then counts neither as present nor as absent.

import { getOrMake } from "../get-or-make.ts";
import { releaseRegisteredFaces } from "./face-registry.ts";
import { normalizeFamilyKey, unquoteFamily } from "./family-key.ts";
import type { FaceStyle, FontMetricProfile } from "./font-metric-profile.ts";
import { canCreateFontFaces, defaultFontSet } from "./font-set.ts";
import {
  isFaceVariant,
  type LocalFaceMetric,
  type LocalFaceProbe,
  type LocalFaceRequest,
  localRouteKey,
  probeLocalFontFaces,
} from "./local-font-faces.ts";
import { findFontMetricProfiles } from "./metric-profiles.ts";
import { fontWeightMatches } from "./weight-range.ts";

const BATCH_SIZE = 32;
const PROBES_AT_ONCE = 4;
const PROBE_WINDOW_MS = 8000;
/** How long a document waits for its fonts; those that answer later are measured instead. */
const DOCUMENT_PATIENCE_MS = 1000;

export interface OfficeFontRequest {
  readonly family: string;
  readonly weight?: number;
  readonly style?: FaceStyle;
  /** The document format that asks. */
  readonly format?: string;
  /** Only whether the family is there matters. */
  readonly presenceOnly?: boolean;
}

export interface LocalFontRoute {
  readonly requestedFamily: string;
  readonly family: string;
  readonly source: "local";
  readonly resourceIdentity: string;
  readonly weight: number;
  readonly style: FaceStyle;
  readonly metric: LocalFaceMetric;
}

export interface LocalRouteProbe {
  /** Loaded and registered; the caller owns their holds. */
  readonly faces: readonly FontFace[];
  readonly routes: ReadonlyMap<string, LocalFontRoute>;
  /** Route keys with a certain answer. */
  readonly checked: readonly string[];
}

export interface InstalledFontProbe extends LocalRouteProbe {
  /** Sorted family keys. */
  readonly installed?: readonly string[];
  readonly presenceChecked?: readonly string[];
}

export interface FamilyPresence {
  readonly installed: ReadonlySet<string>;
  readonly checked: ReadonlySet<string>;
}

export async function probeInstalledFonts(
  requests: readonly OfficeFontRequest[],
  fontSet: FontFaceSet | undefined = defaultFontSet(),
  windowMs = PROBE_WINDOW_MS,
): Promise<InstalledFontProbe> {
  const families = requests.filter((request) => request.presenceOnly).map(({ family }) => family);
  const faceRequests = requests.filter((request) => !request.presenceOnly);
  const [faces, presence] = await Promise.all([
    probeLocalFaceRoutes(faceRequests, fontSet, windowMs),
    families.length > 0 ? probeFamilyPresenceBatch(families, fontSet, windowMs) : undefined,
  ]);
  if (!presence) return faces;
  return {
    ...faces,
    presenceChecked: [...presence.checked].sort(),
    ...(presence.installed.size > 0 && { installed: [...presence.installed].sort() }),
  };
}

/**
 * Called when a document is about to be shown, which does without fonts that can't be asked
 * for.
 */
export async function findInstalledFonts(
  requests: readonly OfficeFontRequest[],
): Promise<InstalledFontProbe> {
  try {
    return await probeInstalledFonts(requests, undefined, DOCUMENT_PATIENCE_MS);
  } catch (error) {
    console.warn("[ooxml] the machine's fonts cannot be asked for; lines may shift:", error);
    return { faces: [], routes: new Map(), checked: [] };
  }
}

export async function probeInstalledFamilies(
  names: readonly string[],
  fontSet: FontFaceSet | undefined = defaultFontSet(),
): Promise<FamilyPresence> {
  const installed = new Set<string>();
  const checked = new Set<string>();
  for (let start = 0; start < names.length; start += BATCH_SIZE) {
    const batch = await probeFamilyPresenceBatch(names.slice(start, start + BATCH_SIZE), fontSet);
    for (const key of batch.installed) installed.add(key);
    for (const key of batch.checked) checked.add(key);
  }
  return { installed, checked };
}

type FaceVariantRequest = Required<LocalFaceRequest>;

export async function probeLocalFaceRoutes(
  requests: readonly OfficeFontRequest[],
  fontSet: FontFaceSet | undefined = defaultFontSet(),
  windowMs = PROBE_WINDOW_MS,
): Promise<LocalRouteProbe> {
  if (!fontSet || !canCreateFontFaces()) return { faces: [], routes: new Map(), checked: [] };
  const groups = groupRequests(requests, fontSet);
  const answers: { group: readonly FaceVariantRequest[]; probe: LocalFaceProbe }[] = [];
  const run = await runWithinWindow(
    groups,
    windowMs,
    (group) => probeLocalFontFaces(group, fontSet),
    (group, probe) => answers.push({ group, probe }),
    (probe) => releaseRegisteredFaces(probe.faces),
  );
  const faces = answers.flatMap(({ probe }) => probe.faces);
  if (run.failure) {
    releaseRegisteredFaces(faces);
    throw run.failure.error;
  }

  const metrics = new Map(answers.flatMap(({ probe }) => [...probe.metrics]));
  const routes = new Map<string, LocalFontRoute>();
  for (const request of groups.flat()) {
    const key = localRouteKey(request.family, request.weight, request.style);
    const metric = metrics.get(key);
    if (metric) routes.set(key, routeOf(request, metric));
  }
  const checked = answers
    .filter(({ probe }) => !probe.inconclusive)
    .flatMap(({ group }) =>
      group.map(({ family, weight, style }) => localRouteKey(family, weight, style)),
    );
  return { faces, routes, checked };
}

function routeOf(request: FaceVariantRequest, metric: LocalFaceMetric): LocalFontRoute {
  const identity = metric.sourceIdentity || request.localNames.join(",");
  const resourceIdentity = `office-local:${identity}`;
  return {
    requestedFamily: request.family,
    family: metric.family,
    source: "local",
    resourceIdentity,
    weight: request.weight,
    style: request.style,
    metric: { ...metric, sourceIdentity: resourceIdentity },
  };
}

/** Requests that one and the same face answers, at most a batch of them. */
function groupRequests(
  requests: readonly OfficeFontRequest[],
  fontSet: FontFaceSet,
): FaceVariantRequest[][] {
  const byRoute = new Map<string, FaceVariantRequest>();
  for (const request of requests) {
    const local = localFaceRequest(request);
    if (!local || isAlreadyLoaded(local, fontSet)) continue;
    byRoute.set(localRouteKey(local.family, local.weight, local.style), local);
  }
  const groups = new Map<string, FaceVariantRequest[]>();
  for (const request of byRoute.values()) {
    const key = JSON.stringify([request.localNames, request.weight, request.style]);
    getOrMake(groups, key, () => []).push(request);
  }
  return [...groups.values()].slice(0, BATCH_SIZE);
}

function isAlreadyLoaded(request: FaceVariantRequest, fontSet: FontFaceSet): boolean {
  const key = normalizeFamilyKey(request.family);
  for (const face of fontSet) {
    if (
      face.status === "loaded" &&
      normalizeFamilyKey(unquoteFamily(face.family)) === key &&
      face.style.trim().toLowerCase() === request.style &&
      fontWeightMatches(face.weight, request.weight)
    ) {
      return true;
    }
  }
  return false;
}

/**
 * The names that identify one face. The bare family name would load any face of the
 * family, so only the regular one is asked for by it.
 */
export function localFaceRequest({
  family: requested,
  weight = 400,
  style = "normal",
  format,
}: OfficeFontRequest): FaceVariantRequest | undefined {
  const family = requested.trim();
  if (family === "" || !isFaceVariant(weight, style)) return undefined;
  const matching = findFontMetricProfiles(family, { weight, style, format });
  if (matching.length === 0) return undefined;

  const families = [family, ...matching.map((profile) => profile.family)];
  const others = otherFaceNames(families, weight, style, format);
  const localNames = new Set(
    matching
      .flatMap(({ aliases }) => aliases)
      .filter((alias) => !others.has(normalizeFamilyKey(alias))),
  );
  if (weight === 400 && style === "normal") {
    const keys = new Set(Array.from(localNames, normalizeFamilyKey));
    for (const profile of matching) {
      if (!keys.has(normalizeFamilyKey(profile.family))) localNames.add(profile.family);
      keys.add(normalizeFamilyKey(profile.family));
    }
  }
  return localNames.size > 0 ? { family, localNames: [...localNames], weight, style } : undefined;
}

/** Keys of the names that other faces of these families answer to. */
function otherFaceNames(
  families: readonly string[],
  weight: number,
  style: FaceStyle,
  format?: string,
): Set<string> {
  const names = new Set<string>();
  for (const family of new Set(families)) {
    for (const profile of findFontMetricProfiles(family, { format })) {
      if (profile.weight === weight && profile.style === style) continue;
      for (const alias of profile.aliases) names.add(normalizeFamilyKey(alias));
    }
  }
  return names;
}

export async function probeFamilyPresenceBatch(
  names: readonly string[],
  fontSet: FontFaceSet | undefined = defaultFontSet(),
  windowMs = PROBE_WINDOW_MS,
): Promise<FamilyPresence> {
  const installed = new Set<string>();
  const checked = new Set<string>();
  if (!fontSet || !canCreateFontFaces()) return { installed, checked };

  const families = new Map<string, string>();
  for (const name of names) {
    if (name.trim() !== "") families.set(normalizeFamilyKey(name), name.trim());
  }
  const run = await runWithinWindow(
    [...families].slice(0, BATCH_SIZE),
    windowMs,
    async ([, family]) => {
      const request = { family, localNames: presenceLocalNames(family) };
      const { faces, metrics } = await probeLocalFontFaces([request], fontSet);
      releaseRegisteredFaces(faces);
      return metrics.size > 0;
    },
    ([key], isInstalled) => {
      checked.add(key);
      if (isInstalled) installed.add(key);
    },
  );
  if (run.failure) throw run.failure.error;
  return { installed, checked };
}

/** Every name under which some face of the family may be installed. */
export function presenceLocalNames(family: string): string[] {
  // Local names are names of faces: a family without records of its own is found by
  // its regular face, which many fonts call by the family's name and "Regular".
  const names = new Set([family, `${family} Regular`]);
  for (const profile of findFontMetricProfiles(family)) {
    const isOwn = normalizeFamilyKey(profile.family) === normalizeFamilyKey(family);
    const others = isOwn ? undefined : aliasesOfOtherFaces(profile);
    for (const alias of profile.aliases) {
      if (!others?.has(normalizeFamilyKey(alias))) names.add(alias);
    }
  }
  return [...names];
}

function aliasesOfOtherFaces({ family, weight, style }: FontMetricProfile): Set<string> {
  return otherFaceNames([family], weight, style);
}

/**
 * Runs a few probes at a time until all are done or the window closes. Answers that
 * come later are given to `discard` and never to `keep`.
 */
async function runWithinWindow<Item, Answer>(
  items: readonly Item[],
  windowMs: number,
  probe: (item: Item) => Promise<Answer>,
  keep: (item: Item, answer: Answer) => void,
  discard?: (answer: Answer) => void,
): Promise<{ readonly failure?: { readonly error: unknown } }> {
  let next = 0;
  let isOpen = true;
  const runLoop = async () => {
    while (isOpen && next < items.length) {
      const item = items[next]!;
      next += 1;
      const answer = await probe(item);
      if (isOpen) keep(item, answer);
      else discard?.(answer);
    }
  };
  const loops = Promise.allSettled(Array.from({ length: PROBES_AT_ONCE }, runLoop));
  const results = await new Promise<PromiseSettledResult<void>[] | undefined>((resolve) => {
    const timer = setTimeout(() => resolve(undefined), windowMs);
    void loops.then((settled) => {
      clearTimeout(timer);
      resolve(settled);
    });
  });
  isOpen = false;
  const failed = results?.find((result) => result.status === "rejected");
  return failed ? { failure: { error: failed.reason } } : {};
}
