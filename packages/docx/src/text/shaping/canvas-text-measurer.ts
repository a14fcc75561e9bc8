// How wide and high a text is. A canvas rounds the height of a font and the ink of its
// letters to whole pixels, which is too coarse for lines of text; so everything is
// measured enlarged. Where there is no canvas every character counts half an em, which
// keeps layout testable without any font.

import type { Context2d } from "@orvane/core/canvas/context-2d";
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

/** Pixels for one unit of the answers. */
export const MEASURING_SCALE = 16;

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
      setFormat(request);
      return readMetrics(measureText(context, request.text));
    },
    namedFamiliesDraw,
    lineHeightRatio,
  };
}

/** Setting a font is dear, and most texts have the one before's. */
function createFormatSetter(context: Context2d): (request: MeasureRequest) => void {
  // Some machines would round advances without this.
  context.textRendering = "geometricPrecision";
  const languageContext: { lang?: string } = context;
  const hasLanguage = languageContext.lang !== undefined;
  let font = "";
  let spacing: number | undefined;
  let kerning: CanvasFontKerning | undefined;
  let lang: string | undefined;

  return ({ fontRoute, fontSizePt, weight, style, letterSpacingPt, kerning: kerns }) => {
    const wantedLang = fontRoute.lang ?? "inherit";
    if (hasLanguage && wantedLang !== lang) {
      languageContext.lang = wantedLang;
      lang = wantedLang;
    }
    const wantedFont = routeCanvasFont(fontRoute, fontSizePt * MEASURING_SCALE, weight, style);
    if (wantedFont !== font) {
      context.font = wantedFont;
      font = wantedFont;
    }
    if (letterSpacingPt !== spacing) {
      context.letterSpacing = `${letterSpacingPt * MEASURING_SCALE}px`;
      spacing = letterSpacingPt;
    }
    const wantedKerning = kerns === undefined ? "auto" : kerns ? "normal" : "none";
    if (wantedKerning !== kerning) {
      context.fontKerning = wantedKerning;
      kerning = wantedKerning;
    }
  };
}

function readMetrics(metrics: TextMetrics): TextMeasurement {
  return {
    advancePt: metrics.width / MEASURING_SCALE,
    ascentPt: metrics.fontBoundingBoxAscent / MEASURING_SCALE,
    descentPt: metrics.fontBoundingBoxDescent / MEASURING_SCALE,
    inkBounds: {
      xMinPt: -metrics.actualBoundingBoxLeft / MEASURING_SCALE,
      xMaxPt: metrics.actualBoundingBoxRight / MEASURING_SCALE,
      ascentPt: metrics.actualBoundingBoxAscent / MEASURING_SCALE,
      descentPt: metrics.actualBoundingBoxDescent / MEASURING_SCALE,
    },
    horizontalInkBoundsAreTight: true,
  };
}
