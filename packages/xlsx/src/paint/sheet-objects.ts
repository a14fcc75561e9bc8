// What lies over the cells of a sheet: shapes, pictures, charts. Each is prepared when it
// first comes into sight, and painted once for each zoom: scrolling only copies it.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { createSurface, releaseSurface } from "@orvane/core/canvas/surfaces";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_PIXEL } from "@orvane/core/drawingml/emu";
import { grownRect, rectWithin } from "@orvane/core/drawingml/rect-bounds";
import { getOrMake } from "@orvane/core/get-or-make";
import { createLazyLoader } from "@orvane/core/lazy-module";
import type { SheetAnchor, SheetObject, Worksheet } from "@orvane/core/models/workbook";
import type { OpenSheet } from "../sheet/open-sheet.ts";
import type { SheetAxis } from "../sheet/sheet-axis.ts";
import { KeptPaintings } from "./kept-paintings.ts";
import type { Drawn, ObjectSources, PreparedObject } from "./prepare-object.ts";

export interface SheetObjectsHooks extends ObjectSources {
  /** Something is ready that was missing in the last painting. */
  onReady(): void;
}

/** A picture of an object, in the device's own pixels. */
interface ObjectCopy {
  readonly of: PreparedObject;
  readonly scale: number;
  readonly canvas: OffscreenCanvas;
  /** The distance from the object's corner. */
  readonly left: number;
  readonly top: number;
  readonly bytes: number;
  readonly release: () => void;
}

interface Wish {
  readonly context: Context2d;
  readonly area: Rect;
  readonly density: number;
}

interface PlacedObject {
  readonly object: SheetObject;
  readonly area: Rect;
}

/** How far lines and shadows may reach, until an object tells it. */
const USUAL_REACH = 30;
const MOST_AT_ONCE = 6;

const painter = createLazyLoader(() => import("./prepare-object.ts"));

export class SheetObjects {
  readonly #hooks: SheetObjectsHooks;
  readonly #prepared = new KeptPaintings<PreparedObject>();
  readonly #copies = new KeptPaintings<ObjectCopy>();
  /** What the last frame would have shown. */
  #wishes = new Map<SheetObject, Wish>();
  #nextWishes = new Map<SheetObject, Wish>();
  readonly #busy = new Set<SheetObject>();
  /** What is wrong with an object is told once, not for each zoom. */
  readonly #known = new WeakSet<SheetObject>();
  readonly #failed = new WeakSet<SheetObject>();
  readonly #told = new WeakSet<Worksheet>();
  #isReleased = false;

  constructor(hooks: SheetObjectsHooks) {
    this.#hooks = hooks;
  }

  paint(context: Context2d, sheet: OpenSheet, shown: Rect, pixelsPerUnit: number): void {
    for (const { object, area } of placedObjects(sheet)) {
      const { x, y } = area;
      const ink = this.#prepared.peek(object)?.ink;
      const reach = ink
        ? { x: x + ink.x, y: y + ink.y, w: ink.w, h: ink.h }
        : grownRect(area, USUAL_REACH);
      if (rectWithin(reach, shown)) this.#paintObject(context, object, area, pixelsPerUnit);
    }
  }

  /** What covers a point of the sheet; only what has been painted can. */
  drawnAt(sheet: OpenSheet, x: number, y: number): Drawn | undefined {
    for (const { object, area } of placedObjects(sheet).toReversed()) {
      const found = this.#prepared.peek(object)?.drawnAt(x - area.x, y - area.y);
      if (found) return found;
    }
    return undefined;
  }

  /** A chart on a sheet of its own is as large as the window. */
  paintChartSheet(context: Context2d, { worksheet }: OpenSheet, area: Rect, scale: number): void {
    const [chart] = worksheet.objects;
    if (chart) this.#paintObject(context, chart, area, scale);
  }

  /** Called after all panes of a frame. */
  endFrame({ worksheet }: OpenSheet): void {
    this.#prepared.endFrame();
    this.#copies.endFrame();
    this.#wishes = this.#nextWishes;
    this.#nextWishes = new Map();
    this.#prepareNext();
    if (this.#told.has(worksheet)) return;
    this.#told.add(worksheet);
    for (const { message } of worksheet.partFailures ?? []) this.#hooks.onError(new Error(message));
  }

  release(): void {
    this.#isReleased = true;
    this.#wishes.clear();
    this.#prepared.clear();
    this.#copies.clear();
  }

  #paintObject(context: Context2d, object: SheetObject, area: Rect, scale: number): void {
    const prepared = this.#prepared.get(object);
    // The density goes up in steps, so that zooming doesn't decode a picture for each of its
    // sizes.
    const density = 2 ** Math.ceil(Math.log2(Math.max(1, scale)));
    const hasSize = prepared?.width === area.w && prepared.height === area.h;
    if (!hasSize || prepared.density < density) {
      this.#nextWishes.set(object, { context, area, density });
    }
    if (!prepared) return;
    const copy = hasSize ? this.#copyOf(context, object, prepared, scale) : undefined;
    context.save();
    if (copy) {
      const { a, d, e, f } = context.getTransform();
      const x = Math.round(e + area.x * a) + copy.left;
      const y = Math.round(f + area.y * d) + copy.top;
      context.resetTransform();
      context.drawImage(copy.canvas, x, y);
    } else {
      context.translate(area.x, area.y);
      // It is stretched until it is ready for another size.
      if (!hasSize) context.scale(area.w / prepared.width, area.h / prepared.height);
      this.#try(() => prepared.paint(context, scale));
    }
    context.restore();
  }

  #copyOf(
    context: Context2d,
    object: SheetObject,
    prepared: PreparedObject,
    scale: number,
  ): ObjectCopy | undefined {
    const known = this.#copies.get(object);
    if (known?.of === prepared && known.scale === scale) return known;
    const { x, y, w, h } = prepared.ink;
    const [left, top] = [Math.floor(x * scale) - 1, Math.floor(y * scale) - 1];
    const width = Math.ceil((x + w) * scale) + 1 - left;
    const height = Math.ceil((y + h) * scale) + 1 - top;
    // A larger copy would cost more than all that is to be seen.
    if (width * height > context.canvas.width * context.canvas.height) return undefined;
    const bytes = width * height * 4;
    // Thousands of objects may lie on each other.
    if (!this.#copies.makeRoom(bytes)) return undefined;
    const surface = createSurface(width, height);
    if (!surface) return undefined;
    surface.context.setTransform(scale, 0, 0, scale, -left, -top);
    this.#try(() => prepared.paint(surface.context, scale));
    const release = () => releaseSurface(surface);
    const copy = { of: prepared, scale, canvas: surface.canvas, left, top, bytes, release };
    this.#copies.set(object, copy);
    return copy;
  }

  /** Objects that went out of sight meanwhile wait until they come back. */
  #prepareNext(): void {
    for (const [object, wish] of this.#wishes) {
      if (this.#busy.size >= MOST_AT_ONCE) return;
      if (this.#busy.has(object) || this.#failed.has(object)) continue;
      this.#wishes.delete(object);
      this.#busy.add(object);
      this.#prepare(object, wish)
        .catch((error) => {
          this.#failed.add(object);
          this.#hooks.onError(error);
        })
        .finally(() => {
          this.#busy.delete(object);
          this.#prepareNext();
        });
    }
  }

  async #prepare(object: SheetObject, { context, area, density }: Wish): Promise<void> {
    const { prepareObject } = await painter.load();
    const size = { width: area.w, height: area.h };
    const hooks = this.#known.has(object) ? { ...this.#hooks, onError: () => {} } : this.#hooks;
    const prepared = await prepareObject(context, object, size, density, hooks);
    this.#known.add(object);
    if (this.#isReleased) prepared.release();
    else {
      this.#prepared.set(object, prepared);
      this.#hooks.onReady();
    }
  }

  #try(paint: () => void): void {
    try {
      paint();
    } catch (error) {
      this.#hooks.onError(error);
    }
  }
}

const placed = new WeakMap<OpenSheet, readonly PlacedObject[]>();

/** Objects whose rows or columns are all hidden are left out. */
function placedObjects(sheet: OpenSheet): readonly PlacedObject[] {
  return getOrMake(placed, sheet, () =>
    sheet.worksheet.objects.flatMap((object) => {
      const area = areaOf(sheet, object.anchor);
      return isHidden(object, area) ? [] : [{ object, area }];
    }),
  );
}

/** Only lines may be flat, and only if they were drawn so. */
function isHidden({ elements, width, height }: SheetObject, { w, h }: Rect): boolean {
  if (w > 0 && h > 0) return false;
  const wasFlat = (w > 0 || width === 0) && (h > 0 || height === 0);
  return !wasFlat || elements.some((element) => element.type === "shape" && element.textBody);
}

function areaOf({ columns, rows }: OpenSheet, { from, to, width, height }: SheetAnchor): Rect {
  const left = columns.start(from.col + 1);
  const top = rows.start(from.row + 1);
  // An object that names no cells to end in may also begin far from the one that it names.
  const [x, y] = to
    ? [placeIn(columns, from.col, from.colOff), placeIn(rows, from.row, from.rowOff)]
    : [left + from.colOff / EMU_PER_PIXEL, top + from.rowOff / EMU_PER_PIXEL];
  const right = to ? placeIn(columns, to.col, to.colOff) : x + (width ?? 0) / EMU_PER_PIXEL;
  const bottom = to ? placeIn(rows, to.row, to.rowOff) : y + (height ?? 0) / EMU_PER_PIXEL;
  const w = Math.max(0, right - x);
  return { x: columns.onScreen(x, x + w), y, w, h: Math.max(0, bottom - y) };
}

/** A corner stays in its cell, however small that has become. */
function placeIn(axis: SheetAxis, index: number, offset: number): number {
  return axis.start(index + 1) + Math.min(offset / EMU_PER_PIXEL, axis.size(index + 1));
}
