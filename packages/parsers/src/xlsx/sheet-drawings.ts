// What lies over the cells of a sheet: the drawings of a slide, each in an anchor that says
// which cells it covers.

import type { AnchorCorner, SheetAnchor, SheetObject } from "@orvane/core/models/workbook";
import type { DrawingContext } from "../drawing/drawing-context.ts";
import { coveredBy, type Frame, readFrame } from "../drawing/frames.ts";
import { emuAttribute } from "../drawing/measures.ts";
import type { OfficeParts } from "../package/office-package.ts";
import { withUsualSize } from "../pptx/shape.ts";
import { withLook } from "../pptx/shape-text.ts";
import { readShapeTree } from "../pptx/shape-tree.ts";
import type { DrawingScope, SheetView } from "../pptx/slide-scope.ts";
import { listLevels } from "../pptx/text/list-levels.ts";
import { element } from "../xml/build-element.ts";
import { attribute, child, descendant, type XmlElement } from "../xml/xml-element.ts";
import { linkTarget } from "./cell-links.ts";
import { controlMarkup } from "./form-controls.ts";
import type { SheetObjects } from "./worksheet-units.ts";

export interface SheetDrawing extends Pick<DrawingScope, "readChart"> {
  readonly file: OfficeParts;
  readonly part: string;
  /** The part's markup, where it had to be mended. */
  readonly root?: XmlElement;
  readonly context: DrawingContext;
}

/** Some drawings only keep the places of objects that are stored elsewhere, by identifiers. */
export type KeptPlaces = ReadonlyMap<string, SheetObject>;

/**
 * Objects keep the order of their anchors. An anchor that names an object in `elsewhere` gives way
 * to that object, which so gets its place in the order; those that no anchor names follow at the
 * end.
 */
export function readSheetDrawing(drawing: SheetDrawing, elsewhere?: KeptPlaces): SheetObjects {
  const scope = openDrawing(drawing);
  // A copy, because entries are taken out of it as anchors claim them, and the map belongs to the
  // caller.
  const left = new Map(elsewhere);
  const read = (element: XmlElement): readonly SheetObject[] => {
    // Once every kept object has found its place, the markup is no longer searched for
    // identifiers.
    const id = left.size > 0 ? keptPlace(element) : undefined;
    const kept = id === undefined ? undefined : left.get(id);
    // An object is placed once. A second anchor with the same identifier no longer finds it, and
    // is read as a drawing of its own.
    if (id !== undefined) left.delete(id);
    const found = kept ?? readObject(element, scope);
    // A choice may stand around the anchor as well as in it.
    return found ? [found] : (element.fallback?.flatMap(read) ?? []);
  };
  const objects = [...scope.views[0].root.children.flatMap(read), ...left.values()];
  // The list starts empty and is filled through the scope while objects are read, so its length
  // means something only after that.
  const { failures } = scope;
  return { objects, ...(failures.length > 0 && { partFailures: failures }) };
}

/**
 * Searches depth first and takes the first identifier, however deep in the anchor it stands.
 */
function keptPlace(element: XmlElement): string | undefined {
  if (element.name === "a14:compatExt") return attribute(element, "spid");
  for (const inner of element.children) {
    const id = keptPlace(inner);
    if (id !== undefined) return id;
  }
  return undefined;
}

const FONT_SIZE = 11;

/**
 * Sets up a sheet's drawing as a slide with a single view, so that the readers of slides can serve
 * it. There are no placeholders or table styles to inherit from, and all kinds of text begin with
 * the same look.
 */
export function openDrawing({ file, part, root, context, readChart }: SheetDrawing): DrawingScope {
  const view: SheetView = {
    origin: "slide",
    part,
    root: root ?? file.readXml(part),
    relationships: file.relationshipsOf(part),
    findPicture: context.findPicture,
    placeholders: new Map(),
    context,
  };
  // Texts that name no font take the minor one of the theme. An empty name there is left out, and
  // doesn't count as a font.
  const { latin: fontFamily } = context.theme.minorFont;
  const text = withLook(listLevels([]), { fontSize: FONT_SIZE, ...(fontFamily && { fontFamily }) });
  return {
    deck: { file, tableStyles: new Map() },
    views: [view],
    levels: { title: text, body: text, other: text, free: text },
    placeholderLevels: new Map(),
    failures: [],
    cutsTexts: true,
    readChart,
    readLink: (link, relationships) => {
      // A link whose identifier is missing or unknown has neither target, and one outside the file
      // goes before a place within it.
      const { external, place } = relationships.get(attribute(link, "r:id")) ?? {};
      return linkTarget(external ?? place);
    },
  };
}

/** Stands for the whole of what the anchor covers. */
const wholeFrame: Frame = {
  x: 0,
  y: 0,
  width: 1_000_000,
  height: 1_000_000,
  rotation: 0,
  flipH: false,
  flipV: false,
};

/**
 * Reads one anchor with all that it contains. The result has shapes placed relative to the area
 * they cover together with the anchor, which alone says where on the sheet that area lies. Gives
 * nothing for elements that are no anchors and for anchors without any shapes; the caller then
 * tries their fallback.
 */
export function readObject(stored: XmlElement, scope: DrawingScope): SheetObject | undefined {
  const element = { ...stored, children: stored.children.map(withoutNotice) };
  const anchor = readAnchor(element);
  if (!anchor) return undefined;
  // Without a stated extent both sides count as 1,000,000, which serves as the whole that shapes
  // are measured against.
  const { width = wholeFrame.width, height = wholeFrame.height } = anchor;
  const usualFrame = { ...wholeFrame, width, height };
  // The corners and the extent of the anchor are children too, but have no frame, so the first
  // frame found is that of the drawing.
  const stated = element.children.map(statedFrame).find((frame) => frame !== undefined);
  const { x, y, ...size } = coveredBy(withUsualSize(stated, usualFrame) ?? usualFrame);
  const elements = readShapeTree(element, {
    view: scope.views[0],
    below: [],
    scope,
    // Moves the covered area to the origin: if it begins at x 500,000, a shape at 700,000 is
    // placed at 200,000.
    placement: (frame) => ({ ...frame, x: frame.x - x, y: frame.y - y }),
    usualFrame,
  });
  if (elements.length === 0) return undefined;
  return { anchor, elements, ...(!element.children.some(isDiagram) && size) };
}

/** Beside a filter that people click, files store a notice for older programs. */
function withoutNotice(drawing: XmlElement): XmlElement {
  const content = descendant(drawing, "a:graphic", "a:graphicData");
  const filter = child(content, "sle:slicer") ?? child(content, "tsle:timeslicer");
  // The notice is the first element of the fallback, and the one place from which a size is taken.
  // Without a filter or without that frame, the drawing stays as it was.
  const [notice] = drawing.fallback ?? [];
  const frame = filter && readFrame(descendant(notice, "p:spPr", "a:xfrm"));
  if (!frame) return drawing;
  const { x: left, y: top, width, height } = frame;
  // The list shows a single item, the name of the filter, and has it chosen.
  const choice = { items: [attribute(filter, "name") ?? ""], chosen: 0 };
  return controlMarkup({ kind: "list", choice }, { left, top, width, height });
}

/** Its shapes were laid out for the cells that it covers, and it tells no size itself. */
function isDiagram(drawing: XmlElement): boolean {
  return descendant(drawing, "a:graphic", "a:graphicData", "dgm:relIds") !== undefined;
}

/**
 * The frame as the drawing in an anchor says it. Those of diagrams and charts say nothing
 * of use.
 */
function statedFrame(drawing: XmlElement): Frame | undefined {
  // Shapes and groups keep their frame within their properties; other drawings may have it
  // directly below them.
  const properties = child(drawing, "p:spPr") ?? child(drawing, "p:grpSpPr");
  return readFrame(child(properties, "a:xfrm") ?? child(drawing, "p:xfrm"));
}

function readAnchor(element: XmlElement): SheetAnchor | undefined {
  const size = child(element, "p:ext");
  const width = emuAttribute(size, "cx");
  const height = emuAttribute(size, "cy");
  const extent = { ...(width !== undefined && { width }), ...(height !== undefined && { height }) };
  const to = child(element, "p:to");
  switch (element.name) {
    case "p:twoCellAnchor":
    case "p:oneCellAnchor":
      // The far corner is given only where the file has one. Otherwise the extent has to tell the
      // size.
      return {
        from: readCorner(child(element, "p:from")),
        ...(to && { to: readCorner(to) }),
        ...extent,
      };
    // Such an anchor knows no cells, so its position becomes an offset from the corner of the
    // first one.
    case "p:absoluteAnchor": {
      const place = child(element, "p:pos");
      const colOff = emuAttribute(place, "x") ?? 0;
      const rowOff = emuAttribute(place, "y") ?? 0;
      return { from: { col: 0, colOff, row: 0, rowOff }, ...extent };
    }
    default:
      return undefined;
  }
}

/** An anchor as files have it. */
export function twoCellAnchor(
  { from, to }: Pick<SheetAnchor, "from" | "to">,
  content: XmlElement | undefined,
): XmlElement {
  // Each member becomes an element of its name: a `col` of 2 is written as p:col with the text 2,
  // just as `readCorner` looks for it.
  const corner = (name: string, places: AnchorCorner) =>
    element(
      name,
      {},
      Object.entries(places).map(([member, place]) => element(`p:${member}`, {}, String(place))),
    );
  return element("p:twoCellAnchor", {}, [
    corner("p:from", from),
    to && corner("p:to", to),
    content,
  ]);
}

function readCorner(corner: XmlElement | undefined): AnchorCorner {
  // A missing element, a text that is no number and a number below zero all come to 0.
  const number = (name: string) => Math.max(0, Number(child(corner, name)?.text) || 0);
  return {
    col: number("p:col"),
    colOff: number("p:colOff"),
    row: number("p:row"),
    rowOff: number("p:rowOff"),
  };
}
