// The text service of one document: its font table and embedded faces, the machine's
// fonts, and a canvas to measure on.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { createNativeRouteProbe } from "@orvane/core/fonts/native-route-probe";
import type { DocModel } from "@orvane/core/models/word-document";
import { createCanvasTextMeasurer, estimatingTextMeasurer } from "./canvas-text-measurer.ts";
import { createFontRouteResolver, type FontRouteSources, routeCanvasFont } from "./font-routes.ts";
import {
  type FontTableSource,
  fallbackFamilyList,
  genericFamilyOf,
  readFontTable,
} from "./font-strings.ts";
import { createGlyphDrawProbe } from "./glyph-draw-probe.ts";
import type {
  FontMetrics,
  ResolvedFace,
  TextLayoutService,
  TextMeasurer,
} from "./shaping-records.ts";
import { createTextLayoutService, type SymbolFontReader } from "./text-layout-service.ts";

export type MeasuredDocument = FontTableSource & Pick<DocModel, "cjkLanguage">;

export interface CanvasTextOptions extends Omit<FontRouteSources, "familyList"> {
  /**
   * The context is used for measuring alone, and nobody else sets its font. Without it
   * widths are estimates.
   */
  readonly context?: Context2d;
  /** No canvas tells how far apart lines stand. */
  readonly lineHeightRatio?: TextMeasurer["lineHeightRatio"];
  readonly fontMetrics?: FontMetrics;
  /** Puts fetched faces into a CSS list of families. */
  readonly rewriteFamilies?: (families: string) => string;
}

export function createCanvasTextService(
  source: MeasuredDocument,
  {
    context,
    lineHeightRatio,
    fontMetrics,
    rewriteFamilies = (families) => families,
    ...fontSources
  }: CanvasTextOptions = {},
): TextLayoutService {
  const table = readFontTable(source);
  return createTextLayoutService({
    measurer: context
      ? createCanvasTextMeasurer({
          context,
          namedFamiliesDraw: createGlyphDrawProbe(context),
          lineHeightRatio,
        })
      : estimatingTextMeasurer,
    fonts: createFontRouteResolver({
      ...fontSources,
      familyList: (family, region) => rewriteFamilies(fallbackFamilyList(family, table, region)),
    }),
    genericFamilyOf: (family) => genericFamilyOf(family, table),
    eastAsiaFontCharsets: table.charsets,
    cjkFallback: source.cjkLanguage,
    fontMetrics,
    readSymbols: context && createSymbolFontReader(context),
  });
}

const SYMBOL_TEST_SIZE = 32;

function createSymbolFontReader(context: Context2d): SymbolFontReader {
  const probe = createNativeRouteProbe(context);
  const fontOf = ({ route, weight, style }: ResolvedFace) =>
    routeCanvasFont(route, SYMBOL_TEST_SIZE, weight, style);
  return (text, family, face, fallbackFace, staysInFamily) =>
    probe.segments(
      text,
      family,
      fontOf(face),
      (other) => fontOf(fallbackFace(other)),
      staysInFamily,
    );
}
