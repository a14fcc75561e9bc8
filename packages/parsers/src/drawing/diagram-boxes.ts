// A diagram that was never drawn, as the programs of 2007 left it: its data tell what it says
// and what belongs to what, but not where. Each point at the top gets a box, one below the
// other, which holds all that belongs to it.

import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { hsl } from "d3-color";
import { element, valueElement } from "../xml/build-element.ts";
import { attribute, child, type XmlElement } from "../xml/xml-element.ts";
import { diagramPoints, lettersOf } from "./diagram-points.ts";
import { type Frame, frameMarkup } from "./frames.ts";

type Size = Pick<Frame, "width" | "height">;
type Place = Size & Pick<Frame, "x" | "y">;

/** EMU. */
const INDENT = 171_450;
/** The share of its place that a box leaves free. */
const GAP = 0.1;
const MOST_POINTS = 18;
export const LEAST_POINTS = 6;
const DEEPEST_LEVEL = 8;
/** Nobody can read more in one picture, and every text costs as much as a shape. */
const MOST_TEXTS = 1000;

/** A `p:spTree` of shapes that fill the size; nothing for data without any text. */
export function diagramBoxes(data: XmlElement | undefined, size: Size): XmlElement | undefined {
  const boxes = readableBoxes(
    diagramPoints(data).map((points) =>
      points.flatMap(({ level, texts }) =>
        texts.map((markup): BoxParagraph => ({ markup, level })),
      ),
    ),
  );
  if (boxes.length === 0) return undefined;
  const height = size.height / boxes.length;
  const inner = { width: size.width, height: height * (1 - GAP) };
  const points = Math.min(...boxes.map((paragraphs) => fittingPoints(paragraphs, inner)));
  return element(
    "p:spTree",
    {},
    boxes.map((paragraphs, index) =>
      diagramBox(paragraphs, points, { x: 0, y: index * height, ...inner }),
    ),
  );
}

export interface BoxParagraph {
  readonly markup: XmlElement;
  readonly level: number;
}

/** The boxes with any text. Dots in the last one stand for what is too much. */
function readableBoxes(boxes: readonly (readonly BoxParagraph[])[]): (readonly BoxParagraph[])[] {
  const readable: (readonly BoxParagraph[])[] = [];
  let room = MOST_TEXTS;
  for (const paragraphs of boxes) {
    if (paragraphs.length === 0) continue;
    if (paragraphs.length > room) return [...readable, [...paragraphs.slice(0, room), dots]];
    readable.push(paragraphs);
    room -= paragraphs.length;
  }
  return readable;
}

const dots: BoxParagraph = {
  markup: element("a:p", {}, [element("a:r", {}, [element("a:t", {}, "…")])]),
  level: 0,
};

/** An estimate: a letter is half as wide as it is high. */
export function fittingPoints(
  paragraphs: readonly BoxParagraph[],
  { width, height }: Size,
): number {
  for (let points = MOST_POINTS; points > LEAST_POINTS; points--) {
    const size = points * EMU_PER_POINT;
    const lines = paragraphs.reduce(
      (sum, { markup }) => sum + Math.ceil((lettersOf(markup).length * size) / 2 / (width * 0.8)),
      0,
    );
    if ((lines + 0.5) * 1.2 * size <= height) return points;
  }
  return LEAST_POINTS;
}

export function diagramBox(
  paragraphs: readonly BoxParagraph[],
  points: number,
  { x, y, width, height }: Place,
): XmlElement {
  const accent = element("a:schemeClr", { val: "accent1" });
  const paper = {
    ...accent,
    children: [valueElement("a:lumMod", 20_000), valueElement("a:lumOff", 80_000)],
  };
  const ink = element("a:schemeClr", { val: "dk1" });
  return element("p:sp", {}, [
    element("p:spPr", {}, [
      frameMarkup({ left: x, top: y, width, height }),
      element("a:prstGeom", { prst: "rect" }),
      element("a:solidFill", {}, [paper]),
      element("a:ln", { w: EMU_PER_POINT }, [element("a:solidFill", {}, [accent])]),
    ]),
    element("p:style", {}, [element("a:fontRef", { idx: "minor" }, [ink])]),
    element("p:txBody", {}, [
      element("a:bodyPr", { anchor: "ctr" }),
      ...paragraphs.map((paragraph) => placed(paragraph, points)),
    ]),
  ]);
}

/** The paragraph with the size and the place that it has in its box. */
function placed({ markup, level }: BoxParagraph, points: number): XmlElement {
  const lvl = Math.min(level, DEEPEST_LEVEL);
  const properties =
    lvl === 0
      ? element("a:pPr", { algn: "ctr" })
      : element("a:pPr", { marL: lvl * INDENT, indent: -INDENT }, [
          element("a:buChar", { char: "•" }),
        ]);
  const runs = markup.children.filter(({ name }) => name !== "a:pPr");
  return { ...markup, children: [properties, ...runs.map((run) => sized(run, points))] };
}

function sized(run: XmlElement, points: number): XmlElement {
  const own = child(run, "a:rPr") ?? element("a:rPr");
  const format = {
    ...own,
    attributes: new Map([...own.attributes, ["sz", `${points * 100}`]]),
    children: own.children.filter((part) => part.name !== "a:solidFill" || isDark(part)),
  };
  return { ...run, children: [format, ...run.children.filter(({ name }) => name !== "a:rPr")] };
}

/** Text that was to stand on a darker shape can't be read in the boxes. */
function isDark(fill: XmlElement): boolean {
  const stated = attribute(child(fill, "a:srgbClr"), "val");
  return stated !== undefined && hsl(`#${stated}`).l <= 0.5;
}
