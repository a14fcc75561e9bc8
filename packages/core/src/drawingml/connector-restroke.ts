// Lines, connectors and callouts end where their arrowheads begin. Their own outline
// runs on to the tip, so it is left out, and a shortened copy is stroked in its place.

import type { Line } from "./drawing-records.ts";
import { lineEndInset } from "./line-ends.ts";
import { type Adjustments, evaluatePresetGeometry, type LineLikeShape } from "./preset-geometry.ts";
import { type PathSink, replayRetainedPath } from "./retained-path.ts";
import { strokeTrimmedPath, trimPathEnds } from "./trim-path.ts";

const callout = /^(accent)?(border)?callout[1-3]$/;
/** Arcs with heads are how many draw curved arrows. Brackets and braces are open as well. */
const curve = /^(curvedconnector[2-5]|arc|(left|right)(bracket|brace))$/;

function isLineLikePreset(name: string): boolean {
  return isStraightOrBentConnector(name) || curve.test(name.toLowerCase());
}

/** Its line runs straight from corner to corner. */
function isStraightOrBentConnector(name: string): boolean {
  const preset = name.toLowerCase();
  return (
    preset === "line" ||
    preset === "straightconnector1" ||
    preset.startsWith("bentconnector") ||
    callout.test(preset)
  );
}

export interface LineEndTrims {
  readonly headTrim: number;
  readonly tailTrim: number;
  /** At least one end shows something. */
  readonly decorated: boolean;
  /** How the shortened copy is drawn; absent when the shape's own outline will do. */
  readonly restroke?: "vertices" | "curve" | undefined;
}

type EndedLine = Pick<Line, "width" | "headEnd" | "tailEnd">;

/** Nothing without a line or for shapes that are none. */
export function lineEndTrims(
  name: string,
  line: EndedLine | null | undefined,
  scale: number,
  unitsPerPoint: number,
): LineEndTrims | undefined {
  if (!line || !isLineLikePreset(name)) return undefined;
  const [headTrim = 0, tailTrim = 0] = [line.headEnd, line.tailEnd].map(
    (end) => end && lineEndInset(end, line, scale, unitsPerPoint),
  );
  const decorated = [line.headEnd, line.tailEnd].some((end) => end && end.type !== "none");
  const trims = { headTrim, tailTrim, decorated };
  if (isStraightOrBentConnector(name)) {
    return decorated ? { ...trims, restroke: "vertices" } : trims;
  }
  return headTrim > 0 || tailTrim > 0 ? { ...trims, restroke: "curve" } : trims;
}

/** Adds the shortened copy to the path; false when there is none. */
export function restrokeTrimmedOutline(
  sink: PathSink,
  { headTrim, tailTrim, restroke }: LineEndTrims,
  name: string,
  { vertices }: LineLikeShape,
  x: number,
  y: number,
  w: number,
  h: number,
  adjustments: Adjustments,
): boolean {
  if (restroke === "vertices") {
    const [first, ...others] = vertices;
    if (!first || others.length === 0) return false;
    const drawLine = (line: PathSink) => {
      line.moveTo(first.x, first.y);
      for (const vertex of others) line.lineTo(vertex.x, vertex.y);
    };
    strokeTrimmedPath(sink, drawLine, headTrim, tailTrim);
    return true;
  }
  if (restroke === "curve") {
    const outline = evaluatePresetGeometry(name, w, h, adjustments, undefined, x, y)?.at(-1);
    if (!outline?.stroke || outline.fill !== "none") return false;
    replayRetainedPath(sink, trimPathEnds(outline.path, headTrim, tailTrim));
    return true;
  }
  return false;
}
