// Where an anchored drawing stands, how text runs around it, and what it lies before or
// behind. What a file leaves out or misspells is passed on as such; the engine knows what
// to do without it.

import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import type {
  AnchorAcquisition,
  AnchorAxis,
  Status,
  WrapPolygon,
} from "@orvane/core/models/word-drawings";
import { emuAttribute, oneOf, readFraction, roundPoints } from "../../drawing/measures.ts";
import {
  attribute,
  booleanAttribute,
  child,
  numberAttribute,
  type XmlElement,
} from "../../xml/xml-element.ts";

/**
 * A missing length stays undefined instead of becoming 0, so that callers can tell the two apart.
 * At 12700 units to the point, 914400 gives 72.
 */
export function pointsOfEmu(emu: number | undefined): number | undefined {
  return emu === undefined ? undefined : roundPoints(emu / EMU_PER_POINT);
}

export function emuPoints(element: XmlElement | undefined, name: string): number | undefined {
  return pointsOfEmu(emuAttribute(element, name));
}

/** Reads a `wp:anchor`. Without one, everything is missing or as usual. */
export function readAnchor(
  anchor: XmlElement | undefined,
  occurrenceId: string,
): AnchorAcquisition {
  // The value for a missing attribute is chosen at each use, because the usual state differs:
  // overlap and layout in the cell are on, the others off.
  const flag = (name: string, missing: boolean) => booleanAttribute(anchor, name) ?? missing;
  const simple = child(anchor, "wp:simplePos");
  const size = child(anchor, "wp:extent");
  const effect = child(anchor, "wp:effectExtent");
  // These are kept as possibly undefined until the result is built, since each side is reported
  // both as a number and as a status.
  const [left, top] = [emuPoints(effect, "l"), emuPoints(effect, "t")];
  const [right, bottom] = [emuPoints(effect, "r"), emuPoints(effect, "b")];
  const [width, height] = [emuPoints(size, "cx"), emuPoints(size, "cy")];
  // A missing extent becomes plain 0, while a missing effect side is 0 with the status "missing".
  // `group` stays null here; `anchoredRuns` sets it for each member that has a frame.
  return {
    occurrenceId,
    group: null,
    behavior: {
      behindDoc: flag("behindDoc", false),
      relativeHeight: numberAttribute(anchor, "relativeHeight") ?? 0,
      allowOverlap: flag("allowOverlap", true),
      layoutInCell: flag("layoutInCell", true),
    },
    horizontal: readAxis(child(anchor, "wp:positionH"), horizontalFrames, horizontalPlaces),
    vertical: readAxis(child(anchor, "wp:positionV"), verticalFrames, verticalPlaces),
    simplePosition: {
      enabled: flag("simplePos", false),
      xPt: emuPoints(simple, "x"),
      yPt: emuPoints(simple, "y"),
    },
    wrap: readWrap(anchor),
    extent: {
      widthPt: width ?? 0,
      heightPt: height ?? 0,
    },
    relativeSize: readRelativeSize(anchor),
    parentEffectExtent: {
      leftPt: left ?? 0,
      leftStatus: statusOf(left),
      topPt: top ?? 0,
      topStatus: statusOf(top),
      rightPt: right ?? 0,
      rightStatus: statusOf(right),
      bottomPt: bottom ?? 0,
      bottomStatus: statusOf(bottom),
    },
  };
}

/**
 * Tells a stated 0 from the 0 that is filled in for a missing value.
 */
function statusOf(value: unknown): Status {
  return value === undefined ? "missing" : "valid";
}

/**
 * The frames that both axes share; each axis adds its own, so "column" is valid only horizontally
 * and "paragraph" only vertically.
 */
const edgeFrames = ["page", "margin", "insideMargin", "outsideMargin"] as const;
const horizontalFrames = [...edgeFrames, "column", "character", "leftMargin", "rightMargin"];
const verticalFrames = [...edgeFrames, "paragraph", "line", "topMargin", "bottomMargin"];
const horizontalPlaces = ["left", "center", "right", "inside", "outside"] as const;
const verticalPlaces = ["top", "center", "bottom", "inside", "outside"] as const;

function readAxis(
  position: XmlElement | undefined,
  frames: readonly string[],
  places: readonly (typeof horizontalPlaces | typeof verticalPlaces)[number][],
): AnchorAxis {
  const stated = attribute(position, "relativeFrom");
  const relativeFrom = oneOf(stated, frames) ?? null;
  // An absent attribute and an unknown word both give a null frame, and only the status tells them
  // apart. A vertical position relative to "column" is "invalid", not "missing".
  const relativeFromStatus = stated === undefined ? "missing" : relativeFrom ? "valid" : "invalid";
  return { relativeFrom, relativeFromStatus, choice: readChoice(position, places) };
}

function readChoice(
  position: XmlElement | undefined,
  places: readonly (typeof horizontalPlaces | typeof verticalPlaces)[number][],
): AnchorAxis["choice"] {
  // The first child with a known name decides, even if its content is invalid; other children are
  // passed over. Without a position the loop has nothing to do and the choice is "missing".
  for (const element of position?.children ?? []) {
    const text = element.text.trim();
    switch (element.name) {
      case "wp:posOffset": {
        const value = Number(text);
        // The empty text needs its own test because `Number("")` is 0, which would pass for an
        // offset. Words become NaN and fail the integer test, as do infinite and oversized
        // numbers; a fraction is allowed, since only the rounded value is tested.
        return text !== "" && Number.isSafeInteger(Math.round(value))
          ? { kind: "offset", valuePt: roundPoints(value / EMU_PER_POINT) }
          : { kind: "invalid" };
      }
      case "wp14:pctPosHOffset":
      case "wp14:pctPosVOffset": {
        const fraction = readFraction(text);
        return fraction === undefined ? { kind: "invalid" } : { kind: "percent", fraction };
      }
      case "wp:align": {
        // The list belongs to the axis, so "top" is invalid for a horizontal position.
        const place = oneOf(text, places);
        return place ? { kind: "align", value: place } : { kind: "invalid" };
      }
    }
  }
  return { kind: "missing" };
}

const wrapKinds = {
  "wp:wrapNone": "none",
  "wp:wrapSquare": "square",
  "wp:wrapTight": "tight",
  "wp:wrapThrough": "through",
  "wp:wrapTopAndBottom": "topAndBottom",
} as const;

function isWrapName(name: string): name is keyof typeof wrapKinds {
  // Only own keys count, so an element named like an inherited member, such as `toString`, is not
  // taken for a kind of wrapping.
  return Object.hasOwn(wrapKinds, name);
}

function readWrap(anchor: XmlElement | undefined): AnchorAcquisition["wrap"] {
  const element = anchor?.children.find(({ name }) => isWrapName(name));
  // The name is tested again because `find` does not narrow the type of what it returns. Without a
  // wrap element, text is not pushed aside.
  const kind = element && isWrapName(element.name) ? wrapKinds[element.name] : "none";
  // The anchor's own distance goes before that of the wrap element, even when it is 0. A negative
  // one becomes 0 and does not fall back to the other.
  const distance = (name: string) =>
    Math.max(0, emuPoints(anchor, name) ?? emuPoints(element, name) ?? 0);
  const polygon = readPolygon(child(element, "wp:wrapPolygon"));
  // Only these two kinds follow an outline. Without a usable one they become "square", and for the
  // other kinds a polygon in the file is dropped.
  const needsPolygon = kind === "tight" || kind === "through";
  return {
    // Text can only follow an outline that the file has.
    kind: needsPolygon && !polygon ? "square" : kind,
    side: oneOf(attribute(element, "wrapText"), ["bothSides", "left", "right", "largest"]),
    distances: {
      topPt: distance("distT"),
      rightPt: distance("distR"),
      bottomPt: distance("distB"),
      leftPt: distance("distL"),
    },
    polygon: needsPolygon ? polygon : null,
  };
}

function readPolygon(element: XmlElement | undefined): WrapPolygon | null {
  if (!element) return null;
  // A point that lacks either coordinate is left out, and its neighbours are then joined directly.
  const points = element.children.flatMap((point) => {
    const [x, y] = [numberAttribute(point, "x"), numberAttribute(point, "y")];
    return x === undefined || y === undefined ? [] : [{ x, y }];
  });
  // Fewer than three points enclose no area, so the outline counts as missing and `readWrap` falls
  // back to a square.
  if (points.length < 3) return null;
  // The count is what was lost on the way: five children with four readable points give 1.
  return {
    invalidPointCount: element.children.length - points.length,
    coordinateSpace: { width: 21600, height: 21600 },
    points,
  };
}

/** Sizes that follow the page; a share of 0 means the stated size. */
function readRelativeSize(anchor: XmlElement | undefined): AnchorAcquisition["relativeSize"] {
  // A share counts only if it is above 0 and names what it is relative to; otherwise that side
  // keeps its stated size.
  const share = (name: string, value: string) => {
    const element = child(anchor, name);
    const fraction = readFraction(child(element, value)?.text) ?? 0;
    const relativeFrom = attribute(element, "relativeFrom");
    return fraction > 0 && relativeFrom ? { relativeFrom, fraction } : undefined;
  };
  const width = share("wp14:sizeRelH", "wp14:pctWidth");
  const height = share("wp14:sizeRelV", "wp14:pctHeight");
  // A side without a share is left out as a key, and with neither side the whole value is
  // undefined.
  return width || height ? { ...(width && { width }), ...(height && { height }) } : undefined;
}
