// For some characters, such as small kana, fonts have a second glyph that stands elsewhere
// in its cell where text runs down the page. A canvas can't be told to draw it, but a face
// can: families are there a second time, with those glyphs in place of the usual ones.

import { cssString } from "../fonts/css-family.ts";
import { type FaceSource, sourceOfFace, waitForFace } from "../fonts/face-registry.ts";
import { normalizeFamilyKey, unquoteFamily } from "../fonts/family-key.ts";
import { parseFontFamilyList } from "../fonts/family-list.ts";
import { canCreateFontFaces, defaultFontSet } from "../fonts/font-set.ts";
import { localFaceRequest, presenceLocalNames } from "../fonts/installed-fonts.ts";
import { getOrMake } from "../get-or-make.ts";
import type { Context2d } from "./context-2d.ts";

/** Text is painted all the same when a machine is too busy to find its fonts. */
const MOST_MS = 2000;
const BOLD = 600;

/** By family and weight. Most families of a list are on no machine. */
const asked = new Map<string, Promise<unknown>>();
/** Families that have a face here, and the lists in which they stand. */
const found = new Set<string>();
const lists = new Map<string, string>();
/** Of faces that documents bring along. They go with their documents. */
const copies = new Map<FontFace, { readonly copy: FontFace; readonly key: string }>();

/** Called before text is painted that asks for such glyphs. */
export async function prepareVerticalGlyphs(
  texts: Iterable<{
    readonly fontRoute: { readonly familyList: string };
    readonly fontWeight: number;
  }>,
): Promise<void> {
  const fontSet = defaultFontSet();
  if (!fontSet || !canCreateFontFaces()) return;
  for (const [origin, { copy, key }] of copies) {
    if (fontSet.has(origin)) continue;
    fontSet.delete(copy);
    copies.delete(origin);
    asked.delete(key);
  }
  const faces: Promise<unknown>[] = [];
  // A family without a bold face is drawn with its regular one, made bolder.
  for (const { fontRoute, fontWeight } of texts)
    for (const { name, generic } of parseFontFamilyList(fontRoute.familyList) ?? [])
      for (const own of generic ? [] : fontWeight < BOLD ? [400] : [400, 700]) {
        const key = `${normalizeFamilyKey(name)} ${own}`;
        faces.push(getOrMake(asked, key, () => load(name, own, key, fontSet).catch(reportLost)));
      }
  await Promise.all(faces);
}

/** The page is painted with the usual glyphs. */
function reportLost(error: unknown): void {
  console.warn("[ooxml] a font's glyphs for vertical lines cannot be had:", error);
}

/** Draws with the fonts that the context has, and their glyphs for vertical lines. */
export function withVerticalGlyphs(context: Context2d, draw: () => void): void {
  const { font } = context;
  const end = font.indexOf("px ") + 3;
  context.font = font.slice(0, end) + verticalList(font.slice(end));
  try {
    draw();
  } finally {
    context.font = font;
  }
}

function verticalList(list: string): string {
  return getOrMake(lists, list, () => {
    const items = (parseFontFamilyList(list) ?? []).flatMap(({ text, name }) =>
      found.has(normalizeFamilyKey(name)) ? [cssString(verticalName(name)), text] : [text],
    );
    return items.join(", ") || list;
  });
}

function verticalName(family: string): string {
  return `__vertical_${normalizeFamilyKey(family)}`;
}

async function load(
  family: string,
  weight: number,
  key: string,
  fontSet: FontFaceSet,
): Promise<void> {
  const add = async (source: FaceSource, ownWeight: string): Promise<FontFace | undefined> => {
    const file = source instanceof Blob ? await source.arrayBuffer() : source;
    const descriptors = { weight: ownWeight, featureSettings: '"vert"' };
    const face = new FontFace(verticalName(family), file, descriptors);
    if ((await waitForFace(face.load(), { ms: MOST_MS })) !== "loaded") return undefined;
    fontSet.add(face);
    found.add(normalizeFamilyKey(family));
    lists.clear();
    return face;
  };
  const origins = Array.from(fontSet).filter(
    (face) => unquoteFamily(face.family) === family && sourceOfFace(face),
  );
  for (const origin of origins) {
    const copy = copies.has(origin) ? undefined : await add(sourceOfFace(origin)!, origin.weight);
    if (copy) copies.set(origin, { copy, key });
  }
  if (origins.length > 0) return;
  const names =
    weight === 400
      ? presenceLocalNames(family)
      : (localFaceRequest({ family, weight })?.localNames ?? [`${family} Bold`]);
  await add(names.map((name) => `local(${cssString(name)})`).join(", "), String(weight));
}
