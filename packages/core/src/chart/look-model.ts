// Lines, grounds, texts and places that all parts of a chart have.

import type { Fill } from "../drawingml/drawing-records.ts";
import type { ShapeEffects } from "../drawingml/effect-records.ts";

/** Fractions of the chart's box; a missing mode is "factor". */
export interface ManualLayout {
  readonly x?: number;
  readonly y?: number;
  readonly w?: number;
  readonly h?: number;
  readonly xMode?: "edge" | "factor";
  readonly yMode?: "edge" | "factor";
  readonly wMode?: "edge" | "factor";
  readonly hMode?: "edge" | "factor";
}

export interface ChartLine {
  readonly color?: string;
  readonly fill?: Fill;
  readonly hidden?: boolean;
  readonly widthEmu?: number;
  readonly dash?: string;
  readonly customDash?: readonly number[];
  readonly cap?: "rnd" | "sq" | "flat";
  readonly join?: "round" | "bevel" | "miter";
}

export interface BoxStyle {
  readonly style?: ShapeStyle;
  readonly effectFallbackStyle?: ShapeStyle;
  readonly fillPaint?: Fill;
  readonly fill?: string;
  readonly borderFill?: Fill;
  readonly borderColor?: string;
  readonly borderWidthEmu?: number;
  readonly borderDash?: string;
  readonly borderCustomDash?: readonly number[];
  readonly borderCap?: "rnd" | "sq" | "flat";
  readonly borderJoin?: "round" | "bevel" | "miter";
}

export interface ShapeStyle {
  readonly effects?: ShapeEffects;
}

/** Lines and fills by colour index. */
export interface ChartexStyle {
  readonly lineWidthEmu?: number;
  readonly lineDash?: string;
  readonly lineCustomDash?: readonly number[];
  readonly lineCap?: "rnd" | "sq" | "flat";
  readonly lineJoin?: "round" | "bevel" | "miter";
  readonly linePaints?: readonly (Fill | null)[];
  readonly lineColors?: readonly (string | null)[];
  readonly lineHidden?: boolean;
}

export interface RichRun {
  readonly text: string;
  readonly fontSizeHpt?: number;
  readonly fontFace?: string;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly color?: string;
}

export type TextStyle = Omit<RichRun, "text">;

/** Place and size are fractions of the chart's box, insets EMU. */
export interface ChartTextBox {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  readonly lIns?: number;
  readonly rIns?: number;
  readonly tIns?: number;
  readonly bIns?: number;
  readonly wrap?: "none" | "square";
  readonly verticalAnchor?: "t" | "ctr" | "b";
  readonly paragraphs: readonly {
    readonly align?: "l" | "ctr" | "r";
    readonly runs: readonly Omit<RichRun, "italic">[];
  }[];
}
