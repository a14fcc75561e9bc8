// Where a drawing stands beside the text, and how the text runs around it.

import { artProperty, artSwitch } from "../office-art/art-properties.ts";
import type { ArtShape } from "../office-art/art-shapes.ts";
import type { ShapeFrame } from "../office-art/shape-parts.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";

export interface AnchoredShape {
  readonly shape: ArtShape;
  readonly frame: ShapeFrame;
  /** The place among all drawings, from back to front. */
  readonly order: number;
  /** What the anchor says about frames and wrapping. */
  readonly flags: number;
}

const horizontalFrames = ["margin", "page", "column", "character"];
const verticalFrames = ["margin", "page", "paragraph", "line"];
const horizontalPlaces = [undefined, "left", "center", "right", "inside", "outside"];
const verticalPlaces = [undefined, "top", "center", "bottom", "inside", "outside"];

/**
 * Where `align` is there, `positions` writes it and leaves out `offset`.
 */
interface ShapeAxis {
  readonly relativeFrom: string;
  readonly align?: string;
  readonly offset: number;
}

/**
 * Gives the horizontal axis first, then the vertical one; `positions` relies on this order. A
 * frame named in the shape's properties wins over the one in the anchor's flags. Flags of 10, for
 * example, have 1 in both pairs of bits, which means the page on both axes.
 */
export function axesOf({ shape, frame, flags }: AnchoredShape): readonly [ShapeAxis, ShapeAxis] {
  const { properties } = shape;
  const axis = (
    frames: readonly string[],
    places: readonly (string | undefined)[],
    [frameProperty, placeProperty]: readonly [number, number],
    stated: number,
    offset: number,
  ): ShapeAxis => {
    // A missing place counts as 0, which has no name, so the shape then stands at its offset.
    const align = places[properties.number(placeProperty) ?? 0];
    const relativeFrom = frames[properties.number(frameProperty) ?? stated] ?? "page";
    return { relativeFrom, offset, ...(align !== undefined && { align }) };
  };
  const { horizontalFrame, horizontalPlace, verticalFrame, verticalPlace } = artProperty;
  return [
    axis(
      horizontalFrames,
      horizontalPlaces,
      [horizontalFrame, horizontalPlace],
      (flags >> 1) & 3,
      frame.left,
    ),
    axis(
      verticalFrames,
      verticalPlaces,
      [verticalFrame, verticalPlace],
      (flags >> 3) & 3,
      frame.top,
    ),
  ];
}

export function positions(place: AnchoredShape): readonly XmlElement[] {
  return axesOf(place).map(({ relativeFrom, align, offset }, index) =>
    element(index === 0 ? "wp:positionH" : "wp:positionV", { relativeFrom }, [
      align === undefined
        ? element("wp:posOffset", {}, String(Math.round(offset)))
        : element("wp:align", {}, align),
    ]),
  );
}

const wrapKinds = ["Square", "TopAndBottom", "Square", "None", "Tight", "Through"];
const wrapSides = ["bothSides", "left", "right", "largest"];
const USUAL_DISTANCE = 114_300;

/**
 * Only a shape without wrapping can lie behind the text. The shape's own switch decides, and the
 * bit in the flags counts only where that switch is not stated. Without the switch, flags of
 * 0x4060 give kind 3, "None", and lie behind; 0x4040 give kind 2, "Square", and do not.
 */
export function isBehindText({ shape, flags }: AnchoredShape): boolean {
  const isPlain = wrapKinds[(flags >> 5) & 0xf] === "None";
  return isPlain && (shape.properties.isOn(artSwitch.isBehindText) ?? (flags & 0x4000) !== 0);
}

/**
 * Text keeps the usual distance at the left and right unless the shape states another, but none
 * above and below. `order` begins at 0, so the rearmost shape gets a height of 1.
 */
export function anchorAttributes(place: AnchoredShape) {
  const { properties } = place.shape;
  return {
    behindDoc: isBehindText(place),
    relativeHeight: place.order + 1,
    distL: properties.number(artProperty.wrapLeft) ?? USUAL_DISTANCE,
    distR: properties.number(artProperty.wrapRight) ?? USUAL_DISTANCE,
    distT: properties.number(artProperty.wrapTop) ?? 0,
    distB: properties.number(artProperty.wrapBottom) ?? 0,
  };
}

/**
 * The kind of wrapping is in four bits of the flags from bit 5 on, the side in the four from bit 9
 * on. Flags of 0x280 give kind 4 and side 1: a tight wrapping with text on the left only. Kinds
 * beyond the table become "None".
 */
export function wrapMarkup({ shape, flags }: AnchoredShape): XmlElement {
  const kind = wrapKinds[(flags >> 5) & 0xf] ?? "None";
  const side = wrapSides[(flags >> 9) & 0xf];
  const points = shape.properties.list(artProperty.wrapPoints, 8).flatMap((point) => {
    // A point is two signed numbers of four bytes. Reading them from a shorter piece would throw,
    // so such a piece is left out.
    if (point.byteLength < 8) return [];
    return element("wp:lineTo", { x: point.getInt32(0, true), y: point.getInt32(4, true) });
  });
  // Without wrapping, or with text only above and below, there is no side to name.
  const hasSides = kind !== "None" && kind !== "TopAndBottom";
  return element(
    `wp:wrap${kind}`,
    hasSides ? { wrapText: side } : {},
    points.length > 0 ? [element("wp:wrapPolygon", {}, points)] : [],
  );
}
