// Finds the places of a slide that show a picture, and how large each of them is.

import type { Crop, Fill, ImageFill } from "@orvane/core/drawingml/drawing-records";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import type { Size } from "@orvane/core/image/image-limits";
import { effectFrameSize, imageTargetSize } from "@orvane/core/image/image-targets";
import { pictureChange } from "@orvane/core/image/picture-change";
import type {
  ElementBase,
  MediaElement,
  PictureElement,
  SlideElement,
  TableElement,
  TextBody,
} from "@orvane/core/models/slide";
import { bulletPoints } from "../text/bullet.ts";
import { elementTextBodies } from "../text/slide-equations.ts";
import { emuPerPoint } from "../text/text-setting.ts";
import type { PicturePlace } from "./slide-pictures.ts";

/**
 * Turns the background and elements of a slide into one flat list of picture places, without
 * fetching anything: the loaders are only attached for later. Fills, picture bullets, pictures and
 * media posters each become a place that names what shows it and where it comes from. Lengths come
 * in as EMU, bullet heights as points, and they leave as points for the shown size and device
 * pixels for the decoding target. Painters later look pictures up by the same fill, element or
 * path, so these keys must be the very objects of the slide.
 */
export interface PictureLoaders {
  readonly fetchImage?: ImageLoader | undefined;
  readonly fetchMedia?: ((path: string) => Promise<Blob>) | undefined;
}

interface SizedFill {
  readonly fill: ImageFill;
  /** EMU. */
  readonly width: number;
  readonly height: number;
}

/** The pictures that fill a shape, or a table and its cells. */
export function elementImageFills(element: SlideElement): SizedFill[] {
  if (element.type === "shape") {
    const { fill, width, height } = element;
    return fill?.fillType === "image" ? [{ fill, width, height }] : [];
  }
  return element.type === "table" ? tableImageFills(element) : [];
}

function tableImageFills({ cols, rows, height, background }: TableElement): SizedFill[] {
  const sum = (lengths: readonly number[]) => lengths.reduce((total, length) => total + length, 0);
  const heights = rows.map((row) => row.height);
  const fills: SizedFill[] = [];
  const add = (
    fill: Fill | null | undefined,
    widths: readonly number[],
    own: readonly number[],
  ) => {
    if (fill?.fillType === "image") {
      // Rows whose heights add up to zero take the height of the whole table, so that the fill
      // still has a size to decode for.
      fills.push({ fill, width: sum(widths), height: sum(own) || height });
    }
  };
  add(background, cols, heights);
  for (const [row, { cells }] of rows.entries()) {
    for (const [column, cell] of cells.entries()) {
      // A cell that was merged into another shows no fill; the cell where the merge begins counts
      // the whole area through its spans.
      if (cell.hMerge || cell.vMerge) continue;
      const { gridSpan = 1, rowSpan = 1 } = cell;
      // With columns of 100, 200 and 300, a cell in column 1 with a gridSpan of 2 is 200 + 300 =
      // 500 wide. A span that runs past the last column or row counts only those that exist, since
      // slice stops there.
      add(cell.fill, cols.slice(column, column + gridSpan), heights.slice(row, row + rowSpan));
    }
  }
  return fills;
}

/** `pixelsPerEmu` counts pixels of the device. */
export function picturePlaces(
  background: Fill | undefined,
  slideSize: Size,
  elements: readonly SlideElement[],
  pixelsPerEmu: number,
  loaders: PictureLoaders,
): PicturePlace[] {
  const places = elements.flatMap((element) => [
    ...elementImageFills(element).map((fill) => fillPlace(fill, element, pixelsPerEmu, loaders)),
    ...elementTextBodies(element).flatMap((body) => bulletPlaces(body, pixelsPerEmu, loaders)),
    ...(element.type === "picture" ? [picturePlace(element, pixelsPerEmu, loaders)] : []),
    ...(element.type === "media" ? posterPlaces(element, pixelsPerEmu, loaders) : []),
  ]);
  // The background fills the whole slide and is never turned or flipped, hence the upright host in
  // place of an element.
  if (background?.fillType !== "image") return places;
  return [fillPlace({ fill: background, ...slideSize }, upright, pixelsPerEmu, loaders), ...places];
}

type Host = Pick<ElementBase, "rotation" | "flipH" | "flipV">;

const upright: Host = { rotation: 0, flipH: false, flipV: false };
function fillPlace(
  { fill, width, height }: SizedFill,
  host: Host,
  pixelsPerEmu: number,
  { fetchImage }: PictureLoaders,
): PicturePlace {
  const change = pictureChange(fill, host);
  const place = { ...sourceOf(fill), shownBy: fill, change, load: fetchImage };
  // With no target the plan passes this place over, and with no shown size decodePicture adds the
  // file's header for the painter.
  if (fill.tile) return place;
  // The insets are fractions of the box: l = 0.1 and r = 0.2 leave 700 of a width of 1000.
  // Negative ones let the picture reach past the box, so l = -0.5 makes it 1500.
  const { l = 0, t = 0, r = 0, b = 0 } = fill.fillRect ?? {};
  const shown = { width: width * (1 - l - r), height: height * (1 - t - b) };
  return { ...place, ...sizesOf(shown, fill.srcRect, change, pixelsPerEmu) };
}

function picturePlace(
  picture: PictureElement,
  pixelsPerEmu: number,
  { fetchImage }: PictureLoaders,
): PicturePlace {
  const change = pictureChange(picture, picture);
  return {
    ...sourceOf(picture),
    shownBy: picture,
    change,
    load: fetchImage,
    ...sizesOf(picture, picture.srcRect, change, pixelsPerEmu),
  };
}

/**
 * Gives fills and picture elements the field names of a PicturePlace, so that both can be spread
 * into one.
 */
export function sourceOf({
  imagePath,
  mimeType,
  svgImagePath,
  srcRect,
}: ImageFill | PictureElement) {
  return { path: imagePath, mimeType, svgImagePath, srcRect };
}

function sizesOf(
  { width, height }: Size,
  srcRect: Crop | undefined,
  change: PicturePlace["change"],
  pixelsPerEmu: number,
): Pick<PicturePlace, "shown" | "target"> {
  // Effects are measured on the whole picture, with what the crop hides.
  const size = change ? effectFrameSize(width, height, srcRect) : { width, height };
  // The target starts from the visible size even when an effect has changed the shown one, and the
  // crop goes along with it.
  return {
    shown: { widthPt: size.width / emuPerPoint, heightPt: size.height / emuPerPoint },
    target: imageTargetSize(width * pixelsPerEmu, height * pixelsPerEmu, srcRect),
  };
}

function posterPlaces(
  media: MediaElement,
  pixelsPerEmu: number,
  { fetchMedia }: PictureLoaders,
): PicturePlace[] {
  // A poster without a stated type is passed on as plain bytes, since a place must have a type.
  const { posterPath, posterMimeType = "application/octet-stream" } = media;
  if (!posterPath) return [];
  return [
    {
      shownBy: media,
      path: posterPath,
      mimeType: posterMimeType,
      load: fetchMedia,
      ...sizesOf(media, undefined, undefined, pixelsPerEmu),
    },
  ];
}

function bulletPlaces(
  body: TextBody,
  pixelsPerEmu: number,
  { fetchImage }: PictureLoaders,
): PicturePlace[] {
  return body.paragraphs.flatMap((paragraph): PicturePlace[] => {
    const { bullet } = paragraph;
    if (bullet.type !== "blip") return [];
    const heightPt = bulletPoints(bullet, paragraph, body);
    // Rounded up and at least 1, so that a tiny bullet still gets a pixel. At 0.0001 pixels to an
    // EMU, 12 points are 12 * 12700 * 0.0001 = 15.24, which becomes 16.
    const targetHeightPx = Math.max(1, Math.ceil(heightPt * emuPerPoint * pixelsPerEmu));
    return [
      {
        shownBy: bullet.imagePath,
        path: bullet.imagePath,
        mimeType: bullet.mimeType,
        load: fetchImage,
        shown: { widthPt: heightPt, heightPt },
        // The height alone decides: bullets are as wide as their picture makes them.
        target: { targetWidthPx: 1, targetHeightPx },
      },
    ];
  });
}
