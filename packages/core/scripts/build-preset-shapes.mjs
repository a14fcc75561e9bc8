// Turns the preset shape definitions of ECMA-376 (an annex to its first part) into
// the table that the engine reads:
//   node packages/core/scripts/build-preset-shapes.mjs
//
// The annex leaves out what is usual; the table writes each path's fill mode out.

import { readFileSync, writeFileSync } from "node:fs";

const source = new URL("preset-shapes/presetShapeDefinitions.xml", import.meta.url);
const target = new URL("../src/drawingml/preset-shapes.json", import.meta.url);

/** Names of the path commands in the table. */
const letters = new Map([
  ["moveTo", "m"],
  ["lnTo", "l"],
  ["cubicBezTo", "C"],
  ["quadBezTo", "Q"],
  ["arcTo", "a"],
  ["close", "z"],
]);

/**
 * @typedef {{ name: string, attributes: Map<string, string>, children: Element[] }} Element
 * The annex holds elements and attributes only: no text, no entities.
 */

/** @param {string} xml @returns {Element} */
function parse(xml) {
  /** @type {Element} */
  const top = { name: "", attributes: new Map(), children: [] };
  const open = [top];
  for (const [, closing, name, rest, empty] of xml.matchAll(
    /<(\/?)(\w+)((?:\s+\w+="[^"]*")*)\s*(\/?)>/g,
  )) {
    if (closing) {
      open.pop();
      continue;
    }
    const attributes = new Map(
      Array.from((rest ?? "").matchAll(/(\w+)="([^"]*)"/g), ([, key, value]) => [
        key ?? "",
        value ?? "",
      ]),
    );
    const element = { name: name ?? "", attributes, children: [] };
    open.at(-1)?.children.push(element);
    if (!empty) open.push(element);
  }
  const [root] = top.children;
  if (open.length !== 1 || !root) throw new Error("The definitions are not well formed.");
  return root;
}

/** @param {Element} element @param {string} name */
function childrenOf(element, name) {
  return element.children.find((child) => child.name === name)?.children ?? [];
}

/** @param {Element} element @param {string[]} names */
function values(element, ...names) {
  return names.map((name) => {
    const value = element.attributes.get(name);
    if (value === undefined) throw new Error(`${element.name} has no ${name}.`);
    return value;
  });
}

/** @param {Element} command */
function commandText(command) {
  const letter = letters.get(command.name);
  if (!letter) throw new Error(`Unknown path command ${command.name}.`);
  const operands =
    letter === "a"
      ? values(command, "wR", "hR", "stAng", "swAng")
      : command.children.flatMap((point) => values(point, "x", "y"));
  return [letter, ...operands].join(" ");
}

/** @param {string} shape @param {Element} path */
function pathRecord(shape, { attributes, children }) {
  const [w, h] = [attributes.get("w"), attributes.get("h")];
  // A straight line has no inside; saying so keeps it from being stroked whole
  // beside the copy that stops at its arrowheads.
  const fill = shape === "line" ? "none" : (attributes.get("fill") ?? "norm");
  return {
    ...(w && { w: Number(w) }),
    ...(h && { h: Number(h) }),
    fill,
    stroke: attributes.get("stroke") !== "false",
    commands: children.map(commandText).join(","),
  };
}

const shapes = parse(readFileSync(source, "utf8")).children.map((shape) => {
  const textRect = shape.children.find((child) => child.name === "rect");
  const record = {
    adjust: childrenOf(shape, "avLst")
      .map((guide) => {
        const [name, formula = ""] = values(guide, "name", "fmla");
        if (!/^val -?\d+$/.test(formula)) throw new Error(`${shape.name}: ${formula} is no value.`);
        return `${name} ${formula.slice("val ".length)}`;
      })
      .join(","),
    guides: childrenOf(shape, "gdLst")
      .map((guide) => values(guide, "name", "fmla").join(" ").replace(/\s+/g, " ").trim())
      .join(","),
    // The annex has two sides of the pie's text mixed up.
    text: (textRect ? values(textRect, "l", "t", "r", "b").join(" ") : "l t r b").replace(
      "il ir it ib",
      "il it ir ib",
    ),
    paths: childrenOf(shape, "pathLst").map((path) => pathRecord(shape.name, path)),
  };
  // The annex draws the signs of charts first, and hides their lines under the fill.
  if (shape.name.startsWith("chart")) record.paths.reverse();
  return [shape.name, record];
});
writeFileSync(target, `${JSON.stringify(Object.fromEntries(shapes), null, 2)}\n`);
console.log(`${shapes.length} shapes`);
