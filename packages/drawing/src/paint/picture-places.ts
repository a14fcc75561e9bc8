// Finds the places of a slide that show a picture, and how large each of them is.

import type { Fill, ImageFill } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import type { Size } from "@orvane/core/image/image-limits";
import {
  type PicturePlace,
  placesOfFill,
  placesOfPicture,
} from "@orvane/core/image/shown-pictures";
import type { MediaElement, SlideElement, TableElement, TextBody } from "@orvane/core/models/slide";
import { bulletPoints } from "../text/bullet.ts";
import { elementTextBodies } from "../text/element-text-bodies.ts";

export interface PictureLoaders {
  readonly fetchImage?: ImageLoader | undefined;
  /**
   * Loads the posters of media; without it they get no place.
   */
  readonly fetchMedia?: ((path: string) => Promise<Blob>) | undefined;
}

interface SizedFill {
  readonly fill: ImageFill;
  /** EMU. */
  readonly width: number;
  readonly height: number;
}

/** The pictures that fill an element or lie over it, or fill the cells of a table. */
function elementImageFills(element: SlideElement): SizedFill[] {
  // A picture's own image is not among these, since `picturePlaces` adds it through
  // `placesOfPicture`; here a picture counts only for its overlay.
  if (element.type === "shape" || element.type === "picture") {
    const { fillOverlay, width, height } = element;
    const fill = element.type === "shape" ? element.fill : undefined;
    return [fill, fillOverlay?.fill].flatMap((one) =>
      one?.fillType === "image" ? [{ fill: one, width, height }] : [],
    );
  }
  return element.type === "table" ? tableImageFills(element) : [];
}

function tableImageFills({ cols, rows, height, background }: TableElement): SizedFill[] {
  const sum = (lengths: readonly number[]) => lengths.reduce((total, length) => total + length, 0);
  // These are the heights that the document states. Text that makes a row taller when it is
  // painted does not count here.
  const heights = rows.map((row) => row.height);
  const fills: SizedFill[] = [];
  const add = (
    fill: Fill | null | undefined,
    widths: readonly number[],
    own: readonly number[],
  ) => {
    if (fill?.fillType === "image") {
      // Rows whose heights add up to 0 would leave the picture without a size, so the height of
      // the whole table stands in.
      fills.push({ fill, width: sum(widths), height: sum(own) || height });
    }
  };
  add(background, cols, heights);
  for (const [row, { cells }] of rows.entries()) {
    for (const [column, cell] of cells.entries()) {
      // A cell that is covered by a merge shows no fill of its own; its area belongs to the cell
      // that spans it.
      if (cell.hMerge || cell.vMerge) continue;
      const { gridSpan = 1, rowSpan = 1 } = cell;
      // With columns of 10, 20 and 30, a cell in column 1 with a `gridSpan` of 2 is 50 wide. A
      // span that reaches past the last column or row simply ends there, as `slice` does.
      add(cell.fill, cols.slice(column, column + gridSpan), heights.slice(row, row + rowSpan));
    }
  }
  return fills;
}

/** `pixelsPerPt` counts pixels of the device. */
export function picturePlaces(
  background: Fill | undefined,
  slideSize: Size,
  elements: readonly SlideElement[],
  pixelsPerPt: number,
  loaders: PictureLoaders,
): PicturePlace[] {
  // A picture that fills letters is measured by the frame of the whole element, not by the
  // letters. An element may give several places, such as a picture with an image overlay.
  const places = elements.flatMap((element) => [
    ...elementImageFills(element).flatMap(({ fill, ...size }) =>
      placesOfFill(fill, inPoints(size), pixelsPerPt, element),
    ),
    ...elementTextBodies(element).flatMap((body) => [
      ...bulletPlaces(body, pixelsPerPt),
      ...letterFills(body).flatMap((fill) => placesOfFill(fill, inPoints(element), pixelsPerPt)),
    ]),
    ...(element.type === "picture" ? placesOfPicture(element, inPoints(element), pixelsPerPt) : []),
    ...(element.type === "media" ? posterPlaces(element, pixelsPerPt, loaders) : []),
  ]);
  if (background?.fillType !== "image") return places;
  // The background's places come before those of the elements, which keep the order of the slide.
  return [...placesOfFill(background, inPoints(slideSize), pixelsPerPt), ...places];
}

function inPoints({ width, height }: Size): Size {
  // A slide of 12,192,000 by 6,858,000 EMU comes to 960 by 540 points.
  return { width: width / EMU_PER_POINT, height: height / EMU_PER_POINT };
}

function posterPlaces(
  media: MediaElement,
  pixelsPerPt: number,
  { fetchMedia: load }: PictureLoaders,
): PicturePlace[] {
  const { posterPath: imagePath, posterMimeType: mimeType = "application/octet-stream" } = media;
  // A poster needs both a path and a loader; if either is missing the element gives no place, and
  // that is no error.
  if (!imagePath || !load) return [];
  const poster = { imagePath, mimeType };
  // Each place carries `fetchMedia` as its own `load`, because the poster is reached by the path
  // of a media file.
  return placesOfPicture(poster, inPoints(media), pixelsPerPt, {}, media).map((place) => ({
    ...place,
    load,
  }));
}

/** Runs that inherit their fill share it. */
function letterFills({ paragraphs }: TextBody): ImageFill[] {
  // The set compares objects, not their contents: runs that share one fill object give one place,
  // while two equal fills made separately give two.
  const fills = new Set<ImageFill>();
  for (const run of paragraphs.flatMap(({ runs }) => runs)) {
    if (run.type === "text" && run.glyphFill?.fillType === "image") fills.add(run.glyphFill);
  }
  return [...fills];
}

function bulletPlaces(body: TextBody, pixelsPerPt: number): PicturePlace[] {
  return body.paragraphs.flatMap((paragraph): PicturePlace[] => {
    const { bullet } = paragraph;
    if (bullet.type !== "blip") return [];
    const heightPt = bulletPoints(bullet, paragraph);
    // Rounded up, and at least one pixel: 9 points at 1.5 pixels each are 13.5 and become 14, and
    // a height of 0 becomes 1.
    const targetHeightPx = Math.max(1, Math.ceil(heightPt * pixelsPerPt));
    return [
      {
        shownBy: bullet.imagePath,
        picture: bullet,
        size: { widthPt: heightPt, heightPt },
        // The height alone decides: bullets are as wide as their picture makes them.
        target: { targetWidthPx: 1, targetHeightPx },
      },
    ];
  });
}
