// Lines, grounds, texts and places that all parts of a chart have.

import type { CustomGeometry, Fill, Line, PresetGeometry } from "../drawingml/drawing-records.ts";
import type { ShapeEffects } from "../drawingml/effect-records.ts";
import type { TextTurn } from "./axis-model.ts";

/**
 * Where an author moved something to, in fractions of the chart's box. "edge" counts from
 * the chart's corner, "factor" from where the thing would stand by itself; absent modes are
 * "factor".
 */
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
  /** A gradient or a pattern, painted in place of `color`. */
  readonly fill?: Fill;
  readonly hidden?: boolean;
  readonly widthEmu?: number;
  readonly dash?: string;
  /**
   * Lengths of dashes and gaps in turn, counted in widths of the line and painted in place
   * of `dash`.
   */
  readonly customDash?: readonly number[];
  readonly cap?: "rnd" | "sq" | "flat";
  readonly join?: "round" | "bevel" | "miter";
}

/** The box behind a title, a label, the legend or the plot. */
export interface BoxStyle {
  /** Shadows and glows of the box itself. */
  readonly style?: ShapeStyle;
  /** The shadows and glows of the chart's style, for boxes without their own. */
  readonly effectFallbackStyle?: ShapeStyle;
  /** Any kind of fill, painted in place of the plain colour `fill`. */
  readonly fillPaint?: Fill;
  readonly fill?: string;
  /** A gradient or a pattern, painted in place of `borderColor`. */
  readonly borderFill?: Fill;
  readonly borderColor?: string;
  readonly borderWidthEmu?: number;
  readonly borderDash?: string;
  readonly borderCustomDash?: readonly number[];
  readonly borderCap?: "rnd" | "sq" | "flat";
  readonly borderJoin?: "round" | "bevel" | "miter";
}

/** The shadows and glows of a part of a chart. */
export interface ShapeStyle {
  readonly effects?: ShapeEffects;
}

/**
 * What a plain colour and width can't say of a line. Series, single points and the chart's
 * own style have it.
 */
export interface ChartexStyle {
  readonly lineWidthEmu?: number;
  readonly lineDash?: string;
  readonly lineCustomDash?: readonly number[];
  readonly lineCap?: "rnd" | "sq" | "flat";
  readonly lineJoin?: "round" | "bevel" | "miter";
  /** Gradients and patterns, which points take in turn. */
  readonly linePaints?: readonly (Fill | null)[];
  /** Plain colours, which points take in turn. */
  readonly lineColors?: readonly (string | null)[];
  readonly lineHidden?: boolean;
}

/** A piece of text that looks the same from end to end. */
export interface RichRun {
  readonly text: string;
  readonly fontSizeHpt?: number;
  readonly fontFace?: string;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly color?: string;
  /** Raised or, below zero, lowered letters are moved by this share of their size. */
  readonly baseline?: number;
}

export type TextStyle = Omit<RichRun, "text">;

export interface ChartShape {
  readonly geometry: PresetGeometry | CustomGeometry;
  readonly fill?: Fill;
  /** Its width is in points. */
  readonly stroke?: Line;
}

/**
 * A text or shape that its author put on the chart. Its place and size are fractions of the
 * chart's box, its insets EMU.
 */
export interface ChartTextBox {
  /** What is drawn behind the text. */
  readonly shape?: ChartShape;
  /** Degrees clockwise. If it lies on its side, its place is what it then covers. */
  readonly rotation?: number;
  readonly flipH?: boolean;
  readonly flipV?: boolean;
  /** The text doesn't turn with its shape. */
  readonly isTextUpright?: boolean;
  /** How the text is turned within its shape. */
  readonly textRotation?: TextTurn;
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
