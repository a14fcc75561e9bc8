// Draws what stands on a line. The context is in points.

import type { Affine } from "@orvane/core/canvas/affine";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import { withVerticalGlyphs } from "@orvane/core/canvas/vertical-glyphs";
import { colorToCss } from "@orvane/core/drawingml/colours";
import { presetDashPattern } from "@orvane/core/drawingml/dash-patterns";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { castShadow } from "@orvane/core/drawingml/text-shadow";
import type { FaceStyle } from "@orvane/core/fonts/font-metric-profile";
import { inFullCells } from "@orvane/core/text/full-cells";
import { withJoiners } from "@orvane/core/text/joined-letters";
import type {
  DecorationLine,
  PositionedGlyph,
  RetainedPlacement,
  RubyPaintOp,
  TextColor,
  TextPaintOp,
  TextPlacement,
} from "../text/placement/placement-records.ts";
import { resolveTextColor } from "../text/placement/text-colors.ts";
import { routeCanvasFont } from "../text/shaping/font-routes.ts";
import type { FontRoute } from "../text/shaping/shaping-records.ts";
import type { PaintFrame } from "./page-visitor.ts";
import { paintBorders } from "./paint-borders.ts";

const softHyphens = /\u00ad/g;

type Stroke = "fillText" | "strokeText";
const HAIRLINE_PT = 0.25;

/** What text without a colour of its own is painted with. */
export type TextGround = Pick<PaintFrame, "defaultTextColor" | "ground">;

/** What the text was marked with, or what its style puts behind it. */
export function groundsOf(
  item: RetainedPlacement,
): NonNullable<TextPlacement["highlightFragments"]> {
  if (item.kind !== "text" && item.kind !== "tab") return none;
  if (item.highlightFragments) return item.highlightFragments;
  const color = item.kind === "text" && (item.highlight ?? item.background);
  return color ? [{ rect: item.bounds, color }] : none;
}

const none = [] as const;

/** What a context is told of the letters that it draws. */
interface Lettering {
  readonly lang: string;
  readonly font: string;
  readonly direction: CanvasDirection;
  readonly fontKerning: CanvasFontKerning;
  readonly textAlign: CanvasTextAlign;
  readonly textBaseline: CanvasTextBaseline;
}

/**
 * Writes on a context for as long as nobody else does, and tells it only what has changed. Most
 * words are set like the one before them, and to say it all again takes as long as to draw them.
 */
export class TextPen {
  readonly context: Context2d;
  readonly #told: { -readonly [Name in keyof Lettering]?: Lettering[Name] } = {};
  #transform: Affine | undefined;

  constructor(context: Context2d) {
    this.context = context;
  }

  set<Name extends keyof Lettering>(name: Name, value: Lettering[Name]): void {
    if (this.#told[name] === value) return;
    this.#told[name] = value;
    (this.context as { -readonly [Own in keyof Lettering]: Lettering[Own] })[name] = value;
  }

  /** Much lighter than to save the whole state for each word. */
  transformed(draw: (context: Context2d) => void): void {
    const { context } = this;
    this.#transform ??= plainRecord(context.getTransform());
    draw(context);
    const { a, b, c, d, e, f } = this.#transform;
    context.setTransform(a, b, c, d, e, f);
  }
}

/** The browser's own takes several times as long to read. */
function plainRecord({ a, b, c, d, e, f }: Affine): Affine {
  return { a, b, c, d, e, f };
}

export function paintText(pen: TextPen, text: TextPlacement, outer: TextGround): void {
  const { context } = pen;
  const own = text.highlight ?? text.background;
  const ground = own ? { ...outer, ground: colorToCss(own) } : outer;
  const color = colorOf(text.color, ground);
  context.fillStyle = color;
  setFont(pen, text.fontRoute, text.fontSizePt, text.fontWeight, text.fontStyle);
  paintLetters(pen, text, color, ground.ground);
  for (const op of text.ruby?.paintOps ?? []) paintRuby(pen, op);
  for (const glyph of text.emphasisGlyphs ?? []) paintGlyph(pen, glyph, ground);
  for (const line of text.decorations) paintDecoration(context, line, color);
  if (text.runBorderFragments) paintBorders(context, text.runBorderFragments);
}

function paintLetters(
  pen: TextPen,
  { paintOps, origin, letterEdge: edge, fontSizePt, color: { kind } }: TextPlacement,
  color: string,
  ground = "#ffffff",
): void {
  const { context } = pen;
  const paint = (shiftPt = 0, stroke?: Stroke) => {
    for (const op of paintOps) paintOp(pen, op, origin.xPt + shiftPt, origin.yPt + shiftPt, stroke);
    // What comes first casts the shadow.
    if (edge) context.shadowColor = "transparent";
  };
  if (edge && "shadow" in edge && edge.shadow) castShadow(context, edge.shadow, 1 / EMU_PER_POINT);
  if (edge?.kind === "embossed" || edge?.kind === "engraved") {
    // Light falls on them from the upper left.
    const depthPt = Math.min(1.5, Math.max(0.5, fontSizePt / 24));
    const litPt = edge.kind === "embossed" ? -depthPt : depthPt;
    context.fillStyle = "#e6e6e6";
    paint(litPt);
    context.fillStyle = "#808080";
    paint(-litPt);
    // Without a colour of their own they are of the same stuff as their ground.
    context.fillStyle = kind === "explicit" ? color : ground;
  }
  if (edge?.kind !== "outline" || !edge.isHollow) paint();
  // A guide over the letters is written in their own colour.
  context.fillStyle = color;
  if (edge?.kind === "outline") {
    context.strokeStyle = edge.color ? colorToCss(edge.color) : color;
    context.lineWidth = edge.widthPt || HAIRLINE_PT;
    context.lineJoin = "round";
    context.setLineDash(presetDashPattern(edge.dashStyle ?? "solid", context.lineWidth));
    paint(0, "strokeText");
    context.setLineDash([]);
  }
}

export function paintGlyph(pen: TextPen, glyph: PositionedGlyph, ground: TextGround): void {
  const { text, origin, color, fontRoute, fontSizePt, fontWeight, fontStyle } = glyph;
  pen.context.fillStyle = colorOf(color, ground);
  setFont(pen, fontRoute, fontSizePt, fontWeight, fontStyle);
  drawTurned(pen, text, origin.xPt, origin.yPt, glyph.glyphOrientation);
}

export function paintDecoration(context: Context2d, line: DecorationLine, textColor: string): void {
  const { from, to, color = textColor, widthPt, style, dashPatternPt, path } = line;
  if (style === "solid" && !path && !dashPatternPt) {
    paintBorders(context, [{ from, to, color, widthPt, style, authoredStyle: "single" }]);
    return;
  }
  context.strokeStyle = colorToCss(color);
  context.lineWidth = Math.max(0.25, widthPt);
  const dashes = {
    solid: [],
    wavy: [],
    dotted: [widthPt, widthPt],
    dashed: [3 * widthPt, 2 * widthPt],
  };
  context.setLineDash([...(dashPatternPt ?? dashes[style])]);
  context.beginPath();
  const [first, ...rest] = path ?? [from, to];
  if (!first) return;
  context.moveTo(first.xPt, first.yPt);
  for (const { xPt, yPt } of rest) context.lineTo(xPt, yPt);
  context.stroke();
}

function paintOp(pen: TextPen, op: TextPaintOp, xPt: number, yPt: number, stroke?: Stroke): void {
  const own = op.text.replace(softHyphens, "");
  if (own === "") return;
  const { context } = pen;
  const text = withJoiners(own, op);
  const { offset, glyphOffsetPt, scaleX, letterSpacingPt } = op;
  const x = xPt + offset.xPt + (glyphOffsetPt?.xPt ?? 0);
  const y = yPt + offset.yPt + (glyphOffsetPt?.yPt ?? 0);
  pen.set("direction", op.direction);
  pen.set("fontKerning", op.kerning);
  if (letterSpacingPt !== 0) context.letterSpacing = `${letterSpacingPt / scaleX}px`;
  drawGlyphs(context, text, op, (orientation) =>
    drawTurned(pen, text, x, y, orientation, scalesOf(op, orientation), stroke),
  );
  if (letterSpacingPt !== 0) context.letterSpacing = "0px";
}

/** Letters are widened along their line, which for upright ones is their height. */
function scalesOf(
  { writingMode, scaleX, scaleY = 1 }: Pick<TextPaintOp, "writingMode" | "scaleX" | "scaleY">,
  orientation: Orientation,
): readonly [number, number] {
  const isAlong = orientation === "upright" && writingMode !== "horizontal-tb";
  return isAlong ? [scaleY, scaleX] : [scaleX, scaleY];
}

/** Upright characters of vertical text hang on their middle; the line itself is turned. */
function drawTurned(
  pen: TextPen,
  text: string,
  x: number,
  y: number,
  orientation: Orientation,
  [scaleX, scaleY]: readonly [number, number] = unscaled,
  stroke: Stroke = "fillText",
): void {
  const shown = inFullCells(text);
  const isCentred = orientation === "upright" || orientation === "rotate";
  pen.set("textAlign", isCentred ? "center" : "left");
  pen.set("textBaseline", isCentred ? "middle" : "alphabetic");
  if (!isCentred && scaleX === 1 && scaleY === 1) {
    pen.context[stroke](shown, x, y);
    return;
  }
  pen.transformed((context) => {
    context.translate(x, y);
    if (orientation === "upright") context.rotate(-Math.PI / 2);
    context.scale(scaleX, scaleY);
    context[stroke](shown, 0, 0);
  });
}

function paintRuby(pen: TextPen, op: RubyPaintOp): void {
  setFont(pen, op.fontRoute, op.fontSizePt, op.fontWeight, op.fontStyle);
  pen.set("direction", op.direction);
  pen.set("fontKerning", op.kerning);
  const { xPt, yPt } = op.origin;
  drawGlyphs(pen.context, op.text, op, (orientation) =>
    drawTurned(pen, op.text, xPt, yPt, orientation, scalesOf(op, orientation)),
  );
}

type Orientation = TextPaintOp["glyphOrientation"];
const unscaled = [1, 1] as const;

/** Marks that a font has a second time for vertical text need not be turned. */
function drawGlyphs(
  context: Context2d,
  text: string,
  { glyphOrientation, verticalFeature }: Pick<TextPaintOp, "glyphOrientation" | "verticalFeature">,
  draw: (orientation: Orientation) => void,
): void {
  if (!verticalFeature) {
    draw(glyphOrientation);
    return;
  }
  const inkOf = () => {
    const { actualBoundingBoxAscent, actualBoundingBoxDescent } = context.measureText(text);
    return actualBoundingBoxAscent + actualBoundingBoxDescent;
  };
  const inkPt = inkOf();
  withVerticalGlyphs(context, () => draw(inkOf() === inkPt ? glyphOrientation : "upright"));
}

/** The language is that in which the text was measured: Han characters look different in each. */
function setFont(
  pen: TextPen,
  route: FontRoute,
  sizePt: number,
  weight: number,
  style: string,
): void {
  const face: FaceStyle = style === "italic" ? "italic" : "normal";
  pen.set("lang", route.lang ?? "inherit");
  pen.set("font", routeCanvasFont(route, sizePt, weight, face));
}

export function colorOf(color: TextColor, { ground, defaultTextColor }: TextGround): string {
  return resolveTextColor(color, ground, defaultTextColor);
}
