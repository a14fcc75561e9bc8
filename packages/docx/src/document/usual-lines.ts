// A page takes a while to find a font for the first time. It can do so for the usual ones while
// their document is still on its way.

import { measureLineHeights } from "../text/shaping/face-line-probes.ts";
import { makeFontRoute } from "../text/shaping/font-routes.ts";
import { fallbackFamilyList, readFontTable } from "../text/shaping/font-strings.ts";

const usualFamilies = ["Calibri", "Times New Roman", "Arial"];

export function measureUsualLines(): void {
  const table = readFontTable({});
  const lines = usualFamilies.flatMap((family) => {
    const fontRoute = makeFontRoute(fallbackFamilyList(family, table), "native");
    return [400, 700].map((weight) => ({ text: "x", fontRoute, weight, style: "normal" as const }));
  });
  measureLineHeights(document, lines);
}
