// Lines are as high as their fonts have them, which may take a while to find out. Here all are
// asked for that a document's text is likely to need, before it is laid out.

import { hasShiftedSigns, isSymbolFont } from "@orvane/core/fonts/symbol-font";
import type { FontDemandEntry } from "../text/segments/font-demand.ts";
import { DEFAULT_FONT_SIZE_PT } from "../text/segments/run-format.ts";
import { symbolPieces } from "../text/segments/text-segments.ts";
import { sampleCharacter } from "../text/shaping/face-line-probes.ts";
import { inFamily } from "../text/shaping/shape-request.ts";
import type { ShapeRequest, TextLayoutService } from "../text/shaping/shaping-records.ts";

export function askForLines(demand: readonly FontDemandEntry[], service: TextLayoutService): void {
  for (const { text, lineLetter = "", fontFamilies, eastAsiaLanguage, bold, italic } of demand) {
    // Marks of empty paragraphs have a height as well.
    const letters = new Set(`x${lineLetter}${text}`);
    const samples = new Set(Array.from(letters, (letter) => sampleCharacter(letter) ?? "x"));
    for (const family of new Set(fontFamilies)) {
      const request: Omit<ShapeRequest, "text"> = {
        ...inFamily(family),
        eastAsiaLanguage,
        fontSizePt: DEFAULT_FONT_SIZE_PT,
        weight: bold ? 700 : 400,
        style: italic ? "italic" : "normal",
      };
      // Each letter of a symbol font is drawn as a sign of its own.
      const isOfSymbols = typeof family === "string" && isSymbolFont(family);
      for (const text of isOfSymbols ? letters : samples) {
        const asked = { ...request, text };
        const isSign = isOfSymbols || hasShiftedSigns(text);
        for (const piece of isSign ? symbolPieces(asked, service) : [asked])
          askForLine(piece, service);
      }
    }
  }
}

function askForLine(request: ShapeRequest, service: TextLayoutService): void {
  for (const { text, font, fontRoute } of service.spans(request)) {
    const { weight, style } = font;
    service.lineHeightRatio({ text, fontRoute, weight, style });
  }
}
