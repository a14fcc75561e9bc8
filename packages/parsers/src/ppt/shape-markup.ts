// The shapes of a slide or master as the members of a newer one.

import type { ColorExchange } from "@orvane/core/metafile/exchange-colors";
import { StreamBytes } from "../compound/stream-bytes.ts";
import { type ArtSurroundings, lookMarkup, showsBackground } from "../office-art/art-markup.ts";
import type { LinkedPicture } from "../office-art/art-pictures.ts";
import { artProperty, artSwitch } from "../office-art/art-properties.ts";
import type { ArtRecord } from "../office-art/art-records.ts";
import type { ArtRect, ArtShape } from "../office-art/art-shapes.ts";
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
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type AddedBullet, readAddedBullets } from "./added-bullets.ts";
import { EMU_PER_UNIT, levelsMarkup } from "./format-markup.ts";
import { PptRecord, pptType, taggedData } from "./ppt-records.ts";
import { readRecoloring } from "./recolored-pictures.ts";
import { tableMarkup } from "./table-markup.ts";
import {
  needsOwnLevels,
  paragraphsMarkup,
  type StoredText,
  storedTexts,
  type TextSources,
} from "./text-markup.ts";

export interface ShapeSources extends ArtSurroundings, TextSources {
  /** Texts that the deck's list of slides keeps for them. */
  readonly outline: readonly StoredText[];
  readonly outlineBullets: ReadonlyMap<number, readonly (AddedBullet | undefined)[]>;
  /** The link to the sound of an object in the deck. */
  readonly soundOf: (object: number) => string | undefined;
  readonly linkRecolored: (picture: LinkedPicture, colors: ColorExchange) => LinkedPicture;
}

const placeholderTypes: Readonly<Record<number, string>> = {
  1: "title",
  2: "body",
  3: "ctrTitle",
  4: "subTitle",
  6: "body",
  7: "dt",
  8: "sldNum",
  9: "ftr",
  10: "hdr",
  12: "body",
  13: "title",
  14: "body",
  15: "ctrTitle",
  16: "subTitle",
  17: "title",
  18: "body",
};

/** Undefined for a shape that is no placeholder. */
export function placeholderType({ clientData }: ArtShape): string | undefined {
  const stored = clientData && new PptRecord(clientData).find(pptType.placeholder);
  return stored && (placeholderTypes[new StreamBytes(stored.data).byte(4)] ?? "obj");
}

const ELEMENTS_OF_SHAPE = 30;
/**
 * A shape lists as many points of its outline and colours of its gradient as it likes. They
 * count by their bytes.
 */
const BYTES_OF_ELEMENT = 4;

/** How many EMU a unit is long that places are told in. */
interface UnitSize {
  readonly across: number;
  readonly down: number;
}

const slideUnit: UnitSize = { across: EMU_PER_UNIT, down: EMU_PER_UNIT };

/** Nothing for shapes that are never seen. Members of a group are placed in units of its own. */
export function slideShapeMarkup(
  shape: ArtShape,
  sources: ShapeSources,
  groupUnit?: UnitSize,
): XmlElement | undefined {
  const { properties, group } = shape;
  if (isNeverSeen(shape)) return undefined;
  const lists = [artProperty.points, artProperty.fillStops].map((id) => properties.content(id));
  const listedBytes = lists.reduce((sum, list) => sum + (list?.length ?? 0), 0);
  sources.made.add(ELEMENTS_OF_SHAPE + listedBytes / BYTES_OF_ELEMENT);
  const frame = uprightFrame(shape, groupUnit ? memberFrame(shape) : slideFrame(shape));
  const about = {
    id: shape.id,
    name: properties.text(artProperty.name) ?? "",
    descr: properties.text(artProperty.description),
  };
  const names = (kind: string, ...facts: readonly (XmlElement | undefined)[]) =>
    element(`p:nv${kind}Pr`, {}, [
      element("p:cNvPr", about, [shapeLink(shape, sources)]),
      element("p:nvPr", {}, facts),
    ]);
  const size = groupUnit ? scaled(frame, groupUnit) : frame;
  const table = tableMarkup(shape, size, sources, (cell) => textMarkup(cell, sources));
  if (table) {
    return element("p:graphicFrame", {}, [
      names("GraphicFrame"),
      { ...transformMarkup(shape, frame), name: "p:xfrm" },
      element("a:graphic", {}, [element("a:graphicData", {}, [table])]),
    ]);
  }
  if (group) {
    const transform = transformMarkup(shape, frame);
    const space = frameOf(group.space);
    const unit = {
      across: size.width / Math.max(1, space.width),
      down: size.height / Math.max(1, space.height),
    };
    return element("p:grpSp", {}, [
      names("GrpSp"),
      element("p:grpSpPr", {}, [transform]),
      ...group.shapes.map((member) => slideShapeMarkup(member, sources, unit)),
    ]);
  }
  if (showsPicture(shape, sources)) {
    return element("p:pic", {}, [
      names("Pic", soundMarkup(shape, sources)),
      ...pictureParts("p", shape, frame, withRecoloring(shape, sources)),
    ]);
  }
  const wordArt = wordArtMarkup(shape, sources);
  if (wordArt) {
    return element("p:sp", {}, [
      names("Sp"),
      element("p:spPr", {}, [
        transformMarkup(shape, frame),
        element("a:prstGeom", { prst: "rect" }),
        element("a:noFill"),
      ]),
      wordArt,
    ]);
  }
  const type = placeholderType(shape);
  const isFree = type === undefined || properties.number(artProperty.masterShape) === 0;
  const look = lookMarkup(shape, sources, frame).filter(
    // What a placeholder leaves open is that of its master.
    ({ name }) =>
      isFree ||
      (name.endsWith("Fill") && properties.isOn(artSwitch.isFilled) !== undefined) ||
      (name === "a:ln" && properties.isOn(artSwitch.hasLine) !== undefined) ||
      name.endsWith("Geom"),
  );
  return element("p:sp", { useBgFill: showsBackground(shape) || undefined }, [
    names("Sp", type === undefined ? undefined : element("p:ph", { type })),
    element("p:spPr", {}, [transformMarkup(shape, frame), ...look]),
    textMarkup(shape, sources),
  ]);
}

/** The pictures of this shape in the colours that it gives them. */
function withRecoloring({ clientData }: ArtShape, sources: ShapeSources): ShapeSources {
  const { pictureAt, linkOwnPicture, linkRecolored, schemeHex } = sources;
  const colors = readRecoloring(clientData, schemeHex);
  if (!colors) return sources;
  const recolored = (picture: LinkedPicture | undefined) =>
    picture && linkRecolored(picture, colors);
  return {
    ...sources,
    pictureAt: (index) => recolored(pictureAt(index)),
    ...(linkOwnPicture && { linkOwnPicture: (stored) => recolored(linkOwnPicture(stored)) }),
  };
}

function slideFrame({ clientAnchor, childAnchor }: ArtShape): ShapeFrame {
  return scaled(frameOf(clientAnchor ? clientRect(clientAnchor) : childAnchor));
}

/** Some programs place the members of a group as if they stood on the slide. */
const memberFrame = ({ clientAnchor, childAnchor }: ArtShape): ShapeFrame =>
  frameOf(childAnchor ?? (clientAnchor && clientRect(clientAnchor)));

/**
 * The file stores the top, left, right and bottom; some programs write them with half as
 * many bytes.
 */
function clientRect({ data }: ArtRecord): ArtRect {
  const bytes = new StreamBytes(data);
  const side = (index: number) =>
    bytes.length < 16 ? bytes.signedWord(index * 2) : bytes.signedLong(index * 4);
  return { top: side(0), left: side(1), right: side(2), bottom: side(3) };
}

function scaled({ left, top, width, height }: ShapeFrame, unit = slideUnit): ShapeFrame {
  return {
    left: left * unit.across,
    top: top * unit.down,
    width: width * unit.across,
    height: height * unit.down,
  };
}

function shapeLink({ clientData }: ArtShape, { linkOf }: ShapeSources): XmlElement | undefined {
  const action = clientData && new PptRecord(clientData).find(pptType.linkedAction, 0);
  return action && linkOf(action);
}

function soundMarkup({ clientData }: ArtShape, { soundOf }: ShapeSources): XmlElement | undefined {
  const object = clientData && new PptRecord(clientData).find(pptType.embeddedObject);
  const sound = object && soundOf(new StreamBytes(object.data).long(0));
  return sound === undefined ? undefined : element("a:wavAudioFile", { "r:embed": sound });
}

function textMarkup(shape: ArtShape, sources: ShapeSources): XmlElement | undefined {
  if (!shape.text) return undefined;
  const records = new PptRecord(shape.text).children;
  const place = records.find(({ type }) => type === pptType.textPlace);
  const index = place ? new StreamBytes(place.data).long(0) : -1;
  const kept = sources.outline[index];
  const [text] = kept
    ? [{ ...kept, records: [...kept.records, ...records] }]
    : storedTexts(records);
  if (!text) return undefined;
  const newer = taggedData(shape.clientData && new PptRecord(shape.clientData), "___PPT9");
  const addedBullets =
    readAddedBullets(newer?.find(pptType.addedBullets)) ?? sources.outlineBullets.get(text.kind);
  const isPlaceholder = placeholderType(shape) !== undefined;
  const levels = needsOwnLevels(text.kind, isPlaceholder)
    ? levelsMarkup("a:lstStyle", sources.levelsOf(text.kind), sources)
    : undefined;
  return element("p:txBody", {}, [
    frameMarkup(shape),
    levels,
    ...paragraphsMarkup(text, { ...sources, addedBullets: addedBullets ?? [] }),
  ]);
}

/**
 * The text of a shape that is upside down stands on its head, as on newer slides. Where its
 * author wanted it upright, it has a turn of its own.
 */
const textTurns = [undefined, ["vert", "vert"], ["rot", "10800000"], ["vert", "vert270"]] as const;

function frameMarkup({ properties }: ArtShape): XmlElement {
  const frame = bodyMarkup("a:bodyPr", properties);
  const turn = textTurns[properties.number(artProperty.textTurn) ?? 0];
  return turn ? { ...frame, attributes: new Map([...frame.attributes, turn]) } : frame;
}
