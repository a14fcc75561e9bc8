// A paragraph is cut together with its own objects: those that hang on lines behind the cut
// leave with them, and what stays needs no room for them. Objects that leave the text no
// room have it to themselves, and the text goes on behind them.

import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import { anchorIds, lineWith, objectsOf } from "../paragraph/slice-paragraph.ts";
import { fits, lineEndPt } from "./fit-lines.ts";

interface Measured {
  readonly layout: ParagraphNode;
}
/** Measures the paragraph again, as if these objects stood elsewhere. */
type MeasureWithout<M> = (ids: Iterable<string>) => M;

/** Not even its first line has room. */
export function isPushedOut({ layout: { lines } }: Measured, endPt: number): boolean {
  return lines[0] !== undefined && !fits(lineEndPt(lines[0]), endPt);
}

/** Present where the text is pushed out, and would not be without them. */
export function objectsAlone(
  measured: Measured,
  endPt: number,
  measureWithout: MeasureWithout<Measured>,
): { readonly node: ParagraphNode; readonly ids: ReadonlySet<string> } | undefined {
  const ids = objectsInTheWay(measured.layout);
  if (ids.size === 0 || !isPushedOut(measured, endPt)) return undefined;
  if (isPushedOut(measureWithout(ids), endPt)) return undefined;
  return { node: objectsOf(measured.layout, ids), ids };
}

/**
 * Undefined: all of the paragraph belongs further on. It is cut once more where objects leave,
 * and then has no more lines than stand above theirs.
 */
export function cutWithObjects<M extends Measured, C extends { readonly lineCount: number }>(
  measured: M,
  mustTake: boolean,
  measureWithout: MeasureWithout<M>,
  cut: (measured: M, mostLines?: number) => C,
): { readonly measured: M; readonly cut: C } | undefined {
  const first = { measured, cut: cut(measured) };
  const leaving = objectsBehind(measured.layout, first.cut.lineCount);
  if (leaving.size === 0) return first;
  const without = measureWithout(leaving);
  const ownLine = lineWith(without.layout, (id) => leaving.has(id));
  // Their own line has come up to the first one, and cannot stay without them.
  if (ownLine === 0) return mustTake ? first : undefined;
  return { measured: without, cut: cut(without, ownLine ?? Number.POSITIVE_INFINITY) };
}

/** Its own objects that lines keep out of, and what hangs on the first line with them. */
function objectsInTheWay({ anchorFrames, exclusions, lines }: ParagraphNode): ReadonlySet<string> {
  const own = new Set(anchorFrames.map(({ occurrenceId }) => occurrenceId));
  const inTheWay = exclusions.flatMap(({ anchorOccurrenceId: id }) =>
    id !== undefined && own.has(id) ? [id] : [],
  );
  return new Set(inTheWay.length > 0 ? [...inTheWay, ...lines.slice(0, 1).flatMap(anchorIds)] : []);
}

/** Their lines go on elsewhere, so nothing has to make room for them here. */
function objectsBehind(
  { lines, exclusions }: ParagraphNode,
  lineCount: number,
): ReadonlySet<string> {
  const around = new Set(exclusions.map(({ anchorOccurrenceId }) => anchorOccurrenceId));
  if (lineCount === 0 || around.size === 0) return new Set();
  const behind = lines.slice(lineCount).flatMap(anchorIds);
  return new Set(behind.filter((id) => around.has(id)));
}
