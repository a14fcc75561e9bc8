// A document may have fetched faces for the families that its metafiles name. Such a face is
// registered under a name of its own, which goes before the family's.

import type { FaceNames } from "../../fonts/face-names.ts";
import { fontFamilyKey } from "../../fonts/family-key.ts";

/** `names` as they stand in the file, without quotes. */
export function withLoadedFaces(names: readonly string[], fontFamilies?: FaceNames): string[] {
  return names.flatMap((name) => {
    const loaded = fontFamilies?.get(fontFamilyKey(name));
    return loaded === undefined ? [name] : [loaded, name];
  });
}
