// The bitmaps of EMF+ records, uncompressed and with 32 bits a pixel. Large objects of any kind
// come in fragments. All decoded bytes that are held at once have a budget.

import type { Affine } from "../../canvas/affine.ts";
import { OoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { checkRetainedSize } from "../../image/image-limits.ts";
import { joinBytes } from "../../join-bytes.ts";
import type { DeviceBitmap } from "../device-bitmap.ts";
import type { Target } from "../device-context.ts";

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
  /** Whether pictures take the place of what is below them, also where they are transparent. */
  readonly replaces: boolean;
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
  readonly #bitmaps = new Map<number, DeviceBitmap>();
  #pending: PendingObject | undefined;

  constructor(target: Target) {
    this.#target = target;
  }

  /** Undefined for what isn't an image, or could not be read. */
  bitmapOf(id: number): DeviceBitmap | undefined {
    return this.#bitmaps.get(id);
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
    store(new DataView(joinBytes(object.parts).buffer), object.total);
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
      this.#bitmaps.delete(id);
      return undefined;
    }
    if (fragment.length > 0) pending.parts.push(fragment);
    pending.length += fragment.length;
    return pending.length < total ? undefined : pending;
  }

  /** `gathered` is the size of an object that came in fragments, and counts as held. */
  #store(id: number, type: number, data: DataView, gathered: number): void {
    this.#bitmaps.delete(id);
    if (type === IMAGE_TYPE)
      this.#storeImage(id, data, Math.max(data.byteLength, gathered), gathered);
    else if (type !== ATTRIBUTES_TYPE) this.#target.unsupported.add(`EMF+ object type ${type}`);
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
    this.#bitmaps.set(id, readPixels(data, width, height, stride, format === PREMULTIPLIED_ALPHA));
  }

  #admit(bytes: number, replacedId: number): void {
    let sum = bytes;
    for (const [id, { data }] of this.#bitmaps) if (id !== replacedId) sum += data.byteLength;
    if (sum > MAX_ACTIVE_BYTES) {
      throw new OoxmlDecodedImageLimitError("active-decoded-bytes", MAX_ACTIVE_BYTES, sum);
    }
  }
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
