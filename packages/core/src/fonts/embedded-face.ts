// Faces that a document brings along. They go by names that are made up here, so that
// no document can replace a font of the page, and a face that cannot be used costs
// a diagnostic, never the document.

import { acquireRegisteredFace, awaitFaceLoad, releaseRegisteredFaces } from "./face-registry.ts";
import { canCreateFontFaces, defaultFontSet } from "./font-set.ts";
import type { FaceStyle } from "./metric-profiles.ts";
import { isCheapToCheck } from "./tables/checking-cost.ts";
import { readSfntMetrics, type SfntMetrics } from "./tables/sfnt-metrics.ts";

export const embeddedFaceByteLimit = 30 * 1024 * 1024;

export interface EmbeddedFaceSource {
  readonly family: string;
  readonly weight: number;
  readonly style: FaceStyle;
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** The GUID with which the start of the file is scrambled, if it is. */
  readonly scrambleKey?: string | undefined;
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
  source: EmbeddedFaceSource,
  fontSet: FontFaceSet | undefined = defaultFontSet(),
  family = embeddedFamilyName(),
): Promise<EmbeddedFace> {
  if (!fontSet || !canCreateFontFaces()) return refused("no font set to add it to");
  if (source.bytes.length > embeddedFaceByteLimit) return refused("larger than 30 MiB");
  const bytes = source.scrambleKey
    ? unscrambleFont(source.bytes, source.scrambleKey)
    : source.bytes;
  if (!bytes) return refused("its key is not a GUID");
  if (!isCheapToCheck(bytes)) return refused("no font, or one that is made to keep the page busy");

  const { weight, style } = source;
  const key = `embedded-face:${family}:${weight}:${style}`;
  const { face } = acquireRegisteredFace(key, fontSet, () => {
    const created = new FontFace(family, bytes, { weight: String(weight), style });
    fontSet.add(created);
    return created;
  });
  const hasLoaded = await awaitFaceLoad(face.load()).catch(() => false);
  if (hasLoaded) return { kind: "loaded", face, family, metrics: readSfntMetrics(bytes) };
  releaseRegisteredFaces([face]);
  return refused("not a font that the page can draw with");
}

function refused(reason: string): EmbeddedFace {
  return { kind: "refused", reason };
}

/** The first 32 bytes are combined with the GUID, last digits first. */
export function unscrambleFont(
  scrambled: Uint8Array,
  key: string,
): Uint8Array<ArrayBuffer> | undefined {
  const digits = key.replace(/[{}-]/g, "");
  if (!/^[0-9a-f]{32}$/i.test(digits)) return undefined;
  const bytes = new Uint8Array(scrambled);
  for (let at = 0; at < Math.min(32, bytes.length); at++) {
    const digit = 30 - (at % 16) * 2;
    bytes[at]! ^= Number.parseInt(digits.slice(digit, digit + 2), 16);
  }
  return bytes;
}
