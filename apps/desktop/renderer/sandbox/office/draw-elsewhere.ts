// The drawings (SVG) of a document. One of them can keep a browser busy for ever, and the document's
// page would end with it. So the shell has each drawn out of sight, and gives up what takes too
// long: files hold the same picture in dots for those who can't draw it.

import type { SvgDecoder } from "@orvane/core/image/svg-picture";

/** Fills a screen of 3840 by 2160 dots. */
const MOST_PIXELS = 2 ** 23;
/** A page waits no longer for drawings that nobody gets. */
const MOST_LOST_MS = 8000;

/** One after the other: messages have drawings, too. */
export function drawElsewhere(): SvgDecoder {
  let last: Promise<unknown> = Promise.resolve();
  let lostMs = 0;
  const draw: SvgDecoder = async (part, { targetWidthPx = 0, targetHeightPx = 0, ...limits }) => {
    if (lostMs > MOST_LOST_MS) throw new Error("The document's drawings take too long");
    const { maxRetainedPixels = MOST_PIXELS } = limits;
    const most = Math.min(maxRetainedPixels, MOST_PIXELS);
    const address = `/drawing?width=${targetWidthPx}&height=${targetHeightPx}&most=${most}`;
    const start = performance.now();
    const response = await fetch(address, { method: "POST", body: await part.arrayBuffer() });
    if (response.ok) return createImageBitmap(await response.blob());
    lostMs += performance.now() - start;
    throw new Error("The drawing is damaged, or takes too long");
  };
  return (part, target) => {
    const picture = last.then(() => draw(part, target));
    last = picture.catch(() => {});
    return picture;
  };
}
