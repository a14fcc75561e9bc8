// The fill of a group runs over all of it: members that take it show their part of the picture
// or gradient.

import type { Edges, Fill } from "@orvane/core/drawingml/drawing-records";
import type { XmlElement } from "../xml/xml-element.ts";
import type { DrawingContext } from "./drawing-context.ts";
import { fillElement, readFill } from "./fills.ts";
import type { Frame } from "./frames.ts";

export interface GroupFill {
  readonly fill: Fill;
  /** Where the group stands that states the fill, as its members are placed. */
  readonly frame: Frame | undefined;
}

/** What "as the group" means to the members of a group with these properties. */
export function readGroupFill(
  properties: XmlElement | undefined,
  context: DrawingContext,
  frame: Frame | undefined,
  outer?: GroupFill,
): GroupFill | undefined {
  if (fillElement(properties)?.name === "a:grpFill") return outer;
  const fill = readFill(properties, context);
  return fill && { fill, frame };
}

export function fillOfMember(group: GroupFill | undefined, member: Frame): Fill | undefined {
  const { fill, frame } = group ?? {};
  // A member that was turned or mirrored by itself has the whole fill.
  const isAligned =
    frame?.rotation === member.rotation &&
    frame.flipH === member.flipH &&
    frame.flipV === member.flipV;
  if (!isAligned || !(member.width > 0 && member.height > 0)) return fill;
  if (fill?.fillType === "image" && !fill.tile) {
    return { ...fill, fillRect: insetsWithin(member, frame, fill.fillRect) };
  }
  if (fill?.fillType === "gradient" && (fill.gradType === "linear" || fill.path === "circle")) {
    return { ...fill, tileRect: insetsWithin(member, frame, fill.tileRect) };
  }
  return fill;
}

/** Where the group lies, as seen from a member that is turned and mirrored as the group is. */
function insetsWithin(member: Frame, group: Frame, { l = 0, t = 0, r = 0, b = 0 }: Edges = {}) {
  const across = group.x + group.width / 2 - (member.x + member.width / 2);
  const down = group.y + group.height / 2 - (member.y + member.height / 2);
  const turn = (member.rotation / 180) * Math.PI;
  const right = (across * Math.cos(turn) + down * Math.sin(turn)) * (member.flipH ? -1 : 1);
  const below = (down * Math.cos(turn) - across * Math.sin(turn)) * (member.flipV ? -1 : 1);
  const left = member.width / 2 + right - group.width / 2;
  const top = member.height / 2 + below - group.height / 2;
  return {
    l: (left + l * group.width) / member.width,
    t: (top + t * group.height) / member.height,
    r: 1 - (left + (1 - r) * group.width) / member.width,
    b: 1 - (top + (1 - b) * group.height) / member.height,
  };
}
