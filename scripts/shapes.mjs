// Describes for the running application what the protocol's types say: every record that
// comes from elsewhere is read by it. One record a line, so that changes can be read.

import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./packages.mjs";

const protocol = join(root, "packages", "protocol", "src");
const file = join(protocol, "shapes.json");

/** @typedef {{ readonly [part: string]: any }} Shape */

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
 * What records need by `now`, or may hold where a list is closed, and didn't `before`. Whoever has the
 * other version doesn't send the one, nor know the other.
 * @param {unknown} before
 * @param {unknown} now
 * @returns {string[]}
 */
function whatIsNew(before, now, path = "", word = "") {
  if (!isShape(before) || !isShape(now)) return [];
  return Object.entries(now).flatMap(([name, part]) => {
    // Records that need nothing have no list of it.
    const known = before[name] ?? (name === "required" && before.properties ? {} : undefined);
    if (known !== undefined)
      return whatIsNew(known, part, schemaWord.test(name) ? path : `${path}${name}.`, name);
    return /^(required|enum|anyOf)$/.test(word) && !mayDiffer.test(path) ? [path + name] : [];
  });
}

const schemaWord =
  /^(definitions|properties|items|anyOf|enum|required|object|additionalProperties)$/;
/** Others may lack an operation or an event, and a refusal may have any code. */
const mayDiffer = /^(Core(Queries|Commands|Events)|WebRoutes)\.(.*\.errors\.)?$/;

/** Lists go by what stands in them, in any order. @param {string} schema */
const readSchema = (schema) =>
  JSON.parse(schema.replace(/"const":([^,}]+)/g, '"enum":[$1]'), (_name, part) =>
    Array.isArray(part)
      ? Object.fromEntries(part.map((one) => [nameOf(one), one ?? "null"]))
      : part,
  );

/** Kinds of record go by their fixed texts, or else by what they need. @param {any} one */
function nameOf(one) {
  if (!isShape(one)) return one;
  const needed = Object.keys(one.required ?? {});
  const texts = needed.flatMap((name) => Object.keys(one.properties[name].enum ?? {}));
  return one.$ref?.split("/").at(-1) ?? ((texts[0] ? texts : needed).sort().join(" ") || one.type);
}

/** @param {unknown} value @returns {value is Shape} */
function isShape(value) {
  return typeof value === "object" && value !== null;
}

if (process.argv[1] === join(root, "scripts", "shapes.mjs")) {
  const before = readFileSync(file, "utf8");
  const now = await describe();
  writeFileSync(file, now);
  const news = whatIsNew(readSchema(before), readSchema(now));
  if (news.length > 0)
    console.warn(`Records need these fields now, or may hold these values:
  ${news.join("\n  ")}
A service or an application of another release doesn't send such a field, nor know such a value. What it
doesn't know is left out, and so is a record that lacks what it needs: it vanishes from people's lists.
Make fields optional, and do without them where they are missing. Send a value that all know, and the new
one in an optional field beside it.
Only if that can't be, raise SERVICE_PROTOCOL (packages/protocol/src/core-messages.ts): the two then
refuse each other, and say which is older.`);
}
