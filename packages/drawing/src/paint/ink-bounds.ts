// How far a painting reaches, found out without painting: it is given a context that
// takes note of everything and draws nothing. Clips do not make the ink smaller.

import { determinant, identity } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform, registerStandIn } from "@orvane/core/canvas/context-2d";
import { createSurface } from "@orvane/core/canvas/surfaces";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { boundsUnder } from "@orvane/core/drawingml/effect-layer";
import { pathEnclosureBox } from "@orvane/core/drawingml/enclosure-box";
import {
  buildsPath,
  createEnclosureRecord,
  recordEnclosureOp,
} from "@orvane/core/drawingml/enclosure-record";
import { grownRect } from "@orvane/core/drawingml/rect-bounds";
import { noLine } from "@orvane/core/drawingml/stroke";

/**
 * The bounds are device pixels of the probe, which begins untransformed. There are none
 * when there is no ink. Effects and some lines end where the canvas does: `room` is how
 * much of it lies on each side of what the target has.
 */
export function inkBounds(
  target: Context2d,
  paint: (probe: Context2d) => void,
  room = 0,
): Rect | undefined {
  const probe = createSurface(1, 1)?.context;
  if (!probe) return undefined;
  probe.translate(room, room);
  const ink = new InkBox(probe);
  const path = createEnclosureRecord();
  const transform = () => currentTransform(probe) ?? identity;
  const addPath = (line: Parameters<typeof pathEnclosureBox>[2]) => {
    if (determinant(transform()) !== 0) ink.add(pathEnclosureBox(path, transform(), line));
  };
  const addRect = (x: number, y: number, w: number, h: number, reach = 0) => {
    ink.add(boundsUnder(transform(), grownRect({ x, y, w, h }, reach)));
  };
  /** Half the line, and as far again as its corners may stick out. */
  const lineReach = () =>
    (probe.lineWidth / 2) * (probe.lineJoin === "miter" ? Math.max(1, probe.miterLimit) : 1);
  const addText = (text: string, x: number, y: number, maxWidth?: number, reach?: number) => {
    const measured = probe.measureText(text);
    const squeeze = Math.min(1, (maxWidth ?? Infinity) / measured.width);
    const { actualBoundingBoxLeft: left, actualBoundingBoxRight: right } = measured;
    const { actualBoundingBoxAscent: ascent, actualBoundingBoxDescent: descent } = measured;
    addRect(x - left * squeeze, y - ascent, (left + right) * squeeze, ascent + descent, reach);
  };
  const own: Partial<Record<string | symbol, unknown>> = {
    canvas: room > 0 ? widerCanvas(target, room) : target.canvas,
    fill: () => addPath(noLine),
    stroke: () => {
      const { lineWidth, lineCap, lineJoin, miterLimit } = probe;
      addPath({ lineWidth, lineCap, lineJoin, miterLimit, dash: probe.getLineDash() });
    },
    fillRect: addRect,
    strokeRect: (x: number, y: number, w: number, h: number) => addRect(x, y, w, h, lineReach()),
    clearRect: () => {},
    fillText: (text: string, x: number, y: number, maxWidth?: number) =>
      addText(text, x, y, maxWidth),
    strokeText: (text: string, x: number, y: number, maxWidth?: number) =>
      addText(text, x, y, maxWidth, lineReach()),
    drawImage: (image: Pick<ImageBitmap, "width" | "height">, ...place: number[]) => {
      const [x = 0, y = 0, w = image.width, h = image.height] =
        place.length === 8 ? place.slice(4) : place;
      addRect(x, y, w, h);
    },
  };
  const standIn = new Proxy(probe, {
    get(real, property) {
      if (Object.hasOwn(own, property)) return own[property];
      const value = Reflect.get(real, property, real);
      if (typeof value !== "function") return value;
      return (...args: unknown[]) => {
        if (typeof property === "string" && buildsPath(property)) {
          recordEnclosureOp(path, transform(), property, args);
        }
        return Reflect.apply(value, real, args);
      };
    },
    set: (real, property, value) => Reflect.set(real, property, value, real),
  });
  registerStandIn(standIn, probe);
  paint(standIn);
  const { bounds } = ink;
  return bounds && { ...bounds, x: bounds.x - room, y: bounds.y - room };
}

/** Where fonts are looked up, only the document of a canvas counts. */
function widerCanvas({ canvas }: Context2d, room: number) {
  const ownerDocument = "ownerDocument" in canvas ? canvas.ownerDocument : undefined;
  const [width, height] = [canvas.width + 2 * room, canvas.height + 2 * room];
  return { width, height, ownerDocument };
}

const unseen: ReadonlySet<string> = new Set(["rgba(0, 0, 0, 0)", "transparent"]);

class InkBox {
  #left = Infinity;
  #top = Infinity;
  #right = -Infinity;
  #bottom = -Infinity;

  readonly #context: Context2d;

  constructor(context: Context2d) {
    this.#context = context;
  }

  /** A box of the device, and that of its shadow. */
  add(box: Rect | undefined): void {
    if (!box || !Object.values(box).every(Number.isFinite)) return;
    this.#join(box, 0, 0, 0);
    const { shadowColor, shadowOffsetX, shadowOffsetY, shadowBlur } = this.#context;
    if (!unseen.has(shadowColor)) this.#join(box, shadowOffsetX, shadowOffsetY, 3 * shadowBlur);
  }

  #join({ x, y, w, h }: Rect, dx: number, dy: number, reach: number): void {
    this.#left = Math.min(this.#left, x + dx - reach);
    this.#top = Math.min(this.#top, y + dy - reach);
    this.#right = Math.max(this.#right, x + w + dx + reach);
    this.#bottom = Math.max(this.#bottom, y + h + dy + reach);
  }

  get bounds(): Rect | undefined {
    const [w, h] = [this.#right - this.#left, this.#bottom - this.#top];
    return w > 0 && h > 0 ? { x: this.#left, y: this.#top, w, h } : undefined;
  }
}
