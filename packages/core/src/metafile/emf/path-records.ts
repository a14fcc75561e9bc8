// The records that collect a path and then fill, stroke or clip with it.

import { chargeClipWork, copyRegion, pushEmfClip, setEmfClip } from "./clip-chain.ts";
import { fillPath, strokePath } from "./objects.ts";
import { admitPathCommands, replayPath, resetPath } from "./path-recorder.ts";
import type { EmfPlaybackState, EmfRecordHandlers } from "./playback-state.ts";
import type { EmfRecordCursor } from "./record-cursor.ts";

export const pathRecords: EmfRecordHandlers = {
  59: (state) => {
    resetPath(state);
    state.inPath = true;
  },
  60: (state) => {
    if (state.inPath) state.pathHeld = true;
    state.inPath = false;
  },
  61: (state) => {
    if (!state.inPath) return;
    admitPathCommands(state, 1);
    state.path.closePath();
  },
  62: (state) => usePath(state, fillPath),
  63: (state) =>
    usePath(state, () => {
      fillPath(state);
      strokePath(state);
    }),
  64: (state) => usePath(state, strokePath),
  /** Curves need no flattening here. */
  65: () => {},
  66: (state) => {
    if (state.pathHeld) state.unsupported.add("EMR_WIDENPATH");
  },
  67: selectClipPath,
  68: resetPath,
};

function usePath(state: EmfPlaybackState, paint: (state: EmfPlaybackState) => void): void {
  if (!state.pathHeld) return;
  state.ctx.beginPath();
  replayPath(state.ctx, state.path.buf.ops);
  resetPath(state);
  paint(state);
  state.ctx.beginPath();
}

const and = 1;

function selectClipPath(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  const mode = cursor.remaining >= 4 ? cursor.u32() : and;
  if (!state.pathHeld) return;
  if (mode !== and && mode !== copyRegion)
    state.unsupported.add(`EMR_SELECTCLIPPATH (mode ${mode})`);
  if (mode === copyRegion) setEmfClip(state, undefined);
  const { commands, ops } = state.path.buf;
  chargeClipWork(state, commands);
  const outline = ops.slice();
  pushEmfClip(state, state.fillRule, commands, (context) => replayPath(context, outline));
  resetPath(state);
}
