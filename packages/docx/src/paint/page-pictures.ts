// The pictures, charts and formulas of one page, ready to be drawn. One that cannot be had
// shows its placeholder, and the rest of the page is painted all the same.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { prepareVerticalGlyphs } from "@orvane/core/canvas/vertical-glyphs";
import { prepareChart } from "@orvane/core/chart/late-chart";
import type { ChartPainter, ChartRenderers } from "@orvane/core/chart/prepare-chart";
import { colorToCss } from "@orvane/core/drawingml/colours";
import type { PicturePainter } from "@orvane/core/drawingml/draw-shape";
import type { Fill, ImageFill, Rect } from "@orvane/core/drawingml/drawing-records";
import type { ShapeTransform } from "@orvane/core/drawingml/shape-geometry";
import { drawCroppedImage } from "@orvane/core/image/draw-cropped-image";
import { drawMathSvg, type EquationSvg, readMathSvgs } from "@orvane/core/image/equation-svg";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import { paintPictureFill } from "@orvane/core/image/picture-fill";
import {
  decodePictures,
  type PictureDecoding,
  type PicturePlace,
  placesOfFill,
  placesOfPicture,
  type ShownPicture,
} from "@orvane/core/image/shown-pictures";
import { paintUnavailableImage } from "@orvane/core/image/unavailable-picture";
import type { PaintedWords } from "@orvane/core/painted-words";
import type { DrawingCommand } from "../anchors/drawing-command.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { PaintResource, PaintResources } from "../layout/paint-resources.ts";
import type { TextPaintOp, TextPlacement } from "../text/placement/placement-records.ts";
import type { RectPt } from "../text/rects.ts";
import { placeBrush } from "./place-brush.ts";
import type { ResourcePainter } from "./resource-painter.ts";
import { walkPage } from "./walk-page.ts";

export interface PictureSources extends ChartRenderers, Omit<PictureDecoding, "owner"> {
  readonly resources: PaintResources;
  /** The same function as long as the document lives: decoded pictures hang on it. */
  readonly fetchImage: ImageLoader;
  /** Drawings of formulas, by resource key. A formula without one is set as text. */
  readonly formulas: ReadonlyMap<string, EquationSvg>;
  readonly regionalFormat?: string | undefined;
  readonly words?: PaintedWords | undefined;
  readonly onFailure?: ((error: unknown) => void) | undefined;
}

/** `pixelsPerPt` decides how large pictures are decoded. */
export async function preparePageResources(
  page: LaidOutPage,
  pixelsPerPt: number,
  sources: PictureSources,
): Promise<ResourcePainter> {
  // Without `onFailure` errors are dropped, and a chart that fails still ends as a placeholder.
  const { resources, formulas, onFailure = () => {} } = sources;
  const places: PicturePlace[] = [];
  const charts = new Map<string, ChartPainter>();
  const shownFormulas: EquationSvg[] = [];
  const prepared: Promise<void>[] = [];
  // Places are keyed by resource key or by the fill record itself, and the painter below looks
  // decoded pictures up with the same keys.
  const { places: shownPlaces, verticalFonts } = shownResources(page);
  for (const [shown, { rect, turn }] of shownPlaces) {
    const size = { width: rect.widthPt, height: rect.heightPt };
    // What is no string is a picture that fills something. It has no resource record, so only its
    // decoding has to be arranged.
    if (typeof shown !== "string") {
      places.push(...placesOfFill(shown, size, pixelsPerPt, hostOf(turn)));
      continue;
    }
    // Only formulas that have a drawing are read in; for the others `paintFormula` returns without
    // painting.
    const formula = formulas.get(shown);
    if (formula) shownFormulas.push(formula);
    const resource = resources.get(shown);
    if (resource?.kind === "image") {
      const { picture } = resource;
      // A turn from the drawing stands in for the picture's own rotation and flips. `paintPicture`
      // makes the same choice, and the two have to agree, or the picture is decoded for another
      // position than it is painted in.
      places.push(...placesOfPicture(picture, size, pixelsPerPt, hostOf(turn) ?? picture, shown));
    }
    if (resource?.kind !== "chart") continue;
    // The chart is prepared for the widest place that the page gives it, though `paint` may later
    // hand it another box.
    const painter = prepareChart(resource.chart, { ...rect, pixelsPerPt }, sources);
    const add = painter.then((paint) => void charts.set(shown, paint));
    // Each chart catches its own error, so that one failure does not reject the shared wait below.
    // The chart then has no entry in `charts`, which `paint` takes as the sign for the
    // placeholder.
    prepared.push(add.catch(onFailure));
  }
  // All four kinds of work run side by side, and painting starts after the last of them. Only the
  // pictures are taken from the result: charts have put themselves into `charts` by then. This
  // wait is what lets the methods below paint without waiting themselves.
  const [pictures] = await Promise.all([
    decodePictures(places, sources, onFailure),
    Promise.all(prepared),
    readMathSvgs(shownFormulas),
    prepareVerticalGlyphs(verticalFonts),
  ]);
  return {
    paint(key, { xPt: x, yPt: y, widthPt: w, heightPt: h }, context, turn) {
      const resource = resources.get(key);
      const box = { x, y, w, h };
      // A key without a resource matches no case and paints nothing.
      switch (resource?.kind) {
        case "image":
          paintPicture(context, resource.picture, pictures.get(key), box, turn);
          break;
        case "chart": {
          const paint = charts.get(key);
          if (paint) paint(context, box);
          else paintUnavailableImage(context, "picture", box);
          break;
        }
        case "math":
          paintFormula(context, formulas.get(key), resource.formula.color, box);
      }
    },
    groundOf(key) {
      const resource = resources.get(key);
      return resource?.kind === "math" ? resource.formula.background : undefined;
    },
    // A fill that was not prepared for this page gives undefined, and the caller gets no painter.
    pictureOf: (fill) => {
      const picture = pictures.get(fill);
      return picture && fillPainter(fill, picture);
    },
  };
}

interface Place {
  readonly rect: RectPt;
  /** What the picture fills is turned like this, or the picture itself in place of its own turn. */
  readonly turn?: ShapeTransform | undefined;
}

type VerticalFont = Pick<TextPlacement, "fontRoute" | "fontWeight">;

interface ShownResources {
  /** Resource keys, and pictures that fill something, with the largest place of each. */
  readonly places: ReadonlyMap<string | ImageFill, Place>;
  /** Of text that asks for their glyphs for vertical lines. */
  readonly verticalFonts: Iterable<VerticalFont>;
}

/**
 * Walks the page once and gathers what has to be loaded before painting: pictures, charts and
 * formulas by key, image fills by record, and the fonts of vertical text.
 */
function shownResources(page: LaidOutPage): ShownResources {
  const verticalFonts = new Map<string, VerticalFont>();
  const findFont = (font: VerticalFont, ops: readonly Pick<TextPaintOp, "verticalFeature">[]) => {
    // One operation that asks for vertical glyphs is enough to list the font. Weight and family
    // list form the key, so a font used by many words is listed once.
    if (ops.some(({ verticalFeature }) => verticalFeature))
      verticalFonts.set(`${font.fontWeight} ${font.fontRoute.familyList}`, font);
  };
  const shown = new Map<string | ImageFill, Place>();
  const show = (key: string | ImageFill, place: Place) => {
    const known = shown.get(key);
    // Only widths are compared, and the turn stays with the place that wins. Shown 100 pt wide,
    // then 300, then 200, a picture keeps the place of 300; of two equally wide places the first
    // stays.
    if (!known || known.rect.widthPt < place.rect.widthPt) shown.set(key, place);
  };
  walkPage(page, {
    placements: (placements) => {
      for (const item of placements) {
        if (item.kind === "resource") show(item.resourceKey, { rect: item.bounds });
        if (item.kind !== "text") continue;
        findFont(item, item.paintOps);
        // Each operation of ruby text brings a font of its own, so it is checked alone and not
        // with the font of its base text.
        for (const op of item.ruby?.paintOps ?? []) findFont(op, [op]);
      }
    },
    drawing: ({ commands }) => {
      for (const command of commands) {
        if (command.kind === "resource") show(command.resourceKey, command);
        for (const { fill, ...place } of fillsOf(command)) {
          if (fill?.fillType === "image") show(fill, place);
        }
      }
    },
  });
  return { places: shown, verticalFonts: verticalFonts.values() };
}

/**
 * Lists the places where a command may hold a picture as its fill. Entries without a fill are left
 * in, and the caller passes over them.
 */
function fillsOf(command: DrawingCommand): readonly (Place & { fill?: Fill | undefined })[] {
  if (command.kind === "resource" || command.kind === "unavailable") return [];
  if (command.kind === "watermark-text") {
    const { fill, outline, rect, turn } = command;
    return [fill, outline?.fill].map((one) => ({ fill: one, rect, turn }));
  }
  const { fill, stroke, transform: turn, rect: box } = command.plan;
  const rect = { xPt: box.x, yPt: box.y, widthPt: box.w, heightPt: box.h };
  const overlay = command.effects?.fillOverlay?.fill;
  // Fill, stroke and overlay share the box and turn of the whole shape, so a picture in a stroke
  // is sized for the shape and not for the line's width.
  return [fill, stroke?.fill, overlay].map((one) => ({ fill: one, rect, turn }));
}

/**
 * No turn stays undefined and does not become a rotation of 0, so that callers can fall back to
 * the picture's own with `??`.
 */
function hostOf(turn: ShapeTransform | undefined) {
  return turn && { rotation: turn.rotationDeg, flipH: turn.flipH, flipV: turn.flipV };
}

type PictureRun = Extract<PaintResource, { kind: "image" }>["picture"];

function paintPicture(
  context: Context2d,
  picture: PictureRun,
  shown: ShownPicture | undefined,
  box: Rect,
  turn: ShapeTransform | undefined,
): void {
  if (!shown) return;
  const { srcRect, alpha = 1, rotation = 0, flipH = false, flipV = false } = picture;
  // Opacity comes from the picture even where the turn comes from the drawing. The placeholder
  // gets the same transform as the picture would.
  const transform = { ...(hostOf(turn) ?? { rotation, flipH, flipV }), alpha };
  if ("unavailable" in shown) {
    paintUnavailableImage(context, shown.unavailable, box, { transform });
  } else {
    const { x, y, w, h } = box;
    drawCroppedImage(context, shown.image, srcRect, x, y, w, h, { transform });
  }
}

function fillPainter(fill: ImageFill, shown: ShownPicture): PicturePainter {
  if ("unavailable" in shown) {
    return (context, box) => paintUnavailableImage(context, shown.unavailable, box);
  }
  // The size and resolution of the file decide how large a tile is.
  const { image, header } = shown;
  const ownSize = header?.dimensions;
  // A `dpi` of 0 counts as none: with 0 in the fill and 300 in the file, 300 is used. Without
  // either, the fill goes on as it is.
  const dpi = fill.dpi || header?.resolution?.dpiX;
  const authored = dpi ? { ...fill, dpi } : fill;
  return (context, box, turn) => {
    // The decoded image may differ in size from the file, so its size serves only where the header
    // gives none.
    const placed = placeBrush(authored, box, ownSize ?? image);
    paintPictureFill(context, placed, image, { box, unitsPerPoint: 1, turn, ownSize });
  };
}

/** A formula without a colour of its own has that of the text around it. */
function paintFormula(
  context: Context2d,
  formula: EquationSvg | undefined,
  color: string | undefined,
  { x, y, w, h }: Rect,
): void {
  if (!formula) return;
  // Saving keeps the shift and the colour from reaching what is painted next. The shift is needed
  // because `drawMathSvg` is given a width and height, but no position.
  context.save();
  context.translate(x, y);
  if (color) context.fillStyle = colorToCss(color);
  drawMathSvg(context, formula, w, h);
  context.restore();
}
