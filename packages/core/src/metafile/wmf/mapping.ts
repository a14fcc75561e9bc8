// From the logical units of a Windows metafile to device pixels: a window on the
// logical plane is laid over a viewport on the device. The fixed modes set both; in
// the isotropic mode the viewport shrinks until a unit is as high as it is wide.

import type { Point } from "../../canvas/affine.ts";
import { distrustState, type WmfDeviceContext, type WmfRecordHandler } from "./device-context.ts";
import { type WmfCursor, WmfRecordType } from "./records.ts";

/**
 * The order of the numbers matters: every mode below this one counts as fixed.
 */
const isotropic = 7;
const anisotropic = 8;

/** Window and viewport extents of modes 1 to 6. At 96 pixels an inch, y mostly upwards. */
const fixedModes: readonly (readonly [window: number, width: number, height: number])[] = [
  [1, 1, 1],
  [254, 96, -96],
  [2540, 96, -96],
  [100, 96, -96],
  [1000, 96, -96],
  [1440, 96, -96],
];

/**
 * Negative when the axis is flipped: in mode 2, the vertical scale is -96 / 254.
 */
export function horizontalScale({ vpW, extX }: WmfDeviceContext): number {
  return vpW / extX;
}

export function verticalScale({ vpH, extY }: WmfDeviceContext): number {
  return vpH / extY;
}

/**
 * With a window origin of 10, a window 100 wide, and a viewport 200 wide at 5, x = 30 maps to 5 +
 * 20 * 200 / 100 = 45.
 */
export function mapWmfPoint(state: WmfDeviceContext, x: number, y: number): Point {
  return {
    x: state.vpX + ((x - state.orgX) * state.vpW) / state.extX,
    y: state.vpY + ((y - state.orgY) * state.vpH) / state.extY,
  };
}

export const mappingRecords: Readonly<Record<number, WmfRecordHandler>> = {
  [WmfRecordType.SETMAPMODE]: setMapMode,
  [WmfRecordType.SETWINDOWORG]: setWindowOrigin,
  [WmfRecordType.SETWINDOWEXT]: setWindowExtents,
  [WmfRecordType.SCALEWINDOWEXT]: (state, parameters) => {
    const factors = readScale(state, parameters);
    if (!factors) return;
    state.extX *= factors.x;
    state.extY *= factors.y;
    equalise(state);
  },
  [WmfRecordType.SCALEVIEWPORTEXT]: (state, parameters) => {
    const factors = readScale(state, parameters);
    if (!factors) return;
    state.vpW *= factors.x;
    state.vpH *= factors.y;
    equalise(state);
  },
  [WmfRecordType.OFFSETWINDOWORG]: (state, parameters) => {
    const offset = readPair(state, parameters);
    if (!offset) return;
    // Moving the window origin right moves the drawing left, at a positive scale.
    state.orgX += offset.x;
    state.orgY += offset.y;
  },
  [WmfRecordType.SETVIEWPORTORG]: (state, parameters) => {
    const origin = readPair(state, parameters);
    if (!origin) return;
    state.vpX = origin.x;
    state.vpY = origin.y;
  },
  [WmfRecordType.OFFSETVIEWPORTORG]: (state, parameters) => {
    const offset = readPair(state, parameters);
    if (!offset) return;
    state.vpX += offset.x;
    state.vpY += offset.y;
  },
  [WmfRecordType.SETVIEWPORTEXT]: (state, parameters) => {
    const extents = readPair(state, parameters);
    // Fixed modes keep their own extents. A zero extent would squeeze the drawing to nothing, so
    // the old extents stay.
    if (!extents || hasFixedMode(state) || extents.x === 0 || extents.y === 0) return;
    state.vpW = extents.x;
    state.vpH = extents.y;
    equalise(state);
  },
};

function hasFixedMode({ mapMode }: WmfDeviceContext): boolean {
  return mapMode < isotropic;
}

function setMapMode(state: WmfDeviceContext, parameters: WmfCursor): void {
  if (parameters.size !== 2) {
    state.unsupported.add("META_SETMAPMODE malformed");
    return;
  }
  const mode = parameters.u16();
  if (mode < 1 || mode > anisotropic) {
    state.unsupported.add("META_SETMAPMODE invalid mode");
    return;
  }
  state.mapMode = mode;
  // Modes 7 and 8 have no entry here and go on with the extents already in force.
  const fixed = fixedModes[mode - 1];
  if (fixed) {
    const [window, width, height] = fixed;
    state.extX = window;
    state.extY = window;
    state.vpW = width;
    state.vpH = height;
    state.haveExt = true;
    state.extTextMappingSafe = true;
  }
  equalise(state);
}

function setWindowOrigin(state: WmfDeviceContext, parameters: WmfCursor): void {
  if (parameters.size !== 4) {
    distrustState(state);
    return;
  }
  state.orgY = parameters.i16();
  state.orgX = parameters.i16();
}

function setWindowExtents(state: WmfDeviceContext, parameters: WmfCursor): void {
  if (parameters.size !== 4) {
    distrustState(state);
    return;
  }
  // Here, too, fixed modes keep their own extents, and the record is passed over without a report.
  if (hasFixedMode(state)) return;
  const y = parameters.i16();
  const x = parameters.i16();
  // Tested before zeros are replaced, so that an extent of 0 doesn't pass as positive.
  state.extTextMappingSafe = x > 0 && y > 0;
  // The extents are divisors in every mapping, so zero becomes 1.
  state.extX = x || 1;
  state.extY = y || 1;
  state.haveExt = true;
  equalise(state);
}

/**
 * Takes the smaller of the two scales for both axes and keeps the viewport's signs. A window of
 * 100 by 100 on a viewport of 200 by 100 has scales 2 and 1, so the viewport becomes 100 by 100.
 * Must run after each change of extents; a second run changes nothing more.
 */
function equalise(state: WmfDeviceContext): void {
  if (state.mapMode !== isotropic) return;
  const scale = Math.min(Math.abs(horizontalScale(state)), Math.abs(verticalScale(state)));
  state.vpW = Math.sign(state.vpW) * Math.abs(state.extX) * scale;
  state.vpH = Math.sign(state.vpH) * Math.abs(state.extY) * scale;
}

function readPair(state: WmfDeviceContext, parameters: WmfCursor): Point | undefined {
  if (parameters.size !== 4) {
    state.unsupported.add("WMF viewport mapping malformed");
    return undefined;
  }
  // y is stored first, so it must be read before x.
  const y = parameters.i16();
  return { x: parameters.i16(), y };
}

/**
 * Returns factors for both axes, or undefined when the record is to have no effect. Fixed modes
 * ignore it without a report.
 */
function readScale(state: WmfDeviceContext, parameters: WmfCursor): Point | undefined {
  if (parameters.size !== 8) {
    state.unsupported.add("WMF mapping scale malformed");
    return undefined;
  }
  if (hasFixedMode(state)) return undefined;
  const yDenominator = parameters.i16();
  const yNumerator = parameters.i16();
  const xDenominator = parameters.i16();
  const xNumerator = parameters.i16();
  // A zero below the line would give infinite extents, and a zero above it would make them vanish.
  if (!(yDenominator && yNumerator && xDenominator && xNumerator)) {
    state.unsupported.add("WMF mapping scale invalid");
    return undefined;
  }
  return { x: xNumerator / xDenominator, y: yNumerator / yDenominator };
}
