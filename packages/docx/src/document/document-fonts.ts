// The faces that a document brings along. Where one cannot be used, the text is drawn as
// if the document did not have it.

import { loadEmbeddedFace } from "@orvane/core/fonts/embedded-face";
import type { DocModel, EmbeddedFont } from "@orvane/core/models/word-document";
import type { RegisteredFace } from "../text/font-routes.ts";

export interface DocumentFonts {
  /** The caller gives them back with `releaseRegisteredFaces`. */
  readonly loaded: readonly FontFace[];
  readonly faces: readonly RegisteredFace[];
}

export async function loadDocumentFonts(
  { embeddedFonts = [] }: DocModel,
  extractPart: (path: string) => Promise<ArrayBuffer>,
): Promise<DocumentFonts> {
  const loaded: FontFace[] = [];
  const faces: RegisteredFace[] = [];
  const load = async ({ family, weight, style, partPath, fontKey }: EmbeddedFont) => {
    const bytes = new Uint8Array(await extractPart(partPath));
    const font = await loadEmbeddedFace({ family, weight, style, bytes, scrambleKey: fontKey });
    if (font.kind === "refused") throw new Error(font.reason);
    loaded.push(font.face);
    const names = { requestedFamily: family, resolvedFamily: font.family };
    faces.push({ ...names, source: "embedded", resourceIdentity: partPath, weight, style });
  };
  await Promise.all(
    embeddedFonts.map((font) =>
      load(font).catch((error) =>
        console.warn(`[ooxml] the document's own ${font.family} cannot be used:`, error),
      ),
    ),
  );
  return { loaded, faces };
}
