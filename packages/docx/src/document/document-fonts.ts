// The faces that a document brings along. Where one cannot be used, the text is drawn as
// if the document did not have it.

import { loadEmbeddedFace } from "@orvane/core/fonts/embedded-face";
import type { EmbeddedFont } from "@orvane/core/models/word-document";
import { faceLineMetricRecord } from "../text/shaping/face-metric-records.ts";
import type { RegisteredFace } from "../text/shaping/font-routes.ts";
import type { FontMetricRecord } from "../text/shaping/shaping-records.ts";

export interface DocumentFonts {
  /** The caller gives them back with `releaseRegisteredFaces`. */
  readonly loaded: readonly FontFace[];
  readonly faces: readonly RegisteredFace[];
  /** What their files say about the height of lines. */
  readonly metrics: readonly FontMetricRecord[];
}

/** Reads a font that the document's file brings along. */
export type ReadFont = (font: EmbeddedFont) => Promise<ArrayBuffer>;

export async function loadDocumentFonts(
  embeddedFonts: readonly EmbeddedFont[],
  readFont: ReadFont,
): Promise<DocumentFonts> {
  const loaded: FontFace[] = [];
  const faces: RegisteredFace[] = [];
  const records: FontMetricRecord[] = [];
  const load = async (embedded: EmbeddedFont) => {
    const { family, weight, style, partPath } = embedded;
    const bytes = new Uint8Array(await readFont(embedded));
    const font = await loadEmbeddedFace({ weight, style, bytes });
    if (font.kind === "refused") throw new Error(font.reason);
    loaded.push(font.face);
    const names = { requestedFamily: family, resolvedFamily: font.family };
    faces.push({ ...names, source: "embedded", resourceIdentity: partPath, weight, style });
    const face = { family: font.family, weight, style, sourceIdentity: partPath };
    const record = font.metrics && faceLineMetricRecord(face, font.metrics);
    if (record) records.push(record);
  };
  await Promise.all(
    embeddedFonts.map((font) =>
      load(font).catch((error) =>
        console.warn(`[ooxml] the document's own ${font.family} cannot be used:`, error),
      ),
    ),
  );
  return { loaded, faces, metrics: records };
}
