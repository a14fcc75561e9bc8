// SAVEDC and RESTOREDC: the settings, the clip and the path come back together.

import { checkSavedContexts } from "../saved-context-limit.ts";
import { setEmfClip } from "./clip-chain.ts";
import { cutPath, cutToLastMark } from "./path-recorder.ts";
import type { EmfPlaybackState, EmfRecordHandlers, EmfSettings } from "./playback-state.ts";
import type { EmfRecordCursor } from "./record-cursor.ts";

export const savedContextRecords: EmfRecordHandlers = { 33: saveContext, 34: restoreContext };

/**
 * Lists what a restore brings back: a setting missing here would keep its later value. The copy is
 * a new object, so assignments to the state do not reach it; clip and path are saved apart from
 * it.
 */
function settingsOf(state: EmfPlaybackState): EmfSettings {
  return {
    wt: state.wt,
    mapMode: state.mapMode,
    winOrgX: state.winOrgX,
    winOrgY: state.winOrgY,
    winExtX: state.winExtX,
    winExtY: state.winExtY,
    vpOrgX: state.vpOrgX,
    vpOrgY: state.vpOrgY,
    vpExtX: state.vpExtX,
    vpExtY: state.vpExtY,
    curPen: state.curPen,
    curBrush: state.curBrush,
    curFont: state.curFont,
    textColor: state.textColor,
    backColor: state.backColor,
    bkMode: state.bkMode,
    textAlign: state.textAlign,
    fillRule: state.fillRule,
    curX: state.curX,
    curY: state.curY,
    arcDirection: state.arcDirection,
    inPath: state.inPath,
    pathHeld: state.pathHeld,
  };
}

function saveContext(state: EmfPlaybackState): void {
  const pathBuf = state.path.buf;
  const [pathLength, pathCommands] = [pathBuf.ops.length, pathBuf.commands];
  // Each stack entry has one mark in the buffer of its path, and a restore takes both away
  // together.
  pathBuf.saved.push({ length: pathLength, commands: pathCommands });
  const settings = settingsOf(state);
  // The push returns the new depth, and that is what is checked.
  checkSavedContexts(
    state.stack.push({ settings, clip: state.clip, pathBuf, pathLength, pathCommands }),
  );
}

/** Goes back as many levels as the record says, whatever the sign; 0 means one. */
function restoreContext(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  const levels = Math.abs(cursor.i32()) || 1;
  // With three saved contexts and two levels, the second and third leave the stack and the second
  // is restored. More levels than there are empty the stack and restore the oldest.
  const popped = state.stack.splice(-levels);
  const [restored] = popped;
  if (!restored) return;
  // Paths may have changed buffers between saves. The set holds each buffer once, the current one
  // included.
  const buffers = new Set([state.path.buf]);
  for (const { pathBuf } of popped) {
    pathBuf.saved.pop();
    buffers.add(pathBuf);
  }
  const { settings, clip, pathBuf, pathLength, pathCommands } = restored;
  Object.assign(state, settings);
  state.path.buf = pathBuf;
  cutPath(state, pathBuf, { length: pathLength, commands: pathCommands });
  buffers.delete(pathBuf);
  // The marks of the popped levels must be gone by now, as the last mark counts here. The restored
  // buffer has already been cut to its own length.
  for (const buffer of buffers) cutToLastMark(state, buffer);
  setEmfClip(state, clip);
}
