// Paints a laid-out page. The context's unit becomes the point.

import { type Affine, identity, multiply } from "@orvane/core/canvas/affine";
import { type Context2d, clipToRect, currentTransform } from "@orvane/core/canvas/context-2d";
import { beginApart, paintApart } from "@orvane/core/canvas/paint-apart";
import { withPatternTransform } from "@orvane/core/canvas/pattern-frame";
import { colorToCss } from "@orvane/core/drawingml/colours";
import { shapeCode } from "../anchors/late-shapes.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { greatest, least } from "../text/extremes.ts";
import type { RetainedPlacement } from "../text/placement/placement-records.ts";
import { type RectPt, withinLine } from "../text/rects.ts";
import type { PageVisitor, PaintFrame } from "./page-visitor.ts";
import { paintBorders } from "./paint-borders.ts";
import {
  colorOf,
  groundsOf,
  paintDecoration,
  paintGlyph,
  paintText,
  type TextGround,
  TextPen,
} from "./paint-text.ts";
import type { ResourcePainter } from "./resource-painter.ts";
import { walkPage } from "./walk-page.ts";

export interface PagePaintOptions {
  /** Leads from the page to the canvas. */
  readonly pointToPixel: Affine;
  readonly resources: ResourcePainter;
  /** A CSS colour; by default black, or white on a dark ground. */
  readonly defaultTextColor?: string | undefined;
  /** Called with each error that left something of the page out. */
  readonly onFailure?: ((error: unknown) => void) | undefined;
}

/**
 * The walk over the page calls the visitor, and the visitor paints. What fails within its methods
 * goes to onFailure and costs only that part; the rest of the page is still painted.
 */
export function paintPage(page: LaidOutPage, context: Context2d, options: PagePaintOptions): void {
  const { pointToPixel } = options;
  const { widthPt, heightPt, background } = page;
  context.save();
  // This sets the fill colour as a side effect, so it comes after the save and before the page's
  // ground gets its colour.
  const defaultTextColor = asWritten(context, options.defaultTextColor);
  // Replaces whatever transform the context had, so pointToPixel must contain the whole way to the
  // canvas.
  context.setTransform(pointToPixel);
  context.fillStyle = background?.color ?? "#ffffff";
  context.fillRect(0, 0, widthPt, heightPt);
  context.textRendering = "geometricPrecision";
  // Patterns lie on the page, and a dot of theirs is a point.
  withPatternTransform(context, pointToPixel, () => {
    const visitor = new CanvasVisitor(context, options);
    walkPage(page, visitor, defaultTextColor);
    // The last line of plain text may have left its state open, and that must be closed before the
    // page's own state is restored.
    visitor.endWriting();
  });
  context.restore();
}

/** A canvas knows all CSS colours, and writes most of them in hexadecimal digits. */
function asWritten(context: Context2d, color: string | undefined): string | undefined {
  if (color === undefined) return undefined;
  // A string that the canvas cannot read as a colour is ignored, and the fill colour that stood
  // before is returned.
  context.fillStyle = color;
  return String(context.fillStyle);
}

type ResourcePlacement = Extract<RetainedPlacement, { kind: "resource" }>;

/** Pictures stand upright among lines that run down or up their page. */
function standUpright({ bounds, orientation }: ResourcePlacement, context: Context2d): RectPt {
  if (!orientation) return bounds;
  const { xPt, yPt, widthPt, heightPt } = bounds;
  // The context turns about the middle of the bounds, and the rect is given around that middle
  // with its sides swapped. Bounds of 30 by 40 at 10, 20 give the middle 25, 40 and a rect of 40
  // by 30 at -20, -15, which after the quarter turn covers the same bounds.
  context.translate(xPt + widthPt / 2, yPt + heightPt / 2);
  context.rotate(orientation === "upright-physical" ? -Math.PI / 2 : Math.PI / 2);
  return { xPt: -heightPt / 2, yPt: -widthPt / 2, widthPt: heightPt, heightPt: widthPt };
}

function clipToLine(
  context: Context2d,
  bounds: RectPt,
  lineClip: NonNullable<ResourcePlacement["lineClip"]>,
): void {
  const { xPt, yPt, widthPt, heightPt } = withinLine(bounds, lineClip);
  clipToRect(context, xPt, yPt, widthPt, heightPt);
}

/** A marked line has no gaps above its formulas. */
function equallyHigh<Ground extends { readonly rect: RectPt }>(grounds: readonly Ground[]) {
  // Needs at least one ground, which its caller sees to. Grounds from 10 to 22 and from 8 to 20
  // both become 8 to 22.
  const yPt = least(grounds.map(({ rect }) => rect.yPt));
  const heightPt = greatest(grounds.map(({ rect }) => rect.yPt + rect.heightPt)) - yPt;
  return grounds.map((ground) => ({ ...ground, rect: { ...ground.rect, yPt, heightPt } }));
}

/** Nothing but letters, which change no more of the context than their pen knows. */
function isPlainText(item: RetainedPlacement): boolean {
  if (item.kind !== "text") return false;
  const { letterEdge, ruby, emphasisGlyphs, decorations, runBorderFragments, paintOps } = item;
  // Whatever else a text item comes to paint with a changed context has to be excluded here too,
  // or the next line inherits the change.
  return (
    !letterEdge &&
    !ruby &&
    !emphasisGlyphs &&
    !runBorderFragments &&
    decorations.length === 0 &&
    paintOps.every(({ verticalFeature }) => !verticalFeature)
  );
}

/**
 * A state of the context that is still open, with the frame it was set up for and the call that
 * closes it.
 */
interface Writing {
  readonly frame: PaintFrame;
  readonly pen: TextPen;
  end(): void;
}

/**
 * Text goes through a state that stays open from line to line while the frame is the same. All
 * else goes through #within, which closes that state first and opens one for itself, so the two
 * are never nested by accident.
 */
class CanvasVisitor implements PageVisitor {
  /**
   * Context and transform change places with those of a layer while a group is painted, so methods
   * must read them when they paint and not keep them.
   */
  #context: Context2d;
  #pointToPixel: Affine;
  /** Lines of plain text share one state: to begin another takes as long as some words. */
  #writing: Writing | undefined;
  readonly #resources: ResourcePainter;
  readonly #onFailure: PagePaintOptions["onFailure"];

  constructor(context: Context2d, { pointToPixel, resources, onFailure }: PagePaintOptions) {
    this.#context = context;
    this.#pointToPixel = pointToPixel;
    this.#resources = resources;
    this.#onFailure = onFailure;
  }

  fill: PageVisitor["fill"] = (rects, color, frame) =>
    this.#within(frame, (context) => fillRects(context, rects, color));

  grounds: PageVisitor["grounds"] = (lines, frame) => {
    const grounds = lines.flatMap(({ placements }) => {
      const behindText = placements.flatMap(groundsOf);
      const formulas = placements.flatMap((item) => {
        const color = item.kind === "resource" && this.#resources.groundOf?.(item.resourceKey);
        return color ? { rect: item.bounds, color } : [];
      });
      // Only a line with a coloured formula is levelled; other lines keep the heights of their own
      // grounds.
      return formulas.length > 0 ? equallyHigh([...behindText, ...formulas]) : behindText;
    });
    // Going on would end the shared writing state for nothing.
    if (grounds.length === 0) return;
    this.#within(frame, (context) => {
      for (const { rect, color } of grounds) fillRects(context, [rect], colorToCss(color));
    });
  };

  lineNumbers: PageVisitor["lineNumbers"] = (numbers, frame) =>
    this.#within(frame, (context) => {
      for (const { text, origin, font, color, textAlign } of numbers) {
        Object.assign(context, { font, fillStyle: color, textAlign, textBaseline: "alphabetic" });
        context.fillText(text, origin.xPt, origin.yPt);
      }
    });

  placements: PageVisitor["placements"] = (placements, { line }, frame) => {
    if (frame.isPainted) return;
    // Frames are compared as objects: one with equal contents but another identity begins a new
    // state.
    if (this.#writing?.frame !== frame) this.#beginWriting(frame);
    const { pen } = this.#writing!;
    const rules = line.barTabRules ?? [];
    // Rules change the context as decorations do, so a line that has them does not pass its state
    // on.
    let isPlain = rules.length === 0;
    try {
      for (const rule of rules)
        paintDecoration(pen.context, rule, colorOf({ kind: "auto" }, frame));
      for (const item of placements) {
        // Once one item is not plain the line stays so, whatever follows.
        isPlain &&= isPlainText(item);
        this.#placement(pen, item, frame);
      }
    } catch (error) {
      // An error drops the rest of this line only. It may have left the context half changed, so
      // the state is closed and the next line begins afresh.
      isPlain = false;
      this.#onFailure?.(error);
    }
    if (!isPlain) this.endWriting();
  };

  #beginWriting(frame: PaintFrame): void {
    this.endWriting();
    const context = this.#context;
    // Must come before the frame is entered: a clip can only be taken off by closing the state in
    // which it was set.
    const end = beginApart(context);
    this.#enter(frame);
    this.#writing = { frame, pen: new TextPen(context), end };
  }

  /**
   * Does nothing when no writing is open, so it can be called at any time.
   */
  endWriting(): void {
    this.#writing?.end();
    this.#writing = undefined;
  }

  borders: PageVisitor["borders"] = (borders, frame) =>
    this.#within(frame, (context) => paintBorders(context, borders));

  drawing: PageVisitor["drawing"] = ({ commands }, frame) =>
    this.#within(frame, (context) => {
      // Each command gets an attempt of its own within that of the drawing, so one that fails does
      // not stop those after it.
      for (const command of commands)
        this.#attempt(() => shapeCode().paintCommand(context, command, this.#resources));
    });

  together: PageVisitor["together"] = (drawing, frame, paint) =>
    this.#within(frame, (context) => {
      const pointToPixel = this.#pointToPixel;
      // The callback runs the walk over the group's content, which comes back to this same
      // visitor. With context and transform exchanged, its methods paint into the layer without
      // knowing of it.
      shapeCode().paintTogether(context, drawing, this.#resources, (layer, toLayer) => {
        this.#context = layer;
        // From the page to the pixels of the outer context first, then on to those of the layer.
        this.#pointToPixel = multiply(toLayer, pointToPixel);
        try {
          paint();
        } finally {
          // A writing state left open would hold a pen for the layer, and the next line in the
          // same frame would be written there. All three steps are also needed after an error, or
          // the rest of the page would miss its canvas.
          this.endWriting();
          this.#context = context;
          this.#pointToPixel = pointToPixel;
        }
      });
    });

  #placement(pen: TextPen, item: RetainedPlacement, ground: TextGround): void {
    const { context } = pen;
    switch (item.kind) {
      case "text":
        paintText(pen, item, ground);
        break;
      case "tab":
        for (const glyph of item.leaderGlyphs ?? []) paintGlyph(pen, glyph, ground);
        for (const line of item.decorations ?? [])
          paintDecoration(context, line, colorOf({ kind: "default" }, ground));
        if (item.runBorderFragments) paintBorders(context, item.runBorderFragments);
        break;
      case "drawing": {
        const { unavailableResourceKind: missing } = item;
        // Only the sign for a missing resource is painted here; the drawing's commands come
        // through the drawing method.
        if (missing)
          this.#attempt(() => shapeCode().paintMissingResource(context, missing, item.bounds));
        break;
      }
      case "resource":
        // The attempt keeps colour, clip and turn away from the items that follow, and a resource
        // that fails does not end the line.
        this.#attempt(() => {
          // Formulas are written in it, unless they have a colour of their own.
          context.fillStyle = colorOf({ kind: "auto" }, ground);
          // The clip is given in the frame's coordinates, so it has to be set before standUpright
          // turns the context.
          if (item.lineClip) clipToLine(context, item.bounds, item.lineClip);
          this.#resources.paint(item.resourceKey, standUpright(item, context), context);
        });
    }
  }

  #attempt(paint: () => void): void {
    paintApart(this.#context, paint, this.#onFailure);
  }

  #within(frame: PaintFrame, paint: (context: Context2d) => void): void {
    // Content of a frame that is marked as painted already is passed over, here as in placements.
    if (frame.isPainted) return;
    // The open writing has the clips of its own frame, which would otherwise cut this content as
    // well.
    this.endWriting();
    this.#attempt(() => {
      this.#enter(frame);
      paint(this.#context);
    });
  }

  #enter({ pointToPage, clips }: PaintFrame): void {
    const context = this.#context;
    // Each clip is set under its own transform, and stays where it was set when the transform
    // changes later. Rects within one clip add up, while clips one after another leave only what
    // they share; one without rects hides everything.
    for (const clip of clips) {
      context.setTransform(multiply(this.#pointToPixel, clip.pointToPage));
      context.beginPath();
      for (const { xPt, yPt, widthPt, heightPt } of clip.rects)
        context.rect(xPt, yPt, widthPt, heightPt);
      context.clip();
    }
    // Comes last, as each clip above replaced the transform.
    context.setTransform(multiply(this.#pointToPixel, pointToPage));
  }
}

/**
 * Areas of one colour, such as shading and highlights. Their edges lie between device pixels: where
 * two of them meet, the ground would else show through as a hairline.
 */
function fillRects(context: Context2d, rects: readonly RectPt[], color: string): void {
  const { a, b, c, d, e, f } = currentTransform(context) ?? identity;
  // Only without turn, skew or mirroring do the edges run along pixel rows, so that rounding x and
  // y apart makes sense.
  const isUpright = b === 0 && c === 0 && a > 0 && d > 0;
  context.fillStyle = color;
  for (const { xPt, yPt, widthPt, heightPt } of rects) {
    if (!isUpright) {
      context.fillRect(xPt, yPt, widthPt, heightPt);
      continue;
    }
    // Each edge is taken to pixels, rounded there and taken back. With a = 1.5 and e = 0, an edge
    // at 3 points lies at pixel 4.5, is rounded to 5 and becomes 3.33 points. The right edge of
    // the neighbour at 3 points takes the same way, so the two meet exactly.
    const left = (Math.round(xPt * a + e) - e) / a;
    const top = (Math.round(yPt * d + f) - f) / d;
    // The far edge is rounded itself, not the width, or neighbours could end up a pixel apart.
    const right = (Math.round((xPt + widthPt) * a + e) - e) / a;
    const bottom = (Math.round((yPt + heightPt) * d + f) - f) / d;
    context.fillRect(left, top, right - left, bottom - top);
  }
}
