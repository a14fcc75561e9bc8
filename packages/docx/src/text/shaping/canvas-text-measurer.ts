// How wide and high a text is. Where there is no canvas every character counts half an em, which
// keeps layout testable without any font.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { createSurface } from "@orvane/core/canvas/surfaces";
import { unquoteFamily } from "@orvane/core/fonts/family-key";
import { defaultFontSet } from "@orvane/core/fonts/font-set";
import { MEASURING_SIZE_PX } from "@orvane/core/fonts/measuring-size";
import { forgetOldest } from "@orvane/core/forget-oldest";
import { getOrMake } from "@orvane/core/get-or-make";
import { measureText } from "@orvane/core/text/shown-texts";
import { routeCanvasFont } from "./font-routes.ts";
import { inkedText, LetterSums } from "./letter-sums.ts";
import type { FontRoute, MeasureRequest, TextMeasurer } from "./shaping-records.ts";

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

/** How texts are set; lengths are those of the canvas. */
interface CanvasFormat {
  readonly font: string;
  readonly lang: string;
  readonly spacing: number;
  readonly kerning: CanvasFontKerning;
}

interface MeasuredFormat {
  readonly texts: LetterSums;
  /** The font's own box, whatever the letters. */
  readonly ascent: number;
  readonly descent: number;
}

/** Documents mostly use the same fonts, and the beginning of one those of the rest. */
const measured = new Map<string, MeasuredFormat>();
const MOST_MEASURED = 500;

/** Each that comes may have letters that others have stood in for. */
function loadedFaces(): ReadonlyMap<string, string> {
  const faces = new Map<string, string>();
  for (const { status, family, weight, style, unicodeRange } of defaultFontSet() ?? []) {
    if (status !== "loaded") continue;
    const name = unquoteFamily(family);
    faces.set(name, `${faces.get(name) ?? ""}${weight} ${style} ${unicodeRange};`);
  }
  return faces;
}

export function createCanvasTextMeasurer({
  context,
  namedFamiliesDraw = () => false,
  lineHeightRatio = () => undefined,
}: CanvasMeasuring): TextMeasurer {
  const inContext = createFormattedContext(context);
  const faces = [...loadedFaces()];
  const routes = new WeakMap<FontRoute, Map<string, MeasuredFormat>>();
  let last: { readonly request: MeasureRequest; readonly format: MeasuredFormat } | undefined;

  function inFormat(request: MeasureRequest): MeasuredFormat {
    if (last && isSameFormat(last.request, request)) return last.format;
    const { fontRoute, weight, style, kerning } = request;
    const formats = getOrMake(routes, fontRoute, () => new Map());
    const key = `${weight} ${style} ${kerning} ${spacingPx(request)}`;
    const format = getOrMake(formats, key, () => measureFormat(canvasFormat(request)));
    last = { request, format };
    return format;
  }

  function measureFormat(format: CanvasFormat): MeasuredFormat {
    const own = faces.filter(([family]) => format.font.includes(family));
    const key = JSON.stringify([format, own]);
    const known = getOrMake(measured, key, () => beginFormat(format));
    forgetOldest(measured, MOST_MEASURED);
    return known;
  }

  function beginFormat(format: CanvasFormat): MeasuredFormat {
    const { fontBoundingBoxAscent, fontBoundingBoxDescent } = inContext(format).measureText(" ");
    const texts = new LetterSums(
      (text) => inkedText(measureText(inContext(format), text)),
      format.kerning !== "none",
    );
    return { texts, ascent: fontBoundingBoxAscent, descent: fontBoundingBoxDescent };
  }

  return {
    fingerprint: "canvas",
    measure(request) {
      const ptPerPx = request.fontSizePt / MEASURING_SIZE_PX;
      const { texts, ascent, descent } = inFormat(request);
      const text = texts.measure(request.text);
      return {
        advancePt: text.width * ptPerPx,
        ascentPt: ascent * ptPerPx,
        descentPt: descent * ptPerPx,
        inkBounds: {
          xMinPt: text.left * ptPerPx,
          xMaxPt: text.right * ptPerPx,
          ascentPt: text.ascent * ptPerPx,
          descentPt: text.descent * ptPerPx,
        },
        horizontalInkBoundsAreTight: true,
      };
    },
    namedFamiliesDraw,
    lineHeightRatio,
  };
}

function canvasFormat(request: MeasureRequest): CanvasFormat {
  const { fontRoute, weight, style, kerning } = request;
  return {
    font: routeCanvasFont(fontRoute, MEASURING_SIZE_PX, weight, style),
    lang: fontRoute.lang ?? "inherit",
    spacing: spacingPx(request),
    kerning: kerning === undefined ? "auto" : kerning ? "normal" : "none",
  };
}

function spacingPx({ letterSpacingPt, fontSizePt }: MeasureRequest): number {
  return letterSpacingPt === 0 ? 0 : (letterSpacingPt * MEASURING_SIZE_PX) / fontSizePt;
}

function isSameFormat(one: MeasureRequest, other: MeasureRequest): boolean {
  return (
    one.fontRoute === other.fontRoute &&
    one.weight === other.weight &&
    one.style === other.style &&
    one.kerning === other.kerning &&
    one.letterSpacingPt === other.letterSpacingPt &&
    (one.letterSpacingPt === 0 || one.fontSizePt === other.fontSizePt)
  );
}

/** The browser keeps all that a canvas has measured for as long as it has the canvas. */
const MOST_TEXTS_OF_CANVAS = 5000;

/** Gives the context, or one like it, ready to measure a text. */
function createFormattedContext(first: Context2d): (format: CanvasFormat) => Context2d {
  let context = first;
  let setFormat = createFormatSetter(context);
  let texts = 0;
  return (format) => {
    texts += 1;
    if (texts > MOST_TEXTS_OF_CANVAS) {
      texts = 0;
      context = createSurface(1, 1)?.context ?? context;
      setFormat = createFormatSetter(context);
    }
    setFormat(format);
    return context;
  };
}

/** Setting a font is dear, and most texts have the one before's. */
function createFormatSetter(context: Context2d): (format: CanvasFormat) => void {
  // Some machines would round advances without this.
  context.textRendering = "geometricPrecision";
  const languageContext: { lang?: string } = context;
  const hasLanguage = languageContext.lang !== undefined;
  let last: Partial<CanvasFormat> = {};

  return (format) => {
    if (format === last) return;
    const { font, lang, spacing, kerning } = format;
    if (hasLanguage && lang !== last.lang) languageContext.lang = lang;
    if (font !== last.font) context.font = font;
    if (spacing !== last.spacing) context.letterSpacing = `${spacing}px`;
    if (kerning !== last.kerning) context.fontKerning = kerning;
    last = format;
  };
}
