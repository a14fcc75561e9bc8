// The runs of a paragraph as its layout takes them: those of the parser, with the side
// data of their double-underscore members settled and with keys for what is painted.

import type {
  AnchorAcquisition,
  ChartRun,
  ImageRun,
  ShapeRun,
  UnavailableRun,
} from "@orvane/core/models/word-drawings";
import type {
  AnchorHostRun,
  BreakRun,
  FieldRun,
  MathRun,
  PositionTabRun,
  RunTypography,
  TextRun,
} from "@orvane/core/models/word-text";
import type { FontShapeInput } from "../shaping/layout-services.ts";
import type { TextRange } from "../shaping/shaping-records.ts";

type Plain<Run> = Omit<Run, `__${string}`>;

interface SettledText {
  readonly typographyInput?: RunTypography;
}

export interface ParagraphTextRun extends Plain<TextRun>, SettledText {
  readonly type: "text";
  /** The run stands for a hyphen that shows only where a line ends with it. */
  readonly optionalHyphen?: true;
  /** The guide text of the run before stands above this run as well. */
  readonly rubyBaseContinuation?: true;
  readonly noBreakRanges?: readonly TextRange[];
  readonly noteSeparatorMarker?: true;
  /** In a text box, no line is lower than one of the run's East Asian font. */
  readonly textBoxLineFloor?: boolean;
  readonly textBoxVertical?: boolean;
}
export interface ParagraphFieldRun extends Plain<FieldRun>, SettledText {
  readonly type: "field";
}

interface SettledObject {
  /** Only objects have it that are anchored, instead of standing in the line. */
  readonly anchorAcquisitionInput?: AnchorAcquisition;
  readonly inlinePositionPt?: number;
  readonly inlineObjectOrigin?: "drawingml" | "vmlStaticTextbox";
  readonly inlineObjectShapeInput?: FontShapeInput;
}
export interface ParagraphImageRun extends Plain<ImageRun>, SettledObject {
  readonly type: "image";
  /** The painter finds the picture by this key. */
  readonly resourceKey: string;
}
export interface ParagraphChartRun extends Omit<Plain<ChartRun>, "chart">, SettledObject {
  readonly type: "chart";
  readonly resourceKey: string;
}
export interface ParagraphShapeRun extends Plain<ShapeRun>, SettledObject {
  readonly type: "shape";
}
export interface ParagraphUnavailableRun extends Plain<UnavailableRun>, SettledObject {
  readonly type: "unavailableDrawing";
}
export interface ParagraphMathRun extends Omit<MathRun, "nodes"> {
  readonly resourceKey: string;
  /** The formula, written as a line of text. */
  readonly fallbackText: string;
}
export interface ParagraphAnchorHostRun extends Plain<AnchorHostRun> {
  readonly type: "anchorHost";
  readonly anchorOccurrenceId: string;
}

export type ParagraphRun =
  | ParagraphTextRun
  | ParagraphFieldRun
  | ParagraphImageRun
  | ParagraphChartRun
  | ParagraphShapeRun
  | ParagraphUnavailableRun
  | ParagraphMathRun
  | ParagraphAnchorHostRun
  | BreakRun
  | PositionTabRun;
