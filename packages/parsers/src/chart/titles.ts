// Titles of charts and axes: their text, how it looks and turns, and where it stands.

import type { TextTurn } from "@orvane/core/chart/axis-model";
import type { ChartModel } from "@orvane/core/chart/chart-model";
import type { BoxStyle, ManualLayout, RichRun, TextStyle } from "@orvane/core/chart/look-model";
import type { VerticalMode } from "@orvane/core/drawingml/drawing-records";
import { angleAttribute, clamp, oneOf } from "../drawing/measures.ts";
import { attribute, child, descendant, type XmlElement } from "../xml/xml-element.ts";
import { readBoxStyle } from "./chart-look.ts";
import type { ChartScope } from "./chart-scope.ts";
import {
  commonStyle,
  plainTextOf,
  readRichRuns,
  readTextStyle,
  textProperties,
} from "./chart-text.ts";
import { readManualLayout } from "./manual-layout.ts";

export interface ChartTitle {
  readonly text: string;
  readonly style: TextStyle;
  /** Only of texts that do not look alike throughout. */
  readonly runs?: readonly RichRun[];
  readonly rotation?: number;
  readonly verticalMode?: VerticalMode;
  readonly layout?: ManualLayout;
  readonly box?: BoxStyle;
}

/**
 * Reads a title, or the name of an axis's unit. `automatic` is the text of a title that brings none, or
 * is not there.
 */
export function readTitle(
  title: XmlElement | undefined,
  automatic: string,
  look: TextStyle,
  { context }: ChartScope,
): ChartTitle {
  const kind = title?.name.startsWith("cx:") ? "cx" : "c";
  const text = child(title, `${kind}:tx`);
  const rich = child(text, `${kind}:rich`);
  const frame = child(title, `${kind}:txPr`);
  const base = readTextStyle(textProperties(frame), look, context);
  const runs = readRichRuns(rich, base, context);
  const linked =
    descendant(text, "c:strRef", "c:strCache", "c:pt", "c:v") ??
    descendant(text, "cx:txData", "cx:v");
  const common = commonStyle(runs);
  return {
    text: rich ? plainTextOf(runs) : (linked?.text ?? automatic),
    style: { ...base, ...common },
    ...(!common && { runs }),
    ...readTurn(child(rich ?? frame, "a:bodyPr")),
    layout: readManualLayout(title),
    box: readBoxStyle(child(title, `${kind}:spPr`), context),
  };
}

const verticalModes = [
  ...(["horz", "vert", "vert270", "eaVert", "mongolianVert"] as const),
  ...(["wordArtVert", "wordArtVertRtl"] as const),
];

/** An angle beyond a whole turn stands for the automatic one. */
function readTurn(body: XmlElement | undefined): Pick<ChartTitle, "rotation" | "verticalMode"> {
  const angle = angleAttribute(body, "rot");
  return {
    rotation: angle !== undefined && Math.abs(angle) <= 360 ? angle : undefined,
    verticalMode: oneOf(attribute(body, "vert"), verticalModes),
  };
}

export function readLabelRotation(body: XmlElement | undefined): TextTurn | undefined {
  return textTurn(readTurn(body));
}

/** Labels turn by a right angle at most. */
function textTurn({
  rotation,
  verticalMode = "horz",
}: Pick<ChartTitle, "rotation" | "verticalMode">): TextTurn | undefined {
  switch (verticalMode) {
    case "horz":
      return rotation === undefined ? undefined : clamp(rotation, -90, 90);
    case "vert":
      return 90;
    case "vert270":
      return -90;
    default:
      return verticalMode;
  }
}

/** The title as members of the chart itself. */
export function titleMembers(title: ChartTitle): Partial<ChartModel> {
  return {
    title: title.text,
    titleRichRuns: title.runs,
    titleStyle: title.box,
    titleFontSizeHpt: title.style.fontSizeHpt,
    titleFontFace: title.style.fontFace,
    titleFontBold: title.style.bold,
    titleFontItalic: title.style.italic,
    titleFontColor: title.style.color,
    titleManualLayout: title.layout,
    titleRotation: textTurn(title) || undefined,
  };
}
