// Equations of documents and slides as a tree of their parts.

import type { EnclosingLine, MathNode } from "@orvane/core/models/equation";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  type XmlElement,
} from "../xml/xml-element.ts";

/** Reads an `m:oMath`, or any element that holds parts of an equation. */
export function readEquation(element: XmlElement | undefined): MathNode[] {
  return (
    element?.children.flatMap((part) => {
      const node = readNode(part);
      return node ? [node] : [];
    }) ?? []
  );
}

/** In the letters of an equation's rows it says where these are aligned, and isn't shown. */
const alignmentSign = "&";

/** The letters of an equation in their order, for where it cannot be typeset. */
export function plainEquation(element: XmlElement): string {
  if (element.name === "m:t") return element.text;
  const text = element.children.map(plainEquation).join("");
  return element.name === "m:eqArr" ? text.replaceAll(alignmentSign, "") : text;
}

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

function readNode(element: XmlElement): MathNode | undefined {
  const part = (name: string) => readEquation(child(element, name));
  const properties = child(element, `${element.name}Pr`);
  const setting = (name: string) => attribute(child(properties, name), "m:val");
  const character = (name: string, missing: string) =>
    child(properties, name) ? (setting(name) ?? "") : missing;
  const isSet = (name: string) => {
    const flag = child(properties, name);
    return flag !== undefined && (booleanAttribute(flag, "m:val") ?? true);
  };

  switch (element.name) {
    case "m:r":
      return readLetters(element);
    case "m:f":
      return {
        kind: "fraction",
        num: part("m:num"),
        den: part("m:den"),
        bar: readBar(setting("m:type")),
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
        items: childrenOf(element, "m:e").map(readEquation),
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
    case "m:m":
      return {
        kind: "array",
        rows: childrenOf(element, "m:mr").map((row) => childrenOf(row, "m:e").map(readEquation)),
      };
    case "m:eqArr":
      return readEquationArray(element);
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
      return { kind: "group", items: readEquation(element) };
    default:
      return undefined;
  }
}

function readEquationArray(element: XmlElement): MathNode {
  const rows = childrenOf(element, "m:e").map((row) => {
    const cells: MathNode[][] = [[]];
    for (const node of readEquation(row)) {
      const parts = node.kind === "run" ? node.text.split(alignmentSign) : [];
      if (node.kind !== "run" || parts.length === 1) cells.at(-1)?.push(node);
      else {
        for (const [at, text] of parts.entries()) {
          if (at > 0) cells.push([]);
          if (text) cells.at(-1)?.push({ ...node, text });
        }
      }
    }
    return cells;
  });
  const isAligned = rows.some((cells) => cells.length > 1);
  return { kind: "array", rows, ...(isAligned && { isAligned }) };
}

function readLetters(run: XmlElement): MathNode | undefined {
  const text = childrenOf(run, "m:t")
    .map((letters) => letters.text)
    .join("");
  if (text === "") return undefined;
  const properties = child(run, "m:rPr");
  const style = attribute(child(properties, "m:sty"), "m:val");
  return {
    kind: "run",
    text,
    style: child(properties, "m:nor") ? "p" : readStyle(style),
    script: attribute(child(properties, "m:scr"), "m:val"),
  };
}

function readStyle(style: string | undefined): "p" | "b" | "i" | "bi" | undefined {
  return style === "p" || style === "b" || style === "i" || style === "bi" ? style : undefined;
}

function readBar(type: string | undefined): "bar" | "noBar" | "lin" | "skw" | undefined {
  return type === "noBar" || type === "lin" || type === "skw" ? type : undefined;
}
