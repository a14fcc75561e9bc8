// The records of a Windows metafile that set and draw text. A text that cannot be
// drawn as the file means it is left out, and the diagnostics name the reason.

import { cssColorRef } from "../color-ref.ts";
import { distrustState, type WmfDeviceContext, type WmfRecordHandler } from "./device-context.ts";
import { horizontalScale } from "./mapping.ts";
import { type WmfCursor, WmfRecordType } from "./records.ts";
import { drawWmfText, textOptions, updatesPosition, type WmfTextRecord } from "./text-painter.ts";

export const textRecords: Readonly<Record<number, WmfRecordHandler>> = {
  [WmfRecordType.SETTEXTCOLOR]: (state, parameters) => {
    if (parameters.size === 4) state.textColor = cssColorRef(parameters.u32());
    else state.extTextSafe = false;
  },
  [WmfRecordType.SETBKCOLOR]: (state, parameters) => {
    if (parameters.size === 4) state.bkColor = cssColorRef(parameters.u32());
    else state.extTextSafe = false;
  },
  [WmfRecordType.SETBKMODE]: (state, parameters) => {
    if (hasOneWord(parameters)) state.bkMode = parameters.u16();
    else state.extTextSafe = false;
  },
  [WmfRecordType.SETTEXTALIGN]: (state, parameters) => {
    if (hasOneWord(parameters)) {
      state.textAlign = parameters.u16();
    } else {
      state.extTextSafe = false;
      state.lineStateSafe = false;
    }
  },
  [WmfRecordType.SETTEXTCHAREXTRA]: (state, parameters) => {
    if (parameters.size === 2) state.charExtra = parameters.u16();
    else state.extTextSafe = false;
  },
  [WmfRecordType.SETTEXTJUSTIFICATION]: setJustification,
  [WmfRecordType.TEXTOUT]: readTextOut,
  [WmfRecordType.EXTTEXTOUT]: readExtTextOut,
  [WmfRecordType.ESCAPE]: (state, parameters) => {
    if (!isHarmlessEscape(parameters)) distrustState(state);
  },
};

/** A second word may follow that means nothing. */
export function hasOneWord({ size }: WmfCursor): boolean {
  return size === 2 || size === 4;
}

function setJustification(state: WmfDeviceContext, parameters: WmfCursor): void {
  if (parameters.size !== 4) {
    state.extTextSafe = false;
    return;
  }
  state.breakCount = parameters.u16();
  const pixels = Math.round(parameters.u16() * Math.abs(horizontalScale(state)));
  const isShared = state.breakCount > 0 && Number.isFinite(pixels);
  state.breakQuotientPx = isShared ? Math.trunc(pixels / state.breakCount) : 0;
  state.breakErrorPx = isShared ? pixels - state.breakQuotientPx * state.breakCount : 0;
}

function readTextOut(state: WmfDeviceContext, parameters: WmfCursor): void {
  const length = parameters.u16();
  const padding = length % 2;
  if (parameters.size < 2 || parameters.remaining < length + padding + 4) {
    state.unsupported.add("META_TEXTOUT (malformed)");
    return;
  }
  const bytes = parameters.bytes(length);
  parameters.skip(padding);
  const y = parameters.i16();
  wmfTextOut(state, "META_TEXTOUT", { x: parameters.i16(), y, bytes, options: 0 });
}

export function readExtTextOut(state: WmfDeviceContext, parameters: WmfCursor): void {
  const record = "META_EXTTEXTOUT";
  const isWhole = parameters.size >= 8;
  const y = parameters.i16();
  const x = parameters.i16();
  const length = parameters.i16();
  const options = parameters.u16();
  const hasRect = (options & (textOptions.opaque | textOptions.clipped)) !== 0;
  if (!isWhole || length < 0 || parameters.remaining < length + (hasRect ? 8 : 0)) {
    state.unsupported.add(`${record} (malformed)`);
    return;
  }
  const rect = hasRect
    ? {
        left: parameters.i16(),
        top: parameters.i16(),
        right: parameters.i16(),
        bottom: parameters.i16(),
      }
    : undefined;
  const bytes = parameters.bytes(length);
  parameters.skip(length % 2);
  let dx: number[] | undefined;
  if (parameters.remaining > 0 && length > 0) {
    const count = options & textOptions.pairs ? length * 2 : length;
    if (parameters.remaining < count * 2) {
      state.unsupported.add(`${record} (malformed Dx array)`);
      return;
    }
    dx = Array.from({ length: count }, () => parameters.i16());
  }
  wmfTextOut(state, record, { x, y, bytes, options, rect, dx });
}

export function wmfTextOut(state: WmfDeviceContext, name: string, text: WmfTextRecord): void {
  const problem = textOutProblem(state, text);
  if (problem === undefined) return;
  state.unsupported.add(`${name} (${problem})`);
  if (updatesPosition(state)) state.currentPositionKnown = false;
}

function textOutProblem(state: WmfDeviceContext, text: WmfTextRecord): string | undefined {
  if (!state.extTextSafe) return "text state undefined after an unsupported record";
  try {
    const { drew, problem } = drawWmfText(state, text);
    if (drew) state.drew = true;
    return problem;
  } catch {
    return "text output failed";
  }
}

/** Comments do nothing, unless they carry an enhanced metafile that shows the same. */
/** For printers alone: they say what becomes of PostScript, and how pens and colours are made. */
const printerEscapes: ReadonlySet<number> = new Set([
  ...[19, 21, 22, 23, 37, 38],
  ...[0x1000, 0x1001, 0x1002],
]);

/** Whether text goes on behind it as before. */
function isHarmlessEscape(parameters: WmfCursor): boolean {
  const escapeFunction = parameters.u16();
  if (printerEscapes.has(escapeFunction)) return true;
  const count = parameters.u16();
  if (escapeFunction !== 15 || parameters.remaining !== count + (count % 2)) return false;
  return count < 4 || parameters.u32() !== 0x43464d57;
}
