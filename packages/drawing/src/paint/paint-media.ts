// Films and sounds show their poster, with a button that tells that they can be played.
// Those that the deck only links to cannot.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { drawCroppedImage } from "@orvane/core/image/draw-cropped-image";
import { paintUnavailableImage } from "@orvane/core/image/unavailable-picture";
import type { MediaElement } from "@orvane/core/models/slide";
import { enterElement, frameOf, type SlidePainting } from "./slide-painting.ts";

/**
 * The frame is filled in one of three ways: with the poster, with a note on a poster that cannot
 * be shown, or with a bare ground if there is no poster at all. The button comes last so that it
 * lies on top of any of them.
 */
export function paintMedia(
  context: Context2d,
  media: MediaElement,
  { scale, pictures }: Pick<SlidePainting, "scale" | "pictures">,
  hasButton: boolean,
): void {
  const frame = frameOf(media, scale);
  const { x, y, w, h } = frame;
  const poster = pictures.get(media);
  // The turn and the clip or style changes made from here on must not leak into the next element,
  // so the button has to be painted before the matching restore.
  context.save();
  enterElement(context, media, frame);
  if (poster && "image" in poster) {
    drawCroppedImage(context, poster.image, undefined, x, y, w, h);
  } else {
    context.fillStyle = media.mediaKind === "video" ? "#111" : "#f0f0f0";
    context.fillRect(x, y, w, h);
    if (poster) paintUnavailableImage(context, poster.unavailable, frame);
  }
  if (hasButton && media.mediaPath) paintPlayButton(context, frame);
  context.restore();
}

const LARGEST_RADIUS = 32;

function paintPlayButton(context: Context2d, { x, y, w, h }: Rect): void {
  // A frame of 100 by 50 gets a radius of 50 * 0.3 = 15. One of 200 by 200 would get 60 and is
  // held to 32.
  const radius = Math.min(LARGEST_RADIUS, Math.min(w, h) * 0.3);
  const [centreX, centreY] = [x + w / 2, y + h / 2];
  context.beginPath();
  context.arc(centreX, centreY, radius, 0, 2 * Math.PI);
  context.fillStyle = "rgba(0, 0, 0, 0.55)";
  context.fill();
  context.beginPath();
  // The triangle's centre of mass lies in the middle of the disc.
  context.moveTo(centreX + radius * 0.5, centreY);
  // The corners lie at 0.5, -0.25 and -0.25 of the radius, which add up to nought. With 0.43 up
  // and down the sides are almost equally long, about 0.86 of the radius.
  context.lineTo(centreX - radius * 0.25, centreY - radius * 0.43);
  context.lineTo(centreX - radius * 0.25, centreY + radius * 0.43);
  context.closePath();
  context.fillStyle = "#fff";
  context.fill();
}
