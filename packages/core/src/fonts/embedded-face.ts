// Faces that a document brings along. They go by names that are made up here, so that
// no document can replace a font of the page, and a face that cannot be used costs
// a diagnostic, never the document.

import { acquireRegisteredFace, awaitFaceLoad, releaseRegisteredFaces } from "./face-registry.ts";
import type { FaceStyle } from "./font-metric-profile.ts";
import { canCreateFontFaces, defaultFontSet } from "./font-set.ts";
import { readSfntMetrics, type SfntMetrics } from "./tables/sfnt-metrics.ts";

export interface EmbeddedFaceSource {
  readonly weight: number;
  readonly style: FaceStyle;
  /** The face as the document's worker prepared it. */
  readonly bytes: Uint8Array<ArrayBuffer>;
}

export type EmbeddedFace =
  | {
      readonly kind: "loaded";
      /** Registered; the caller gives it back with `releaseRegisteredFaces`. */
      readonly face: FontFace;
      /** The name under which the font set knows the face. */
      readonly family: string;
      readonly metrics: SfntMetrics | undefined;
    }
  | { readonly kind: "refused"; readonly reason: string };

let serial = 0;

/** Faces that are to be told apart by weight and style share one. */
export function embeddedFamilyName(): string {
  serial += 1;
  return `__ooxml_embedded_${serial}__`;
}

export async function loadEmbeddedFace(
  { weight, style, bytes }: EmbeddedFaceSource,
  fontSet: FontFaceSet | undefined = defaultFontSet(),
  family = embeddedFamilyName(),
): Promise<EmbeddedFace> {
  if (!fontSet || !canCreateFontFaces()) return refused("no font set to add it to");
  const key = `embedded-face:${family}:${weight}:${style}`;
  const descriptors = { weight: String(weight), style };
  const { face } = acquireRegisteredFace(key, fontSet, { family, source: bytes, descriptors });
  const hasLoaded = await awaitFaceLoad(face.load()).catch(() => false);
  if (hasLoaded) return { kind: "loaded", face, family, metrics: readSfntMetrics(bytes) };
  releaseRegisteredFaces([face]);
  return refused("not a font that the page can draw with");
}

function refused(reason: string): EmbeddedFace {
  return { kind: "refused", reason };
}
