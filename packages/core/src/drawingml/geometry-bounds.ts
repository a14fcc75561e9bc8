// How far a shape's outline reaches, which may be out of its frame. The box may be
// larger than the outline, never smaller. Without a stroke the line has no width.

import { identity } from "../canvas/affine.ts";
import { emitCustomSubpaths } from "./custom-geometry.ts";
import type { Rect, Subpath } from "./drawing-records.ts";
import { opsEnclosureBox } from "./enclosure-box.ts";
import { type Adjustments, evaluatePresetGeometry } from "./preset-geometry.ts";
import { RetainedPathRecorder } from "./retained-path.ts";
import { noLine } from "./stroke.ts";

/** Nothing for names that are not known. */
export function presetGeometryBounds(
  name: string,
  x: number,
  y: number,
  w: number,
  h: number,
  adjustments: Adjustments,
  stroke = noLine,
): Rect | undefined {
  const outlines = evaluatePresetGeometry(name, w, h, adjustments, undefined, x, y) ?? [];
  const operations = outlines.flatMap(({ path }) => path);
  return opsEnclosureBox(operations, identity, stroke);
}

/** Nothing for geometry without a path. */
export function customGeometryBounds(
  subpaths: readonly Subpath[],
  x: number,
  y: number,
  w: number,
  h: number,
  stroke = noLine,
): Rect | undefined {
  const { commands, sink } = new RetainedPathRecorder();
  emitCustomSubpaths(sink, subpaths, x, y, w, h);
  return opsEnclosureBox(commands, identity, stroke);
}
