// Pictures that a page is about to draw. It gets none that is far larger than its place: the room
// for drawings makes a copy, once, and the core keeps it.

import { setTimeout as pause } from "node:timers/promises";
import { MAX_IMAGE_SIDE, type Size } from "@orvane/core/image/image-limits";
import { copyType } from "@orvane/local-core/files/media";
import { PLACE_FIRST, PLACE_WIDTH } from "@orvane/protocol/bridge";
import { putLast } from "@orvane/protocol/put-last";
import type { HostResponse } from "../../platform/host.ts";
import type { MediaFetchResult } from "../core/core-host.ts";
import { MOST_PICTURE_BYTES, pictureBytes } from "../files/outside-files.ts";
import type { DrawingRoom } from "./drawing-room.ts";
import { withSize } from "./picture-size.ts";
import { type HeaderList, headersOfMade, textResponse } from "./responses.ts";

/** A page draws no more at once: photos of most cameras, whole. */
const MOST_DRAWN = 2 ** 25;
/** Somebody who asks for a picture at its full size waits for it. */
const MOST_WHOLE = 2 ** 28;
/** A page draws such a picture again for every frame. Of a larger one it gets the first. */
const MOST_MOVING = 2 ** 21;
/** So many are fetched and copied at once. */
const MOST_AT_ONCE = 4;
/** Others don't wait for one that takes longer, such as over a line that is dead. */
const SLOW_MS = 1000;

export const isWhole = (search: string) => /[?&]mode=original\b/.test(search);

interface Copied {
  readonly original: Uint8Array;
  readonly copy: Uint8Array | undefined;
}

export class DrawnPictures {
  /** By path and width: several windows may ask for the same at once. */
  readonly #making = new Map<string, Promise<Copied>>();
  /** By the same names. The last begins first: people look at what was asked for last. */
  readonly #waiting = new Map<string, () => void>();
  #atOnce = 0;

  readonly #drawings: Pick<DrawingRoom, "drawOnce">;

  constructor(drawings: Pick<DrawingRoom, "drawOnce">) {
    this.#drawings = drawings;
  }

  async respond(
    headers: HeaderList,
    media: MediaFetchResult,
    { pathname, search }: URL,
  ): Promise<HostResponse> {
    const { dimensions: size, isMoving, body } = await withSize(media.body);
    const pixels = size ? size.width * size.height : Number.POSITIVE_INFINITY;
    // The core takes no copy of a copy, however tall, nor of what somebody looks at closely.
    const width = Number((media.keepCopy && /[?&]w=(\d+)/.exec(search)?.[1]) ?? MAX_IMAGE_SIDE);
    const mayCopy = pixels <= MOST_WHOLE && (media.contentLength ?? 0) <= MOST_PICTURE_BYTES;
    const mostWhole = isMoving ? MOST_MOVING : isWhole(search) ? MOST_WHOLE : MOST_DRAWN;
    // Of a picture that has less, a copy would save little.
    const mostShown = isMoving || !mayCopy ? mostWhole : Math.min(mostWhole, 2 * width ** 2);
    if (pixels <= mostShown) return { status: 200, headers, body };
    const refusal = textResponse(413, `The picture has too many dots: ${pixels}`);
    if (!size || !mayCopy) {
      await cancel(body);
      return refusal;
    }
    const making = this.#copyOf(`${pathname} ${width}`, { ...media, body }, width);
    if (media.keepCopy && search.includes(PLACE_FIRST))
      return { status: 200, headers: headersOfMade("image/svg+xml", headers), body: placeOf(size) };
    const { original, copy } = await making;
    if (copy) return { status: 200, headers: headersOfMade(copyType(copy), headers), body: copy };
    return pixels <= mostWhole ? { status: 200, headers, body: original } : refusal;
  }

  #copyOf(name: string, media: MediaFetchResult, mostWidth: number): Promise<Copied> {
    const known = this.#making.get(name);
    if (known) {
      void cancel(media.body);
      const begin = this.#waiting.get(name);
      if (begin) putLast(this.#waiting, name, begin, this.#waiting.size);
      return known;
    }
    const making = this.#inTurn(name, async () => {
      const original = await pictureBytes(media);
      return { original, copy: (await this.#drawings.drawOnce({ original, mostWidth }))?.bytes };
    });
    this.#making.set(name, making);
    // Others find it here until the core has it.
    making
      .then(({ copy }) => copy && media.keepCopy?.(copy))
      .catch((error) => console.warn("[Orvane Main] a smaller copy was not kept:", error))
      .finally(() => this.#making.delete(name));
    return making;
  }

  async #inTurn(name: string, copy: () => Promise<Copied>): Promise<Copied> {
    if (this.#atOnce < MOST_AT_ONCE) this.#atOnce += 1;
    else await new Promise<void>((begin) => this.#waiting.set(name, begin));
    const copying = copy();
    void Promise.race([copying.catch(() => undefined), pause(SLOW_MS)]).then(() => {
      const [next, begin] = [...this.#waiting].at(-1) ?? [];
      if (next !== undefined) this.#waiting.delete(next);
      if (begin) begin();
      else this.#atOnce -= 1;
    });
    return copying;
  }
}

async function cancel(body: MediaFetchResult["body"]): Promise<void> {
  if (body instanceof ReadableStream) await body.cancel().catch(() => undefined);
}

function placeOf({ width, height }: Size): Uint8Array {
  const sides = `width="${PLACE_WIDTH}" height="${(PLACE_WIDTH * height) / width}"`;
  return new TextEncoder().encode(`<svg xmlns="http://www.w3.org/2000/svg" ${sides}/>`);
}
