// Draws the SVG of a typeset equation straight onto a context, without an SVG
// decoder. It knows what the typesetter writes: groups, outlines, rectangles, lines,
// text, and inner pictures that show a piece of a long bracket.

import type { Context2d } from "../canvas/context-2d.ts";
import { getOrMake } from "../get-or-make.ts";
import { pauses } from "../next-task.ts";
import { radians } from "../radians.ts";
import { type DrawingContext, OutlineCollector } from "./outline-collector.ts";

export interface EquationSvg {
  readonly svg: string;
  /** The box of the equation; its baseline lies `ascentEm` below the top. */
  readonly widthEm: number;
  readonly ascentEm: number;
  readonly descentEm: number;
}

/**
 * What groups hand down besides the colours, which the context itself keeps. A state is never
 * changed, only replaced, so leaving a group means taking the former one from the stack.
 */
interface PaintState {
  /** What "currentColor" means. */
  readonly color: DrawingContext["fillStyle"];
  readonly fill: boolean;
  readonly stroke: boolean;
  readonly strokeWidth: number;
  readonly fillRule: CanvasFillRule;
}

type Attributes = ReadonlyMap<string, string>;

interface Tag {
  readonly name: string;
  readonly isClosing: boolean;
  readonly attributes: Attributes;
  /** Only a path or line has an outline. */
  readonly outline: Path2D | undefined;
  /** Only a text has content. */
  readonly content: string;
}

/** Attributes may hold ">" within their quotes. */
const tagPattern = /<(\/?)([a-z][\w:-]*)((?:"[^"]*"|'[^']*'|[^"'>])*)>/gi;

type Drawing = Pick<EquationSvg, "svg">;

interface Reading {
  readonly box: ReturnType<typeof readViewBox>;
  readonly tags: readonly Tag[];
  /** The outlines are drawn in place of the tags, where nothing else is drawn. */
  readonly outlines: readonly Path2D[] | undefined;
}

/** A page of formulas has thousands of outlines, and is painted again and again. */
const readings = new WeakMap<Drawing, Reading>();

/** Spares their painting the time that reading takes. What cannot be read fails there. */
export async function readMathSvgs(drawings: Iterable<Drawing>): Promise<void> {
  const pause = pauses();
  for (const drawing of drawings) {
    // Caught one by one, so that a broken drawing does not keep the later ones from being read.
    try {
      read(drawing);
    } catch {
      // Painting reads it again, and reports the failure.
    }
    await pause();
  }
}

/**
 * Readings hang on the drawing object, not on its text: a new object with the same SVG is read
 * anew. The tags are first painted into a collector, and are dropped if it ends up with outlines
 * that can stand for them.
 */
function read(drawing: Drawing): Reading {
  return getOrMake(readings, drawing, () => {
    const tags = readTags(drawing.svg);
    const collector = new OutlineCollector();
    paintTags(collector, tags);
    const { outlines } = collector;
    return { box: readViewBox(drawing.svg), tags: outlines ? [] : tags, outlines };
  });
}

/**
 * Gives a flat list in the order of the text. Nesting is worked out only in paintTags, from the
 * opening and closing tags.
 */
function readTags(svg: string): readonly Tag[] {
  const tags: Tag[] = [];
  // The pattern is shared and remembers its place. A reading that threw at an unclosed text would
  // otherwise make the next one start in the middle.
  tagPattern.lastIndex = 0;
  for (let tag = tagPattern.exec(svg); tag; tag = tagPattern.exec(svg)) {
    const name = (tag[2] ?? "").toLowerCase();
    const isClosing = tag[1] !== "";
    const attributes = readAttributes(tag[3] ?? "");
    let content = "";
    if (name === "text" && !isClosing) {
      const end = svg.indexOf("</text>", tagPattern.lastIndex);
      if (end < 0) throw new TypeError("MathJax SVG text must have a closing tag");
      // The content is cut out raw and the search goes on behind the closing tag, so a text never
      // shows up as a closing tag in the list.
      content = svg.slice(tagPattern.lastIndex, end);
      tagPattern.lastIndex = end + "</text>".length;
    }
    const outline = isClosing ? undefined : outlineOf(name, attributes);
    tags.push({ name, isClosing, attributes, outline, content });
  }
  return tags;
}

/** Draws into the rectangle from (0, 0), in the context's fill colour. */
export function drawMathSvg(
  context: Context2d,
  drawing: Drawing,
  width: number,
  height: number,
): void {
  // Reading comes before the save, so an SVG that cannot be read leaves the context as it was.
  const { box, tags, outlines } = read(drawing);
  context.save();
  // The box is stretched to the given size, each direction by itself. With the box "0 -800 1000
  // 1000" drawn 500 by 250, the scales are 0.5 and 0.25, and the baseline lands at 800 * 0.25 =
  // 200. Scaling comes first because the shift is counted in units of the SVG.
  context.scale(width / box.width, height / (box.bottom - box.top));
  context.translate(-box.left, -box.top);
  if (outlines) for (const outline of outlines) context.fill(outline);
  else paintTags(context, tags);
  context.restore();
}

function paintTags(context: DrawingContext, tags: readonly Tag[]): void {
  const { fillStyle: color } = context;
  // Strokes without a colour of their own follow the text as fills do.
  context.strokeStyle = color;

  let state: PaintState = {
    color,
    fill: true,
    stroke: false,
    strokeWidth: 1,
    fillRule: "nonzero",
  };
  const outer: PaintState[] = [];
  // The outermost picture gets neither frame nor attributes here, as drawMathSvg has already
  // placed its box. It is not put on the stack either, so its closing tag finds the stack empty
  // and is skipped.
  let isRoot = true;
  for (const { name, isClosing, attributes, outline, content } of tags) {
    const isGroup = name === "g" || name === "svg";
    if (isClosing) {
      // Only groups and inner pictures were saved. A closing path or unknown element must not take
      // a state from the stack.
      const before = isGroup ? outer.pop() : undefined;
      if (!before) continue;
      context.restore();
      state = before;
      continue;
    }
    if (isGroup && !isRoot) {
      // Saved context and stacked state go in pairs; a change to one without the other would give
      // later shapes the wrong colours or places.
      context.save();
      outer.push(state);
      state = applyAttributes(context, attributes, state);
      if (name === "svg") enterInnerPicture(context, attributes);
    } else if (name === "text") {
      paintText(context, attributes, state, content);
    } else if (outline || name === "rect") {
      paintOutline(context, attributes, state, outline);
    }
    isRoot = false;
  }
  // Groups that were never closed have left their saves behind. Undoing them lets the caller's own
  // restore reach its own state.
  for (const _ of outer) context.restore();
}

/** The area that is shown; the baseline, at 0, always lies within it. */
export function readViewBox(svg: string) {
  const attributes = readAttributes(/<svg((?:"[^"]*"|'[^']*'|[^"'>])*)>/i.exec(svg)?.[1] ?? "");
  const numbers = numbersOf(attributes.get("viewBox"));
  const [left = 0, top = 0, width = 0, height = 0] = numbers;
  if (numbers.length !== 4 || !numbers.every(Number.isFinite)) {
    throw new TypeError("MathJax SVG must contain a finite viewBox");
  }
  if (!(width > 0 && height > 0)) {
    throw new TypeError("MathJax SVG viewBox must have positive dimensions");
  }
  // A box "0 2 1 1" runs from 2 to 3 and becomes 0 to 3.
  return { left, width, top: Math.min(top, 0), bottom: Math.max(top + height, 0) };
}

function readAttributes(text: string): Attributes {
  // Names keep their case, as "viewBox" is looked up in just that form. Of a repeated attribute
  // the last one counts.
  const attributes = text.matchAll(/([\w:-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g);
  return new Map(Array.from(attributes, ([, name = "", one, other]) => [name, one ?? other ?? ""]));
}

function numbersOf(text = ""): number[] {
  return text
    .split(/[\s,]+/)
    .filter(Boolean)
    .map(Number);
}

/**
 * Units are passed over: "3px" gives 3. What is missing or no number gives the fallback.
 */
function numberOf(attributes: Attributes, name: string, absent = 0): number {
  const value = Number.parseFloat(attributes.get(name) ?? "");
  return Number.isFinite(value) ? value : absent;
}

/**
 * Changes the context for good, so the caller must have saved it. The value "none" only turns
 * painting off and leaves the colour; a colour further in turns it on again.
 */
function applyAttributes(
  context: DrawingContext,
  attributes: Attributes,
  state: PaintState,
): PaintState {
  const [fill, stroke] = ["fill", "stroke"].map((name) => {
    const paint = attributes.get(name);
    return paint === "currentColor" ? state.color : paint;
  });
  if (fill && fill !== "none") context.fillStyle = fill;
  if (stroke && stroke !== "none") context.strokeStyle = stroke;
  applyTransform(context, attributes.get("transform") ?? "");
  const fillRule = attributes.get("fill-rule");
  return {
    color: state.color,
    fill: fill ? fill !== "none" : state.fill,
    stroke: stroke ? stroke !== "none" : state.stroke,
    strokeWidth: numberOf(attributes, "stroke-width", state.strokeWidth),
    fillRule: fillRule === "evenodd" || fillRule === "nonzero" ? fillRule : state.fillRule,
  };
}

function applyTransform(context: DrawingContext, transform: string): void {
  // Taken from left to right, each step works within the one before: "translate(1,2) scale(1,-1)"
  // brings the point (0, 1) to (1, 1).
  for (const [, kind, list] of transform.matchAll(/([a-z]+)\s*\(([^)]*)\)/gi)) {
    // A missing second number means 0 for a shift but the same again for a scale, so it gets no
    // common default.
    const [a = 0, b, c = 0, d = 0, e = 0, f = 0] = numbersOf(list);
    if (kind === "translate") context.translate(a, b ?? 0);
    else if (kind === "scale") context.scale(a, b ?? a);
    else if (kind === "rotate") context.rotate(radians(a));
    else if (kind === "matrix") context.transform(a, b ?? 0, c, d, e, f);
  }
}

/** Only the part within its frame shows. */
function enterInnerPicture(context: DrawingContext, attributes: Attributes): void {
  const [width, height] = [numberOf(attributes, "width"), numberOf(attributes, "height")];
  // Without a box of its own the picture is shown at its natural scale, as the frame stands in for
  // the missing size.
  const [left = 0, top = 0, across = width, down = height] = numbersOf(attributes.get("viewBox"));
  context.translate(numberOf(attributes, "x"), numberOf(attributes, "y"));
  context.beginPath();
  context.rect(0, 0, width, height);
  // The clip is set before scaling, since the frame is measured in outer units. A frame of 2 by 1
  // with the box "0 5 4 2" then halves both directions and brings (0, 5) to its corner. The clip
  // lasts until the group is restored.
  context.clip();
  context.scale(width / across, height / down);
  context.translate(-left, -top);
}

function outlineOf(name: string, attributes: Attributes): Path2D | undefined {
  const number = (attribute: string) => numberOf(attributes, attribute);
  switch (name) {
    case "path":
      return glyphOf(attributes.get("d") ?? "");
    case "line": {
      const path = new Path2D();
      path.moveTo(number("x1"), number("y1"));
      path.lineTo(number("x2"), number("y2"));
      return path;
    }
  }
  // Rectangles end here too; paintOutline builds them from their attributes.
  return undefined;
}

/** Glyphs are known by their description. Formulas share the few hundred glyphs of one font. */
const glyphs = new Map<string, Path2D>();

/**
 * Equations share the same path object, so nothing may be added to one after it is made.
 */
function glyphOf(description: string): Path2D {
  return getOrMake(glyphs, description, () => new Path2D(description));
}

function paintOutline(
  context: DrawingContext,
  attributes: Attributes,
  inherited: PaintState,
  path: Path2D | undefined,
): void {
  context.save();
  const { fill, stroke, strokeWidth, fillRule } = applyAttributes(context, attributes, inherited);
  if (!path) {
    const [x = 0, y = 0, width = 0, height = 0] = ["x", "y", "width", "height"].map((name) =>
      numberOf(attributes, name),
    );
    context.beginPath();
    // Points are placed by the transform in force when they are added, so this has to follow
    // applyAttributes.
    context.rect(x, y, width, height);
  }
  if (fill && path) context.fill(path, fillRule);
  else if (fill) context.fill();
  // A context ignores a line width of 0 and would stroke with the former one.
  if (stroke && strokeWidth > 0) {
    context.lineWidth = strokeWidth;
    if (path) context.stroke(path);
    else context.stroke();
  }
  context.restore();
}

function paintText(
  context: DrawingContext,
  attributes: Attributes,
  inherited: PaintState,
  content: string,
): void {
  context.save();
  const { fill, stroke, strokeWidth } = applyAttributes(context, attributes, inherited);
  const style = attributes.get("font-style") === "italic" ? "italic " : "";
  const weight = attributes.get("font-weight") === "bold" ? "bold " : "";
  const size = numberOf(attributes, "font-size", 1000);
  // The font shorthand wants this order, as in "italic bold 500px serif".
  context.font = `${style}${weight}${size}px ${attributes.get("font-family") ?? "serif"}`;
  context.textBaseline = "alphabetic";
  const [x, y] = [numberOf(attributes, "x"), numberOf(attributes, "y")];
  // Decoded only now that the tags are cut, so an escaped "<" cannot be taken for the start of
  // one.
  const text = decodeReferences(content);
  if (fill) context.fillText(text, x, y);
  if (stroke && strokeWidth > 0) {
    context.lineWidth = strokeWidth;
    context.strokeText(text, x, y);
  }
  context.restore();
}

const namedReferences: Readonly<Record<string, string>> = {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  apos: "'",
};

function decodeReferences(text: string): string {
  // One pass, so "&amp;lt;" becomes "&lt;" and no more. Both "&#x3b1;" and "&#945;" give the
  // letter alpha; unknown names stay as written.
  return text.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (reference, hex, decimal, name) => {
    if (name) return namedReferences[name] ?? reference;
    return String.fromCodePoint(hex ? Number.parseInt(hex, 16) : Number(decimal));
  });
}
