// What a metafile changes while it is played. Both kinds of metafiles record calls to the
// same drawing device: this is that device, on a canvas.

import { type Affine, identity, type Point } from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import { OoxmlDecodedImageLimitError } from "../errors/coded-errors.ts";
import type { FaceNames } from "../fonts/face-names.ts";
import { DecodedPixelBudget } from "./device-bitmap.ts";
import { abandonSteps, type GradientSteps } from "./gradient-steps.ts";
import { COPY_PEN } from "./mix.ts";
import { ObjectTable } from "./object-table.ts";
import { type Brush, createPen, type DeviceObject, type Pen, solidBrush } from "./objects.ts";
import { copyOutline, type Outline } from "./outline.ts";
import { PaintBudget } from "./paint-budget.ts";
import type { LogicalFont } from "./text/logical-font.ts";
import type { PreparedFont } from "./text/prepared-font.ts";

/** What SAVEDC keeps and RESTOREDC brings back. Lengths and places are logical units. */
export interface Settings {
  mapping: Mapping;
  /** The mapping, worked out: from logical units to pixels of the canvas. */
  toCanvas: Affine;
  /** Absent where the whole canvas may be drawn on. */
  clip: ClipLayer | undefined;
  path: CollectedPath | undefined;
  pen: Pen | undefined;
  brush: Brush | undefined;
  font: LogicalFont | undefined;
  textColor: string;
  backColor: string;
  backMode: number;
  textAlign: number;
  /** The room that is added between characters. */
  characterExtra: number;
  justification: Justification | undefined;
  fillRule: CanvasFillRule;
  /** The raster operation of pens and brushes. */
  mix: number;
  arcDirection: number;
  position: Point;
}

export interface Mapping {
  readonly world: Affine;
  readonly mode: number;
  readonly windowOrigin: Point;
  readonly windowExtent: Point;
  /** Pixels of the device that the file was made for. */
  readonly viewportOrigin: Point;
  readonly viewportExtent: Point;
}

/** What is left to draw on is the overlap of all layers. */
export interface ClipLayer {
  readonly outline: Outline<Path2D>;
  readonly rule: CanvasFillRule;
  /** Present where the layer is an upright rectangle: two of them make one. */
  readonly box?: Box | undefined;
  readonly below: ClipLayer | undefined;
  /** These two count this layer and all below. */
  readonly depth: number;
  readonly pointCount: number;
}

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** Collected between two records, to be painted or clipped to. */
export interface CollectedPath {
  readonly outline: Outline<Path2D>;
  commands: number;
  /** Records still add to it; else it waits to be used. */
  isOpen: boolean;
}

/** Pixels that the blanks of a text share: the first ones get what is left over. */
interface Justification {
  readonly each: number;
  readonly leftOver: number;
}

/** The part of the device's plane that the picture shows, stretched over the canvas. */
export interface Frame {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** What everything is drawn on, whatever settings it has. */
export interface Target {
  /** Absent where a file is only checked. */
  readonly ctx: Context2d | undefined;
  readonly width: number;
  readonly height: number;
  frame: Frame;
  /** Something reached the canvas. */
  drew: boolean;
  /** What could not be drawn: each message once, in the order in which they came up. */
  readonly unsupported: Set<string>;
  readonly pixelBudget: DecodedPixelBudget;
  readonly paintBudget: PaintBudget;
}

export interface DeviceContext extends Target {
  readonly ctx: Context2d;
  /** Messages put this before the names of records. */
  readonly recordPrefix: "META_" | "EMR_";
  readonly fontFamilies: FaceNames | undefined;
  readonly preparedFonts: Map<LogicalFont, PreparedFont>;
  /** Widths in pixels, by CSS font and text. */
  readonly textWidths: Map<string, Map<string, number>>;
  /** The density of the device that the file was made for. */
  pixelsPerMm: Point;
  now: Settings;
  readonly saved: Settings[];
  savedPathCommands: number;
  readonly objects: ObjectTable<DeviceObject>;
  /** The clip that the canvas has. */
  appliedClip: ClipLayer | undefined;
  /** A gradient on its way, and how many turned out to be none. */
  steps: GradientSteps | undefined;
  vainSteps: number;
}

/** The two formats begin differently in these. */
export interface DeviceStart {
  readonly recordPrefix: DeviceContext["recordPrefix"];
  readonly mapMode: number;
  /** The extent of the window and the viewport. */
  readonly extent: Point;
  readonly backMode: number;
  readonly fontFamilies?: FaceNames | undefined;
}

const USUAL_PIXELS_PER_MM = 96 / 25.4;
/** A record of a few bytes saves a whole context, and nothing in the formats bounds that. */
const MOST_SAVED = 131_072;

export function createTarget<Canvas extends Context2d | undefined>(
  ctx: Canvas,
  width: number,
  height: number,
): Target & { readonly ctx: Canvas } {
  const frame = { left: 0, top: 0, width, height };
  const budgets = {
    pixelBudget: new DecodedPixelBudget(),
    paintBudget: new PaintBudget(width, height),
  };
  return { ctx, width, height, frame, drew: false, unsupported: new Set(), ...budgets };
}

export function createDeviceContext(
  ctx: Context2d,
  width: number,
  height: number,
  { recordPrefix, mapMode, extent, backMode, fontFamilies }: DeviceStart,
): DeviceContext {
  const origin = { x: 0, y: 0 };
  return {
    ...createTarget(ctx, width, height),
    recordPrefix,
    fontFamilies,
    preparedFonts: new Map(),
    textWidths: new Map(),
    pixelsPerMm: { x: USUAL_PIXELS_PER_MM, y: USUAL_PIXELS_PER_MM },
    saved: [],
    savedPathCommands: 0,
    objects: new ObjectTable(),
    appliedClip: undefined,
    steps: undefined,
    vainSteps: 0,
    now: {
      mapping: {
        world: identity,
        mode: mapMode,
        windowOrigin: origin,
        windowExtent: extent,
        viewportOrigin: origin,
        viewportExtent: extent,
      },
      toCanvas: identity,
      clip: undefined,
      path: undefined,
      pen: createPen(0, 0, "#000000"),
      brush: solidBrush("#ffffff"),
      font: undefined,
      textColor: "#000000",
      backColor: "#ffffff",
      backMode,
      textAlign: 0,
      characterExtra: 0,
      justification: undefined,
      fillRule: "evenodd",
      mix: COPY_PEN,
      arcDirection: 1,
      position: origin,
    },
  };
}

/** The canvas comes back as it was. Clips go back to the state that is saved here. */
export function playOn(dc: DeviceContext, play: () => void): void {
  const { ctx } = dc;
  ctx.save();
  ctx.fontKerning = "none";
  ctx.textAlign = "left";
  ctx.textBaseline = "alphabetic";
  ctx.save();
  try {
    play();
    if (dc.steps) abandonSteps(dc);
  } finally {
    ctx.restore();
    ctx.restore();
  }
}

/** `what` begins with the name of the record. */
export function report({ unsupported, recordPrefix }: DeviceContext, what: string): void {
  unsupported.add(recordPrefix + what);
}

export function saveContext(dc: DeviceContext): void {
  const { path } = dc.now;
  const copy = path && { ...path, outline: copyOutline(path.outline) };
  dc.savedPathCommands += path?.commands ?? 0;
  if (path) dc.paintBudget.copy(path.outline);
  if (dc.saved.push({ ...dc.now, path: copy }) > MOST_SAVED) {
    throw new OoxmlDecodedImageLimitError("metafile-record-polygons", MOST_SAVED, dc.saved.length);
  }
}

/** Counts from the newest when negative, else from the oldest. */
export function restoreContext(dc: DeviceContext, level: number): void {
  const index = level < 0 ? dc.saved.length + level : level - 1;
  const settings = dc.saved[index];
  if (!settings) {
    report(dc, "RESTOREDC invalid level");
    return;
  }
  for (const { path } of dc.saved.splice(index)) dc.savedPathCommands -= path?.commands ?? 0;
  dc.now = settings;
}

export function selectObject({ now }: DeviceContext, object: DeviceObject | undefined): void {
  if (object?.kind === "pen") now.pen = object;
  else if (object?.kind === "brush") now.brush = object;
  else if (object?.kind === "font") now.font = object;
}

export function deleteObject({ objects, now }: DeviceContext, index: number): void {
  const object = objects.remove(index);
  if (!object) return;
  if (now.pen === object) now.pen = undefined;
  if (now.brush === object) now.brush = undefined;
  if (now.font === object) now.font = undefined;
}
