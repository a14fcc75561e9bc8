// Paints a picture inside its outline, with what shows behind and around it.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { colorToCss } from "@orvane/core/drawingml/colours";
import { silhouetteRule } from "@orvane/core/drawingml/draw-shape";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { paintInside } from "@orvane/core/drawingml/effect-layer";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { fillBrush } from "@orvane/core/drawingml/fill-brush";
import { fittedRect, grownRect, insetRect } from "@orvane/core/drawingml/rect-bounds";
import type { PathSink } from "@orvane/core/drawingml/retained-path";
import { paintInnerShadow, paintWithEffects } from "@orvane/core/drawingml/shape-effects";
import type { DrawableImage } from "@orvane/core/image/content-frame";
import { drawCroppedImage } from "@orvane/core/image/draw-cropped-image";
import { paintUnavailableImage } from "@orvane/core/image/unavailable-picture";
import type { PictureElement } from "@orvane/core/models/slide";
import {
  addSilhouette,
  type ElementOutline,
  effectPlacement,
  fillSilhouette,
  pictureOutline,
} from "./element-outline.ts";
import { paintFace, seenPlacement } from "./face.ts";
import { paintShapeGeometry, picturesForFills } from "./shape-geometry.ts";
import { enterElement, frameOf, type SlidePainting } from "./slide-painting.ts";

/**
 * The order of layers matters: the fill and image come first, then the inner shadow, then the line
 * and what else belongs to the geometry. The contour has a painter of its own. All of this is
 * wrapped in one function, so that the effects can be worked out from the finished picture.
 */
export function paintPicture(
  context: Context2d,
  picture: PictureElement,
  painting: Pick<SlidePainting, "scale" | "pictures" | "depthAllowance">,
): void {
  const { scale, pictures, depthAllowance } = painting;
  const shown = pictures.get(picture);
  // A picture without an entry leaves no trace, not even a placeholder. One that has an entry but
  // could not be shown gets the placeholder further down.
  if (!shown) return;
  const { stroke, alpha = 1, keepsShape = false } = picture;
  const whole = frameOf(picture, scale);
  // A picture that keeps its shape is fitted into its frame by the size its header states, or else
  // by that of the decoded image. Everything below, outline and contour included, then follows the
  // fitted frame.
  const frame =
    keepsShape && "image" in shown
      ? fittedRect(whole, shown.header?.dimensions ?? shown.image)
      : whole;
  context.save();
  enterElement(context, picture, frame);
  // Multiplied, not set, so that an opacity already on the context still counts: 0.5 on a context
  // at 0.5 gives 0.25.
  context.globalAlpha *= alpha;
  if ("unavailable" in shown) {
    paintUnavailableImage(context, shown.unavailable, frame);
  } else {
    const outline = pictureOutline(picture);
    const contour = contourWidth(picture, scale);
    // The contour is painted outside the outline, so the frame alone would be too small a measure
    // of what is painted.
    const placement = effectPlacement(outline, frame, stroke, scale, () =>
      grownRect(frame, contour),
    );
    const paint = (layer: Context2d) =>
      paintFace(
        layer,
        { element: picture, placement, allowance: depthAllowance },
        (face) => {
          paintBody(face, picture, shown.image, outline, frame, scale);
          if (picture.innerShadow) {
            // The body is painted a second time here, on the context that the shadow supplies,
            // because the shadow follows what the body covers. Its arguments must stay the same as
            // in the first call.
            paintInnerShadow(face, picture.innerShadow, placement, (silhouette) =>
              paintBody(silhouette, picture, shown.image, outline, frame, scale),
            );
          }
          // The fill is taken out because the body has laid it already; painted again, it would
          // cover the image.
          paintShapeGeometry(face, { ...picture, fill: null }, outline, frame, painting);
        },
        (face) => paintContour(face, picture, outline, frame, scale),
      );
    const fillPictures = picturesForFills(painting);
    paintWithEffects(context, picture, seenPlacement(picture, placement), paint, fillPictures);
  }
  context.restore();
}

function tracePath(context: Context2d, outline: ElementOutline, frame: Rect): void {
  context.beginPath();
  addSilhouette(context, outline, frame);
}

/**
 * The fill takes up the whole outline, while the image takes up only the frame less its insets.
 * Where the image is inset or see-through, the fill shows.
 */
function paintBody(
  context: Context2d,
  { fill, fillRect, rotation, srcRect }: PictureElement,
  image: DrawableImage,
  outline: ElementOutline,
  frame: Rect,
  scale: number,
): void {
  const { x, y, w, h } = insetRect(frame, fillRect);
  const patternScale = EMU_PER_POINT * scale;
  const brush = fillBrush(fill, context, { rect: frame, rotation, patternScale });
  if (brush) {
    context.fillStyle = brush;
    fillSilhouette(context, outline, frame);
  }
  // Insets may use up the whole frame. Written this way round, the test also stops on sizes that
  // are not numbers. The fill has been painted by then and stays.
  if (!(w > 0 && h > 0)) return;
  // Only an upright rectangle filled to its edges can do without being cut. An inset, even a
  // negative one that would let the image stick out, takes the other way.
  const isPlain = outline.kind === "preset" && outline.name === "rect" && !fillRect;
  const draw = (target: Context2d) => drawCroppedImage(target, image, srcRect, x, y, w, h);
  // What effects have added around a plain picture shows around its frame.
  if (isPlain) draw(context);
  else {
    const addOutline = (sink: PathSink) => addSilhouette(sink, outline, frame);
    paintInside(context, frame, addOutline, draw, silhouetteRule(outline));
  }
}

/**
 * Without a colour there is no contour, whatever its width. A thin one is kept at half a pixel at
 * least, so that it does not vanish at small scales; nought means none.
 */
function contourWidth({ sp3d: { contourW = 0, contourClr } = {} }: PictureElement, scale: number) {
  return contourW > 0 && contourClr ? Math.max(0.5, contourW * scale) : 0;
}

/** The edge that a solid picture shows around its outline. */
function paintContour(
  context: Context2d,
  picture: PictureElement,
  outline: ElementOutline,
  frame: Rect,
  scale: number,
): void {
  const width = contourWidth(picture, scale);
  const color = picture.sp3d?.contourClr;
  if (width === 0 || !color) return;
  const { x, y, w, h } = frame;
  // Far enough out that the rectangle below holds the whole contour: a frame of 60 by 60 with a
  // contour of 5 gives 2 * 5 + 60 = 70 on each side.
  const reach = 2 * width + Math.max(w, h);
  context.save();
  tracePath(context, outline, frame);
  // With the even-odd rule, the outline inside this larger rectangle becomes a hole, so only what
  // lies around the picture can be painted.
  context.rect(x - reach, y - reach, w + 2 * reach, h + 2 * reach);
  context.clip("evenodd");
  // The path still holds the large rectangle, which would be stroked as well, so the outline is
  // traced afresh.
  tracePath(context, outline, frame);
  context.strokeStyle = colorToCss(color);
  // A stroke straddles its path and the clip takes away the inner half. Twice the width leaves the
  // full width outside.
  context.lineWidth = 2 * width;
  context.setLineDash([]);
  context.stroke();
  context.restore();
}
