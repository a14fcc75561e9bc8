// A canvas takes the square of a line's length to draw it where it crosses itself. Outlines
// of very many points are drawn in pieces, which meet in a common segment.

import type { Point } from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import { type RetainedOp, type RetainedPath, replayRetainedPath } from "./retained-path.ts";

const MOST_AT_ONCE = 5000;

/** The context has the path already, and keeps it. */
export function strokePath(context: Context2d, path: RetainedPath, dx: number, dy: number): void {
  if (path.length <= MOST_AT_ONCE) {
    context.stroke();
    return;
  }
  const trace = (part: RetainedPath) => {
    context.beginPath();
    replayRetainedPath(context, part, dx, dy);
  };
  for (const piece of piecesOf(path)) {
    trace(piece);
    context.stroke();
  }
  trace(path);
}

function* piecesOf(path: RetainedPath): Iterable<RetainedPath> {
  let piece: RetainedOp[] = [];
  let start: Point | undefined;
  let at: Point | undefined;
  let isCut = false;
  for (const operation of path) {
    const before = at;
    const isClosing = operation.op === "closePath";
    at = isClosing ? start : endOf(operation);
    if (operation.op === "moveTo") [start, isCut] = [at, false];
    const drawn = isClosing && isCut && start ? lineTo(start) : operation;
    piece.push(drawn);
    if (piece.length < MOST_AT_ONCE || !before || !at) continue;
    yield piece;
    piece = [{ op: "moveTo", args: [before.x, before.y] }, isClosing ? lineTo(at) : drawn];
    isCut = true;
  }
  yield piece;
}

function lineTo({ x, y }: Point): RetainedOp {
  return { op: "lineTo", args: [x, y] };
}

/** Nothing for arcs and boxes, behind which no piece ends. */
function endOf(operation: RetainedOp): Point | undefined {
  switch (operation.op) {
    case "moveTo":
    case "lineTo":
    case "quadraticCurveTo":
    case "bezierCurveTo": {
      const [x = 0, y = 0] = operation.args.slice(-2);
      return { x, y };
    }
    default:
      return undefined;
  }
}
