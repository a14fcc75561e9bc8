// The path that a metafile collects between two records before it is filled, stroked
// or clipped to. Points are kept in target pixels. Saved contexts can bring an earlier
// path back, so a path that is given up keeps what they still refer to; everything
// that is kept counts against one budget.

import type { Context2d } from "../../canvas/context-2d.ts";
import { OoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import type { EmfPlaybackState } from "./playback-state.ts";

/** What the canvas and the recorder have in common. */
export type PathTarget = Pick<Context2d, "moveTo" | "lineTo" | "bezierCurveTo" | "closePath">;

interface PathMark {
  readonly length: number;
  readonly commands: number;
}

export interface PathBuffer {
  /** An operation's code, then its coordinates. */
  readonly ops: number[];
  commands: number;
  /** One for each saved context that refers to the buffer. */
  readonly saved: PathMark[];
}

const move = 0;
const line = 1;
const curve = 2;
const close = 3;

export class EmfPathRecorder implements PathTarget {
  buf = emptyBuffer();

  moveTo(x: number, y: number): void {
    this.buf.ops.push(move, x, y);
  }

  lineTo(x: number, y: number): void {
    this.buf.ops.push(line, x, y);
  }

  bezierCurveTo(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void {
    this.buf.ops.push(curve, x1, y1, x2, y2, x, y);
  }

  closePath(): void {
    this.buf.ops.push(close);
  }
}

function emptyBuffer(): PathBuffer {
  return { ops: [], commands: 0, saved: [] };
}

export function replayPath(target: PathTarget, ops: readonly number[]): void {
  for (let at = 0; at < ops.length; ) {
    const code = ops[at++];
    if (code === close) {
      target.closePath();
    } else if (code === curve) {
      const [x1, y1, x2, y2] = [ops[at]!, ops[at + 1]!, ops[at + 2]!, ops[at + 3]!];
      target.bezierCurveTo(x1, y1, x2, y2, ops[at + 4]!, ops[at + 5]!);
      at += 6;
    } else {
      if (code === move) target.moveTo(ops[at]!, ops[at + 1]!);
      else target.lineTo(ops[at]!, ops[at + 1]!);
      at += 2;
    }
  }
}

/** Every record charges what it is about to add, before it adds it. */
export function admitPathCommands(state: EmfPlaybackState, count: number): void {
  if (!state.inPath) return;
  const total = state.pathRetained + count;
  if (total > state.maxPathCommands) {
    throw new OoxmlDecodedImageLimitError("metafile-path-commands", state.maxPathCommands, total);
  }
  state.pathRetained = total;
  state.path.buf.commands += count;
}

export function resetPath(state: EmfPlaybackState): void {
  const abandoned = state.path.buf;
  state.path.buf = emptyBuffer();
  cutToLastMark(state, abandoned);
  state.inPath = false;
  state.pathHeld = false;
}

export function cutToLastMark(state: EmfPlaybackState, buffer: PathBuffer): void {
  cutPath(state, buffer, buffer.saved.at(-1) ?? { length: 0, commands: 0 });
}

export function cutPath(state: EmfPlaybackState, buffer: PathBuffer, mark: PathMark): void {
  state.pathRetained -= buffer.commands - mark.commands;
  buffer.commands = mark.commands;
  buffer.ops.length = mark.length;
}
