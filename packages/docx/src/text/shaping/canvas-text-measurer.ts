// How wide and high a text is. Where there is no canvas every character counts half an em, which
// keeps layout testable without any font.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { MEASURING_SIZE_PX } from "@orvane/core/fonts/measuring-size";
import { measureText } from "@orvane/core/text/shown-texts";
import { routeCanvasFont } from "./font-routes.ts";
import type { MeasureRequest, TextMeasurement, TextMeasurer } from "./shaping-records.ts";

export const estimatingTextMeasurer: TextMeasurer = {
  fingerprint: "estimate",
  measure: ({ text, fontSizePt }) => ({
    advancePt: Array.from(text).length * fontSizePt * 0.5,
    ascentPt: fontSizePt * 0.8,
    descentPt: fontSizePt * 0.2,
    horizontalInkBoundsAreTight: false,
  }),
  namedFamiliesDraw: () => false,
  lineHeightRatio: () => undefined,
};

export interface CanvasMeasuring {
  /** The measurer's own: whoever else sets its font spoils what is measured later. */
  readonly context: Context2d;
  /** Without it text is drawn in no language of its own. */
  readonly namedFamiliesDraw?: TextMeasurer["namedFamiliesDraw"];
  /** No canvas tells how far apart lines stand. */
  readonly lineHeightRatio?: TextMeasurer["lineHeightRatio"];
}

export function createCanvasTextMeasurer({
  context,
  namedFamiliesDraw = () => false,
  lineHeightRatio = () => undefined,
}: CanvasMeasuring): TextMeasurer {
  const setFormat = createFormatSetter(context);
  return {
    fingerprint: "canvas",
    measure(request) {
      const ptPerPx = request.fontSizePt / MEASURING_SIZE_PX;
      setFormat(request, ptPerPx);
      return readMetrics(measureText(context, request.text), ptPerPx);
    },
    namedFamiliesDraw,
    lineHeightRatio,
  };
}

/** Setting a font is dear, and most texts have the one before's. */
function createFormatSetter(
  context: Context2d,
): (request: MeasureRequest, ptPerPx: number) => void {
  // Some machines would round advances without this.
  context.textRendering = "geometricPrecision";
  const languageContext: { lang?: string } = context;
  const hasLanguage = languageContext.lang !== undefined;
  let font = "";
  let spacing: number | undefined;
  let kerning: CanvasFontKerning | undefined;
  let lang: string | undefined;

  return ({ fontRoute, weight, style, letterSpacingPt, kerning: kerns }, ptPerPx) => {
    const wantedLang = fontRoute.lang ?? "inherit";
    if (hasLanguage && wantedLang !== lang) {
      languageContext.lang = wantedLang;
      lang = wantedLang;
    }
    const wantedFont = routeCanvasFont(fontRoute, MEASURING_SIZE_PX, weight, style);
    if (wantedFont !== font) {
      context.font = wantedFont;
      font = wantedFont;
    }
    const wantedSpacing = letterSpacingPt === 0 ? 0 : letterSpacingPt / ptPerPx;
    if (wantedSpacing !== spacing) {
      context.letterSpacing = `${wantedSpacing}px`;
      spacing = wantedSpacing;
    }
    const wantedKerning = kerns === undefined ? "auto" : kerns ? "normal" : "none";
    if (wantedKerning !== kerning) {
      context.fontKerning = wantedKerning;
      kerning = wantedKerning;
    }
  };
}

function readMetrics(metrics: TextMetrics, ptPerPx: number): TextMeasurement {
  return {
    advancePt: metrics.width * ptPerPx,
    ascentPt: metrics.fontBoundingBoxAscent * ptPerPx,
    descentPt: metrics.fontBoundingBoxDescent * ptPerPx,
    inkBounds: {
      xMinPt: -metrics.actualBoundingBoxLeft * ptPerPx,
      xMaxPt: metrics.actualBoundingBoxRight * ptPerPx,
      ascentPt: metrics.actualBoundingBoxAscent * ptPerPx,
      descentPt: metrics.actualBoundingBoxDescent * ptPerPx,
    },
    horizontalInkBoundsAreTight: true,
  };
}
