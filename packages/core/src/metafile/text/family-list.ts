// The families that a metafile's text is drawn with. A document may have fetched faces
// for the families that its metafiles name; such a face is registered under a name of
// its own, which then goes first.

import { cssFamilyList, cssFamilyName } from "../../fonts/css-family.ts";
import type { FaceNames } from "../../fonts/face-names.ts";
import { fontFamilyKey } from "../../fonts/family-key.ts";
import { symbolFamily } from "../../fonts/stand-in-fonts.ts";

/** `names` as they stand in the file, without quotes; `generic` ends the list, as CSS. */
export function metafileFamilyList(
  names: readonly string[],
  generic: string,
  fontFamilies?: FaceNames,
): string {
  const families = names.flatMap((name) => {
    const loaded = fontFamilies?.get(fontFamilyKey(name));
    return loaded === undefined ? [name] : [loaded, name];
  });
  return families.length > 0 ? `${cssFamilyList(families)}, ${generic}` : generic;
}

/** For the signs that symbols become, which few other fonts have. */
export function signFamilyList(generic: string): string {
  return `${generic}, ${cssFamilyName(symbolFamily)}`;
}
