// Pictures of a document, as large as they are, or as its pages allow.

import { readImageHeader } from "@orvane/core/image/image-headers";
import { openPart } from "@orvane/core/image/part-reader";
import { ImageRun } from "docx";

export interface DocumentPicture {
  readonly type: "png" | "jpg" | "gif" | "bmp";
  readonly data: Uint8Array;
  /** The size in pixels, of which an inch has 96. */
  readonly width: number;
  readonly height: number;
  /** Documents show photos as the camera's sensor saw them, and turn their frames. */
  readonly rotation: number;
}

const types = { png: "png", jpeg: "jpg", gif: "gif", bmp: "bmp" } as const;
const MOST_WIDTH = 600;
const MOST_HEIGHT = 640;

/** Pictures in formats that text documents don't know are left out. */
export async function readPictures(
  pictures: Readonly<Record<string, Uint8Array>>,
): Promise<ReadonlyMap<string, DocumentPicture>> {
  const read = new Map<string, DocumentPicture>();
  for (const [address, data] of Object.entries(pictures)) {
    const bytes = new Uint8Array(data);
    const { format, dimensions, turn } = await readImageHeader(openPart(new Blob([bytes])));
    const type = types[format as keyof typeof types];
    if (!type || !dimensions || dimensions.width < 1 || dimensions.height < 1) continue;
    const { width, height } = dimensions;
    const share = Math.min(1, MOST_WIDTH / width, MOST_HEIGHT / height);
    const fit = (side: number) => Math.max(1, Math.round(side * share));
    const rotation = turn?.degrees ?? 0;
    const isOnSide = rotation % 180 !== 0;
    read.set(address, {
      type,
      data: bytes,
      width: fit(isOnSide ? height : width),
      height: fit(isOnSide ? width : height),
      rotation,
    });
  }
  return read;
}

export const pictureRun = (
  { width, height, rotation, ...picture }: DocumentPicture,
  description: string,
) =>
  new ImageRun({
    ...picture,
    transformation: { width, height, rotation },
    altText: { description },
  });
