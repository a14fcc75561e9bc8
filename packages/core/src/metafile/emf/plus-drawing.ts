// Draws the EMF+ records of a file that has its picture in them alone: shapes, lines, texts
// and bitmaps. They share the canvas and its clip with the plain records that may stand among
// them, but have settings of their own.

import {
  type Affine,
  determinant,
  identity,
  multiply,
  scaling,
  transformPoint,
  translation,
} from "../../canvas/affine.ts";
import { createSurface, releaseSurface, type Surface } from "../../canvas/surfaces.ts";
import { patternBrush } from "../../drawingml/pattern-brush.ts";
import { applyClip, clipAround, clipTo, moveClip } from "../clip.ts";
import type { DeviceBitmap } from "../device-bitmap.ts";
import type { ClipLayer, DeviceContext, Settings } from "../device-context.ts";
import { changeMapping } from "../mapping.ts";
import { Outline, rectanglesOutline } from "../outline.ts";
import { strokeOutline } from "../painting.ts";
import type { RecordCursor } from "../record-cursor.ts";
import { PIXEL_UNIT, type PlusImages, type PlusPlacement } from "./plus-images.ts";
import {
  argbColor,
  type GradientStop,
  type PlusBrush,
  type PlusFont,
  type PlusFormat,
  type PlusPath,
  type PlusPen,
  type PlusRect,
  type PlusRegion,
  readBrush,
  readCoordinates,
  readFormat,
  readPath,
  readPen,
  readPlusFont,
  readRect,
  readRegion,
} from "./plus-objects.ts";
import {
  arcOutline,
  pathOutline,
  polygonOutline,
  rectangleOutline,
  regionOutline,
  splineOutline,
} from "./plus-outlines.ts";
import { isPlusPicture, type PlusPictures } from "./plus-pictures.ts";
import { cursorOn, type PlusRecord, PlusRecordType } from "./plus-records.ts";
import {
  drawDriverString,
  drawString,
  type PlusLetters,
  readDriverString,
  readString,
} from "./plus-text.ts";

const T = PlusRecordType;

/**
 * The keys serve twice: as the kinds that the readers below produce and as the names by which a
 * record asks for an object. A numbered slot holds one of them at a time, since defining it again
 * replaces the slot as a whole.
 */
interface Objects {
  readonly brush: PlusBrush;
  readonly pen: PlusPen;
  readonly path: PlusPath;
  readonly region: PlusRegion;
  readonly font: PlusFont;
  readonly format: PlusFormat;
  readonly picture: ImageBitmap;
}

/** By the numbers of their types. */
const readers: Readonly<
  Record<
    number,
    { readonly [Kind in keyof Objects]?: (record: RecordCursor) => Objects[Kind] | undefined }
  >
> = {
  1: { brush: readBrush },
  2: { pen: readPen },
  3: { path: readPath },
  4: { region: readRegion },
  6: { font: readPlusFont },
  7: { format: readFormat },
};

/**
 * These bits share the flags with an object's number in the low byte: 0x8003 means object 3, with
 * a colour in the data instead of a brush number.
 */
const flag = { colorForBrush: 0x8000, short: 0x4000, closed: 0x2000 } as const;
/**
 * How a new clip joins the present one. The numbers differ in use from the modes below, which join
 * two regions inside one region object; they agree on 4 for excluding.
 */
const combine = { replace: 0, intersect: 1, exclude: 4 } as const;
const regionModes = { and: 1, or: 2, xor: 3, exclude: 4, complement: 5 } as const;
const SCREEN_DPI = 96;
/** In pixels of the canvas. */
const HATCH_DOT = 1.5;

/** Their patterns, by the numbers of their styles. */
const hatches =
  "horz vert dnDiag upDiag cross diagCross pct5 pct10 pct20 pct25 pct30 pct40 pct50 pct60 pct70 pct75 pct80 pct90 ltDnDiag ltUpDiag dkDnDiag dkUpDiag wdDnDiag wdUpDiag ltVert ltHorz narVert narHorz dkVert dkHorz dashDnDiag dashUpDiag dashHorz dashVert smConfetti lgConfetti zigZag wave diagBrick horzBrick weave plaid divot dotGrid dotDmnd shingle trellis sphere smGrid smCheck lgCheck openDmnd solidDmnd".split(
    " ",
  );

/**
 * What a restore brings back. The objects are not part of it, so one defined after the save stays
 * defined.
 */
interface SavedState {
  readonly placement: PlusPlacement;
  readonly clip: ClipLayer | undefined;
}

/**
 * Objects are defined first, under numbers that the file chooses, and the drawing records then
 * refer to them. The placement is kept by the caller: it is passed in with each record, and what
 * play returns replaces it.
 */
export class PlusDrawing {
  readonly #dc: DeviceContext;
  readonly #images: PlusImages;
  readonly #objects = new Map<number, Partial<Objects>>();
  /**
   * By the numbers that the file gives its states, not as a stack. A restore leaves its entry in
   * place, and saving under the same number overwrites it.
   */
  readonly #saved = new Map<number, SavedState>();
  /**
   * In the order in which the file has its pictures, so it must advance once for each of them.
   */
  readonly #pictures: Iterator<ImageBitmap | undefined>;
  #settings: Settings;

  constructor(dc: DeviceContext, images: PlusImages, pictures: PlusPictures) {
    this.#dc = dc;
    this.#images = images;
    this.#pictures = pictures[Symbol.iterator]();
    // A copy, so that setting a clip or pen for these records does not change the settings of the
    // plain ones.
    this.#settings = { ...dc.now };
  }

  /** Whether the object is one of those that are drawn with here. */
  define(id: number, type: number, data: DataView): boolean {
    // The old object goes first: if the new one cannot be read, the number is empty and nothing is
    // drawn with a stale object.
    this.#objects.delete(id);
    if (isPlusPicture(type, data)) {
      // An undefined entry stands for a picture that could not be decoded. It is still taken from
      // the list, or the pictures after it would end up under the wrong numbers.
      const picture = this.#pictures.next().value;
      if (picture) this.#objects.set(id, { picture });
      return picture !== undefined;
    }
    // A type has at most one reader here. For an unknown type both names are undefined, and the
    // result is false.
    const [kind, read] = Object.entries(readers[type] ?? {})[0] ?? [];
    const object = kind && read?.(cursorOn(data));
    if (object) this.#objects.set(id, { [kind]: object });
    return object !== undefined;
  }

  /** Where what follows is placed; undefined for records that are not known here. */
  play(record: PlusRecord, placement: PlusPlacement): PlusPlacement | undefined {
    // The two kinds of records share one device context, so the settings are swapped for the
    // length of one record.
    const plain = this.#dc.now;
    this.#dc.now = this.#settings;
    try {
      // The world transform is worked out from the placement for each record, so nothing of an
      // earlier record's transform is left in it.
      changeMapping(this.#dc, { world: toDevice(placement) });
      return this.#play(record.type, record.flags, cursorOn(record.data), placement);
    } finally {
      // This happens after an error too. The settings are read back because the record may have
      // changed them, and the plain ones must be in place before a plain record is played.
      this.#settings = this.#dc.now;
      this.#dc.now = plain;
    }
  }

  #play(
    type: number,
    flags: number,
    data: RecordCursor,
    placement: PlusPlacement,
  ): PlusPlacement | undefined {
    const isShort = (flags & flag.short) !== 0;
    switch (type) {
      // It changes nothing here, but as a known record it must not end in the default branch,
      // which reports it to the caller as unknown.
      case T.SET_RENDERING_ORIGIN:
        break;
      case T.FILL_RECTS: {
        // The brush stands before the shapes in the data, and the cursor moves with each read, so
        // the order of the reads in these branches is the order of the fields.
        const brush = this.#brush(flags, data);
        for (const rect of readRects(data, isShort))
          this.#fill(rectangleOutline(this.#toCanvas, rect), brush);
        break;
      }
      case T.DRAW_RECTS:
        for (const rect of readRects(data, isShort))
          this.#draw(flags, rectangleOutline(this.#toCanvas, rect));
        break;
      case T.FILL_POLYGON: {
        const brush = this.#brush(flags, data);
        this.#fill(
          polygonOutline(this.#toCanvas, readCoordinates(data, data.u32(), flags), true),
          brush,
        );
        break;
      }
      case T.DRAW_LINES: {
        const points = readCoordinates(data, data.u32(), flags);
        this.#draw(flags, polygonOutline(this.#toCanvas, points, (flags & flag.closed) !== 0));
        break;
      }
      case T.FILL_ELLIPSE: {
        const brush = this.#brush(flags, data);
        this.#fill(arcOutline(this.#toCanvas, readRect(data, isShort), 0, 360, "closed"), brush);
        break;
      }
      case T.DRAW_ELLIPSE:
        this.#draw(flags, arcOutline(this.#toCanvas, readRect(data, isShort), 0, 360, "closed"));
        break;
      case T.FILL_PIE: {
        const brush = this.#brush(flags, data);
        // The two angles are evaluated from left to right and stand before the rectangle, which is
        // read in the next step.
        const [start, sweep] = [data.f32(), data.f32()];
        this.#fill(arcOutline(this.#toCanvas, readRect(data, isShort), start, sweep, "pie"), brush);
        break;
      }
      case T.DRAW_PIE:
      case T.DRAW_ARC: {
        const [start, sweep] = [data.f32(), data.f32()];
        const form = type === T.DRAW_PIE ? "pie" : "open";
        this.#draw(flags, arcOutline(this.#toCanvas, readRect(data, isShort), start, sweep, form));
        break;
      }
      case T.FILL_REGION:
        this.#fillRegion(this.#object(flags, "region"), this.#brush(flags, data));
        break;
      case T.FILL_PATH:
        this.#fill(
          pathOutline(this.#toCanvas, this.#object(flags, "path")),
          this.#brush(flags, data),
        );
        break;
      case T.DRAW_PATH:
        // Here the flags name the path, so the number of the pen comes from the data, unlike in
        // the other drawing records.
        this.#draw(data.u32(), pathOutline(this.#toCanvas, this.#object(flags, "path")));
        break;
      case T.FILL_CLOSED_CURVE: {
        const brush = this.#brush(flags, data);
        const tension = data.f32();
        const points = readCoordinates(data, data.u32(), flags);
        this.#fill(splineOutline(this.#toCanvas, points, tension, true), brush);
        break;
      }
      case T.DRAW_CLOSED_CURVE: {
        const tension = data.f32();
        this.#draw(
          flags,
          splineOutline(this.#toCanvas, readCoordinates(data, data.u32(), flags), tension, true),
        );
        break;
      }
      case T.DRAW_CURVE: {
        const tension = data.f32();
        const [from, segments] = [data.u32(), data.u32()];
        const points = readCoordinates(data, data.u32(), flags);
        this.#draw(flags, splineOutline(this.#toCanvas, points, tension, false, from, segments));
        break;
      }
      case T.DRAW_BEZIERS: {
        const outline = new Outline(new Path2D());
        const points = readCoordinates(data, data.u32(), flags);
        // The coordinates are a flat list of x and y. The first pair is the start, and the curves
        // are taken from index 2 on. Without one pair there is no start to move to.
        if (points.length >= 2) outline.move(this.#toCanvas, points[0]!, points[1]!);
        outline.curves(this.#toCanvas, points, 2);
        this.#draw(flags, outline);
        break;
      }
      case T.DRAW_IMAGE:
      case T.DRAW_IMAGE_POINTS:
        this.#drawImage(type, flags, data, placement);
        break;
      case T.DRAW_STRING: {
        const string = readString(data);
        // A text may do without a format, so a missing one is passed on as undefined, where a
        // missing font or brush throws.
        const format = this.#objects.get(string.format & 0xff)?.format;
        drawString(this.#dc, { ...string, ...this.#letters(flags, string.brush), format });
        break;
      }
      case T.DRAW_DRIVER_STRING: {
        const string = readDriverString(data);
        drawDriverString(this.#dc, { ...string, ...this.#letters(flags, string.brush) });
        break;
      }
      case T.SAVE:
        this.#saved.set(data.u32(), { placement, clip: this.#dc.now.clip });
        break;
      case T.RESTORE:
      case T.END_CONTAINER: {
        const saved = this.#saved.get(data.u32());
        // A number that was not saved leaves clip and placement as they are, and the caller hears
        // of it through the undefined.
        if (!saved) return undefined;
        this.#dc.now.clip = saved.clip;
        return saved.placement;
      }
      case T.BEGIN_CONTAINER: {
        // The place in the surroundings comes first and the container's own measure second. With
        // 0, 0, 4, 8 and 0, 0, 8, 8, everything inside becomes half as wide.
        const [to, from] = [readRect(data), readRect(data)];
        this.#saved.set(data.u32(), { placement, clip: this.#dc.now.clip });
        return inContainer(placement, rectToRect(from, to));
      }
      case T.BEGIN_CONTAINER_NO_PARAMS:
        this.#saved.set(data.u32(), { placement, clip: this.#dc.now.clip });
        return inContainer(placement, identity);
      case T.RESET_CLIP:
        this.#dc.now.clip = undefined;
        break;
      case T.SET_CLIP_RECT:
        this.#clip(flags, { kind: "rect", rect: readRect(data) });
        break;
      case T.SET_CLIP_PATH:
        this.#clip(flags, { kind: "path", path: this.#object(flags, "path") });
        break;
      case T.SET_CLIP_REGION:
        this.#clip(flags, this.#object(flags, "region"));
        break;
      case T.OFFSET_CLIP:
        moveClip(this.#dc, data.f32(), data.f32());
        break;
      default:
        return undefined;
    }
    return placement;
  }

  get #toCanvas(): Affine {
    // Read anew each time, since play sets the mapping before each record.
    return this.#dc.now.toCanvas;
  }

  /**
   * Just the low byte counts as the number, so whole flags can be passed in. An empty slot and one
   * that holds another kind both throw, which ends the record before anything of it is painted.
   */
  #object<Kind extends keyof Objects>(flags: number, kind: Kind): Objects[Kind] {
    const object = this.#objects.get(flags & 0xff)?.[kind];
    if (!object) throw new RangeError(`No ${kind} to draw with`);
    return object as Objects[Kind];
  }

  #brush(flags: number, data: RecordCursor): PlusBrush {
    return this.#brushOf(flags, data.u32());
  }

  /** It is named, or is a plain colour. */
  #brushOf(flags: number, brush: number): PlusBrush {
    // With the top flag set, the value is the colour itself, such as 0xffff0000 for opaque red;
    // otherwise its low byte is the number of a brush object.
    return flags & flag.colorForBrush
      ? { kind: "solid", color: argbColor(brush) }
      : this.#object(brush, "brush");
  }

  #letters(flags: number, brush: number): PlusLetters {
    const font = this.#object(flags, "font");
    const height = this.#length(font.size, font.unit);
    // Letters are drawn in one colour, so a hatch or gradient is reduced to the one that colorOf
    // picks.
    return { font, height, color: colorOf(this.#brushOf(flags, brush)) };
  }

  /** A length in one of the units that objects know, in those of the moment. */
  #length(length: number, unit: number): number {
    // Unit 0 means the units of the drawing, which the transform scales later.
    if (unit === 0) return length;
    // The square root of the determinant is the mean scale of the transform. Dividing by it
    // cancels the scaling that follows: 10 pixels under a scale of 2 become 5, which are drawn as
    // 10. A transform that flattens everything has scale 0, and 1 then avoids the division by
    // zero.
    const scale = Math.sqrt(Math.abs(determinant(this.#dc.now.mapping.world)));
    return (length * pixelsPerUnit(unit)) / (scale || 1);
  }

  /**
   * The outline is already in pixels of the canvas, and the brush style is built in them too, so
   * the context needs no transform here. An empty outline returns early and does not count as
   * drawn.
   */
  #fill(outline: Outline<Path2D>, brush: PlusBrush): void {
    const dc = this.#dc;
    if (outline.isEmpty) return;
    applyClip(dc);
    // The cost is charged before the painting, so a file beyond the limit stops before the
    // expensive step.
    if (brush.kind === "solid") dc.paintBudget.fill(outline, false);
    else dc.paintBudget.gradient(outline);
    dc.ctx.fillStyle = this.#style(brush);
    // With this rule, figures of one path that overlap leave a hole where they cover each other
    // twice.
    dc.ctx.fill(outline.path, "evenodd");
    dc.drew = true;
  }

  #draw(penId: number, outline: Outline<Path2D>): void {
    const { width, unit, cap, hasHeads, join, dashes, brush } = this.#object(penId, "pen");
    if (outline.isEmpty) return;
    // The line itself is still drawn. The message lets the caller know that the ends are missing.
    if (hasHeads) this.#dc.unsupported.add("EMF+ pen (arrowheads)");
    // The stroke takes its pen from the current settings. During play these are the ones of the
    // EMF+ records, so the pen that plain records have selected is not touched.
    this.#dc.now.pen = {
      kind: "pen",
      color: colorOf(brush),
      width: this.#length(width, unit),
      dashes: dashes.length > 0 ? dashes : undefined,
      cap,
      join,
    };
    strokeOutline(this.#dc, outline);
  }

  #style(brush: PlusBrush): string | CanvasGradient | CanvasPattern {
    const { ctx } = this.#dc;
    switch (brush.kind) {
      case "solid":
        return brush.color;
      case "hatch": {
        // The colours start with a sign that the pattern does not want, so the first character is
        // cut off.
        const [fg, bg] = [brush.front.slice(1), brush.back.slice(1)];
        // The style is an index into the list above, where 0 is "horz" and 4 is "cross". A number
        // beyond its end gives an even half tone.
        const preset = hatches[brush.style] ?? "pct50";
        return patternBrush({ fillType: "pattern", preset, fg, bg }, ctx, HATCH_DOT);
      }
      case "gradient": {
        const { x, y, width } = brush.box;
        const place = multiply(this.#toCanvas, brush.transform);
        const from = transformPoint(place, { x, y });
        const to = transformPoint(place, { x: x + width, y });
        // Lines of one colour run as the box's left side does, which may be slanted.
        const side = Math.hypot(place.c, place.d) || 1;
        // A unit vector at right angles to the box's left side as it lies on the canvas. The
        // projection of the upper edge on it gives the length of the gradient. In an upright box
        // the vector is (-1, 0) and the length is minus the width; the two signs cancel, and the
        // gradient ends at the right edge.
        const [acrossX, acrossY] = [-place.d / side, place.c / side];
        const way = (to.x - from.x) * acrossX + (to.y - from.y) * acrossY;
        const gradient = ctx.createLinearGradient(
          from.x,
          from.y,
          from.x + way * acrossX,
          from.y + way * acrossY,
        );
        return withStops(gradient, brush.stops);
      }
      case "centre": {
        const centre = transformPoint(this.#toCanvas, brush.centre);
        // The circle reaches the farthest point of the outline, so the whole shape lies within the
        // gradient.
        const radius = brush.outline.reduce((farthest, point) => {
          const { x, y } = transformPoint(this.#toCanvas, point);
          return Math.max(farthest, Math.hypot(x - centre.x, y - centre.y));
        }, 0);
        // It runs from the full radius down to 0, which puts the stop at 0 on the edge and the
        // stop at 1 in the centre.
        const gradient = ctx.createRadialGradient(
          centre.x,
          centre.y,
          radius,
          centre.x,
          centre.y,
          0,
        );
        return withStops(gradient, brush.stops);
      }
    }
  }

  #fillRegion(region: PlusRegion, brush: PlusBrush): void {
    const dc = this.#dc;
    const { clip } = dc.now;
    // The region becomes a clip and the whole canvas is filled through it, which serves regions of
    // any depth without an outline for the combined shape.
    this.#clipTo(region);
    // These are pixels of the canvas, hence the identity instead of the transform of the moment.
    const whole = [0, 0, dc.width, dc.height];
    this.#fill(rectanglesOutline(whole, identity), brush);
    // Putting the old value back is enough as long as clipTo replaces the layer in the settings
    // instead of changing it.
    dc.now.clip = clip;
  }

  #clip(flags: number, region: PlusRegion): void {
    // The mode is in bits 8 to 11: flags of 0 replace the clip, and 0x0400 cuts the region out of
    // it.
    const mode = (flags >> 8) & 0x0f;
    if (mode === combine.exclude) {
      this.#clipAround(region);
      return;
    }
    // The old clip is dropped, and the region then narrows a clip without limits, so replacing and
    // intersecting share the last step.
    if (mode === combine.replace) this.#dc.now.clip = undefined;
    else if (mode !== combine.intersect) {
      // Other ways of joining leave the clip as it was.
      this.#dc.unsupported.add(`EMF+ clip (mode ${mode})`);
      return;
    }
    this.#clipTo(region);
  }

  /**
   * Narrows the present clip, so two steps in a row keep what lies in both. That is how nested
   * regions are taken apart: excluding keeps the first without the second, and a complement keeps
   * the second without the first.
   */
  #clipTo(region: PlusRegion): void {
    switch (region.kind) {
      case "everything":
        return;
      case "both":
        if (region.mode === regionModes.and) {
          this.#clipTo(region.one);
          this.#clipTo(region.other);
        } else if (region.mode === regionModes.exclude) {
          this.#clipTo(region.one);
          this.#clipAround(region.other);
        } else if (region.mode === regionModes.complement) {
          this.#clipTo(region.other);
          this.#clipAround(region.one);
        } else {
          // Both outlines go into one path. The even-odd rule drops what the two cover together,
          // as an exclusive join wants, and the nonzero rule is there for a union, whose overlap
          // belongs to it.
          const rule = region.mode === regionModes.xor ? "evenodd" : "nonzero";
          clipTo(this.#dc, regionOutline(this.#toCanvas, region), rule);
        }
        return;
      default:
        clipTo(this.#dc, regionOutline(this.#toCanvas, region), "evenodd");
    }
  }

  #clipAround(region: PlusRegion): void {
    clipAround(this.#dc, regionOutline(this.#toCanvas, region));
  }

  #drawImage(type: number, flags: number, data: RecordCursor, { replaces }: PlusPlacement): void {
    const dc = this.#dc;
    const id = flags & 0xff;
    const decoded = this.#objects.get(id)?.picture;
    // Raw pixels go onto a surface of their own first, because putImageData knows no transform,
    // clip or blending, while drawImage does.
    const surface = decoded ? undefined : surfaceOf(this.#images.bitmapOf(id));
    const picture = decoded ?? surface?.canvas;
    if (!picture) {
      dc.unsupported.add("EMF+ DrawImage of an unavailable image");
      return;
    }
    // Two words that are not used here stand before the part of the picture.
    data.skip(8);
    const part = readRect(data);
    // Both forms come down to three corners: upper left, upper right and lower left. The fourth
    // follows from them, so a picture can be slanted but not bent.
    const corners =
      type === T.DRAW_IMAGE
        ? cornersOf(readRect(data, (flags & flag.short) !== 0))
        : readCoordinates(data, data.u32(), flags);
    const [x, y, rightX, rightY, lowerX, lowerY] = corners as [
      number,
      number,
      number,
      number,
      number,
      number,
    ];
    // The cast above checks nothing at run time. This does, before the values are used.
    if (corners.length !== 6) throw new RangeError("No place for the image");
    // Takes the unit square to the corners: 0, 0 to the first, 1, 0 to the second and 0, 1 to the
    // third. Corners at 0, 0 and 8, 0 and 0, 4 give a scale of 8 by 4.
    const place = multiply(this.#toCanvas, {
      a: rightX - x,
      b: rightY - y,
      c: lowerX - x,
      d: lowerY - y,
      e: x,
      f: y,
    });
    dc.pixelBudget.charge(picture.width * picture.height);
    dc.paintBudget.bitmap(
      transformPoint(place, { x: 0, y: 0 }),
      transformPoint(place, { x: 1, y: 1 }),
    );
    // The clip is applied before the save, or the restore below would take it away again.
    applyClip(dc);
    const { ctx } = dc;
    ctx.save();
    ctx.transform(place.a, place.b, place.c, place.d, place.e, place.f);
    ctx.imageSmoothingQuality = "medium";
    // In the square of the picture everything below is wiped first, so its transparent pixels
    // become holes instead of showing what was there.
    if (replaces) ctx.clearRect(0, 0, 1, 1);
    ctx.drawImage(picture, part.x, part.y, part.width, part.height, 0, 0, 1, 1);
    ctx.restore();
    // A surface made here is given back here. Decoded pictures may be drawn again and are closed
    // by the code that had them decoded.
    if (surface) releaseSurface(surface);
    dc.drew = true;
  }
}

function surfaceOf(bitmap: DeviceBitmap | undefined): Surface | undefined {
  if (!bitmap) return undefined;
  const surface = createSurface(bitmap.width, bitmap.height);
  // There may be no surface to be had. The caller then finds no picture and reports it as
  // unavailable.
  surface?.context.putImageData(new ImageData(bitmap.data, bitmap.width), 0, 0);
  return surface;
}

function readRects(data: RecordCursor, isShort: boolean): PlusRect[] {
  // The count comes from the file, so it is held to what the data can contain: a count of a
  // million with 32 bytes left gives two rectangles of 16 bytes. The count is read first, so its
  // own bytes are not among the remaining ones, and a fraction is cut off by Array.from.
  const count = Math.min(data.u32(), data.remaining / (isShort ? 8 : 16));
  return Array.from({ length: count }, () => readRect(data, isShort));
}

function cornersOf({ x, y, width, height }: PlusRect): number[] {
  return [x, y, x + width, y, x, y + height];
}

/** Pixels are those of the device that the file was made for. */
function pixelsPerUnit(unit: number): number {
  // How many of a unit make an inch, by the number of the unit: points, inches, 300ths of an inch
  // and millimetres. 72 points give 96 / 72, or 1.33 pixels for each. Units without an entry count
  // as pixels.
  const perInch = [undefined, undefined, undefined, 72, 1, 300, 25.4][unit];
  return perInch === undefined ? 1 : SCREEN_DPI / perInch;
}

function toDevice({ world, pageUnit, pageScale, container = identity }: PlusPlacement): Affine {
  // The world transform works first, then the scale of the page, and the container last. A page in
  // points takes x = 72 to 96 before the container moves it.
  const scale = pixelsPerUnit(pageUnit) * pageScale;
  return multiply(container, multiply(scaling(scale, scale), world));
}

/** Within a container, everything begins anew on what was there before. */
function inContainer(placement: PlusPlacement, place: Affine): PlusPlacement {
  // The world and page of the surroundings go into the container's matrix, so they still apply
  // although the fields for them start afresh. Nested containers add up in the same way.
  return {
    ...placement,
    world: identity,
    pageUnit: PIXEL_UNIT,
    pageScale: 1,
    replaces: false,
    container: multiply(toDevice(placement), place),
  };
}

function rectToRect(from: PlusRect, to: PlusRect): Affine {
  // The corner of the source goes to the origin, is scaled there and then moved to its place. From
  // 8 to 4 units wide, both at 0, a point at x = 6 lands at 3.
  const scale = scaling(to.width / from.width, to.height / from.height);
  return multiply(translation(to.x, to.y), multiply(scale, translation(-from.x, -from.y)));
}

function colorOf(brush: PlusBrush): string {
  if (brush.kind === "solid") return brush.color;
  // A line or text has one colour: the front of a hatch, or the first stop of a gradient, and
  // black if it has no stops.
  return brush.kind === "hatch" ? brush.front : (brush.stops[0]?.color ?? "#000000");
}

function withStops(gradient: CanvasGradient, stops: readonly GradientStop[]): CanvasGradient {
  for (const { position, color } of stops) {
    // addColorStop throws for a position outside 0 to 1, so such a stop is left out and the others
    // still count. A position that is not a number fails the comparison and is skipped too.
    if (position >= 0 && position <= 1) gradient.addColorStop(position, color);
  }
  return gradient;
}
