// The faces that a deck brings along, and how the painting of its text finds them. Where
// a face cannot be used, the text is drawn as if the deck did not have it.

import { embeddedFamilyName, loadEmbeddedFace } from "@orvane/core/fonts/embedded-face";
import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import type { DeckBootstrap } from "@orvane/core/models/slide";
import { embeddedFaceKey } from "@orvane/drawing/fonts/face-routing";
import type { SlidePaintContext } from "@orvane/drawing/slide-paint-context";

export interface DeckFonts {
  /** The caller gives them back with `releaseRegisteredFaces`. */
  readonly faces: readonly FontFace[];
  readonly routes: Pick<
    SlidePaintContext,
    "embeddedFontAliases" | "embeddedFontAuthoredFamilies" | "embeddedFontTuples"
  >;
}

export async function loadDeckFonts(
  { embeddedFonts = [] }: DeckBootstrap,
  readFont: (id: string) => Promise<ArrayBuffer>,
): Promise<DeckFonts> {
  const faces: FontFace[] = [];
  const embeddedFontAliases = new Map<string, string>();
  const embeddedFontAuthoredFamilies = new Map<string, string>();
  const embeddedFontTuples = new Set<string>();
  const names = new Map<string, string>();

  const load = async ({ family, weight, style, id }: (typeof embeddedFonts)[number]) => {
    const key = normalizeFamilyKey(family);
    const name = names.get(key) ?? embeddedFamilyName();
    names.set(key, name);
    const bytes = new Uint8Array(await readFont(id));
    const loaded = await loadEmbeddedFace({ weight, style, bytes }, undefined, name);
    if (loaded.kind === "refused") throw new Error(loaded.reason);
    faces.push(loaded.face);
    embeddedFontAliases.set(key, name);
    embeddedFontAuthoredFamilies.set(name, family);
    embeddedFontTuples.add(embeddedFaceKey(family, weight, style === "italic"));
  };
  await Promise.all(
    embeddedFonts.map((font) =>
      load(font).catch((error) =>
        console.warn(`[ooxml] the deck's own ${font.family} cannot be used:`, error),
      ),
    ),
  );
  return {
    faces,
    routes: { embeddedFontAliases, embeddedFontAuthoredFamilies, embeddedFontTuples },
  };
}
