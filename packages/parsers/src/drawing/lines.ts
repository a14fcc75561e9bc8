// Outlines. A line is put together from several places: what the shape says itself,
// what its placeholder says, and a style of the theme. Each aspect (width, colour,
// dashes, ends) comes from the first place that states it.

import type { Fill, Line, LineEnd } from "@orvane/core/drawingml/drawing-records";
import {
  attribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { type DrawingContext, type Sourced, styleContext } from "./drawing-context.ts";
import { fillElement, readFill } from "./fills.ts";
import { firstStated } from "./first-stated.ts";
import { emuAttribute, fractionAttribute, oneOf } from "./measures.ts";

/**
 * EMU, where 12,700 make a point, so this is 0.75 pt. It applies only when none of the sources
 * states a usable "w".
 */
const DEFAULT_WIDTH = 9525;
const compounds = ["dbl", "thinThick", "thickThin", "tri"] as const;
const ends = ["triangle", "stealth", "arrow", "diamond", "oval"] as const;

/** Reads `a:ln` elements and their like, the strongest first. There may be no line to draw. */
export function readLine(sources: readonly Sourced[], groupFill?: Fill): Line | undefined {
  // The first source with a fill element settles the paint alone. If that fill is "none" or can't
  // be read, there is no line, even when a weaker source has a colour. The source's own context
  // goes with it, because each source may resolve colours differently.
  const painted = sources.find(({ element }) => fillElement(element));
  const fill = painted && readFill(painted.element, painted.context, groupFill);
  if (!fill || fill.fillType === "none") return undefined;

  const elements = sources.map(({ element }) => element);
  const first = <Value>(read: (element: XmlElement) => Value | undefined) =>
    firstStated(elements, read);
  // Each aspect is looked up separately, so a strong source that gives only a colour still takes
  // its width from a weaker one. A negative width becomes 0.
  return {
    width: Math.max(0, first((element) => emuAttribute(element, "w")) ?? DEFAULT_WIDTH),
    ...(fill.fillType === "solid" ? { color: fill.color } : { fill }),
    ...first(readDash),
    ...(first(readJoin) ?? { lineJoin: "round" }),
    lineCap: readCap(first((element) => attribute(element, "cap"))),
    ...(first((element) => attribute(element, "algn")) === "in" && { align: "in" }),
    cmpd: oneOf(
      first((element) => attribute(element, "cmpd")),
      compounds,
    ),
    headEnd: readEnd(first((element) => child(element, "a:headEnd"))),
    tailEnd: readEnd(first((element) => child(element, "a:tailEnd"))),
  };
}

/** Finds what an `a:lnRef` names. */
export function themeLine(reference: XmlElement, context: DrawingContext): Sourced | undefined {
  // "idx" counts from 1: 2 picks lines[1], while 0 or a missing value gives index -1, which finds
  // nothing and so yields no line.
  const element = context.theme.lines[(numberAttribute(reference, "idx") ?? 0) - 1];
  return element && { element, context: styleContext(reference, context) };
}

/**
 * Custom dashes win over a preset in the same element. The list alternates dash and gap as shares:
 * d="300000" sp="100000" gives [3, 1]. A missing or negative part counts as 0.
 */
function readDash(line: XmlElement): Pick<Line, "dashStyle" | "customDash"> | undefined {
  const custom = child(line, "a:custDash");
  if (custom) {
    const part = (dash: XmlElement, name: string) =>
      Math.max(0, fractionAttribute(dash, name) ?? 0);
    return {
      customDash: childrenOf(custom, "a:ds").flatMap((dash) => [part(dash, "d"), part(dash, "sp")]),
    };
  }
  const dashStyle = attribute(child(line, "a:prstDash"), "val");
  return dashStyle === undefined ? undefined : { dashStyle };
}

/**
 * Returning undefined when no join is stated lets the next source decide. A limit of "800000"
 * becomes 8; a missing, zero or negative one is left out.
 */
function readJoin(line: XmlElement): Pick<Line, "lineJoin" | "miterLimit"> | undefined {
  if (child(line, "a:round")) return { lineJoin: "round" };
  if (child(line, "a:bevel")) return { lineJoin: "bevel" };
  const miter = child(line, "a:miter");
  if (!miter) return undefined;
  const limit = fractionAttribute(miter, "lim") ?? 0;
  return { lineJoin: "miter", ...(limit > 0 && { miterLimit: limit }) };
}

function readCap(cap: string | undefined): Line["lineCap"] {
  if (cap === "rnd") return "round";
  return cap === "sq" ? "square" : undefined;
}

/**
 * An end whose type is not listed, such as "none", gives no record. Sizes other than "sm" and "lg"
 * stay undefined.
 */
function readEnd(end: XmlElement | undefined): LineEnd | undefined {
  const type = oneOf(attribute(end, "type"), ends);
  const size = (name: string) => oneOf(attribute(end, name), ["sm", "lg"]);
  return type && { type, w: size("w"), len: size("len") };
}
