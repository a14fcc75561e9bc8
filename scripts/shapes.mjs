// Describes for the running application what the protocol's types say: every record that
// comes from elsewhere is read by it. One record a line, so that changes can be read.

import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./packages.mjs";

const protocol = join(root, "packages", "protocol", "src");
const file = join(protocol, "shapes.json");

/** @typedef {{ required?: string[], enum?: unknown[], [part: string]: any }} Shape */
/** @typedef {{ path: string, before: Shape, now: Shape }} Place What two versions say of it. */

async function describe() {
  const { createGenerator } = await import("ts-json-schema-generator");
  const generator = createGenerator({
    path: join(protocol, "reading.ts"),
    tsconfig: join(root, "tsconfig.json"),
    type: "Shapes",
    skipTypeCheck: true,
    jsDoc: "none",
  });
  const { definitions = {} } = generator.createSchema("Shapes");
  const lines = Object.entries(definitions).map(
    ([name, shape]) => `    ${JSON.stringify(name)}: ${JSON.stringify(shape)}`,
  );
  return `{\n  "definitions": {\n${lines.join(",\n")}\n  }\n}\n`;
}

export async function checkShapes() {
  if (readFileSync(file, "utf8") === (await describe())) return true;
  console.error("The protocol's types have changed. Run: npm run shapes");
  return false;
}

/**
 * Each place that both versions have.
 * @param {unknown} before
 * @param {unknown} now
 * @returns {Generator<Place>}
 */
function* sharedPlaces(before, now, path = "") {
  if (!isShape(before) || !isShape(now)) return;
  yield { path, before, now };
  for (const [name, part] of Object.entries(now))
    yield* sharedPlaces(before[name], part, schemaWord.test(name) ? path : `${path}${name}.`);
}

const schemaWord = /^(definitions|properties|items|anyOf|additionalProperties|\d+)$/;

/**
 * Kinds of record that may stand in one place go by their fixed texts there, whatever their order.
 * @param {string} schema
 * @returns {Shape}
 */
function readSchema(schema) {
  const { definitions } = JSON.parse(schema);
  /** @param {Shape} kind */
  const nameOf = (kind) => {
    /** @type {Shape} */
    const { required = [], properties } = kind.$ref
      ? definitions[kind.$ref.split("/").at(-1)]
      : kind;
    const fixed = required.map((name) => valuesOf(properties[name]).toSorted().join("|"));
    return fixed.filter(Boolean).join(" ");
  };
  return JSON.parse(schema, (word, part) => {
    // These say what has a meaning of its own. A refusal may have any code.
    if (word === "errors") return undefined;
    if (word !== "anyOf") return part;
    /** @type {Shape[]} */
    const kinds = part;
    const isChoice = kinds.filter(({ type }) => type !== "null").length > 1;
    return Object.fromEntries(kinds.map((kind, at) => [(isChoice && nameOf(kind)) || at, kind]));
  });
}

/** @param {Place} place */
function newlyNeeded({ path, before, now: { required = [], properties } }) {
  // Others may lack an operation or an event.
  if (/^(Core(Queries|Commands|Events)|WebRoutes)\.$/.test(path)) return [];
  return required
    .filter((name) => properties[name] && !before.required?.includes(name))
    .map((name) => path + name);
}

/** What only one of the versions has in a closed list. @param {Place} place */
function changedValues({ path, before, now }) {
  const [old, current] = [valuesOf(before), valuesOf(now)];
  if (old.length === 0 || current.length === 0) return [];
  const place = path.slice(0, -1);
  return [
    ...current.filter((value) => !old.includes(value)).map((value) => `${place}: ${value} (new)`),
    ...old.filter((value) => !current.includes(value)).map((value) => `${place}: ${value} (gone)`),
  ];
}

/** @param {Shape} shape @returns {unknown[]} */
function valuesOf({ enum: values, anyOf: kinds = {}, ...shape }) {
  if ("const" in shape) return [shape.const];
  return values ?? Object.keys(kinds).filter((name) => !schemaWord.test(name));
}

/** @param {unknown} value @returns {value is Shape} */
function isShape(value) {
  return typeof value === "object" && value !== null;
}

if (process.argv[1] === join(root, "scripts", "shapes.mjs")) {
  const before = readFileSync(file, "utf8");
  const now = await describe();
  writeFileSync(file, now);
  const places = [...sharedPlaces(readSchema(before), readSchema(now))];
  const needed = places.flatMap(newlyNeeded);
  const values = places.flatMap(changedValues);
  if (needed.length > 0)
    console.warn(`Records need these fields now:
  ${needed.join("\n  ")}
A service or an application of another release doesn't send them, and a record that lacks one is left
out: it vanishes from people's lists. Make them optional, and do without them where they are missing.
`);
  if (values.length > 0)
    console.warn(`Closed lists have other values now:
  ${values.join("\n  ")}
A service or an application of another release doesn't know what is new, and still sends what is gone.
Whoever doesn't know a value leaves out its field, or the whole record if it needs that field: a member
with a new role vanishes from people's lists. Send a value that all know, with the new one in an
optional field beside it, and go on reading the old one.
`);
  if (needed.length > 0 || values.length > 0)
    console.warn(`Only if that can't be, raise SERVICE_PROTOCOL (packages/protocol/src/core-messages.ts): the
two then refuse each other, and say which is older.`);
}
