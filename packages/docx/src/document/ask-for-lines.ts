// Lines are as high as their fonts have them, which may take a while to find out. Here all are
// asked for that a document's text is likely to need, before it is laid out.

import type { FontDemandEntry } from "../text/segments/font-demand.ts";
import { DEFAULT_FONT_SIZE_PT } from "../text/segments/run-format.ts";
import { sampleCharacter } from "../text/shaping/face-line-probes.ts";
import type { ShapeRequest, TextLayoutService } from "../text/shaping/shaping-records.ts";

export function askForLines(demand: readonly FontDemandEntry[], service: TextLayoutService): void {
  for (const { text, fontFamilies, eastAsiaLanguage, bold, italic } of demand) {
    // Marks of empty paragraphs have a height as well.
    const samples = new Set(["x"]);
    for (const character of text) samples.add(sampleCharacter(character) ?? "x");
    for (const family of new Set(fontFamilies)) {
      const fonts = { ascii: family, highAnsi: family, eastAsia: family, complexScript: family };
      const request: Omit<ShapeRequest, "text"> = {
        fonts,
        eastAsiaLanguage,
        fontSizePt: DEFAULT_FONT_SIZE_PT,
        weight: bold ? 700 : 400,
        style: italic ? "italic" : "normal",
      };
      for (const sample of samples) {
        for (const span of service.spans({ ...request, text: sample })) {
          const { weight, style } = span.font;
          service.lineHeightRatio({ text: sample, fontRoute: span.fontRoute, weight, style });
        }
      }
    }
  }
}
