// Pictures as models are told them.

import type { ContentPart, Picture } from "./talk.ts";

const MOST_BYTES = 4 * 1024 * 1024;

/** Models see only some kinds of pictures, and those have to be small enough to be told. */
export const canBeSeen = (mimeType: string, size: number): boolean =>
  /^image\/(?:png|jpeg|webp|gif)$/.test(mimeType) && size <= MOST_BYTES;

export function pictureParts({ mimeType, bytes }: Picture): readonly ContentPart[] {
  if (!canBeSeen(mimeType, bytes.length)) return [];
  const url = `data:${mimeType};base64,${Buffer.from(bytes).toString("base64")}`;
  return [{ type: "image_url", image_url: { url } }];
}
