import { readImageHeader } from "@orvane/core/image/image-headers";
import { openPart } from "@orvane/core/image/part-reader";

/** So many dots have to be in the memory while a picture is drawn; 0 for what is none. */
export async function picturePixels(file: Blob): Promise<number> {
  const { dimensions } = await readImageHeader(openPart(file));
  return dimensions ? dimensions.width * dimensions.height : 0;
}
