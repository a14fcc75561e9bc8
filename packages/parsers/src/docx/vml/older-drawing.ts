// Drawings in the older vector markup, and embedded objects, which show the picture that
// was made of them when they were last open.

import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import type { Run } from "@orvane/core/models/word-text";
import { type Frame, type Placement, placementIn } from "../../drawing/frames.ts";
import { amountOf, lengthOf, readStyleText, type StyleText, turnOf } from "../../vml/style-text.ts";
import { isTrue, type VmlSource } from "../../vml/vml-look.ts";
import { element } from "../../xml/build-element.ts";
import { attribute, type XmlElement } from "../../xml/xml-element.ts";
import {
  anchoredRuns,
  inlineRuns,
  nextOccurrence,
  readDrawingRuns,
  // biome-ignore lint/suspicious/noImportCycles: a drawing's text has runs, which hold drawings
} from "../drawings/drawing-runs.ts";
import { childFrame, type DrawingPlace, type Member } from "../drawings/graphic.ts";
import type { DrawingSize } from "../drawings/shape.ts";
import type { Story } from "../story.ts";
import { drawnBox } from "./drawn-points.ts";
import { readVmlAnchor } from "./vml-anchor.ts";
import { readVmlShape, vmlSpace } from "./vml-shape.ts";

/**
 * Children with other names, such as the data of an embedded object, give no runs.
 */
const shapeNames: ReadonlySet<string> = new Set([
  "v:shape",
  "v:rect",
  "v:roundrect",
  "v:oval",
  "v:line",
  "v:polyline",
  "v:curve",
  "v:arc",
  "v:image",
  "v:group",
]);

/** Reads a `w:pict` or `w:object`. */
export function readOlderDrawing(drawing: XmlElement, place: DrawingPlace): Run[] {
  const { story, look, revision } = place;
  return drawing.children.flatMap((shape): Run[] => {
    if (shape.name === "v:shapetype") {
      // Types are kept for the whole part, so later drawings can use them too. Children are read
      // in order, so a shape finds only types that were registered before it, and a repeated id
      // replaces the earlier type.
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
  const size = sizeOf(shape, style);
  const source = sourceOf(shape, story);
  // The frame starts at 0,0 because the anchor or the line sets the drawing's place. It carries
  // the turn and flip of the style, which a group has to pass on to its members.
  const whole = {
    x: 0,
    y: 0,
    width: size.widthPt * EMU_PER_POINT,
    height: size.heightPt * EMU_PER_POINT,
    ...turnOf(style),
  };
  // A single shape fills the drawing and needs no frame, while each member of a group brings its
  // own.
  const members =
    shape.name === "v:group"
      ? readGroup(
          source,
          story,
          placementIn(whole, vmlSpace(source), (frame) => frame),
        )
      : [{ run: readVmlShape(source, style, size, story) }];
  const description = attribute(shape, "alt") || undefined;
  if (style.get("position") !== "absolute") {
    return inlineRuns(members, size, { ...(description && { description }) }, place);
  }
  const anchor = readVmlAnchor(shape, style, size, nextOccurrence(story));
  return anchoredRuns(members, anchor, place, description);
}

/** What rules across the text look like where they don't say it. */
const ruleType = element("v:shapetype", { fillcolor: "#a0a0a0", stroked: "f" });

function sourceOf(shape: XmlElement, { part }: Story): VmlSource {
  // A rule across the text takes the built-in look even if it names a type.
  if (isTrue(attribute(shape, "o:hr"))) return { shape, type: ruleType };
  // References start with "#", but types are stored under the bare id. An unknown id gives
  // undefined, as does a shape without a type.
  const type = attribute(shape, "type")?.replace("#", "");
  return { shape, type: type === undefined ? undefined : part.shapeTypes.get(type) };
}

/** What is drawn from point to point states no frame. */
function styleOf(shape: XmlElement): StyleText {
  const style = readStyleText(attribute(shape, "style"));
  const box = drawnBox(shape, (text) => lengthOf(text) ?? 0);
  if (!box) return style;
  // Later entries win, so the box of the points replaces a stated frame, while position, flip and
  // the rest of the style stay. A line from 10pt,40pt to 30pt,20pt gets left 10pt, top 20pt, and a
  // width and height of 20pt.
  return new Map([
    ...style,
    ["left", `${box.x}pt`],
    ["top", `${box.y}pt`],
    ["width", `${box.width}pt`],
    ["height", `${box.height}pt`],
  ]);
}

function sizeOf(shape: XmlElement, style: StyleText): DrawingSize {
  // Missing, unreadable and negative lengths all become 0.
  const widthPt = Math.max(0, lengthOf(style.get("width")) ?? 0);
  const heightPt = Math.max(0, lengthOf(style.get("height")) ?? 0);
  if (!isTrue(attribute(shape, "o:hr")) || widthPt > 0) return { widthPt, heightPt };
  // A rule across the text states its share of the width, in thousandths.
  const share = Number(attribute(shape, "o:hrpct")) || 1000;
  // An o:hrpct of 500 gives half the line. A share that is missing, 0 or not a number counts as
  // 1000, the full line.
  return { widthPt, heightPt, lineShare: share / 1000 };
}

/** Members state their place in the coordinates of their group. */
function readGroup({ shape: group }: VmlSource, story: Story, placement: Placement): Member[] {
  return group.children.flatMap((shape): Member[] => {
    // After it is registered, a type falls through to the next check, which drops it because it
    // draws nothing.
    if (shape.name === "v:shapetype")
      story.part.shapeTypes.set(attribute(shape, "id") ?? "", shape);
    if (!shapeNames.has(shape.name)) return [];
    const source = sourceOf(shape, story);
    const own = memberFrame(shape);
    if (shape.name === "v:group") {
      // Nested groups leave no level of their own. Their placement builds on the outer one, so the
      // members come back in a flat list with frames that already count from the whole drawing.
      return readGroup(source, story, placementIn(own, vmlSpace(source), placement));
    }
    const frame = placement(own);
    const { widthPt, heightPt } = childFrame(frame);
    // The size comes from the placed frame, since lengths in the member's style count in units of
    // the group.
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
  const [x = 0, y = 0, width = 0, height = 0] = ["left", "top", "width", "height"].map((name) =>
    amountOf(style.get(name)),
  );
  const stated = { x, y, width: Math.max(0, width), height: Math.max(0, height) };
  // Points win over a stated frame here too, but they are read in the group's units, not as
  // lengths with a default unit. The turn still comes from the style.
  return { ...(drawnBox(shape, amountOf) ?? stated), ...turnOf(style) };
}
