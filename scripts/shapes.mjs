// Describes for the running application what the protocol's types say: every record that
// comes from elsewhere is read by it. One record a line, so that changes can be read.

import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./packages.mjs";

const protocol = join(root, "packages", "protocol", "src");
const file = join(protocol, "shapes.json");

/** @typedef {{ required?: readonly string[], readonly [part: string]: unknown }} Shape */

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
 * What records need by `now`, and didn't `before`. Whoever has the other version doesn't send it.
 * @param {unknown} before
 * @param {unknown} now
 * @returns {string[]}
 */
function newlyNeeded(before, now, path = "") {
  if (!isShape(before) || !isShape(now)) return [];
  const { required = [] } = now;
  const fields = required.filter((name) => !before.required?.includes(name));
  const parts = Object.entries(now).flatMap(([name, part]) =>
    newlyNeeded(before[name], part, schemaWord.test(name) ? path : `${path}${name}.`),
  );
  return [...fields.map((name) => `${path}${name}`), ...parts];
}

const schemaWord = /^(definitions|properties|items|anyOf|additionalProperties|\d+)$/;

/** @param {unknown} value @returns {value is Shape} */
function isShape(value) {
  return typeof value === "object" && value !== null;
}

if (process.argv[1] === join(root, "scripts", "shapes.mjs")) {
  const before = JSON.parse(readFileSync(file, "utf8"));
  const now = await describe();
  writeFileSync(file, now);
  const needed = newlyNeeded(before, JSON.parse(now));
  if (needed.length > 0)
    console.warn(`Records need these fields now:
  ${needed.join("\n  ")}
A service or an application of another release doesn't send them, and a record that lacks one is left
out: it vanishes from people's lists. Make them optional, and do without them where they are missing.
Only if that can't be, raise SERVICE_PROTOCOL (packages/protocol/src/core-messages.ts): the two then
refuse each other, and say which is older.`);
}
