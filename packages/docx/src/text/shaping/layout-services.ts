// What every step of a document's layout is given: one bundle for each layout run,
// built anew when fonts have loaded.

import type { ShapeRequest, TextLayoutService, TextRange } from "./shaping-records.ts";

export interface LayoutServices {
  readonly text: TextLayoutService;
  readonly math: MathMetricsService;
  readonly verticalGlyphMeasurement: VerticalGlyphMeasurement;
}

interface MathMetricsService {
  resolve(resourceKey: string): MathMetrics | undefined;
}

export interface MathMetrics {
  readonly widthEm: number;
  readonly ascentEm: number;
  readonly descentEm: number;
}

/** Plans the characters of vertical lines: upright, on their side, or turned. */
export interface VerticalGlyphMeasurement {
  readonly fingerprint: string;
  planRun(request: VerticalRunRequest): readonly VerticalCell[];
  /** How much longer the text is in a vertical line. */
  measureRunInkExtra(
    request: Pick<VerticalRunRequest, "text" | "font" | "fontKerning" | "lang">,
  ): number;
}

export interface VerticalRunRequest {
  readonly text: string;
  readonly lang?: string;
  /** A canvas font. */
  readonly font: string;
  readonly fontKerning: "normal" | "none";
  readonly fontSizePt: number;
  readonly letterSpacingPt: number;
  readonly characterGridDeltaPt?: number;
  readonly charScale: number;
  /** What compressions add to the advance of a part of the text. */
  readonly characterAdjustmentPt?: (start: number, end: number) => number;
}

export interface VerticalCell {
  readonly range: TextRange;
  /** What is drawn, which may be a vertical form of the text. */
  readonly text: string;
  readonly orientation: "upright" | "sideways" | "rotate";
  /** Along the line: the start of a sideways cell, the middle of the others. */
  readonly originPt: number;
  readonly advancePt: number;
  readonly drawOffsetPt: { readonly xPt: number; readonly yPt: number };
  /** The face's own vertical glyph is drawn, where it has one; it is never turned. */
  readonly verticalFeature?: true | undefined;
  readonly blockAxisInkBounds?: { readonly startPt: number; readonly endPt: number };
  /** Condensed so far that nothing is left of its advance. */
  readonly floored?: true;
}

/** The font facts of a paragraph mark, a list label or an inline object. */
export type FontShapeInput = Omit<ShapeRequest, "text">;
