// Asks the machine for faces by their own names. There is no list of installed
// fonts to read: a temporary face whose source is a local name loads exactly when
// the machine has it.

import { cssString } from "./css-family.ts";
import { acquireRegisteredFace, awaitFaceLoad, releaseRegisteredFaces } from "./face-registry.ts";
import { normalizeFamilyKey } from "./family-key.ts";
import type { FaceStyle } from "./font-metric-profile.ts";
import { canCreateFontFaces, defaultFontSet } from "./font-set.ts";

export interface LocalFaceRequest {
  readonly family: string;
  /** Full and PostScript names that identify the face. */
  readonly localNames: readonly string[];
  readonly weight?: number;
  readonly style?: FaceStyle;
}

export interface LocalFaceMetric {
  /** The name under which the font set knows the face. */
  readonly family: string;
  readonly requestedFamily: string;
  readonly weight: number;
  readonly style: FaceStyle;
  readonly sourceIdentity: string;
  readonly synthesized: false;
}

export interface LocalFaceProbe {
  /** Loaded and registered; the caller owns their holds. */
  readonly faces: readonly FontFace[];
  /** The measures of each face, by route key. */
  readonly metrics: ReadonlyMap<string, LocalFaceMetric>;
  /** A face neither loaded nor failed within its time. */
  readonly inconclusive?: true;
}

/** The regular face of a family goes by the family's own key. */
export function localRouteKey(family: string, weight: number, style: FaceStyle): string {
  const key = normalizeFamilyKey(family);
  return weight === 400 && style === "normal" ? key : `${key}:${weight}:${style}`;
}

export async function probeLocalFontFaces(
  requests: readonly LocalFaceRequest[],
  fontSet: FontFaceSet | undefined = defaultFontSet(),
): Promise<LocalFaceProbe> {
  const faces: FontFace[] = [];
  const metrics = new Map<string, LocalFaceMetric>();
  if (!fontSet || !canCreateFontFaces()) return { faces, metrics };

  let isInconclusive = false;
  for (const [registration, group] of groupByFace(requests)) {
    const { source, weight, style } = group[0]!;
    const family = probeFamilyName(registration);
    let face: FontFace;
    try {
      const descriptors = { weight: String(weight), style };
      ({ face } = acquireRegisteredFace(registration, fontSet, { family, source, descriptors }));
    } catch (error) {
      releaseRegisteredFaces(faces);
      throw error;
    }
    try {
      const hasLoaded = await awaitFaceLoad(face.load());
      if (!hasLoaded || face.status !== "loaded") {
        isInconclusive = true;
        throw new Error("local font load timed out");
      }
      faces.push(face);
      for (const request of group) {
        metrics.set(localRouteKey(request.family, weight, style), {
          family,
          requestedFamily: request.family,
          weight,
          style,
          sourceIdentity: source,
          synthesized: false,
        });
      }
    } catch {
      // The machine lacks the face, or did not say so in time: both are answers.
      releaseRegisteredFaces([face]);
    }
  }
  return isInconclusive ? { faces, metrics, inconclusive: true } : { faces, metrics };
}

interface SourcedRequest {
  readonly family: string;
  readonly source: string;
  readonly weight: number;
  readonly style: FaceStyle;
}

function groupByFace(requests: readonly LocalFaceRequest[]): Map<string, SourcedRequest[]> {
  const groups = new Map<string, SourcedRequest[]>();
  for (const { family, localNames, weight = 400, style = "normal" } of requests) {
    const names = localNames.map((name) => name.trim()).filter((name) => name !== "");
    if (family.trim() === "" || names.length === 0 || !isFaceVariant(weight, style)) continue;
    const source = names.map((name) => `local(${cssString(name)})`).join(", ");
    const key = `local-face:${source}:${weight}:${style}`;
    const request = { family: family.trim(), source, weight, style };
    const group = groups.get(key);
    if (group) group.push(request);
    else groups.set(key, [request]);
  }
  return groups;
}

export function isFaceVariant(weight: number, style: string): style is FaceStyle {
  return (
    Number.isInteger(weight) &&
    weight >= 1 &&
    weight <= 1000 &&
    (style === "normal" || style === "italic")
  );
}

/** Six hexadecimal digits a character keep the name free of anything CSS reads. */
function probeFamilyName(registration: string): string {
  const digits = Array.from(registration, (character) =>
    character.codePointAt(0)!.toString(16).padStart(6, "0"),
  );
  return `__ooxml_local_${digits.join("")}`;
}
