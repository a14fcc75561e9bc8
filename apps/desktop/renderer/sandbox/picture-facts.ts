import { readImageHeader } from "@orvane/core/image/image-headers";
import { openPart } from "@orvane/core/image/part-reader";

/** So many dots have to be in the memory while it is drawn: without an end where it hides its size. */
export async function pictureFacts(file: Blob): Promise<{ pixels: number; isMoving: boolean }> {
  const { dimensions, isMoving = false } = await readImageHeader(openPart(file));
  const pixels = dimensions ? dimensions.width * dimensions.height : Number.POSITIVE_INFINITY;
  return { pixels, isMoving };
}
