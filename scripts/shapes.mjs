// Describes for the running application what the protocol's types say: every record that
// comes from elsewhere is read by it. One record a line, so that changes can be read.

import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./packages.mjs";

const protocol = join(root, "packages", "protocol", "src");
const file = join(protocol, "shapes.json");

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

if (process.argv[1] === join(root, "scripts", "shapes.mjs")) writeFileSync(file, await describe());
