// How large a picture is that a page is about to draw. Browsers hold all of it in the memory
// and let the page wait meanwhile, and a few kilobytes can unfold to gigabytes.

import { readImageHeader } from "@orvane/core/image/image-headers";
import type { Size } from "@orvane/core/image/image-limits";
import type { PartReader } from "@orvane/core/image/part-reader";

type Body = Uint8Array | ReadableStream<Uint8Array>;

export interface SizedBody {
  /** Unknown for what is no picture, or hides how large it is. */
  readonly size: Size | undefined;
  readonly isMoving: boolean;
  /** All of it, from the beginning. */
  readonly body: Body;
}

/** No more of the body is read than tells its size. */
export async function withSize(body: Body): Promise<SizedBody> {
  const start = new BodyStart(body);
  const { dimensions, isMoving = false } = await readImageHeader(start.read);
  return {
    size: dimensions,
    isMoving,
    body: start.wholeBody(),
  };
}

class BodyStart {
  readonly #pieces: { readonly from: number; readonly bytes: Uint8Array }[] = [];
  #end = 0;
  readonly #rest: ReadableStreamDefaultReader<Uint8Array> | undefined;

  constructor(body: Body) {
    if (body instanceof Uint8Array) this.#add(body);
    else this.#rest = body.getReader();
  }

  readonly read: PartReader = async (offset, length) => {
    const end = offset + length;
    while (this.#end < end) {
      const next = await this.#rest?.read();
      if (!next || next.done) break;
      this.#add(next.value);
    }
    const parts = this.#pieces
      .filter(({ from, bytes }) => from < end && from + bytes.length > offset)
      .map(({ from, bytes }) => bytes.subarray(Math.max(0, offset - from), end - from));
    const { buffer, byteOffset, byteLength } = Buffer.concat(parts);
    return new DataView(buffer, byteOffset, byteLength);
  };

  wholeBody(): Body {
    const rest = this.#rest;
    if (!rest) return this.#pieces[0]?.bytes ?? new Uint8Array();
    const pieces = this.#pieces.map(({ bytes }) => bytes);
    return new ReadableStream({
      async pull(controller) {
        const bytes = pieces.shift() ?? (await rest.read()).value;
        if (bytes) controller.enqueue(bytes);
        else controller.close();
      },
      cancel: (reason) => rest.cancel(reason),
    });
  }

  #add(bytes: Uint8Array): void {
    this.#pieces.push({ from: this.#end, bytes });
    this.#end += bytes.length;
  }
}
