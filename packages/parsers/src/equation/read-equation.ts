// Equations of documents and slides as a tree of their parts.

import type { EnclosingLine, MathNode } from "@orvane/core/models/equation";
import { oneOf } from "../drawing/measures.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  type XmlElement,
} from "../xml/xml-element.ts";

/**
 * The colour a run keeps for itself, or undefined where the colour of the whole equation already
 * covers it.
 */
type ColorOf = (run: XmlElement) => string | undefined;

/** Reads an `m:oMath`, or any element that holds parts of an equation. */
function readEquation(element: XmlElement | undefined, colorOf: ColorOf): MathNode[] {
  // A missing element gives an empty list, so a fraction without `m:den` still has a `den`. Parts
  // for which readNode returns undefined, such as properties and empty runs, drop out.
  return (
    element?.children.flatMap((part) => {
      const node = readNode(part, colorOf);
      return node ? [node] : [];
    }) ?? []
  );
}

/**
 * `lookOf` is asked for each letter, and for a sign such as a root or a bracket. The equation has
 * the colour of its signs, where its letters are of several, and the size of its first letter.
 */
export function readEquationWithLook<Look extends { readonly color?: string | undefined }>(
  element: XmlElement,
  lookOf: (letters: XmlElement | undefined) => Look,
): { readonly nodes: MathNode[]; readonly look: Look; readonly color: string | undefined } {
  // A Map keeps the order of insertion, so its first value belongs to the first letters of the
  // equation. The keys are the elements themselves: readEquation has to walk this same tree, since
  // a copy of a run would find no look.
  const looks = new Map(elementsOf(element, "m:r").map((letters) => [letters, lookOf(letters)]));
  const colors = new Set(Array.from(looks.values(), (look) => look.color));
  const [look = lookOf(undefined)] = looks.values();
  let { color } = look;
  // Letters without a colour have that of the text around the equation, which isn't known here.
  if (colors.size > 1) {
    // Runs in red and blue take the colour of the first `m:ctrlPr` as the common one. If one of
    // the runs has no colour, the common one is undefined, and the coloured runs carry their own.
    color = colors.has(undefined) ? undefined : lookOf(elementsOf(element, "m:ctrlPr")[0]).color;
  }
  const nodes = readEquation(element, (letters) => {
    const own = looks.get(letters)?.color;
    return own === color ? undefined : own;
  });
  return { nodes, look, color };
}

/** However deep they stand, in their order. */
function elementsOf(element: XmlElement, name: string): XmlElement[] {
  // A stack in place of recursion. Children go on in reverse so that they come off in document
  // order, and an element that matches isn't searched for further ones inside it.
  const found: XmlElement[] = [];
  const open = [element];
  for (let next = open.pop(); next; next = open.pop()) {
    if (next.name === name) found.push(next);
    else for (const inner of next.children.toReversed()) open.push(inner);
  }
  return found;
}

/** In the letters of an equation's rows it says where these are aligned, and isn't shown. */
export const alignmentSign = "&";

/** The letters of an equation in their order, for where it cannot be typeset. */
export function plainEquation(element: XmlElement): string {
  // Text comes from `m:t` alone. Signs of alignment are taken out only within `m:eqArr`, so an
  // ampersand elsewhere in the equation stays.
  if (element.name === "m:t") return element.text;
  const text = element.children.map(plainEquation).join("");
  return element.name === "m:eqArr" ? text.replaceAll(alignmentSign, "") : text;
}

/**
 * These flags take a side away, while those of `strikes` add a line, so readNode reads them in
 * opposite senses.
 */
const hideableSides: readonly (readonly [string, EnclosingLine])[] = [
  ["m:hideTop", "top"],
  ["m:hideBot", "bottom"],
  ["m:hideLeft", "left"],
  ["m:hideRight", "right"],
];
const strikes: readonly (readonly [string, EnclosingLine])[] = [
  ["m:strikeH", "level"],
  ["m:strikeV", "upright"],
  ["m:strikeBLTR", "rising"],
  ["m:strikeTLBR", "falling"],
];

/**
 * Calls readEquation for the parts, which calls back for each child. An element without a case
 * here is dropped with all that it holds.
 */
function readNode(element: XmlElement, colorOf: ColorOf): MathNode | undefined {
  const part = (name: string) => readEquation(child(element, name), colorOf);
  const cells = (row: XmlElement) =>
    childrenOf(row, "m:e").map((cell) => readEquation(cell, colorOf));
  const properties = child(element, `${element.name}Pr`);
  const setting = (name: string) => attribute(child(properties, name), "m:val");
  // A property left out means the usual sign, but one that is there without a value means none:
  // without `m:begChr` a bracket opens with "(", with an empty one it has no opening sign.
  const character = (name: string, missing: string) =>
    child(properties, name) ? (setting(name) ?? "") : missing;
  // A flag that is there without a value counts as on.
  const isSet = (name: string) => {
    const flag = child(properties, name);
    return flag !== undefined && (booleanAttribute(flag, "m:val") ?? true);
  };

  switch (element.name) {
    case "m:r":
      return readLetters(element, colorOf);
    case "m:f":
      return {
        kind: "fraction",
        num: part("m:num"),
        den: part("m:den"),
        bar: oneOf(setting("m:type"), ["noBar", "lin", "skw"]),
      };
    case "m:sSup":
      return { kind: "sup", base: part("m:e"), sup: part("m:sup") };
    case "m:sSub":
      return { kind: "sub", base: part("m:e"), sub: part("m:sub") };
    case "m:sSubSup":
      return { kind: "subSup", base: part("m:e"), sub: part("m:sub"), sup: part("m:sup") };
    case "m:sPre":
      return { kind: "sPre", base: part("m:e"), sub: part("m:sub"), sup: part("m:sup") };
    case "m:nary":
      // A hidden limit has no key at all, and `limLoc` is left out unless stated.
      return {
        kind: "nary",
        op: character("m:chr", "∫"),
        ...(!isSet("m:subHide") && { sub: part("m:sub") }),
        ...(!isSet("m:supHide") && { sup: part("m:sup") }),
        body: part("m:e"),
        ...(setting("m:limLoc") && {
          limLoc: setting("m:limLoc") === "undOvr" ? "undOvr" : "subSup",
        }),
      };
    case "m:d":
      return {
        kind: "delimiter",
        begChar: character("m:begChr", "("),
        endChar: character("m:endChr", ")"),
        sepChar: character("m:sepChr", "|"),
        items: cells(element),
      };
    case "m:rad":
      return {
        kind: "radical",
        ...(!isSet("m:degHide") && { index: part("m:deg") }),
        radicand: part("m:e"),
      };
    case "m:limLow":
      return { kind: "limit", base: part("m:e"), lower: part("m:lim") };
    case "m:limUpp":
      return { kind: "limit", base: part("m:e"), upper: part("m:lim") };
    case "m:m": {
      const rows = childrenOf(element, "m:mr").map(cells);
      // The first row decides how many columns there are; a list of nothing but centred ones is
      // left out.
      const columns = readColumns(child(properties, "m:mcs"), rows[0]?.length ?? 0);
      return { kind: "array", rows, ...(columns.some((own) => own !== "center") && { columns }) };
    }
    case "m:eqArr":
      return alignRows(cells(element));
    case "m:groupChr": {
      const pos = setting("m:pos") === "top" ? "top" : "bot";
      return { kind: "groupChr", char: character("m:chr", "\u23df"), base: part("m:e"), pos };
    }
    case "m:acc":
      return { kind: "accent", char: character("m:chr", "\u0302"), base: part("m:e") };
    case "m:bar":
      return { kind: "bar", base: part("m:e"), pos: setting("m:pos") === "top" ? "top" : "bot" };
    case "m:box":
      return { kind: "box", base: part("m:e") };
    case "m:borderBox":
      // `lines` is undefined without properties. With `m:hideTop` and `m:strikeH` on it is bottom,
      // left, right, level.
      return {
        kind: "borderBox",
        base: part("m:e"),
        lines: properties && [
          ...hideableSides.flatMap(([flag, side]) => (isSet(flag) ? [] : [side])),
          ...strikes.flatMap(([flag, strike]) => (isSet(flag) ? [strike] : [])),
        ],
      };
    case "m:func":
      return { kind: "func", name: part("m:fName"), arg: part("m:e") };
    case "m:phant":
      return {
        kind: "phant",
        base: part("m:e"),
        show: !child(properties, "m:show") || isSet("m:show"),
      };
    case "m:oMath":
      return { kind: "group", items: readEquation(element, colorOf) };
    default:
      return undefined;
  }
}

/** Neighbouring columns that stand in the same way are told of together. */
function readColumns(list: XmlElement | undefined, count: number) {
  const columns: ("left" | "center" | "right")[] = [];
  for (const column of childrenOf(list, "m:mc")) {
    const properties = child(column, "m:mcPr");
    const side = attribute(child(properties, "m:mcJc"), "m:val");
    // With a count of 3 for "left" and then one "right", a matrix of three columns gets left three
    // times and the last has no room. The second condition of the loop also ends it early for a
    // huge count.
    const repeated = Number(attribute(child(properties, "m:count"), "m:val") ?? 1);
    for (let at = 0; at < repeated && columns.length < count; at++) {
      columns.push(side === "left" || side === "right" ? side : "center");
    }
  }
  return columns;
}

function alignRows(lines: readonly (readonly MathNode[])[]): MathNode {
  const rows = lines.map((line) => {
    const cells: MathNode[][] = [[]];
    for (const node of line) {
      const parts = node.kind === "run" ? node.text.split(alignmentSign) : [];
      if (node.kind !== "run" || parts.length === 1) cells.at(-1)?.push(node);
      else {
        // "a&=b" becomes the cells "a" and "=b". "&=b" starts with an empty part, which leaves the
        // first cell empty and keeps "=b" in the second, in line with the other rows.
        for (const [at, text] of parts.entries()) {
          if (at > 0) cells.push([]);
          if (text) cells.at(-1)?.push({ ...node, text });
        }
      }
    }
    return cells;
  });
  // One row with a sign is enough to mark the whole array.
  const isAligned = rows.some((cells) => cells.length > 1);
  return { kind: "array", rows, ...(isAligned && { isAligned }) };
}

function readLetters(run: XmlElement, colorOf: ColorOf): MathNode | undefined {
  const text = childrenOf(run, "m:t")
    .map((letters) => letters.text)
    .join("");
  if (text === "") return undefined;
  const properties = child(run, "m:rPr");
  const style = attribute(child(properties, "m:sty"), "m:val");
  const color = colorOf(run);
  // `m:nor` wins over any `m:sty`.
  return {
    kind: "run",
    text,
    style: child(properties, "m:nor") ? "p" : oneOf(style, ["p", "b", "i", "bi"]),
    script: attribute(child(properties, "m:scr"), "m:val"),
    ...(color && { color }),
  };
}
