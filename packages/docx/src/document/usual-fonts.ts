// A page takes a while to find a font for the first time. It can do so for the usual ones while
// their document is still on its way.

import { releaseRegisteredFaces } from "@orvane/core/fonts/face-registry";
import { findInstalledFonts } from "@orvane/core/fonts/installed-fonts";
import { measureLineHeights } from "../text/shaping/face-line-probes.ts";
import { makeFontRoute } from "../text/shaping/font-routes.ts";
import { fallbackFamilyList, readFontTable } from "../text/shaping/font-strings.ts";

const usualFaces = ["Calibri", "Times New Roman", "Arial"].flatMap((family) =>
  [400, 700].map((weight) => ({ family, weight, style: "normal" as const })),
);

export async function findUsualFonts(): Promise<void> {
  const table = readFontTable({});
  const lines = usualFaces.map(({ family, ...face }) => {
    const fontRoute = makeFontRoute(fallbackFamilyList(family, table), "native");
    return { text: "x", fontRoute, ...face };
  });
  measureLineHeights(document, lines);
  const { faces } = await findInstalledFonts(
    usualFaces.map((face) => ({ ...face, format: "docx" })),
  );
  releaseRegisteredFaces(faces);
}
