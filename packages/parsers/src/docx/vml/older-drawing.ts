// Drawings in the older vector markup, and embedded objects, which show the picture that
// was made of them when they were last open.

import type { Run } from "@orvane/core/models/word-text";
import { type Frame, type Placement, placementIn } from "../../drawing/frames.ts";
import { attribute, type XmlElement } from "../../xml/xml-element.ts";
import {
  anchoredRuns,
  inlineRuns,
  nextOccurrence,
  readDrawingRuns,
} from "../drawings/drawing-runs.ts";
import { childFrame, type DrawingPlace, type Member } from "../drawings/graphic.ts";
import type { DrawingSize } from "../drawings/shape.ts";
import type { Story } from "../story.ts";
import { lengthOf, readStyleText, type StyleText } from "./style-text.ts";
import { readVmlAnchor } from "./vml-anchor.ts";
import { isTrue, type VmlSource } from "./vml-look.ts";
import { readVmlShape, vmlSpace } from "./vml-shape.ts";

const emuPerPoint = 12_700;

const shapeNames: ReadonlySet<string> = new Set([
  "v:shape",
  "v:rect",
  "v:roundrect",
  "v:oval",
  "v:line",
  "v:group",
]);

/** Of a `w:pict` or `w:object`. */
export function readOlderDrawing(element: XmlElement, place: DrawingPlace): Run[] {
  const { story, look, revision } = place;
  return element.children.flatMap((shape): Run[] => {
    if (shape.name === "v:shapetype") {
      story.part.shapeTypes.set(attribute(shape, "id") ?? "", shape);
      return [];
    }
    if (shape.name === "w:drawing") return readDrawingRuns(shape, story, look, revision);
    return shapeNames.has(shape.name) ? readTopShape(shape, place) : [];
  });
}

function readTopShape(shape: XmlElement, place: DrawingPlace): Run[] {
  const { story } = place;
  const style = styleOf(shape);
  if (style.get("visibility") === "hidden") return [];
  const size = sizeOf(shape, style, story);
  const source = sourceOf(shape, story);
  const whole = {
    ...{ x: 0, y: 0, width: size.widthPt * emuPerPoint, height: size.heightPt * emuPerPoint },
    ...{ rotation: 0, flipH: false, flipV: false },
  };
  const members =
    shape.name === "v:group"
      ? readGroup(
          source,
          story,
          placementIn(whole, vmlSpace(source), (frame) => frame),
        )
      : [{ run: readVmlShape(source, style, size, story) }];
  return style.get("position") === "absolute"
    ? anchoredRuns(members, readVmlAnchor(shape, style, size, nextOccurrence(story)), place)
    : inlineRuns(members, size, {}, place);
}

function sourceOf(shape: XmlElement, { part }: Story): VmlSource {
  const type = attribute(shape, "type")?.replace("#", "");
  return { shape, type: type === undefined ? undefined : part.shapeTypes.get(type) };
}

/** A line states its two ends instead of a frame. */
function styleOf(shape: XmlElement): StyleText {
  const style = readStyleText(attribute(shape, "style"));
  if (shape.name !== "v:line") return style;
  const ends = (name: string) => {
    const [x, y] = (attribute(shape, name) ?? "").split(",");
    return { x: lengthOf(x) ?? 0, y: lengthOf(y) ?? 0 };
  };
  const [from, to] = [ends("from"), ends("to")];
  return new Map([
    ...style,
    ["left", `${Math.min(from.x, to.x)}pt`],
    ["top", `${Math.min(from.y, to.y)}pt`],
    ["width", `${Math.abs(to.x - from.x)}pt`],
    ["height", `${Math.abs(to.y - from.y)}pt`],
    ["flip", `${to.x < from.x ? "x" : ""}${to.y < from.y ? "y" : ""}`],
  ]);
}

function sizeOf(shape: XmlElement, style: StyleText, story: Story): DrawingSize {
  const widthPt = Math.max(0, lengthOf(style.get("width")) ?? 0);
  const heightPt = Math.max(0, lengthOf(style.get("height")) ?? 0);
  if (!isTrue(attribute(shape, "o:hr")) || widthPt > 0) return { widthPt, heightPt };
  // A rule across the text states its share of the width, in thousandths.
  const share = Number(attribute(shape, "o:hrpct")) || 1000;
  return { widthPt: (story.document.textWidth * share) / 1000, heightPt };
}

/** Members state their place in the coordinates of their group. */
function readGroup({ shape: group }: VmlSource, story: Story, placement: Placement): Member[] {
  return group.children.flatMap((shape): Member[] => {
    if (shape.name === "v:shapetype")
      story.part.shapeTypes.set(attribute(shape, "id") ?? "", shape);
    if (!shapeNames.has(shape.name)) return [];
    const source = sourceOf(shape, story);
    const own = memberFrame(shape);
    if (shape.name === "v:group") {
      return readGroup(source, story, placementIn(own, vmlSpace(source), placement));
    }
    const frame = placement(own);
    const { widthPt, heightPt } = childFrame(frame);
    const run = readVmlShape(
      source,
      readStyleText(attribute(shape, "style")),
      { widthPt, heightPt },
      story,
    );
    return [{ run, frame: childFrame(frame) }];
  });
}

function memberFrame(shape: XmlElement): Frame {
  const style = readStyleText(attribute(shape, "style"));
  const value = (name: string) => Number.parseFloat(style.get(name) ?? "") || 0;
  if (shape.name === "v:line") {
    const ends = (name: string) =>
      (attribute(shape, name) ?? "").split(",").map((coordinate) => Number(coordinate) || 0);
    const [[x1 = 0, y1 = 0], [x2 = 0, y2 = 0]] = [ends("from"), ends("to")];
    return {
      ...{ x: Math.min(x1, x2), y: Math.min(y1, y2), rotation: 0 },
      ...{ width: Math.abs(x2 - x1), height: Math.abs(y2 - y1) },
      ...{ flipH: x2 < x1, flipV: y2 < y1 },
    };
  }
  const flip = style.get("flip") ?? "";
  return {
    ...{ x: value("left"), y: value("top"), rotation: value("rotation") },
    ...{ width: Math.max(0, value("width")), height: Math.max(0, value("height")) },
    ...{ flipH: flip.includes("x"), flipV: flip.includes("y") },
  };
}
