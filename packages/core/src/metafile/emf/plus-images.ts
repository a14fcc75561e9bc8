// The objects of EMF+ records that are drawn: uncompressed bitmaps with 32 bits a
// pixel, and the attributes they are drawn with. Large objects come in fragments. All
// decoded bytes that are held at once have a budget.

import { type Affine, type Point, transformPoint } from "../../canvas/affine.ts";
import { OoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { checkRetainedSize } from "../../image/image-limits.ts";
import { joinBytes } from "../../join-bytes.ts";
import { paintDeviceBitmap } from "../bitmap-painter.ts";
import type { DeviceBitmap } from "../device-bitmap.ts";
import type { Target } from "../device-context.ts";
import { deviceToCanvas } from "../mapping.ts";

interface PlusImage {
  readonly kind: "image";
  readonly width: number;
  readonly height: number;
  /** Absent where a file is only checked. */
  readonly bitmap: DeviceBitmap | undefined;
}

interface PlusImageAttributes {
  readonly kind: "attributes";
  readonly wrapMode: number;
}

interface PendingObject {
  readonly id: number;
  readonly type: number;
  readonly total: number;
  readonly parts: Uint8Array[];
  length: number;
}

export interface PlusPlacement {
  readonly world: Affine;
  readonly pageUnit: number;
  readonly pageScale: number;
  readonly sourceCopy: boolean;
  /** From what is drawn within a container to pixels of the device. */
  readonly container?: Affine;
}

/** Whether it keeps the object itself. */
type DefineObject = (id: number, type: number, data: DataView) => boolean;

export const PIXEL_UNIT = 2;
const MAX_ACTIVE_BYTES = 134_217_728;
export const IMAGE_TYPE = 5;
const ATTRIBUTES_TYPE = 8;
const STRAIGHT_ALPHA = 0x0026200a;
const PREMULTIPLIED_ALPHA = 0x000e200b;

export class PlusImages {
  readonly #target: Target;
  readonly #dry: boolean;
  readonly #objects = new Map<number, PlusImage | PlusImageAttributes>();
  #pending: PendingObject | undefined;

  constructor(target: Target, dry: boolean) {
    this.#target = target;
    this.#dry = dry;
  }

  /** Undefined for what isn't an image, or could not be read. */
  bitmapOf(id: number): DeviceBitmap | undefined {
    const object = this.#objects.get(id);
    return object?.kind === "image" ? object.bitmap : undefined;
  }

  abandonPending(): void {
    if (!this.#pending) return;
    this.#target.unsupported.add("EMF+ continued object (unfinished)");
    this.#pending = undefined;
  }

  define(flags: number, data: DataView, defineOther?: DefineObject): void {
    const id = flags & 0xff;
    const type = (flags >> 8) & 0x7f;
    const store = (whole: DataView, gathered: number) => {
      if (!defineOther?.(id, type, whole)) this.#store(id, type, whole, gathered);
    };
    if ((flags & 0x8000) === 0) {
      store(data, 0);
      return;
    }
    const object = this.#continue(id, type, data);
    if (!object) return;
    this.#pending = undefined;
    // A check needs the header only.
    const payload = this.#dry ? firstBytes(object.parts, 28) : joinBytes(object.parts);
    store(new DataView(payload.buffer), object.total);
  }

  /** The object when its last fragment has come. */
  #continue(id: number, type: number, data: DataView): PendingObject | undefined {
    if (data.byteLength < 4) throw new RangeError("Truncated EMF+ object");
    const total = data.getUint32(0, true);
    const { id: oldId, type: oldType, total: oldTotal } = this.#pending ?? {};
    if (oldId !== id || oldType !== type || oldTotal !== total) this.abandonPending();
    this.#pending ??= { id, type, total, parts: [], length: 0 };
    const pending = this.#pending;
    const fragment = new Uint8Array(data.buffer, data.byteOffset + 4, data.byteLength - 4);
    if (fragment.length > total - pending.length) {
      this.#target.unsupported.add("EMF+ continued object (fragments exceed TotalObjectSize)");
      this.#pending = undefined;
      this.#objects.delete(id);
      return undefined;
    }
    if (fragment.length > 0) pending.parts.push(fragment);
    pending.length += fragment.length;
    return pending.length < total ? undefined : pending;
  }

  /** `gathered` is the size of an object that came in fragments, and counts as held. */
  #store(id: number, type: number, data: DataView, gathered: number): void {
    this.#objects.delete(id);
    const size = Math.max(data.byteLength, gathered);
    if (type === ATTRIBUTES_TYPE) this.#storeAttributes(id, data);
    else if (type === IMAGE_TYPE) this.#storeImage(id, data, size, gathered);
    else this.#target.unsupported.add(`EMF+ object type ${type}`);
  }

  #storeAttributes(id: number, data: DataView): void {
    if (data.byteLength < 24) throw new RangeError("Truncated EMF+ image attributes");
    const wrapMode = data.getUint32(8, true);
    if (wrapMode > 4 || data.getUint32(16, true) > 1) {
      this.#target.unsupported.add("EMF+ image attributes (invalid wrap or clamp)");
    } else {
      this.#objects.set(id, { kind: "attributes", wrapMode });
    }
  }

  #storeImage(id: number, data: DataView, size: number, gathered: number): void {
    if (data.byteLength < 28) throw new RangeError("Truncated EMF+ image");
    const [width, height] = [data.getInt32(8, true), data.getInt32(12, true)];
    const stride = data.getInt32(16, true);
    const format = data.getUint32(20, true);
    const isBitmap = data.getUint32(4, true) === 1 && data.getUint32(24, true) === 0;
    if (!isBitmap || (format !== STRAIGHT_ALPHA && format !== PREMULTIPLIED_ALPHA)) {
      this.#target.unsupported.add("EMF+ image other than an uncompressed 32-bit bitmap");
      return;
    }
    if (!(width > 0 && height > 0) || stride < 4 * width || 28 + stride * height > size) {
      throw new RangeError("Invalid EMF+ bitmap");
    }
    checkRetainedSize({ width, height });
    this.#admit(gathered + width * height * 4, id);
    const bitmap = this.#dry
      ? undefined
      : readPixels(data, width, height, stride, format === PREMULTIPLIED_ALPHA);
    this.#objects.set(id, { kind: "image", width, height, bitmap });
  }

  #retainedBytes(excludedId?: number): number {
    let bytes = 0;
    for (const [id, object] of this.#objects) {
      if (object.kind === "image" && id !== excludedId) bytes += object.width * object.height * 4;
    }
    return bytes;
  }

  #admit(bytes: number, excludedId?: number): void {
    const sum = this.#retainedBytes(excludedId) + bytes;
    if (sum > MAX_ACTIVE_BYTES) {
      throw new OoxmlDecodedImageLimitError("active-decoded-bytes", MAX_ACTIVE_BYTES, sum);
    }
  }

  draw(flags: number, data: DataView, placement: PlusPlacement): void {
    const isShort = (flags & 0x4000) !== 0;
    if (data.byteLength < 24 + (isShort ? 8 : 16)) throw new RangeError("Truncated EMF+ DrawImage");
    const { unsupported, ctx } = this.#target;
    const image = this.#objects.get(flags & 0xff);
    if (image?.kind !== "image") {
      unsupported.add("EMF+ DrawImage of an unavailable image");
      return;
    }
    if (this.#objects.get(data.getUint32(0, true))?.kind !== "attributes") {
      unsupported.add("EMF+ DrawImage without its image attributes");
      return;
    }
    const source = readRect(data, 8, false);
    const shown = readRect(data, 24, isShort);
    const from = toTarget(this.#target, placement, shown.x, shown.y);
    const to = toTarget(this.#target, placement, shown.x + shown.width, shown.y + shown.height);
    const problem = placementProblem(placement, data.getUint32(4, true), source, shown, from, to);
    if (problem) {
      unsupported.add(`EMF+ DrawImage placement (${problem})`);
      return;
    }
    const left = Math.round(source.x);
    const top = Math.round(source.y);
    const width = Math.round(source.x + source.width) - left;
    const height = Math.round(source.y + source.height) - top;
    const fitsAcross = left >= 0 && width > 0 && left + width <= image.width;
    if (!fitsAcross || !(top >= 0 && height > 0 && top + height <= image.height)) {
      unsupported.add("EMF+ DrawImage source outside the image");
      return;
    }
    const isWhole = width === image.width && height === image.height;
    this.#admit(width * height * 4 * (isWhole ? 2 : 3));
    if (!image.bitmap || !ctx) return;
    // A small record can draw a large image again and again.
    this.#target.pixelBudget.charge(width * height);
    this.#target.paintBudget.bitmap(from, to);
    const bitmap = isWhole ? image.bitmap : crop(image.bitmap, left, top, width, height);
    if (placement.sourceCopy) ctx.clearRect(from.x, from.y, to.x - from.x, to.y - from.y);
    if (paintDeviceBitmap(ctx, bitmap, { from, to })) this.#target.drew = true;
    else unsupported.add("EMF+ DrawImage (the bitmap could not be drawn)");
  }
}

interface PlusRect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

function readRect(data: DataView, at: number, isShort: boolean): PlusRect {
  const number = (index: number) =>
    isShort ? data.getInt16(at + index * 2, true) : data.getFloat32(at + index * 4, true);
  return { x: number(0), y: number(1), width: number(2), height: number(3) };
}

function toTarget(
  target: Target,
  { world, pageScale }: PlusPlacement,
  x: number,
  y: number,
): Point {
  const page = transformPoint(world, { x, y });
  return transformPoint(deviceToCanvas(target), { x: page.x * pageScale, y: page.y * pageScale });
}

function placementProblem(
  { world, pageUnit, pageScale }: PlusPlacement,
  sourceUnit: number,
  source: PlusRect,
  shown: PlusRect,
  from: Point,
  to: Point,
): string | undefined {
  const numbers = [source, shown, world, from, to].flatMap((record) => Object.values(record));
  if (![...numbers, pageScale].every(Number.isFinite)) return "non-finite value";
  const { a, b, c, d } = world;
  const isUpright = Math.abs(b) < 1e-9 && Math.abs(c) < 1e-9 && a > 0 && d > 0;
  const hasArea = [source, shown].every(({ width, height }) => width > 0 && height > 0);
  const isPlain = sourceUnit === PIXEL_UNIT && pageUnit === PIXEL_UNIT && pageScale > 0;
  return isUpright && hasArea && isPlain ? undefined : "units, rotation or mirroring";
}

function readPixels(
  data: DataView,
  width: number,
  height: number,
  stride: number,
  isPremultiplied: boolean,
): DeviceBitmap {
  const source = new Uint8Array(data.buffer, data.byteOffset + 28);
  const pixels = new Uint8ClampedArray(width * height * 4);
  for (let row = 0, to = 0; row < height; row++) {
    for (let x = 0, at = row * stride; x < width; x++, at += 4, to += 4) {
      const alpha = source[at + 3]!;
      // The array rounds halves to even and caps what is too bright.
      const factor = isPremultiplied && alpha > 0 ? 255 / alpha : 1;
      pixels[to] = source[at + 2]! * factor;
      pixels[to + 1] = source[at + 1]! * factor;
      pixels[to + 2] = source[at]! * factor;
      pixels[to + 3] = alpha;
    }
  }
  return { width, height, data: pixels };
}

function crop(
  bitmap: DeviceBitmap,
  left: number,
  top: number,
  width: number,
  height: number,
): DeviceBitmap {
  const data = new Uint8ClampedArray(width * height * 4);
  for (let row = 0; row < height; row++) {
    const start = ((top + row) * bitmap.width + left) * 4;
    data.set(bitmap.data.subarray(start, start + width * 4), row * width * 4);
  }
  return { width, height, data };
}

function firstBytes(parts: readonly Uint8Array[], count: number): Uint8Array<ArrayBuffer> {
  const first: number[] = [];
  for (const part of parts) {
    first.push(...part.subarray(0, count - first.length));
    if (first.length === count) break;
  }
  return Uint8Array.from(first);
}
