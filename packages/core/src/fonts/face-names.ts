// Charts and metafiles name the families of their text alone. The faces that a document has
// for some of them are registered under names of their own, which are looked up here.

import { type FontNeed, loadStandInFonts } from "./stand-in-fonts.ts";

/** Leads from a family's key to the name under which its faces are registered. */
export type FaceNames = ReadonlyMap<string, string>;

/** Ends when the document has the faces that it can have for these texts. */
export type FindFaceNames = (needs: readonly FontNeed[]) => Promise<FaceNames>;

export async function prepareFaces(
  needs: readonly FontNeed[],
  find?: FindFaceNames,
): Promise<FaceNames | undefined> {
  const [names] = await Promise.all([find?.(needs), loadStandInFonts(needs)]);
  return names;
}
