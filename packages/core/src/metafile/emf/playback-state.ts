// What an enhanced metafile changes while it is played. The picture's frame, in pixels
// of the device that the file was made for, is stretched over the target.

import { type Affine, identity } from "../../canvas/affine.ts";
import type { Context2d } from "../../canvas/context-2d.ts";
import type { FaceNames } from "../../fonts/face-names.ts";
import { DecodedPixelBudget } from "../device-bitmap.ts";
import type { EmfClip } from "./clip-chain.ts";
import { EmfPathRecorder, type PathBuffer } from "./path-recorder.ts";
import type { EmfRecordCursor } from "./record-cursor.ts";

export interface EmfPen {
  readonly kind: "pen";
  /** Absent for pens that draw nothing. */
  readonly stroke?: string | undefined;
  /** Logical units. */
  readonly width: number;
}

export interface EmfBrush {
  readonly kind: "brush";
  /** Absent for brushes that paint nothing. */
  readonly fill?: string | undefined;
  /** Of a pattern without colours of its own: how much of it is background, and not text. */
  readonly backShare?: number;
}

export interface EmfFont {
  readonly kind: "font";
  readonly charset: number;
  /** Logical units, never negative. */
  readonly height: number;
  readonly weight: number;
  readonly italic: boolean;
  readonly face: string;
  /** Tenths of a degree, counter-clockwise. */
  readonly escapement: number;
}

export type EmfObject = EmfPen | EmfBrush | EmfFont;

/** What SAVEDC keeps and RESTOREDC brings back, beside the path and the clip. */
export interface EmfSettings {
  /** World transform. */
  wt: Affine;
  mapMode: number;
  winOrgX: number;
  winOrgY: number;
  winExtX: number;
  winExtY: number;
  vpOrgX: number;
  vpOrgY: number;
  vpExtX: number;
  vpExtY: number;
  curPen: EmfPen | undefined;
  curBrush: EmfBrush | undefined;
  curFont: EmfFont | undefined;
  textColor: string;
  backColor: string;
  bkMode: number;
  textAlign: number;
  fillRule: CanvasFillRule;
  /** Current position, in logical units. */
  curX: number;
  curY: number;
  arcDirection: number;
  /** A path is being collected. */
  inPath: boolean;
  /** A path was collected and waits to be used. */
  pathHeld: boolean;
}

export interface SavedContext {
  readonly settings: EmfSettings;
  readonly clip: EmfClip | undefined;
  readonly pathBuf: PathBuffer;
  readonly pathLength: number;
  readonly pathCommands: number;
}

/** The part of the state that EMF+ records draw with, which have settings of their own. */
export interface EmfTarget {
  /** Absent where a file is only checked. */
  readonly ctx: Context2d | undefined;
  readonly W: number;
  readonly H: number;
  /** The picture's frame. */
  left: number;
  top: number;
  boundsW: number;
  boundsH: number;
  /** Something reached the canvas. */
  drew: boolean;
  /** Each message once, in the order in which they came up. */
  readonly unsupported: Set<string>;
  readonly pixelBudget: DecodedPixelBudget;
}

export interface EmfPlaybackState extends EmfTarget, EmfSettings {
  readonly ctx: Context2d;
  readonly fontFamilies: FaceNames | undefined;
  /** Pixels per millimetre of the device that the file was made for; 0 when not known. */
  devPxPerMmX: number;
  devPxPerMmY: number;
  readonly objects: Map<number, EmfObject>;
  readonly stack: SavedContext[];
  readonly path: EmfPathRecorder;
  /** Commands of all paths that are still reachable. */
  pathRetained: number;
  readonly maxPathCommands: number;
  clip: EmfClip | undefined;
  clipWork: number;
}

export type EmfRecordHandler = (state: EmfPlaybackState, cursor: EmfRecordCursor) => void;
export type EmfRecordHandlers = Readonly<Record<number, EmfRecordHandler>>;

export const maxRecordPoints = 1_048_576;
export const maxPolyRecordPoints = 2_097_152;
export const maxRecordPolygons = 65_536;
/** A record of many polygons at both of its limits just fits. */
const mostPathCommands = maxPolyRecordPoints + maxRecordPolygons;
export const maxClipWork = 4 * mostPathCommands;

export interface EmfPlaybackOptions {
  readonly fontFamilies?: FaceNames | undefined;
  readonly maxPathCommands?: number;
}

export function createEmfPlaybackState(
  ctx: Context2d,
  width: number,
  height: number,
  { fontFamilies, maxPathCommands = 0 }: EmfPlaybackOptions,
): EmfPlaybackState {
  const isLimit = Number.isSafeInteger(maxPathCommands) && maxPathCommands > 0;
  return {
    ctx,
    W: width,
    H: height,
    left: 0,
    top: 0,
    boundsW: width,
    boundsH: height,
    drew: false,
    unsupported: new Set(),
    fontFamilies,
    devPxPerMmX: 0,
    devPxPerMmY: 0,
    objects: new Map(),
    stack: [],
    path: new EmfPathRecorder(),
    pathRetained: 0,
    maxPathCommands: isLimit ? Math.min(maxPathCommands, mostPathCommands) : mostPathCommands,
    clip: undefined,
    clipWork: 0,
    pixelBudget: new DecodedPixelBudget(),
    wt: identity,
    mapMode: 1,
    winOrgX: 0,
    winOrgY: 0,
    winExtX: 1,
    winExtY: 1,
    vpOrgX: 0,
    vpOrgY: 0,
    vpExtX: 1,
    vpExtY: 1,
    curPen: { kind: "pen", stroke: "#000000", width: 0 },
    curBrush: { kind: "brush", fill: "#ffffff" },
    curFont: undefined,
    textColor: "#000000",
    backColor: "#ffffff",
    bkMode: 1,
    textAlign: 0,
    fillRule: "evenodd",
    curX: 0,
    curY: 0,
    arcDirection: 1,
    inPath: false,
    pathHeld: false,
  };
}
