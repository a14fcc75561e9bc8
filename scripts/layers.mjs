// Who may import from whom. Arrows between folders point up this list, to what was there
// first, and no file needs the values of one that needs its own.

import { readFileSync } from "node:fs";
import { join, posix } from "node:path";
import { root } from "./packages.mjs";
import { sourceFiles } from "./source-files.mjs";

const engine = ["core", "parsers"];
const system = ["node", "scripts", "protocol"];
/** Each knows those before it. */
const pages = ["i18n", "data", "design", "prose", "cards", "conversation", "app"];

/** Folders, and which of those above them they know. @type {Record<string, readonly string[]>} */
const layers = {
  node: [],
  react: [],
  scripts: ["node"],
  // Plain types, tables and pure functions, for everybody.
  protocol: [],
  core: ["protocol"],
  parsers: ["core"],
  docx: engine,
  drawing: engine,
  pptx: [...engine, "drawing"],
  xlsx: [...engine, "drawing"],
  // Programs, models and tools know nothing of conversations.
  "agent-host": ["node", "protocol"],
  "model-servers": ["node", "protocol"],
  connectors: ["node", "protocol"],
  // Teammates read in sheets what people see there.
  "local-core": [...system, ...engine, "xlsx", "agent-host", "model-servers", "connectors"],
  service: ["node", "protocol", "local-core"],
  platform: system,
  // It reaches pages over channels, and runs the core in a thread of its own.
  shell: [...system, "core", "platform", "local-core"],
  // What shows a file stands alone.
  worklets: [],
  sandbox: ["protocol", ...engine, "docx", "pptx", "xlsx"],
  ...Object.fromEntries(
    pages.map((name, at) => [
      name,
      ["react", "protocol", "worklets", "sandbox", ...pages.slice(0, at)],
    ]),
  ),
};
const order = Object.keys(layers);

/** Their elements nest, and so the readers of these call each other. */
const nests = ["packages/parsers/src/docx/", "packages/parsers/src/drawing/"];

/** Tests and tools may import everything. */
const free = /(^|\/)(scripts|e2e|dev)\/|\.(test|bench|config)\.tsx?$/;
const homes = /^(?:packages\/([\w-]+)\/src|apps\/desktop\/(?:renderer\/)?([\w-]+)|(scripts))\//;
const imports =
  /^(?:import|export) (type )?(?:[\w\s{},*$]+ from )?"([^"]+)"|\b(?:import|new URL)\(\s*"([^"]+)"/gm;

/** @param {string} file */
const layerOf = (file) => homes.exec(file)?.slice(1).find(Boolean) ?? file;

/** The file, or the ground, that an import leads to. @param {string} file @param {string} name */
function targetOf(file, name) {
  if (name.startsWith(".")) return posix.join(posix.dirname(file), name.replace(/\?.*/, ""));
  const [, own, path = "index"] = /^@orvane\/([\w-]+)(?:\/(.+))?$/.exec(name) ?? [];
  if (own) return `packages/${own}/src/${path}.ts`;
  return /^(node)(?=:)|^(react)(?=$|-dom|\/)/.exec(name)?.[0];
}

export function checkLayers() {
  /** @type {string[]} */
  const faults = [];
  /** @type {Map<string, string[]>} */
  const needs = new Map();
  const files = sourceFiles(["apps", "packages"], /\.tsx?$/).filter((path) => !free.test(path));
  for (const file of files) {
    const layer = layerOf(file);
    const known = layers[layer];
    if (!known) faults.push(`${file} lies in a folder that scripts/layers.mjs doesn't name.`);
    const text = readFileSync(join(root, file), "utf8");
    for (const [, isType, fixed, late] of text.matchAll(imports)) {
      const name = fixed ?? late ?? "";
      const target = targetOf(file, name);
      if (!target || /\.(css|json)$/.test(target)) continue;
      const other = layerOf(target);
      const isAbove = known?.includes(other) && order.indexOf(other) < order.indexOf(layer);
      const isByPath = name.startsWith(".") && target.startsWith("packages/");
      if (other !== layer && (!isAbove || isByPath))
        faults.push(`${file} must not import "${name}": ${layer} knows ${known?.join(", ")}.`);
      const isNest = nests.some((nest) => file.startsWith(nest) && target.startsWith(nest));
      if (!isType && !isNest) needs.set(file, [...(needs.get(file) ?? []), target]);
    }
  }

  const seen = new Set();
  /** @param {string} file @param {readonly string[]} way */
  const follow = (file, way) => {
    if (way.includes(file))
      faults.push(`A circle: ${[...way.slice(way.indexOf(file)), file].join(" → ")}`);
    if (seen.has(file)) return;
    seen.add(file);
    for (const next of needs.get(file) ?? []) follow(next, [...way, file]);
  };
  for (const file of needs.keys()) follow(file, []);
  for (const fault of faults) console.error(fault);
  return faults.length === 0;
}
