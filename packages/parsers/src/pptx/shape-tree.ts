// The drawings of a sheet in paint order. Groups are dissolved, diagrams are replaced by
// the shapes that the file stores for them, and embedded objects by their picture.

import type { SlideElement, TextBody } from "@orvane/core/models/slide";
import { findDiagramDrawing } from "../drawing/diagrams.ts";
import { drawingContext, pictureFinder } from "../drawing/drawing-context.ts";
import { readEffects } from "../drawing/effects.ts";
import { type Frame, groupPlacement, readFrame } from "../drawing/frames.ts";
import { readGroupFill } from "../drawing/group-fill.ts";
import {
  attribute,
  booleanAttribute,
  child,
  descendant,
  type XmlElement,
} from "../xml/xml-element.ts";
import { inkMarkup } from "./ink.ts";
import { findOlderPreview } from "./older-preview.ts";
import { placeholderOf } from "./placeholder-index.ts";
import { placeholderLayers } from "./placeholders.ts";
import {
  type DrawingPlace,
  drawingLink,
  elementId,
  readPicture,
  readShape,
  withUsualSize,
} from "./shape.ts";
import { readOrNote, type SheetView } from "./slide-scope.ts";
import { readTable } from "./table.ts";

/** Reads a `p:spTree` or `p:grpSp`. */
export function readShapeTree(tree: XmlElement | undefined, place: DrawingPlace): SlideElement[] {
  // The whole list of children may be passed in, since entries that are no drawings, such as the
  // properties of a group, yield nothing in readDrawing. A missing tree gives an empty list.
  return (
    tree?.children.flatMap((drawing) => {
      const elements = described(readDrawing(drawing, place), drawing);
      const { fallback } = drawing;
      if (!fallback) return elements;
      // Ink and whatever else has no record is stored as a picture beside it.
      if (elements.every(isUnavailable)) {
        // An empty list counts as unavailable too, so a choice of an unknown kind also gets here.
        // If the fallback yields nothing either, the marker is kept, so that the place of the
        // drawing is not lost.
        const others = fallback.flatMap((other) => readDrawing(other, place));
        return others.length > 0 ? others : elements;
      }
      return withMathFallback(elements, fallback, place);
    }) ?? []
  );
}

/**
 * Gives a list because a group or a diagram turns into many elements. Together with readShapeTree
 * it descends through nested groups, handing down a changed copy of the place at each level.
 */
function readDrawing(drawing: XmlElement, place: DrawingPlace): readonly SlideElement[] {
  // This comes before any descent, so a hidden group takes its members with it.
  if (isHidden(drawing)) return [];
  // Placeholders below the slide only tell the slide's own ones how to look.
  if (place.view.origin !== "slide" && placeholderOf(drawing)) return [];
  // The first layer is the drawing itself, and the placeholders it stands for follow.
  const layers = placeholderLayers(drawing, place.view, place.below);
  switch (drawing.name) {
    case "p:sp":
    case "p:cxnSp":
      return listOf(readShape(layers, place));
    case "p:pic":
      return listOf(readPicture(layers, place));
    case "p:grpSp": {
      const properties = child(drawing, "p:grpSpPr");
      const transform = child(properties, "a:xfrm");
      const own = readFrame(transform);
      const frame = own && place.placement(own);
      // Members state their frames in the coordinates of the group, so the new placement wraps the
      // outer one and nested groups add up. The usual frame is taken away because it belongs to
      // the outer drawing; a member without a frame must not cover that whole area.
      const members = readShapeTree(drawing, {
        ...place,
        usualFrame: undefined,
        placement: groupPlacement(transform, place.placement),
        groupLink: drawingLink(drawing, place),
        groupFill: readGroupFill(properties, place.view.context, frame, place.groupFill),
      });
      return withGroupEffects(members, properties, frame, place.view);
    }
    case "p:graphicFrame": {
      const [, ...inherited] = layers;
      // A graphic frame keeps its transform directly in p:xfrm, while a placeholder that is a
      // shape has it within p:spPr. Just the nearest placeholder is asked.
      const stated =
        readFrame(child(drawing, "p:xfrm")) ??
        readFrame(descendant(inherited[0]?.element, "p:spPr", "a:xfrm"));
      // The frame stays in the drawing's own coordinates here. The readers behind readGraphicFrame
      // apply the placement themselves, and doing it here as well would move the drawing twice.
      const frame = withUsualSize(stated, place.usualFrame);
      return frame ? readGraphicFrame(drawing, frame, place) : [];
    }
    case "p:contentPart": {
      const frame = readFrame(child(drawing, "p14:xfrm"));
      return frame ? readInk(drawing, frame, place) : [];
    }
    default:
      return [];
  }
}

/** Handwriting, which most files store as a picture, too. */
function readInk(drawing: XmlElement, frame: Frame, place: DrawingPlace): readonly SlideElement[] {
  // This marker is what makes readShapeTree turn to the fallback, so returning it is how a stored
  // picture is preferred to drawing the strokes.
  const nothing = [unavailable(undefined, frame, place)];
  const hasPicture = drawing.fallback?.some((other) => descendant(other, "p:blipFill", "a:blip"));
  const transform = child(drawing, "p14:xfrm");
  const part = place.view.relationships.partOf(attribute(drawing, "r:id"));
  if (hasPicture || !transform || part === undefined) return nothing;
  const { deck, failures } = place.scope;
  // The strokes become ordinary shape markup and take the same way as other drawings, so the
  // placement of a surrounding group applies to them too.
  const drawn = readOrNote(failures, part, () =>
    inkMarkup(deck.file.readXml(part), transform).flatMap((shape) => readDrawing(shape, place)),
  );
  return drawn?.length ? drawn : nothing;
}

/** Of groups within groups, the innermost counts. */
function withGroupEffects(
  members: readonly SlideElement[],
  properties: XmlElement | undefined,
  frame: Frame | undefined,
  { context }: SheetView,
): readonly SlideElement[] {
  const effects = readEffects(child(properties, "a:effectLst"), context);
  // Effects of a group need the area they cover, so a group without a frame passes its members on
  // unchanged.
  if (!frame || Object.keys(effects).length === 0) return members;
  const { x, y, width, height } = frame;
  const group = { frame: { x, y, width, height }, effects };
  // Inner groups are finished first, and the spread comes after the new entry, so a group that a
  // member already has stays in force.
  return members.map((member) => ({ group, ...member }));
}

/** What a group shows as a whole is told with its first member. */
function described(
  elements: readonly SlideElement[],
  drawing: XmlElement,
): readonly SlideElement[] {
  const [first, ...rest] = elements;
  // The wrapper has another name for each kind of drawing, such as p:nvSpPr or p:nvPicPr, so it is
  // found by what it holds.
  const owner = drawing.children.find((one) => child(one, "p:cNvPr"));
  const properties = child(owner, "p:cNvPr");
  // An empty description gives way to the title, which ?? would not do.
  const description = attribute(properties, "descr") || attribute(properties, "title");
  // The element's own description is spread last and wins. If a group says "Team" and its first
  // member "Ann's desk", the member keeps "Ann's desk".
  return first && description ? [{ description, ...first }, ...rest] : elements;
}

function isUnavailable(element: SlideElement): boolean {
  return element.type === "shape" && element.isUnavailable === true;
}

function isHidden(drawing: XmlElement): boolean {
  return drawing.children.some(
    (owner) => booleanAttribute(child(owner, "p:cNvPr"), "hidden") === true,
  );
}

function listOf<Value>(value: Value | undefined): readonly Value[] {
  return value === undefined ? [] : [value];
}

/**
 * Decides by the first known content found. A frame with content of another kind becomes a marker,
 * and one without any content yields nothing.
 */
function readGraphicFrame(
  drawing: XmlElement,
  frame: Frame,
  place: DrawingPlace,
): readonly SlideElement[] {
  const id = elementId(drawing);
  const content = descendant(drawing, "a:graphic", "a:graphicData");
  const table = child(content, "a:tbl");
  if (table) return [{ id, ...readTable(table, place.placement(frame), place.view, place.scope) }];
  const diagram = child(content, "dgm:relIds");
  if (diagram) return readDiagram(attribute(diagram, "r:dm"), id, frame, place);
  const chart = child(content, "c:chart") ?? child(content, "cx:chart");
  if (chart) return readChartFrame(chart, id, frame, place);
  const object = child(content, "p:oleObj");
  if (object) return readObject(object, id, frame, place);
  return content?.children.length ? [unavailable(id, frame, place)] : [];
}

/** Marks the place of what nobody here can draw. */
function unavailable(id: string | undefined, frame: Frame, { placement }: DrawingPlace) {
  // The literal types from "as const" let this pass as a shape element, and isUnavailable looks
  // for exactly this pair of type and flag.
  return { type: "shape", id, ...placement(frame), isUnavailable: true } as const;
}

function readChartFrame(
  reference: XmlElement,
  id: string | undefined,
  frame: Frame,
  place: DrawingPlace,
): readonly SlideElement[] {
  const { view, scope, placement } = place;
  const part = view.relationships.partOf(attribute(reference, "r:id"));
  const chart = scope.readChart(part, view.context);
  if (!chart) {
    // The failure is noted even if readShapeTree later replaces the marker with a fallback
    // picture.
    scope.failures.push({ partPath: part, message: "A chart cannot be read" });
    return [unavailable(id, frame, place)];
  }
  return [{ type: "chart", id, ...placement(frame), chart }];
}

/** Embedded objects show the picture that was made of them when they were last open. */
function readObject(
  object: XmlElement,
  id: string | undefined,
  frame: Frame,
  place: DrawingPlace,
): readonly SlideElement[] {
  const { context } = place.view;
  const base = { id, ...place.placement(frame) };
  const preview = child(object, "p:pic");
  if (preview) {
    const picture = readPicture([{ element: preview, context }], place);
    // The base is spread last, so the id and frame of the object replace those that the preview
    // states for itself.
    return picture ? [{ ...picture, ...base }] : [];
  }
  const stored = findOlderPreview(place, attribute(object, "spid"));
  return stored
    ? [{ type: "picture", ...base, ...stored.picture }]
    : [{ type: "shape", ...base, isUnavailable: true }];
}

/** The data of a diagram names the part with its shapes, among the relationships of the slide. */
function readDiagram(
  dataId: string | undefined,
  id: string | undefined,
  frame: Frame,
  place: DrawingPlace,
): readonly SlideElement[] {
  const { view, scope, placement } = place;
  // A diagram holds no other one, and must not lead back to itself.
  if (!scope.views.includes(view)) return [];
  const { file } = scope.deck;
  const drawing = findDiagramDrawing(file, view.relationships, dataId, frame);
  if (!drawing) return [unavailable(id, frame, place)];
  const { part, shapes } = drawing;
  // Ids within the drawing count among the relationships of its own part, so pictures and links
  // must be looked up from there. Theme and colour map stay those of the slide.
  const findPicture = pictureFinder(file, part);
  const { theme, colorMap, findThemePicture } = view.context;
  // A shape at x 20 in a frame at x 100 stands at 120 before the outer placement moves it on.
  // Diagram shapes have no sheets below them, hence no placeholders to inherit from.
  const elements = readShapeTree(shapes, {
    view: {
      ...view,
      part,
      relationships: file.relationshipsOf(part),
      findPicture,
      context: drawingContext(theme, colorMap, findPicture, findThemePicture),
    },
    below: [],
    scope,
    // The shapes stand where they are in the frame, which may itself be turned or in a group.
    placement: (shape) => placement({ ...shape, x: frame.x + shape.x, y: frame.y + shape.y }),
  });
  return elements.map((element) =>
    element.type === "shape" ? { ...element, inDiagram: true } : element,
  );
}

/** The first drawing of a choice that holds an equation knows what to show without it. */
function withMathFallback(
  elements: readonly SlideElement[],
  fallback: readonly XmlElement[],
  place: DrawingPlace,
): readonly SlideElement[] {
  const host = elements.findIndex(holdsEquation);
  if (host < 0) return elements;
  // The counts tell how many neighbours came from the same choice, since the fallback replaces
  // them together. With three elements and the equation in the second, before and after are both
  // 1.
  const mathFallback = {
    before: host,
    after: elements.length - 1 - host,
    elements: fallback.flatMap((drawing) => readDrawing(drawing, place)),
  };
  return elements.map((element, index) =>
    index === host ? { ...element, mathFallback } : element,
  );
}

/**
 * Tables are searched cell by cell; pictures, media and charts never count as holding an equation.
 */
function holdsEquation(element: SlideElement): boolean {
  if (element.type === "shape") return hasEquation(element.textBody);
  return (
    element.type === "table" &&
    element.rows.some(({ cells }) => cells.some(({ textBody }) => hasEquation(textBody)))
  );
}

function hasEquation(body: TextBody | undefined): boolean {
  return body?.paragraphs.some(({ runs }) => runs.some(({ type }) => type === "math")) ?? false;
}
