// Shapes, connectors and pictures as elements of a slide.

import type {
  DrawingLink,
  ElementBase,
  MediaElement,
  PictureElement,
  ShapeElement,
} from "@orvane/core/models/slide";
import { diagramTextOffset, runsAcross } from "../drawing/diagrams.ts";
import type { Sourced } from "../drawing/drawing-context.ts";
import { readCrop, readFillRect } from "../drawing/fills.ts";
import { firstStated } from "../drawing/first-stated.ts";
import { type Frame, type Placement, readFrame } from "../drawing/frames.ts";
import { readCustomGeometry, readPreset } from "../drawing/geometry.ts";
import { fillOfMember, type GroupFill } from "../drawing/group-fill.ts";
import { readBlip } from "../drawing/picture-effects.ts";
import { extensionOf } from "../xml/extensions.ts";
import {
  attribute,
  booleanAttribute,
  child,
  descendant,
  type XmlElement,
} from "../xml/xml-element.ts";
import { masterKind, placeholderOf } from "./placeholder-index.ts";
import { readShapeLook } from "./shape-look.ts";
import { readShapeText } from "./shape-text.ts";
import type { DrawingScope, SheetView } from "./slide-scope.ts";
import { OUT_OF_REACH } from "./text/hyperlinks.ts";

/**
 * What a drawing needs to know about its surroundings. Groups and diagrams hand on a new object
 * instead of changing this one, so siblings are not affected.
 */
export interface DrawingPlace {
  readonly view: SheetView;
  /** The sheets whose placeholders the drawings may stand for, nearest first. */
  readonly below: readonly SheetView[];
  /**
   * Shared by the drawings that are read together, and the place where failures are collected.
   */
  readonly scope: DrawingScope;
  /**
   * Takes a frame from the drawing's own coordinates to those of the slide, through the groups
   * around it.
   */
  readonly placement: Placement;
  /**
   * Some drawings don't say themselves where they stand or how large they are. They take
   * this frame.
   */
  readonly usualFrame?: Frame | undefined;
  /** What "as the group" means to the members of a group. */
  readonly groupFill?: GroupFill | undefined;
  /**
   * Already includes the link of outer groups, because drawingLink falls back to it when a group
   * has none.
   */
  readonly groupLink?: DrawingLink | undefined;
}

/**
 * Never empty: the first layer is the drawing itself, so it can be taken without a check, and its
 * placeholders follow.
 */
type Layers = readonly [Sourced, ...Sourced[]];

function firstElement(
  layers: readonly Sourced[],
  find: (properties: XmlElement | undefined) => XmlElement | undefined,
): XmlElement | undefined {
  return firstStated(layers, ({ element }) => find(child(element, "p:spPr")));
}

/** The drawing's own frame or that of its placeholder, before any group moves it. */
function ownFrame(layers: readonly Sourced[], usual: Frame | undefined): Frame | undefined {
  const stated = readFrame(firstElement(layers, (properties) => child(properties, "a:xfrm")));
  return withUsualSize(stated, usual);
}

/** A frame without any size may still be turned or mirrored. */
export function withUsualSize(
  stated: Frame | undefined,
  usual: Frame | undefined,
): Frame | undefined {
  // If just one of the two is there, it is taken as it is; if neither is, the result is undefined
  // and the drawing is left out.
  if (!usual || !stated) return stated ?? usual;
  const { x, y, width, height } = usual;
  // The sum lets lines through: 0 wide and 50 high is a size. At 0 by 0, position and size come
  // from the usual frame while the stated turn and mirroring stay.
  return stated.width + stated.height > 0 ? stated : { ...stated, x, y, width, height };
}

export function elementId(drawing: XmlElement): string | undefined {
  return firstStated(drawing.children, (owner) => attribute(child(owner, "p:cNvPr"), "id"));
}

/** A drawing without a link of its own leads where its group does. */
export function drawingLink(
  drawing: XmlElement,
  { scope, view, groupLink }: DrawingPlace,
): DrawingLink | undefined {
  for (const owner of drawing.children) {
    const link = descendant(owner, "p:cNvPr", "a:hlinkClick");
    const found = link && scope.readLink(link, view.relationships);
    // A link marked as out of reach counts as none, so the search goes on and may end with the
    // link of the group.
    if (found && found !== OUT_OF_REACH) return found;
  }
  return groupLink;
}

export function readShape(layers: Layers, place: DrawingPlace): ShapeElement | undefined {
  const own = ownFrame(layers, place.usualFrame);
  if (!own) return undefined;
  const [{ element: shape }] = layers;
  // Both frames are needed from here on: the drawing's own for measures within its geometry, the
  // placed one for whatever is given in slide coordinates.
  const frame = place.placement(own);
  const look = readShapeLook(layers, fillOfMember(place.groupFill, frame));
  const showsBackground = booleanAttribute(shape, "useBgFill") === true;
  // The order of the spreads matters. The background fill replaces the one from the look, and null
  // keeps it stated where undefined would vanish from the JSON. Text comes last, so that a text
  // frame of its own replaces the rectangle from the geometry.
  return {
    type: "shape",
    id: elementId(shape),
    hyperlink: drawingLink(shape, place),
    ...frame,
    ...readOutline(layers, own, frame),
    ...look,
    ...(masterKind(placeholderOf(shape)?.type ?? "") === "title" && { isTitle: true }),
    ...(showsBackground && { fill: fillOfMember(place.scope.background, frame) ?? null }),
    ...readText(layers, place, own, frame),
  };
}

/**
 * The position in this list is the index of the adjustment, and the first name has no number.
 * Adjustments after the eighth are dropped.
 */
const adjustmentNames = ["adj", "adj2", "adj3", "adj4", "adj5", "adj6", "adj7", "adj8"] as const;

type Outline = Pick<
  ShapeElement,
  "geometry" | "custGeom" | "custGeomPaint" | "textRect" | (typeof adjustmentNames)[number]
>;

function readOutline(layers: Layers, own: Frame, frame: Frame): Outline {
  const custom = firstElement(layers, geometryOf);
  if (custom?.name === "a:custGeom") {
    // The path is worked out at the size before any group scales it. The text rectangle comes as
    // fractions of the shape: from 0.25 to 0.75 in a frame at x 100 with width 200 gives x 150 and
    // width 100.
    const { textRect, ...paths } = readCustomGeometry(custom, own.width, own.height);
    // Without any path there would be nothing to draw, so the shape becomes a plain rectangle, as
    // it does when no geometry is stated.
    if (paths.custGeom.length === 0) return { geometry: "rect" };
    return {
      ...paths,
      ...(textRect && {
        textRect: {
          x: frame.x + textRect.l * frame.width,
          y: frame.y + textRect.t * frame.height,
          width: (textRect.r - textRect.l) * frame.width,
          height: (textRect.b - textRect.t) * frame.height,
        },
      }),
    };
  }
  if (!custom) return { geometry: "rect" };
  const { name, adjustments } = readPreset(custom);
  // Gaps are left out and the others keep their names: a list with values at 0 and 2 gives adj and
  // adj3.
  return {
    geometry: name,
    ...Object.fromEntries(
      adjustmentNames.flatMap((member, index) =>
        adjustments[index] === undefined ? [] : [[member, adjustments[index]]],
      ),
    ),
  };
}

function geometryOf(properties: XmlElement | undefined): XmlElement | undefined {
  return child(properties, "a:custGeom") ?? child(properties, "a:prstGeom");
}

/** Text of diagrams has a place of its own, and is turned back where its shape is turned. */
function readText(
  layers: Layers,
  { view, scope }: DrawingPlace,
  own: Frame,
  frame: Frame,
): Pick<ShapeElement, "textBody" | "textRect"> {
  const textBody = readShapeText(layers, view, scope);
  const [{ element: shape }] = layers;
  const text = readFrame(child(shape, "p:txXfrm"));
  if (!text) return { textBody };
  // How much the groups have scaled the shape. A line can be 0 wide, and dividing by 1 instead
  // keeps the scale at 0 where 0 / 0 would give NaN.
  const [scaleX, scaleY] = [frame.width / (own.width || 1), frame.height / (own.height || 1)];
  const isAcross = runsAcross(text);
  // When the text runs across its shape, its width lies along the height of the shape, so the two
  // scales change places.
  const width = text.width * (isAcross ? scaleY : scaleX);
  const height = text.height * (isAcross ? scaleX : scaleY);
  const { right, down } = diagramTextOffset(own, text);
  // The text is centred in the placed frame and then shifted by the scaled offset: x 10, widths
  // 200 and 100 and a shift of 15 give 10 + 50 + 15 = 75. Both rotations are added before || is
  // applied, so a sum of 0 leaves the member out.
  return {
    textBody: textBody && {
      ...textBody,
      rotation: (textBody.rotation ?? 0) + text.rotation || undefined,
    },
    textRect: {
      x: frame.x + (frame.width - width) / 2 + right * scaleX,
      y: frame.y + (frame.height - height) / 2 + down * scaleY,
      width,
      height,
    },
  };
}

export function readPicture(
  layers: Layers,
  place: DrawingPlace,
): PictureElement | MediaElement | ShapeElement | undefined {
  const own = ownFrame(layers, place.usualFrame);
  if (!own) return undefined;
  const [{ element: picture, context }] = layers;
  const source = child(picture, "p:blipFill");
  const blip = readBlip(child(source, "a:blip"), context);
  const frame = place.placement(own);
  const base: Omit<ElementBase, "type"> = {
    id: elementId(picture),
    hyperlink: drawingLink(picture, place),
    ...frame,
  };
  // Media are looked for before the picture is required, since a film or sound without a poster is
  // still a media element.
  const media = readMedia(picture, place);
  if (media) {
    return {
      type: "media",
      ...base,
      ...media,
      posterPath: blip?.imagePath,
      posterMimeType: blip?.mimeType,
    };
  }
  if (!blip) {
    const message = "A picture lies outside the file, or is missing from it";
    place.scope.failures.push({ partPath: place.view.part, message });
    // The marker keeps the place of the picture and lets readShapeTree try a fallback, if the file
    // has one.
    return { type: "shape", ...base, isUnavailable: true };
  }
  return {
    type: "picture",
    ...base,
    ...blip,
    srcRect: readCrop(source),
    fillRect: readFillRect(source),
    ...(booleanAttribute(source, "rotWithShape") === false && { rotWithShape: false }),
    ...readMask(layers, own),
    ...readShapeLook(layers, fillOfMember(place.groupFill, frame)),
  };
}

function readMask(
  layers: Layers,
  own: Frame,
): Pick<PictureElement, "custGeom" | "prstGeom" | "prstAdjust"> {
  // The geometry is found as for shapes, but a picture without one, or with a plain "rect", gets
  // no mask at all.
  const geometry = firstElement(layers, geometryOf);
  if (!geometry) return {};
  if (geometry.name === "a:custGeom") {
    // A custom geometry without paths would cut away the whole picture, so it is treated as no
    // mask.
    const { custGeom } = readCustomGeometry(geometry, own.width, own.height);
    return custGeom.length > 0 ? { custGeom } : {};
  }
  const { name, adjustments } = readPreset(geometry);
  if (name === "rect") return {};
  return { prstGeom: name, ...(adjustments.length > 0 && { prstAdjust: adjustments }) };
}

const soundNames: ReadonlySet<string> = new Set(["a:audioFile", "a:wavAudioFile", "a:audioCd"]);
const filmNames: ReadonlySet<string> = new Set(["a:videoFile", "a:quickTimeFile"]);

function readMedia(
  picture: XmlElement,
  { view }: DrawingPlace,
): Pick<MediaElement, "mediaKind" | "mediaPath"> | undefined {
  const owner = child(child(picture, "p:nvPicPr"), "p:nvPr");
  // The first child with one of the known names decides both that this is a medium and of which
  // kind. Without one, the picture is an ordinary picture.
  const link = owner?.children.find(({ name }) => soundNames.has(name) || filmNames.has(name));
  if (!link) return undefined;
  const embedded = attribute(extensionOf(owner, "p14:media"), "r:embed");
  // The embedded medium of the p14 extension goes first, because r:link may point outside the
  // package. The path stays undefined if the id leads to no part.
  const id = embedded ?? attribute(link, "r:link") ?? attribute(link, "r:embed");
  return {
    mediaKind: filmNames.has(link.name) ? "video" : "audio",
    mediaPath: view.relationships.partOf(id),
  };
}
