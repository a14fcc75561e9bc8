// The shapes of a sheet as those of a newer drawing.

import type { CellFont } from "@orvane/core/models/workbook";
import { frameMarkup } from "../drawing/frames.ts";
import { type ArtSurroundings, lookMarkup } from "../office-art/art-markup.ts";
import { artProperty, artSwitch } from "../office-art/art-properties.ts";
import type { ArtShape } from "../office-art/art-shapes.ts";
import {
  bodyMarkup,
  frameOf,
  isNeverSeen,
  pictureParts,
  type ShapeFrame,
  showsPicture,
  transformMarkup,
  uprightFrame,
} from "../office-art/shape-parts.ts";
import { wordArtMarkup } from "../office-art/word-art-text.ts";
import { controlMarkup } from "../xlsx/form-controls.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type DrawnObject, objectKind } from "./drawn-objects.ts";
import type { DrawnText } from "./drawn-text.ts";

/** What shapes take from their workbook. */
export interface ShapeSurroundings extends ArtSurroundings {
  readonly fontOf: (index: number) => CellFont | undefined;
  /** Decodes letters of the older edition. */
  readonly decode: (letters: Uint8Array) => string;
  /** The texts in the cells that a formula names. */
  readonly textsOf: (formula: Uint8Array) => readonly string[];
}

/**
 * Both maps are keyed by the shape object itself, not by its id, so they must be filled with the
 * very objects that are drawn later.
 */
export interface ShapeParts extends ShapeSurroundings {
  readonly objects: ReadonlyMap<ArtShape, DrawnObject>;
  readonly texts: ReadonlyMap<ArtShape, DrawnText>;
}

/** Names the relationship that a link is kept as. */
export function shapeLinkId({ id }: ArtShape): string {
  // Whoever keeps the relationships has to name them with this function too, as namesMarkup writes
  // the same id into the shape.
  return `link ${id}`;
}

function namesMarkup(shape: ArtShape): XmlElement {
  // The link is written without asking whether the shape has one; it leads somewhere only if a
  // relationship is kept under this id.
  const link = element("a:hlinkClick", { "r:id": shapeLinkId(shape) });
  const descr = shape.properties.text(artProperty.description);
  return element("p:nvPr", {}, [element("p:cNvPr", { id: shape.id, descr }, [link])]);
}

/** Nothing for shapes that are never seen. Remarks on cells are, if their author left them open. */
export function sheetShapeMarkup(
  shape: ArtShape,
  stated: ShapeFrame,
  parts: ShapeParts,
): XmlElement | undefined {
  // The first kind that fits decides, so the order of the tests below matters: group, chart,
  // picture, control, letters as art, and last a plain shape with its text.
  const { group } = shape;
  const object = parts.objects.get(shape);
  const text = parts.texts.get(shape);
  // This stands before the test for groups, so a group that is left out takes its members with it.
  if (isNeverSeen(shape) || shape.isBackground || object?.isOfCell) return undefined;
  const frame = uprightFrame(shape, stated);
  if (group) {
    return element("p:grpSp", {}, [
      namesMarkup(shape),
      element("p:grpSpPr", {}, [transformMarkup(shape, frame)]),
      ...group.shapes.map((member) => sheetShapeMarkup(member, frameOf(member.childAnchor), parts)),
    ]);
  }
  if (object?.kind === objectKind.chart) return chartMarkup(object, frame);
  // A control whose shape shows a picture ends here and is written as that picture, without its
  // state or choices.
  if (showsPicture(shape, parts)) {
    return element("p:pic", {}, [namesMarkup(shape), ...pictureParts("p", shape, frame, parts)]);
  }
  if (object?.control) {
    const { control: kind, state, offers } = object;
    // Cells are asked for texts only where the control offers a list; others get no choice at all.
    const choice = offers && {
      items: parts.textsOf(offers.formula),
      chosen: offers.chosen,
    };
    return controlMarkup({ kind, state, text: text?.paragraphs, choice }, frame);
  }
  const letters = wordArtMarkup(shape, parts);
  if (letters) {
    // The look of the shape goes to the letters, so the box around them gets no fill. Text from
    // the map of texts is not written in this case.
    const properties = [transformMarkup(shape, frame), element("a:noFill")];
    return element("p:sp", {}, [namesMarkup(shape), element("p:spPr", {}, properties), letters]);
  }
  return element("p:sp", {}, [
    namesMarkup(shape),
    element("p:spPr", {}, [transformMarkup(shape, frame), ...lookMarkup(shape, parts, frame)]),
    text && textMarkup(shape, text),
  ]);
}

/** In EMU. Boxes around single letters have no room for those of newer shapes. */
export const automaticMargins = { lIns: "27432", tIns: "22860", rIns: "27432", bIns: "22860" };

function textMarkup({ properties }: ArtShape, { body, paragraphs }: DrawnText): XmlElement {
  const room = bodyMarkup("a:bodyPr", properties);
  const isAutomatic = properties.isOn(artSwitch.hasAutomaticMargins);
  // Later entries win: what the text itself states in its body replaces the automatic margins, and
  // these replace the margins from the shape's properties. With automatic margins, a left one of
  // 91440 there becomes 27432 unless the body has its own.
  const stated = { ...(isAutomatic && automaticMargins), ...body };
  // A new map is made, so the attributes of the element from bodyMarkup stay as they were.
  const attributes = new Map([...room.attributes, ...Object.entries(stated)]);
  return element("p:txBody", {}, [{ ...room, attributes }, ...paragraphs]);
}

function chartMarkup({ end }: DrawnObject, frame: ShapeFrame): XmlElement {
  // The end of the object serves as the id of the relationship that leads to its chart, as it does
  // for pictures in olderMarkup.
  const chart = element("c:chart", { "r:id": end });
  return element("p:graphicFrame", {}, [
    { ...frameMarkup(frame), name: "p:xfrm" },
    element("a:graphic", {}, [element("a:graphicData", {}, [chart])]),
  ]);
}

/** The older edition has objects without shapes. */
export function olderMarkup(object: DrawnObject, frame: ShapeFrame): XmlElement | undefined {
  // Charts come out as in the newer edition, and kinds other than charts and pictures give
  // nothing. There is no shape to take a name or a link from, so pictures have only their frame.
  if (object.kind === objectKind.chart) return chartMarkup(object, frame);
  if (object.kind !== objectKind.picture) return undefined;
  return element("p:pic", {}, [
    element("p:blipFill", {}, [element("a:blip", { "r:embed": object.end })]),
    element("p:spPr", {}, [frameMarkup(frame)]),
  ]);
}
