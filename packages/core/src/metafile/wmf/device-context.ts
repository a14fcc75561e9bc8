// What a Windows metafile changes while it is played. Some records cannot be played
// faithfully; the "safe" flags tell whether later text and lines may still rely on
// what the records before them have set.

import type { Context2d } from "../../canvas/context-2d.ts";
import type { FaceNames } from "../../fonts/face-names.ts";
import { DecodedPixelBudget } from "../device-bitmap.ts";
import type { WmfFont } from "./log-font.ts";
import { WmfObjectTable } from "./object-table.ts";
import type { WmfCursor } from "./records.ts";
import { ClipWorkBudget, unclipped, type WmfClip, type WmfRegion } from "./region-tree.ts";

export interface WmfPen {
  readonly kind: "pen";
  /** Absent for pens that draw nothing. */
  readonly stroke?: string | undefined;
  readonly width: number;
  /** As it stands in the record, signed. */
  readonly lineWidth: number;
  /** Whether single lines can be drawn with it as the file means them. */
  readonly lineEligible: boolean;
}

export interface WmfBrush {
  readonly kind: "brush";
  /** Absent for brushes that paint nothing. */
  readonly fill?: string | undefined;
}

/** It only takes its place in the table. */
export interface WmfOtherObject {
  readonly kind: "other";
}

export type WmfObject = WmfPen | WmfBrush | WmfFont | WmfRegion | WmfOtherObject;

/** What SAVEDC keeps and RESTOREDC brings back. */
export interface WmfSettings {
  /** Window origin and extents, in logical units. */
  orgX: number;
  orgY: number;
  extX: number;
  extY: number;
  /** The file has said how its units map to pixels. */
  haveExt: boolean;
  /** Viewport origin and extents, in device pixels. */
  vpX: number;
  vpY: number;
  vpW: number;
  vpH: number;
  mapMode: number;
  clip: WmfClip;
  curPen: WmfPen | undefined;
  curBrush: WmfBrush | undefined;
  curFont: WmfFont | undefined;
  textColor: string;
  bkColor: string;
  textAlign: number;
  charExtra: number;
  /** Justification: how many blanks share the pixels, and what each gets. */
  breakCount: number;
  breakQuotientPx: number;
  breakErrorPx: number;
  fillRule: CanvasFillRule;
  rop2: number;
  bkMode: number;
  extTextSafe: boolean;
  /** The window extents are known to be positive. */
  extTextMappingSafe: boolean;
  currentX: number;
  currentY: number;
  currentPositionKnown: boolean;
  lineStateSafe: boolean;
}

export interface WmfDeviceContext extends WmfSettings {
  readonly ctx: Context2d;
  readonly width: number;
  readonly height: number;
  readonly fontFamilies: FaceNames | undefined;
  readonly objects: WmfObjectTable<WmfObject>;
  readonly saved: WmfSettings[];
  /** Each diagnostic once, in the order in which they came up. */
  readonly unsupported: Set<string>;
  readonly pixelBudget: DecodedPixelBudget;
  readonly clipBudget: ClipWorkBudget;
  /** The clip must be applied to the canvas before the next drawing. */
  clipDirty: boolean;
  /** Something reached the canvas. */
  drew: boolean;
}

export type WmfRecordHandler = (state: WmfDeviceContext, parameters: WmfCursor) => void;

export const copyPen = 13;
export const opaqueBackground = 2;

export function createWmfDeviceContext(
  ctx: Context2d,
  width: number,
  height: number,
  fontFamilies?: FaceNames,
): WmfDeviceContext {
  return {
    ctx,
    width,
    height,
    fontFamilies,
    objects: new WmfObjectTable(),
    saved: [],
    unsupported: new Set(),
    pixelBudget: new DecodedPixelBudget(),
    clipBudget: new ClipWorkBudget(),
    clipDirty: false,
    drew: false,
    orgX: 0,
    orgY: 0,
    extX: width || 1,
    extY: height || 1,
    haveExt: false,
    vpX: 0,
    vpY: 0,
    vpW: width,
    vpH: height,
    mapMode: 8,
    clip: unclipped,
    curPen: { kind: "pen", stroke: "#000000", width: 0, lineWidth: 0, lineEligible: true },
    curBrush: { kind: "brush", fill: "#ffffff" },
    curFont: undefined,
    textColor: "#000000",
    bkColor: "#ffffff",
    textAlign: 0,
    charExtra: 0,
    breakCount: 0,
    breakQuotientPx: 0,
    breakErrorPx: 0,
    fillRule: "evenodd",
    rop2: copyPen,
    bkMode: opaqueBackground,
    extTextSafe: true,
    extTextMappingSafe: false,
    currentX: 0,
    currentY: 0,
    currentPositionKnown: false,
    lineStateSafe: true,
  };
}

export function settingsOf(state: WmfDeviceContext): WmfSettings {
  const {
    ctx,
    width,
    height,
    fontFamilies,
    objects,
    saved,
    unsupported,
    pixelBudget,
    clipBudget,
    clipDirty,
    drew,
    ...settings
  } = state;
  return settings;
}

/** Neither text nor lines can rely on their state any more. */
export function distrustState(state: WmfDeviceContext): void {
  state.extTextSafe = false;
  state.currentPositionKnown = false;
  state.lineStateSafe = false;
}
