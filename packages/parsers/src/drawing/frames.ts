// Where a drawing stands. A group has a coordinate space of its own, which it moves,
// stretches, mirrors and turns as a whole; since groups are dissolved, each member gets
// the frame that it ends up with.

import { liesOnSide } from "@orvane/core/drawingml/lies-on-side";
import type { ElementBase } from "@orvane/core/models/slide";
import { element } from "../xml/build-element.ts";
import { booleanAttribute, child, type XmlElement } from "../xml/xml-element.ts";
import { angleAttribute, emuAttribute, wholeTurnsOff } from "./measures.ts";

/** Turned by 0 to 360 degrees, clockwise. */
export type Frame = Pick<
  ElementBase,
  "x" | "y" | "width" | "height" | "rotation" | "flipH" | "flipV"
>;

/** If a drawing lies on its side, anchors cover what it then fills. */
export function coveredBy({ x, y, width, height, rotation }: Frame) {
  if (!liesOnSide(rotation)) return { x, y, width, height };
  const shift = (width - height) / 2;
  return { x: x + shift, y: y - shift, width: height, height: width };
}

/** Leads from the space of a group's members to the slide or page. */
export type Placement = (frame: Frame) => Frame;

export const placedDirectly: Placement = (frame) => frame;

/** Reads an `a:xfrm` or `p:xfrm`. */
export function readFrame(transform: XmlElement | undefined): Frame | undefined {
  const offset = child(transform, "a:off");
  const extent = child(transform, "a:ext");
  if (!offset && !extent) return undefined;
  return {
    x: emuAttribute(offset, "x") ?? 0,
    y: emuAttribute(offset, "y") ?? 0,
    width: Math.max(0, emuAttribute(extent, "cx") ?? 0),
    height: Math.max(0, emuAttribute(extent, "cy") ?? 0),
    rotation: wholeTurnsOff(angleAttribute(transform, "rot") ?? 0),
    flipH: booleanAttribute(transform, "flipH") ?? false,
    flipV: booleanAttribute(transform, "flipV") ?? false,
  };
}

/** An `a:xfrm`. */
export function frameMarkup(
  { left, top, width, height }: Readonly<Record<"left" | "top" | "width" | "height", number>>,
  turn?: Parameters<typeof element>[1],
): XmlElement {
  return element("a:xfrm", turn, [
    element("a:off", { x: Math.round(left), y: Math.round(top) }),
    element("a:ext", { cx: Math.round(width), cy: Math.round(height) }),
  ]);
}

/** Reads a group's `a:xfrm`. `outer` places the group itself. */
export function groupPlacement(transform: XmlElement | undefined, outer: Placement): Placement {
  const group = readFrame(transform);
  if (!group) return outer;
  const offset = child(transform, "a:chOff");
  const extent = child(transform, "a:chExt");
  const space = {
    x: emuAttribute(offset, "x") ?? group.x,
    y: emuAttribute(offset, "y") ?? group.y,
    width: emuAttribute(extent, "cx") || group.width,
    height: emuAttribute(extent, "cy") || group.height,
  };
  return placementIn(group, space, outer);
}

/**
 * Places members whose coordinates run over `space` while the group fills its frame. A group
 * within another one is first placed as a whole: turned ones don't lose their shape.
 */
export function placementIn(
  own: Frame,
  space: Pick<Frame, "x" | "y" | "width" | "height">,
  outer: Placement,
): Placement {
  const group = outer(own);
  // Some programs give groups no size; their members have one.
  const scaleX = space.width ? group.width / space.width : 1;
  const scaleY = space.height ? group.height / space.height : 1;
  const turn = (group.rotation / 180) * Math.PI;
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  const isMirrored = group.flipH !== group.flipV;

  return (member) => {
    // A member that lies on its side is as wide as the group is high.
    const isSideways = liesOnSide(member.rotation);
    const width = member.width * (isSideways ? scaleY : scaleX);
    const height = member.height * (isSideways ? scaleX : scaleY);
    const right = (member.x + member.width / 2 - space.x) * scaleX - group.width / 2;
    const below = (member.y + member.height / 2 - space.y) * scaleY - group.height / 2;
    const [dx, dy] = [group.flipH ? -right : right, group.flipV ? -below : below];
    return {
      x: group.x + group.width / 2 + dx * cos - dy * sin - width / 2,
      y: group.y + group.height / 2 + dx * sin + dy * cos - height / 2,
      width,
      height,
      rotation: wholeTurnsOff((isMirrored ? -member.rotation : member.rotation) + group.rotation),
      flipH: member.flipH !== group.flipH,
      flipV: member.flipV !== group.flipV,
    };
  };
}
