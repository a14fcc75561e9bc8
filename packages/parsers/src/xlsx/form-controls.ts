// Check boxes, buttons and other controls of forms as shapes. Files store what they are and
// how they stand, but not how they look.

import { EMU_PER_PIXEL } from "@orvane/core/drawingml/emu";
import { frameMarkup } from "../drawing/frames.ts";
import type { ShapeFrame } from "../office-art/shape-parts.ts";
import { element, solidFill } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";

export type ControlKind =
  | "checkBox"
  | "optionButton"
  | "button"
  | "dropDown"
  | "list"
  | "editBox"
  | "groupBox"
  | "label"
  | "scrollBar";

export interface FormControl {
  readonly kind: ControlKind;
  /** Only check boxes and option buttons have a state. */
  readonly state?: "on" | "mixed" | undefined;
  /** Its `a:p` elements. */
  readonly text?: readonly XmlElement[] | undefined;
  /**
   * Drop-downs and lists show this in place of the text; the text is used when it is missing.
   */
  readonly choice?: Choice | undefined;
}

/** What a list offers. */
export interface Choice {
  readonly items: readonly string[];
  /** Counts from 1; 0 for none. */
  readonly chosen: number;
}

const BOX_PIXELS = 13;
const HEADING_PIXELS = 20;
const ITEM_PIXELS = 14;
/** The size of the letters, in hundredths of a point. */
const ITEM_SIZE = 800;
/**
 * Frames and insets are in EMU, so sizes given in pixels are multiplied first.
 */
const atSide = { lIns: 3 * EMU_PER_PIXEL };
/** In a low control, the box takes at most this share of the height. */
const MOST_OF_HEIGHT = 0.8;

const ink = "404040";
const line = "8A8A8A";
const face = "EFEFEF";
const paper = "FFFFFF";
const chosenGround = "BDD7EE";

/**
 * What is left out isn't inherited: shape writes an explicit a:noFill for a missing fill or line.
 */
interface Look {
  readonly fill?: string;
  readonly line?: string;
  /** Points of a line that is open, as shares of the frame; in place of a preset. */
  readonly points?: readonly (readonly [x: number, y: number])[];
}

export function controlMarkup(control: FormControl, frame: ShapeFrame): XmlElement {
  return groupOf(frame, membersOf(control, frame));
}

/** A `p:grpSp` whose members stand in the coordinates around it. */
export function groupOf(
  frame: ShapeFrame,
  members: readonly (XmlElement | undefined)[],
): XmlElement {
  const own = frameMarkup(frame);
  // The inner coordinates repeat the outer offset and size, so members are neither moved nor
  // scaled. This relies on frameMarkup giving only an a:off and one other child, the size.
  const space = own.children.map((place) => ({
    ...place,
    name: place.name === "a:off" ? "a:chOff" : "a:chExt",
  }));
  const transform = { ...own, children: [...own.children, ...space] };
  return element("p:grpSp", {}, [element("p:grpSpPr", {}, [transform]), ...members]);
}

function membersOf({ kind, state, text, choice }: FormControl, frame: ShapeFrame): XmlElement[] {
  const { left, top, width, height } = frame;
  // In a frame 10 pixels high and wide enough, the box is min(13, 8) = 8 pixels, and half of the
  // remaining 2 puts it 1 pixel below the top.
  const side = Math.min(BOX_PIXELS * EMU_PER_PIXEL, height * MOST_OF_HEIGHT, width);
  const middle = top + (height - side) / 2;
  const atStart = { left, top: middle, width: side, height: side };
  // Starting 1.2 sides before the right edge leaves a gap of 0.2 sides behind the arrow.
  const atEnd = { ...atStart, left: left + width - side * 1.2 };
  switch (kind) {
    case "checkBox":
      // Members are painted in order, so the tick has to follow the box, whose fill would cover
      // it. The caption begins 0.3 sides behind the box.
      return [
        shape("rect", atStart, { fill: state === "mixed" ? "D0D0D0" : paper, line }),
        ...(state === "on" ? [shape("rect", atStart, { line: ink, points: tick })] : []),
        caption(frame, text, { lIns: Math.round(side * 1.3) }),
      ];
    case "optionButton": {
      // 0.28 on both sides leaves a dot of 0.44 of the circle's width.
      const inset = side * 0.28;
      const dot = {
        left: left + inset,
        top: middle + inset,
        width: side - 2 * inset,
        height: side - 2 * inset,
      };
      return [
        shape("ellipse", atStart, { fill: paper, line }),
        ...(state === "on" ? [shape("ellipse", dot, { fill: ink })] : []),
        caption(frame, text, { lIns: Math.round(side * 1.3) }),
      ];
    }
    case "button":
      return [shape("rect", frame, { fill: face, line }), caption(frame, text, {})];
    case "dropDown":
      // Items lie in an array from 0 while chosen counts from 1. With 0, the index is -1, which
      // finds nothing, and the caption is an empty line.
      return [
        shape("rect", frame, { fill: paper, line }),
        shape("rect", atEnd, { line: ink, points: arrowDown }),
        caption(frame, choice ? [itemMarkup(choice.items[choice.chosen - 1])] : text, atSide),
      ];
    case "scrollBar":
      return [shape("rect", frame, { fill: face, line })];
    case "groupBox": {
      // Captions are centred in their frame, so a low frame at the top keeps the heading there.
      const heading = { ...frame, height: Math.min(height, HEADING_PIXELS * EMU_PER_PIXEL) };
      const lIns = 6 * EMU_PER_PIXEL;
      return [shape("rect", frame, { line }), caption(heading, text, { lIns })];
    }
    case "list": {
      // A list 50 pixels high has room for floor(50 / 14) = 3 items; even a very low one shows
      // one. Items are taken from the first on, so a chosen one further down isn't seen.
      const room = Math.floor(height / (ITEM_PIXELS * EMU_PER_PIXEL));
      const items = choice?.items
        .slice(0, Math.max(1, room))
        .map((item, index) => itemMarkup(item, index + 1 === choice.chosen));
      return [
        shape("rect", frame, { fill: paper, line }),
        caption(frame, items ?? text, { ...atSide, anchor: "t" }),
      ];
    }
    case "editBox":
      return [shape("rect", frame, { fill: paper, line }), caption(frame, text, atSide)];
    case "label":
      return [caption(frame, text, {})];
  }
}

function itemMarkup(item = "", isChosen = false): XmlElement {
  const mark = [element("a:highlight", {}, [element("a:srgbClr", { val: chosenGround })])];
  // The mark is for lists only; the drop-down passes no second argument, and its item stays
  // unmarked.
  const letters = element("a:rPr", { sz: ITEM_SIZE }, isChosen ? mark : []);
  return element("a:p", {}, [element("a:r", {}, [letters, element("a:t", {}, item)])]);
}

const tick = [
  [0.2, 0.5],
  [0.42, 0.74],
  [0.8, 0.26],
] as const;

const arrowDown = [
  [0.2, 0.35],
  [0.5, 0.65],
  [0.8, 0.35],
] as const;

function shape(prst: string, frame: ShapeFrame, look: Look): XmlElement {
  const outline = look.points
    ? element("a:custGeom", {}, [element("a:pathLst", {}, [pathThrough(look.points)])])
    : element("a:prstGeom", { prst });
  const width = look.points ? 1.5 * EMU_PER_PIXEL : EMU_PER_PIXEL;
  return element("p:sp", {}, [
    element("p:spPr", {}, [
      frameMarkup(frame),
      outline,
      look.fill ? solidFill(look.fill) : element("a:noFill"),
      element("a:ln", { w: width }, [look.line ? solidFill(look.line) : element("a:noFill")]),
    ]),
  ]);
}

const SHARES = 1000;

/**
 * Shares become whole units in a square of 1000, which is stretched to the frame: 0.42 is 420. The
 * path has no fill, as it is an open line.
 */
function pathThrough(points: NonNullable<Look["points"]>): XmlElement {
  const commands = points.map(([x, y], index) =>
    element(index === 0 ? "a:moveTo" : "a:lnTo", {}, [
      element("a:pt", { x: x * SHARES, y: y * SHARES }),
    ]),
  );
  return element("a:path", { w: SHARES, h: SHARES, fill: "none" }, commands);
}

function caption(
  frame: ShapeFrame,
  text: FormControl["text"],
  look: { readonly lIns?: number; readonly anchor?: string },
): XmlElement {
  // The look is spread last, so that a given inset or anchor replaces the zero insets and the
  // centring.
  const body = { lIns: 0, tIns: 0, rIns: 0, bIns: 0, anchor: "ctr", ...look };
  return element("p:sp", {}, [
    element("p:spPr", {}, [frameMarkup(frame), element("a:noFill")]),
    text && element("p:txBody", {}, [element("a:bodyPr", body), ...text]),
  ]);
}
