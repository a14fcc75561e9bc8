// What a logical font is drawn with on this machine.

import type { Context2d } from "../../canvas/context-2d.ts";
import type { FaceNames } from "../../fonts/face-names.ts";
import { familyList, signFamilyList } from "../../fonts/family-stack.ts";
import { standInWeight } from "../../fonts/family-weight.ts";
import type { FaceDecoration } from "../../fonts/font-metric-profile.ts";
import { substituteSymbolFamily } from "./charsets.ts";
import type { TextUnit } from "./decoded-text.ts";
import { authoredFamilyList, genericFamily, symbolGenericFamily } from "./faces.ts";
import { withLoadedFaces } from "./loaded-faces.ts";
import type { LogicalFont } from "./logical-font.ts";
import { type FaceMetrics, faceDecoration, measureFace } from "./metrics.ts";

/**
 * Holds for every size: metrics and decorations are in parts of the em, and the CSS fonts are made
 * when a size is given.
 */
export interface PreparedFont {
  readonly metrics: FaceMetrics;
  readonly decorations: FaceDecoration | undefined;
  /** CSS fonts, by what a unit is drawn with. */
  readonly cssFonts: (sizePx: number) => Readonly<Record<TextUnit["face"], string>>;
}

/** Undefined where the canvas cannot measure it. */
export function prepareFont(
  context: Context2d,
  asked: LogicalFont,
  fontFamilies?: FaceNames,
): PreparedFont | undefined {
  // The leading @ only marks vertical text and is not part of the family's name. The painter still
  // sees it, because the caller's font is left unchanged.
  const font = { ...asked, face: asked.face.replace(/^@/, "") };
  // Zero means no preference and becomes 400; the rest is held to the range that CSS allows, so
  // 1200 becomes 1000.
  const askedWeight = font.weight === 0 ? 400 : Math.min(Math.max(font.weight, 1), 1000);
  const weight = Math.max(askedWeight, standInWeight(font.face) ?? 0);
  const cssFont = (sizePx: number, families: string) =>
    `${font.italic ? "italic " : ""}${weight} ${sizePx}px ${families}`;
  const generic = symbolGenericFamily(font);
  const authored = authoredFamilyList(font, genericFamily(font), fontFamilies);
  const substitute = familyList(withLoadedFaces([substituteSymbolFamily], fontFamilies), generic);
  const metrics = measureFace(context, font, (sizePx) => cssFont(sizePx, authored), weight);
  // Without metrics the result is undefined too.
  return (
    metrics && {
      metrics,
      decorations: faceDecoration(font, weight),
      // The three differ only in their families, so a unit that changes face keeps its size,
      // weight and slant.
      cssFonts: (sizePx) => ({
        authored: cssFont(sizePx, authored),
        symbol: cssFont(sizePx, signFamilyList(generic)),
        substitute: cssFont(sizePx, substitute),
      }),
    }
  );
}
