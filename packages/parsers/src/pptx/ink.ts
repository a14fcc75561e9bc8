// Handwriting whose picture the file has lost, told as shapes: one for each pen. A stroke is a
// row of points, which may count from the one before.

import { element, valueElement } from "../xml/build-element.ts";
import { attribute, childrenOf, type XmlElement } from "../xml/xml-element.ts";

const EMU_PER_CM = 360_000;
const USUAL_WIDTH_CM = 0.05;
/** Nobody writes more on a slide, and each takes a few elements. */
const MOST_POINTS = 100_000;

type Point = readonly [x: number, y: number];

interface Stroke {
  readonly pen: string;
  readonly points: readonly Point[];
}

/** Makes `p:sp` elements. `transform` is the place of all strokes together. */
export function inkMarkup(ink: XmlElement, transform: XmlElement): XmlElement[] {
  const strokes = readStrokes(ink);
  const points = strokes.flatMap((stroke) => stroke.points);
  if (points.length === 0 || points.length > MOST_POINTS) return [];
  const [left, right] = edgesOf(points.map(([x]) => x));
  const [top, bottom] = edgesOf(points.map(([, y]) => y));
  // The place ends behind the last point.
  const size = { w: right - left + 1, h: bottom - top + 1, fill: "none" };
  const place = (x: number, y: number) => element("a:pt", { x: x - left, y: y - top });
  return [...new Set(strokes.map(({ pen }) => pen))].map((pen) => {
    const paths = strokes.flatMap((stroke) => {
      const [[x, y] = [left, top], ...rest] = stroke.pen === pen ? stroke.points : [];
      if (stroke.pen !== pen) return [];
      // A dot is as long as it is seen.
      const steps = rest.length > 0 ? rest : [[x + 0.01, y] as const];
      const lines = steps.map((point) => element("a:lnTo", {}, [place(...point)]));
      return [element("a:path", size, [element("a:moveTo", {}, [place(x, y)]), ...lines])];
    });
    return element("p:sp", {}, [
      element("p:spPr", {}, [
        { ...transform, name: "a:xfrm" },
        element("a:custGeom", {}, [element("a:pathLst", {}, paths)]),
        lineMarkup(ink, pen),
      ]),
    ]);
  });
}

function readStrokes(ink: XmlElement): Stroke[] {
  return inside(ink, "inkml:trace").map((trace) => ({
    pen: attribute(trace, "brushRef")?.replace("#", "") ?? "",
    points: readPoints(trace.text),
  }));
}

function inside(from: XmlElement, name: string): XmlElement[] {
  const found: XmlElement[] = [];
  const open = [from];
  for (let next = open.pop(); next; next = open.pop()) {
    if (next.name === name) found.push(next);
    open.push(...next.children.toReversed());
  }
  return found;
}

function edgesOf(values: readonly number[]): readonly [number, number] {
  return values.reduce(([least, most], value) => [Math.min(least, value), Math.max(most, value)], [
    Number.POSITIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
  ] as readonly [number, number]);
}

/** A mark before a value holds for all that follow: steps from the last point, or of steps. */
function readPoints(text: string): Point[] {
  const channels = [0, 1].map(() => ({ mark: "!", value: 0, step: 0 }));
  return text.split(",").flatMap((written) => {
    const values = [...written.matchAll(/([!'"]?)(-?[\d.]+)/g)];
    if (values.length < channels.length) return [];
    for (const [at, channel] of channels.entries()) {
      const [, mark, number] = values[at]!;
      channel.mark = mark || channel.mark;
      const stated = Number(number) || 0;
      if (channel.mark === "!") channel.value = stated;
      else {
        channel.step = channel.mark === "'" ? stated : channel.step + stated;
        channel.value += channel.step;
      }
    }
    return [[channels[0]!.value, channels[1]!.value] as const];
  });
}

function lineMarkup(ink: XmlElement, pen: string): XmlElement {
  const brush = inside(ink, "inkml:brush").find((one) => attribute(one, "xml:id") === pen);
  const facts = new Map(
    childrenOf(brush, "inkml:brushProperty").map((fact) => [
      attribute(fact, "name"),
      attribute(fact, "value") ?? "",
    ]),
  );
  const width = Number(facts.get("width")) || USUAL_WIDTH_CM;
  const color = /^#([\dA-F]{6})$/i.exec(facts.get("color") ?? "")?.[1] ?? "000000";
  // Highlighters let the text shine through.
  const isSheer = facts.get("rasterOp") === "maskPen";
  const paint = element(
    "a:srgbClr",
    { val: color },
    isSheer ? [valueElement("a:alpha", 40_000)] : [],
  );
  return element("a:ln", { w: Math.round(width * EMU_PER_CM), cap: "rnd" }, [
    element("a:solidFill", {}, [paint]),
    element("a:round"),
  ]);
}
